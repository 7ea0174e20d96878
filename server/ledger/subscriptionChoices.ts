import type { Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import type { Pence } from '#domain/money';
import type { Store } from '#server/core/database';
import type { SubscriptionChoice } from './engines/subscriptions';

export function readSubscriptionChoices(store: Store, userId: number): SubscriptionChoice[] {
  return store
    .prepare('SELECT merchant, region, choice, day, pence FROM subscription_choices WHERE user_id = ?')
    .all(userId) as SubscriptionChoice[];
}

/** The choice holds for all of the merchant's payments in that region, unless one of several contracts is cancelled. */
export function chooseSubscription(
  store: Store,
  userId: number,
  payment: Pick<LedgerEntry, 'name' | 'region'> & { pence?: Pence },
  choice: SubscriptionChoice['choice'],
  day: Day,
): void {
  const [merchant, region] = [normaliseName(payment.name), payment.region ?? ''];
  const known = readSubscriptionChoices(store, userId).find((each) => each.merchant === merchant && each.region === region);
  // Whoever cancels the other one too has none left.
  const pence = choice === 'cancel' && known?.choice !== 'cancel' ? (payment.pence ?? null) : null;
  store
    .prepare('INSERT OR REPLACE INTO subscription_choices (user_id, merchant, region, choice, day, pence) VALUES (?, ?, ?, ?, ?, ?)')
    .run(userId, merchant, region, choice, day, pence);
}

type Payment = Pick<LedgerEntry, 'name'> & { region: string };

/** What was decided about a merchant goes along when all its payments get another name or region. */
export function moveSubscriptionChoices(
  store: Store,
  userId: number,
  before: readonly Payment[],
  { name, region }: { name?: string; region?: string },
): void {
  if (name === undefined && region === undefined) return;
  const choices = readSubscriptionChoices(store, userId);
  if (choices.length === 0) return;
  const isMoved = (payment: Payment) => keyOf({ name: name ?? payment.name, region: region ?? payment.region }) !== keyOf(payment);
  const moved = new Map(before.filter(isMoved).map((payment) => [keyOf(payment), payment]));
  if (moved.size === 0) return;
  const remaining = new Set(
    (
      store.prepare("SELECT DISTINCT name, region FROM ledger_entries WHERE user_id = ? AND ledger = 'Spending'").all(userId) as Payment[]
    ).map(keyOf),
  );
  for (const choice of choices) {
    const payment = moved.get(`${choice.merchant}\n${choice.region}`);
    if (!payment || remaining.has(keyOf(payment))) continue;
    const [merchant, place] = [normaliseName(name ?? payment.name), region ?? payment.region];
    // A choice that was made for the new name counts more, and ends this one.
    store
      .prepare('UPDATE OR IGNORE subscription_choices SET merchant = ?, region = ? WHERE user_id = ? AND merchant = ? AND region = ?')
      .run(merchant, place, userId, choice.merchant, choice.region);
  }
}

const keyOf = ({ name, region }: Payment) => `${normaliseName(name)}\n${region}`;
