import type { Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { sumOf, type Pence } from '#domain/money';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { Store } from '#server/core/database';

/** Where money is changed, the rate may explain as much. */
export const LARGEST_PART = 0.1;

/** A deposit or, below zero, a withdrawal, as the account at the brokerage has it. */
export interface Transfer {
  /** Grows with all that brokerages tell. */
  number: number;
  accountId: string;
  day: Day;
  /** In the user's currency. */
  amount: Pence;
  /** That of the account. */
  currency: string;
  /** Of these days the account has told all. */
  since: Day;
  until: Day;
}

export function readTransfers(store: Store, userId: number, currency: string): Transfer[] {
  const told = store
    .prepare(
      `SELECT told.rowid AS number, account_id AS accountId, day, pence AS amount, told.currency, iif(is_verified, 0, day) AS since,
              read_on AS until, ifnull(link_id, account_id) AS link
       FROM brokerage_activities AS told JOIN brokerage_accounts ON brokerage_accounts.id = account_id
       WHERE told.user_id = ? AND type IN ('deposit', 'withdrawal') AND pence <> 0`,
    )
    .all(userId) as (Transfer & { link: string })[];
  // One payment may be shared out among several accounts.
  const together = groupBy(told, ({ link, day, currency: own, amount }) => `${link} ${day} ${own} ${amount > 0}`);
  const shared = [...together.values()].filter(({ length }) => length > 1);
  const sums = shared.map((all) => ({ ...all[0], amount: sumOf(all.map(({ amount }) => amount)) }));
  return [...told, ...sums].map((each) => ({ ...each, amount: Math.round(each.amount * exchangeRate(store, each.currency, currency)) }));
}
