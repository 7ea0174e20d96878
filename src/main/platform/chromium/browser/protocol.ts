import type { Readable, Writable } from 'node:stream';

/** What the browser tells by itself; the session names the page it is about. */
export interface ProtocolEvent {
  method: string;
  params: Record<string, unknown>;
  sessionId?: string;
}

interface ProtocolReply {
  id: number;
  result?: unknown;
  error?: { message: string };
}

interface Pending {
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const SEPARATOR = 0;

/** The browser's own remote protocol over a pair of pipes: JSON texts, each ended by a null byte. */
export class Protocol {
  private lastId = 0;
  private closed = false;
  private readonly pending = new Map<number, Pending>();
  private unfinished: Buffer[] = [];

  constructor(
    private readonly input: Writable,
    output: Readable,
    private readonly onEvent: (event: ProtocolEvent) => void,
  ) {
    output.on('data', (chunk: Buffer) => this.read(chunk));
    output.on('close', () => this.close());
    // A browser that has gone shows in the closed output; writing to it then is no news.
    output.on('error', () => this.close());
    input.on('error', () => this.close());
  }

  send<Result = unknown>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    if (this.closed) return Promise.reject(new Error(`${method}: the browser has gone`));
    const id = ++this.lastId;
    return new Promise<Result>((resolve, reject) => {
      this.pending.set(id, { method, resolve: resolve as Pending['resolve'], reject });
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  private close(): void {
    this.closed = true;
    for (const { method, reject } of this.pending.values()) reject(new Error(`${method}: the browser has gone`));
    this.pending.clear();
  }

  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(SEPARATOR); end >= 0; end = chunk.indexOf(SEPARATOR, start)) {
      this.unfinished.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.unfinished).toString('utf8');
      this.unfinished = [];
      start = end + 1;
      this.receive(JSON.parse(text) as ProtocolEvent | ProtocolReply);
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start));
  }

  private receive(message: ProtocolEvent | ProtocolReply): void {
    if (!('id' in message)) {
      this.onEvent(message);
      return;
    }
    const pending = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) pending?.reject(new Error(`${pending.method}: ${message.error.message}`));
    else pending?.resolve(message.result);
  }
}

export type EventHandlers<Events> = { [Method in keyof Events]: (params: Events[Method]) => void };

/** Calls the handler that a table has for an event, if it has one. */
export function handleEvent<Events>(handlers: EventHandlers<Events>): (event: ProtocolEvent) => void {
  return ({ method, params }) => {
    if (Object.hasOwn(handlers, method)) handlers[method as keyof Events](params as Events[keyof Events]);
  };
}
