import { isRecord, parseJson } from '#domain/json';
import type { QemEvent } from '#domain/usage';
import { getStored, removeStored, tryStored } from '../state/storage';

const QEM_QUEUE_KEY = 'qem.queue.v1';
const QEM_QUEUE_MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;
const MOST_QUEUED = 200;
const SAVE_DELAY_MS = 1000;

/**
 * Events on their way to the server, kept across restarts. New ones are saved
 * together, when the page has nothing better to do: writing the whole list takes
 * milliseconds, which could be felt with every click.
 */
export class UsageQueue {
  #unsaved: QemEvent[] = [];
  #isSaveDue = false;

  add(event: QemEvent): void {
    this.#unsaved.push(event);
    if (this.#isSaveDue) return;
    this.#isSaveDue = true;
    setTimeout(() => requestIdleCallback(() => this.save(), { timeout: SAVE_DELAY_MS }), SAVE_DELAY_MS);
  }

  read(): QemEvent[] {
    const stored = parseJson(getStored(QEM_QUEUE_KEY));
    return [...(Array.isArray(stored) ? stored : []), ...this.#unsaved].filter(isCurrent).slice(-MOST_QUEUED);
  }

  save(): void {
    this.#isSaveDue = false;
    if (this.#unsaved.length) this.#write(this.read());
  }

  remove(events: readonly QemEvent[]): void {
    const removed = new Set(events.map((event) => event.event_id));
    if (removed.size) this.#write(this.read().filter((event) => !removed.has(event.event_id)));
  }

  change(change: (event: QemEvent) => QemEvent): void {
    this.#write(this.read().map(change));
  }

  clear(): void {
    this.#unsaved = [];
    removeStored(QEM_QUEUE_KEY);
  }

  /** In a full store, what others keep there matters more: the events then wait in memory. */
  #write(events: QemEvent[]): void {
    this.#unsaved = tryStored(QEM_QUEUE_KEY, JSON.stringify(events), { makesRoom: false }) ? [] : events;
  }
}

function isCurrent(event: unknown): event is QemEvent {
  return isRecord(event) && Date.now() - Date.parse(String(event.timestamp)) <= QEM_QUEUE_MAX_AGE_MS;
}
