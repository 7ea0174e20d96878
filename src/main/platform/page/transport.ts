import type { BridgeTransport } from '#bridge/channels';
import { PACKED, readLargeReply, type FromPage, type ToPage } from '../wire.ts';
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
    private readonly receiveOther: (message: Exclude<ToPage, { kind: 'reply' | 'large-reply' | 'failure' | 'notice' }>) => void,
  ) {
    addEventListener(answers, (event) => {
      event.stopImmediatePropagation();
      const { detail } = event as CustomEvent<string>;
      if (detail.startsWith(PACKED)) void unpack(bytesOf(detail.slice(PACKED.length))).then((message) => this.receive(message));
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
    } else if (message.kind === 'large-reply') {
      void this.fetchReply(message.id, message.path);
    } else if (message.kind === 'reply' || message.kind === 'failure') {
      const call = this.calls.get(message.id);
      this.calls.delete(message.id);
      if (message.kind === 'reply') call?.resolve(message.value);
      else call?.reject(new Error(message.message));
    } else {
      this.receiveOther(message);
    }
  }

  private async fetchReply(id: number, path: string): Promise<void> {
    try {
      this.receive(await unpack(await fetch(path, { cache: 'no-store' })));
    } catch {
      this.receive({ kind: 'failure', id, message: 'The reply could not be fetched.' });
    }
  }
}

function bytesOf(text: string): Response {
  return new Response(Uint8Array.from(atob(text), (character) => character.charCodeAt(0)));
}

async function unpack({ body }: Response): Promise<ToPage> {
  return readLargeReply(await new Response(body!.pipeThrough(new DecompressionStream('gzip'))).text());
}
