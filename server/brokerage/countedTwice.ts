import { daysBetween, type Day } from '#domain/dates';
import { pairUp } from '#domain/pairing';
import { isNamedIn, TRAVELS_DAYS } from '#server/bankPayments/brokerages';
import type { Store } from '#server/core/database';

interface Told {
  activity: string;
  day: Day;
  brokerageName: string;
  row: number;
  rowDay: Day;
  name: string;
}

/** The newest thing that any brokerage has told of. */
export function newestActivity(store: Store): number {
  return store.prepare('SELECT ifnull(max(rowid), 0) FROM brokerage_activities').pluck().get() as number;
}

/** How many deposits and withdrawals that a link has told of since then stand in the ledger, too: typed, or from a bank. */
export function countTwice(store: Store, linkId: string, since: number): number {
  const told = store
    .prepare(
      `SELECT activity.id AS activity, activity.day, brokerage_links.name AS brokerageName,
              ledger_entries.id AS row, ledger_entries.day AS rowDay, ledger_entries.name
       FROM brokerage_links JOIN brokerage_accounts ON link_id = brokerage_links.id
            JOIN brokerage_activities AS activity ON account_id = brokerage_accounts.id
            JOIN ledger_entries ON ledger_entries.user_id = activity.user_id AND ledger_entries.pence = abs(activity.pence)
       WHERE link_id = ? AND activity.rowid > ? AND (type, ledger) IN (VALUES ('deposit', 'Spending'), ('withdrawal', 'Income'))
         AND ledger_entries.brokerage IS NULL`,
    )
    .all(linkId, since) as Told[];
  const pairs = told
    .filter(({ name, brokerageName }) => isNamedIn(name, brokerageName))
    .map(({ activity, row, day, rowDay }) => ({ one: activity, other: row, distance: Math.abs(daysBetween(day, rowDay)) }));
  return pairUp(pairs.filter(({ distance }) => distance <= TRAVELS_DAYS)).length;
}
