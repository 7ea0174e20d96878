import { addDays, dayOf } from '#domain/dates';
import { pairWithTransfers, readLedgerPayments, TRAVELS_DAYS } from '#server/bankPayments/brokerages';
import { Household } from '#server/bankPayments/household';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';

/** The newest thing that any brokerage has told of. */
export function newestActivity(store: Store): number {
  return store.prepare('SELECT ifnull(max(rowid), 0) FROM brokerage_activities').pluck().get() as number;
}

/** How many deposits and withdrawals that were told of since then stand in the ledger, too: typed, or from a bank. */
export function countDepositsInLedger({ store, now }: ServerContext, userId: number, since: number): number {
  const household = new Household(store, userId);
  const days = household.transfers.flatMap(({ number, day }) => (number > since ? day : []));
  if (days.length === 0) return 0;
  const rows = readLedgerPayments(household, addDays(Math.min(...days), -TRAVELS_DAYS), dayOf(now()));
  const told = pairWithTransfers(
    household,
    rows.filter(({ named }) => named.length > 0),
  );
  return [...told.values()].filter(({ number }) => number > since).length;
}
