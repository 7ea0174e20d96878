import type { QemBatch } from '#domain/usage';
import { packBatch } from './batch';
import type { QemTransport, SendOptions } from './qemTransport';
import type { UsageQueue } from './usageQueue';

export interface FlushOptions extends SendOptions {
  /** They go first, when not everything fits. */
  priorityEventNames?: readonly string[];
}

/** Sends what the queue holds, one batch at a time. */
export class UsageDelivery {
  #sending: Promise<boolean> | null = null;
  #pendingFlushOptions: FlushOptions | null = null;

  constructor(
    private readonly queue: UsageQueue,
    private readonly transport: Pick<QemTransport, 'send'>,
    private readonly describeSender: () => Omit<QemBatch, 'events'>,
  ) {}

  /** True when nothing was waiting or a batch has arrived; what didn't arrive waits for a later flush. */
  async flush(options: FlushOptions = {}): Promise<boolean> {
    if (this.#sending) {
      this.#pendingFlushOptions = mergeOptions(this.#pendingFlushOptions ?? {}, options);
      return false;
    }
    const queued = this.queue.read();
    if (queued.length === 0) return true;
    const { body, events, discarded } = packBatch(queued, this.describeSender(), options.priorityEventNames);
    this.queue.remove(discarded);
    if (events.length === 0) return false;

    this.#sending = this.transport.send(body, options).then(
      () => true,
      () => false,
    );
    const hasArrived = await this.#sending;
    if (hasArrived) this.queue.remove(events);
    this.#sending = null;

    const followUp = this.#pendingFlushOptions;
    this.#pendingFlushOptions = null;
    if (followUp) void this.flush(followUp);
    return hasArrived;
  }

  /** Once nothing is on its way any more. */
  async settled(): Promise<void> {
    await this.#sending;
  }
}

function mergeOptions(one: FlushOptions, other: FlushOptions): FlushOptions {
  return {
    keepalive: one.keepalive || other.keepalive,
    priorityEventNames: [...new Set([...(one.priorityEventNames ?? []), ...(other.priorityEventNames ?? [])])],
  };
}
