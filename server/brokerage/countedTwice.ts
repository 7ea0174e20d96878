import { addDays, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import { findNamedAccounts, pairWithTransfers, TRAVELS_DAYS } from '#server/bankPayments/brokerages';
import { Household } from '#server/bankPayments/household';
import type { Store } from '#server/core/database';

interface Row {
  payee: string;
  day: Day;
  amount: Pence;
}

/** The newest thing that any brokerage has told of. */
export function newestActivity(store: Store): number {
  return store.prepare('SELECT ifnull(max(rowid), 0) FROM brokerage_activities').pluck().get() as number;
}

/** How many deposits and withdrawals that were told of since then stand in the ledger, too: typed, or from a bank. */
export function countTwice(store: Store, userId: number, since: number): number {
  const household = new Household(store, userId);
  const days = household.transfers.flatMap(({ number, day }) => (number > since ? day : []));
  if (days.length === 0) return 0;
  const rows = store
    .prepare(
      `SELECT name AS payee, day, iif(ledger = 'Income', pence, -pence) AS amount FROM ledger_entries
       WHERE user_id = ? AND day >= ? AND ledger IN ('Income', 'Spending') AND brokerage IS NULL`,
    )
    .all(userId, addDays(Math.min(...days), -TRAVELS_DAYS)) as Row[];
  const { currency } = household;
  const named = rows
    .map((row) => ({ ...row, currency, named: findNamedAccounts(household, row.payee) }))
    .filter((row) => row.named.length > 0);
  return [...pairWithTransfers(household, named).values()].filter(({ number }) => number > since).length;
}
