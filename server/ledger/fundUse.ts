import { formatDay, type Day } from '#domain/dates';
import type { Store } from '#server/core/database';

/** How many rows each sinking fund paid for, and the day of the oldest. */
export function fundUse(store: Store, userId: number): Map<string, { count: number; oldest: string }> {
  const uses = store
    .prepare(
      `SELECT sinking_fund AS fund, COUNT(*) AS count, MIN(day) AS oldest FROM ledger_entries
       WHERE user_id = ? AND sinking_fund IS NOT NULL GROUP BY sinking_fund`,
    )
    .all(userId) as { fund: string; count: number; oldest: Day }[];
  return new Map(uses.map(({ fund, count, oldest }) => [fund, { count, oldest: formatDay(oldest) }]));
}

/** Whether a fund has paid for what was bought with the card: a credit card would owe that as well. */
export function paysFromFund(store: Store, userId: number, card: string): boolean {
  const sql = "SELECT 1 FROM ledger_entries WHERE user_id = ? AND ledger = 'Spending' AND sinking_fund IS NOT NULL AND card = ?";
  return store.prepare(sql).get(userId, card) !== undefined;
}

/** Ledger rows name their fund, so they follow when it gets another name. */
export function renameFund(store: Store, userId: number, from: string, to: string): void {
  store.prepare('UPDATE ledger_entries SET sinking_fund = ? WHERE user_id = ? AND sinking_fund = ?').run(to, userId, from);
}
