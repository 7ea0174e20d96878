import { createHash } from 'node:crypto';
import type { SyncEstimate } from '#domain/brokerages';
import { dayOf } from '#domain/dates';
import type { ServerContext } from '#server/core/context';
import { noteGain, portfolioWorth, readAccounts } from './portfolio';

const MOVE_EVERY_MS = 30 * 60_000;
/** A computer that slept hears of it no later than this. */
const LONGEST_WAIT_MS = 60_000;
/** Half a per cent up or down at the most. */
const LARGEST_MOVE = 0.005;

export function estimateNextPrices({ store, now }: ServerContext, userId: number): SyncEstimate {
  const serverTime = now().toISOString();
  if (readAccounts(store, userId).length === 0) return { status: 'unavailable', serverTime };
  return { status: 'estimated', serverTime, expectedAt: new Date((slotOf(now()) + 1) * MOVE_EVERY_MS).toISOString() };
}

/** Moves the prices of everybody's holdings when their time has come, and keeps the day's gain to compare with later. */
export class PriceMoves {
  private slot: number;

  constructor(private readonly context: ServerContext) {
    this.slot = slotOf(context.now());
  }

  /** Moves them to the second; gives a function that ends it. */
  keepMoving(): () => void {
    let timer: NodeJS.Timeout;
    const wait = (): void => {
      const untilMove = MOVE_EVERY_MS - (this.context.now().getTime() % MOVE_EVERY_MS);
      timer = setTimeout(
        () => {
          try {
            this.look();
          } catch (error) {
            console.error('The prices could not be moved; the next time comes soon:', error);
          }
          wait();
        },
        Math.min(untilMove, LONGEST_WAIT_MS),
      ).unref();
    };
    wait();
    return () => clearTimeout(timer);
  }

  look(): void {
    const slot = slotOf(this.context.now());
    if (slot === this.slot) return;
    this.slot = slot;
    const { store, changes, now } = this.context;
    for (const userId of store.prepare('SELECT DISTINCT user_id FROM brokerage_accounts').pluck().all() as number[])
      changes.commit(
        userId,
        (raise) => {
          const move = store.prepare('UPDATE holdings SET price = round(price * ?, 2) WHERE account_id = ? AND instrument_id = ?');
          for (const account of readAccounts(store, userId))
            for (const { instrumentId } of account.holdings) move.run(1 + moveOf(instrumentId, slot), account.id, instrumentId);
          const { value, applied } = portfolioWorth(readAccounts(store, userId));
          noteGain(store, userId, dayOf(now()), value - applied);
          raise('portfolio');
        },
        'snaptrade',
      );
  }
}

function moveOf(instrumentId: string, slot: number): number {
  const luck = createHash('sha256').update(`${instrumentId} ${slot}`).digest().readUInt16BE();
  return (luck / 32_767.5 - 1) * LARGEST_MOVE;
}

function slotOf(time: Date): number {
  return Math.floor(time.getTime() / MOVE_EVERY_MS);
}
