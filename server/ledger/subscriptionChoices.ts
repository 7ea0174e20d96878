import type { Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import type { Pence } from '#domain/money';
import type { Store } from '#server/core/database';
import type { SubscriptionChoice } from './engines/subscriptions';

export function readSubscriptionChoices(store: Store, userId: number): SubscriptionChoice[] {
  return store
    .prepare(
      'SELECT merchant, region, choice, day, pence, paid, entry_id AS entryId FROM subscription_choices WHERE user_id = ? ORDER BY rowid',
    )
    .all(userId) as SubscriptionChoice[];
}

/** The last choice about a contract counts. One that names no payment holds for all that the merchant is paid in that region. */
export function chooseSubscription(
  store: Store,
  userId: number,
  { id, name, region, pence, day: paid }: Pick<LedgerEntry, 'name' | 'region'> & { id?: number; pence?: Pence; day?: Day },
  choice: SubscriptionChoice['choice'],
  day: Day,
): void {
  store
    .prepare(
      'INSERT INTO subscription_choices (user_id, merchant, region, choice, day, pence, paid, entry_id) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    )
    .run(userId, normaliseName(name), region ?? '', choice, day, pence, paid, id);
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
  const after = (payment: Payment): Payment => ({ name: name ?? payment.name, region: region ?? payment.region });
  const moved = new Map(before.filter((payment) => keyOf(after(payment)) !== keyOf(payment)).map((payment) => [keyOf(payment), payment]));
  if (moved.size === 0 || readSubscriptionChoices(store, userId).length === 0) return;
  const remaining = new Set(
    (
      store.prepare("SELECT DISTINCT name, region FROM ledger_entries WHERE user_id = ? AND ledger = 'Spending'").all(userId) as Payment[]
    ).map(keyOf),
  );
  const move = store.prepare('UPDATE subscription_choices SET merchant = ?, region = ? WHERE user_id = ? AND merchant = ? AND region = ?');
  for (const [key, payment] of moved) {
    const { name: merchant, region: place } = after(payment);
    if (!remaining.has(key)) move.run(normaliseName(merchant), place, userId, normaliseName(payment.name), payment.region);
  }
}

const keyOf = ({ name, region }: Payment) => `${normaliseName(name)}\n${region}`;
