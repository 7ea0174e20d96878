import type { BridgeEvent, BridgeRegistrar, Unsubscribe } from '../../types.ts';
import type { FromPage } from '../../wire.ts';
import type { Frame } from './frames.ts';
import type { Page } from './page.ts';

type Handler = (event: BridgeEvent, ...values: unknown[]) => unknown;
type Call = Extract<FromPage, { kind: 'invoke' | 'send' }>;

/** Hands the pages' messages to whoever offers their channel. */
export class Bridge implements BridgeRegistrar {
  private readonly handlers = new Map<string, Handler>();
  private readonly listeners = new Map<string, Set<Handler>>();

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`The bridge channel "${channel}" has a handler already`);
    this.handlers.set(channel, handler);
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel);
  }

  on(channel: string, listener: Handler): Unsubscribe {
    const own: Handler = (event, ...values) => listener(event, ...values);
    const others = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, others.add(own));
    return () => void others.delete(own);
  }

  receive(page: Page, frame: Frame, contextId: number, call: Call): void {
    if (call.kind === 'invoke') void this.answer(page, frame, contextId, call);
    else this.notify({ page, frame }, call);
  }

  private notify(event: BridgeEvent, { channel, values }: Call): void {
    for (const listener of [...(this.listeners.get(channel) ?? [])]) {
      try {
        listener(event, ...values);
      } catch (error) {
        console.error(`The listener of "${channel}" failed:`, error);
      }
    }
  }

  private async answer(page: Page, frame: Frame, contextId: number, call: Call & { kind: 'invoke' }): Promise<void> {
    const { id, channel, values } = call;
    try {
      const handler = this.handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers the bridge channel "${channel}"`);
      page.post({ kind: 'reply', id, value: await handler({ page, frame }, ...values) }, contextId);
    } catch (error) {
      page.post({ kind: 'failure', id, message: error instanceof Error ? error.message : String(error) }, contextId);
    }
  }
}
