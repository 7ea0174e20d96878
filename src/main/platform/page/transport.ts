/*
 * Carries calls, one-way messages and subscriptions over one post function, and hears the answers
 * as events on the window. A call keeps its promise's two ends under a fresh id until a reply or
 * failure with that id settles it. Packed text and replies fetched by path both go through the
 * same gzip reader, then back into the one dispatcher that plain messages use. Kinds that concern
 * neither calls nor listeners go to the owner's callback.
 */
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
      // Unpacking takes time, so a plain message that comes later can be received before a packed
      // one.
      if (detail.startsWith(PACKED)) void unpack(bytesOf(detail.slice(PACKED.length))).then((message) => this.receive(message));
      else this.receive(JSON.parse(detail) as ToPage);
    });
  }

  invoke(channel: string, ...values: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      // Stored before posting, so that the answer finds it however soon it comes.
      this.calls.set(id, { resolve, reject });
      this.post({ kind: 'invoke', id, channel, values, pointer: this.hold.tell() });
    });
  }

  send(channel: string, ...values: unknown[]): void {
    this.post({ kind: 'send', channel, values, pointer: this.hold.tell() });
  }

  on(channel: string, listener: (...values: unknown[]) => void): () => void {
    // A wrapper for each registration: a listener added twice is called twice, and each returned
    // function removes only its own entry.
    const own = (...values: unknown[]): void => listener(...values);
    const others = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, others.add(own));
    return () => void others.delete(own);
  }

  private receive(message: ToPage): void {
    if (message.kind === 'notice') {
      // Goes through a copy, as a listener may add or remove others while it runs.
      for (const listener of [...(this.listeners.get(message.channel) ?? [])]) listener(...message.values);
    } else if (message.kind === 'large-reply') {
      void this.fetchReply(message.id, message.path);
    } else if (message.kind === 'reply' || message.kind === 'failure') {
      const call = this.calls.get(message.id);
      // Forgotten once answered: a second answer with this id finds no call and does nothing.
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
      // Fetching or unpacking has failed: without this the caller's promise would stay pending for
      // good.
      this.receive({ kind: 'failure', id, message: 'The reply could not be fetched.' });
    }
  }
}

function bytesOf(text: string): Response {
  return new Response(Uint8Array.from(atob(text), (character) => character.charCodeAt(0)));
}

/** Packed bytes that are unpacked in about a millisecond. */
const SLICE = 16_384;
const LONGEST_STAND_MS = 6;

/** In slices: the browser unpacks whatever it is given in one go, and the window would stand still meanwhile. */
async function unpack(reply: Response): Promise<ToPage> {
  const packed = new Uint8Array(await reply.arrayBuffer());
  const gzip = new DecompressionStream('gzip');
  // Both must run at once: the stream holds back writes while nobody reads its output, so feeding
  // it first could wait forever.
  const [lines] = await Promise.all([readLines(gzip.readable), feed(packed, gzip.writable.getWriter())]);
  return readLargeReply(lines);
}

async function feed(packed: Uint8Array<ArrayBuffer>, writer: WritableStreamDefaultWriter<BufferSource>): Promise<void> {
  let since = performance.now();
  // 40,000 bytes go in as 16,384, 16,384 and 7,232.
  for (let place = 0; place < packed.length; place += SLICE) {
    await writer.write(packed.subarray(place, place + SLICE));
    if (performance.now() - since < LONGEST_STAND_MS) continue;
    // A timer, unlike a promise that is already settled, lets the browser handle input and paint
    // in between.
    await new Promise((resolve) => setTimeout(resolve));
    since = performance.now();
  }
  await writer.close();
}

async function readLines(bytes: ReadableStream<BufferSource>): Promise<string[]> {
  const reader = bytes.pipeThrough(new TextDecoderStream()).getReader();
  const lines: string[] = [];
  let parts: string[] = [];
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    // A piece can end in the middle of a line: "ab\ncd" and then "e\nf" give "ab", "cde" and "f".
    const [rest, ...others] = piece.value.split('\n');
    parts.push(rest);
    for (const next of others) {
      lines.push(parts.join(''));
      parts = [next];
    }
  }
  return [...lines, parts.join('')];
}
