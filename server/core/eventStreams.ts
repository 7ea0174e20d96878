import type { ServerResponse } from 'node:http';
import type { ResourceName, ResourceVersions } from '#domain/resources';

const PING_MS = 20_000;

interface Stream {
  userId: number;
  sessionId: number;
  channel: string;
  response: ServerResponse;
}

/** Open event streams by user. A user may hold several: one for each window and purpose. */
export class EventStreams {
  private readonly streams = new Set<Stream>();
  private readonly ping = setInterval(() => this.streams.forEach((stream) => write(stream, 'ping', {})), PING_MS);
  /** Adds the figures that a change of these resources lets the client show without asking again. */
  describeChange: (userId: number, resources: ResourceName[]) => Record<string, unknown> = () => ({});

  constructor() {
    this.ping.unref();
  }

  open(stream: Stream): void {
    this.streams.add(stream);
    stream.response.on('close', () => this.streams.delete(stream));
  }

  publishChange(userId: number, resourceVersions: ResourceVersions): void {
    if (!this.has(userId)) return;
    const resources = Object.keys(resourceVersions) as ResourceName[];
    this.send(userId, 'changes', 'resources-changed', {
      schemaVersion: 1,
      resources,
      resourceVersions,
      ...this.describeChange(userId, resources),
    });
  }

  send(userId: number, channel: string, event: string, data: unknown): void {
    for (const stream of this.streams) if (stream.userId === userId && stream.channel === channel) write(stream, event, data);
  }

  endSession(sessionId: number): void {
    for (const stream of this.streams) if (stream.sessionId === sessionId) stream.response.end();
  }

  close(): void {
    clearInterval(this.ping);
    for (const stream of this.streams) stream.response.end();
  }

  private has(userId: number): boolean {
    return [...this.streams].some((stream) => stream.userId === userId);
  }
}

function write(stream: Stream, event: string, data: unknown): void {
  stream.response.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
}
