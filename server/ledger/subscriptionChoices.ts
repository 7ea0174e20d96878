import type { Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import type { Store } from '#server/core/database';
import type { SubscriptionChoice } from './engines/subscriptions';

export function readSubscriptionChoices(store: Store, userId: number): SubscriptionChoice[] {
  return store
    .prepare('SELECT merchant, region, choice, day FROM subscription_choices WHERE user_id = ?')
    .all(userId) as SubscriptionChoice[];
}

/** The choice holds for all of the merchant's payments in that region. */
export function chooseSubscription(
  store: Store,
  userId: number,
  payment: Pick<LedgerEntry, 'name' | 'region'>,
  choice: SubscriptionChoice['choice'],
  day: Day,
): void {
  store
    .prepare('INSERT OR REPLACE INTO subscription_choices (user_id, merchant, region, choice, day) VALUES (?, ?, ?, ?, ?)')
    .run(userId, normaliseName(payment.name), payment.region ?? '', choice, day);
}
