import type { BridgeTransport } from '#bridge/channels';
import { PACKED, type FromPage, type ToPage } from '../wire.ts';
import type { PointerHold } from './pointerHold.ts';

interface Call {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** The page's end of the road to the desktop. */
export class Transport implements BridgeTransport {
  private readonly calls = new Map<number, Call>();
  private readonly listeners = new Map<string, Set<(...values: unknown[]) => void>>();
  private lastId = 0;

  constructor(
    private readonly post: (message: FromPage) => void,
    private readonly hold: PointerHold,
    answers: string,
    private readonly receiveOther: (message: Exclude<ToPage, { kind: 'reply' | 'failure' | 'notice' }>) => void,
  ) {
    addEventListener(answers, (event) => {
      event.stopImmediatePropagation();
      const { detail } = event as CustomEvent<string>;
      if (detail.startsWith(PACKED)) void unpack(detail.slice(PACKED.length)).then((message) => this.receive(message));
      else this.receive(JSON.parse(detail) as ToPage);
    });
  }

  invoke(channel: string, ...values: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.calls.set(id, { resolve, reject });
      this.post({ kind: 'invoke', id, channel, values, pointer: this.hold.tell() });
    });
  }

  send(channel: string, ...values: unknown[]): void {
    this.post({ kind: 'send', channel, values, pointer: this.hold.tell() });
  }

  on(channel: string, listener: (...values: unknown[]) => void): () => void {
    const own = (...values: unknown[]): void => listener(...values);
    const others = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, others.add(own));
    return () => void others.delete(own);
  }

  private receive(message: ToPage): void {
    if (message.kind === 'notice') {
      for (const listener of [...(this.listeners.get(message.channel) ?? [])]) listener(...message.values);
    } else if (message.kind === 'reply' || message.kind === 'failure') {
      const call = this.calls.get(message.id);
      this.calls.delete(message.id);
      if (message.kind === 'reply') call?.resolve(message.value);
      else call?.reject(new Error(message.message));
    } else {
      this.receiveOther(message);
    }
  }
}

async function unpack(text: string): Promise<ToPage> {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).json();
}
