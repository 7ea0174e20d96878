import type { OutgoingHttpHeaders } from 'node:http';
import type { FastifyReply } from 'fastify';
import type { ResourceName, ResourceVersions } from '#domain/resources';

const PING_MS = 20_000;
/** A reader this far behind is gone; a new stream starts with a snapshot. */
const MOST_UNREAD_BYTES = 64 * 1024;

/** `changes` carries resource versions, `banks` the outcome of bank connections. */
export type Channel = 'changes' | 'banks';

interface Stream {
  userId: number;
  sessionId: number;
  channel: Channel;
  response: FastifyReply['raw'];
}

/** Open event streams by user. A user may hold several: one for each window and purpose. */
export class EventStreams {
  private readonly streams = new Set<Stream>();
  private readonly ping = setInterval(() => this.streams.forEach((stream) => this.write(stream, 'ping', {})), PING_MS);
  /** Adds the figures that a change of these resources lets the client show without asking again. */
  describeChange: (userId: number, resources: ResourceName[]) => Record<string, unknown> = () => ({});

  constructor() {
    this.ping.unref();
  }

  /** Turns a request into a stream that lasts until the client, the session or the server ends. */
  open(reply: FastifyReply, user: { id: number; sessionId: number }, channel: Channel, first?: { event: string; data: unknown }): void {
    const headers = reply.getHeaders() as OutgoingHttpHeaders;
    reply.hijack();
    const response = reply.raw;
    response.writeHead(200, { ...headers, 'content-type': 'text/event-stream', 'cache-control': 'no-store, no-transform' });
    response.flushHeaders();
    const stream = { userId: user.id, sessionId: user.sessionId, channel, response };
    this.streams.add(stream);
    response.on('close', () => this.streams.delete(stream));
    if (first) this.write(stream, first.event, first.data);
  }

  publishChange(userId: number, resourceVersions: ResourceVersions, source?: string): void {
    if (!this.users().has(userId)) return;
    const resources = Object.keys(resourceVersions) as ResourceName[];
    let figures: Record<string, unknown> = {};
    try {
      figures = this.describeChange(userId, resources);
    } catch (error) {
      console.error('The figures of a change could not be worked out; clients will ask for them:', error);
    }
    this.send(userId, 'changes', 'resources-changed', { schemaVersion: 1, resources, resourceVersions, source, ...figures });
  }

  send(userId: number, channel: Channel, event: string, data: unknown): void {
    for (const stream of this.streams) if (stream.userId === userId && stream.channel === channel) this.write(stream, event, data);
  }

  users(): Set<number> {
    return new Set([...this.streams].map((stream) => stream.userId));
  }

  endSession(sessionId: number): void {
    for (const stream of this.streams) if (stream.sessionId === sessionId) this.end(stream);
  }

  close(): void {
    clearInterval(this.ping);
    for (const stream of this.streams) this.end(stream);
  }

  private write(stream: Stream, event: string, data: unknown): void {
    if (stream.response.writableLength > MOST_UNREAD_BYTES) {
      this.streams.delete(stream);
      stream.response.destroy();
      return;
    }
    stream.response.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
  }

  private end(stream: Stream): void {
    this.streams.delete(stream);
    stream.response.end();
  }
}
