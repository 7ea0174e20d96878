import type { SyncEstimate } from '#domain/brokerages';
import type { ServerContext } from '#server/core/context';
import { readAccounts } from './portfolio';

const READ_EVERY_MS = 30 * 60_000;
/** A computer that slept hears of it no later than this. */
const LONGEST_WAIT_MS = 60_000;

export function estimateNextReading({ store, now }: ServerContext, userId: number): SyncEstimate {
  const serverTime = now().toISOString();
  if (readAccounts(store, userId).length === 0) return { status: 'unavailable', serverTime };
  return { status: 'estimated', serverTime, expectedAt: new Date((slotOf(now()) + 1) * READ_EVERY_MS).toISOString() };
}

/** Does its work at every full half hour, to the second. Gives a function that ends it. */
export function keepReading({ now }: ServerContext, read: () => Promise<void>): () => void {
  let slot = slotOf(now());
  let timer: NodeJS.Timeout;
  const wait = (): void => {
    const untilNext = READ_EVERY_MS - (now().getTime() % READ_EVERY_MS);
    timer = setTimeout(look, Math.min(untilNext, LONGEST_WAIT_MS)).unref();
  };
  const look = (): void => {
    const isDue = slotOf(now()) !== slot;
    slot = slotOf(now());
    if (isDue) read().catch((error: unknown) => console.error('The brokerages could not be read; the next time comes soon:', error));
    wait();
  };
  wait();
  return () => clearTimeout(timer);
}

export function slotOf(time: Date): number {
  return Math.floor(time.getTime() / READ_EVERY_MS);
}
