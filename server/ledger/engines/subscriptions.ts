import { SUBSCRIPTION } from '#domain/config';
import { formatDay, parseDay, type Day } from '#domain/dates';
import type { LedgerEntry, SubscriptionFlag, SubscriptionState } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';
import { normaliseName } from '#domain/merchants';
import { fromPence, toPence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { hasEnded, isRecurring, paidPerMonth, type Payment } from './rhythm';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

/** What the user decided about one merchant's payments, and when. */
export interface SubscriptionChoice {
  merchant: string;
  region: string;
  choice: 'track' | 'cancel' | 'remove';
  day: Day;
}

export type Subscription = SubscriptionTrackingReply['subscriptionTracking']['items'][number];

/** Payments in this category are watched from the second one on, others once they have a rhythm, unless the user said otherwise. */
const WATCHED_CATEGORY = SUBSCRIPTION.toLowerCase();

const STATUS: Record<SubscriptionState, { statusLabel: string; warningText: string }> = {
  tracked: { statusLabel: 'Active subscription', warningText: '' },
  cancelled: { statusLabel: 'Cancelled subscription', warningText: '' },
  alert: { statusLabel: 'Potential active subscription', warningText: 'A charge was detected after cancellation.' },
};

function subscriptionKey(entry: Pick<LedgerEntry, 'name' | 'region'>): string {
  return `${normaliseName(entry.name)}\n${entry.region ?? ''}`;
}

/** Instalments end by themselves, and a brokerage's rows are no merchant's. */
function canRecur(entry: LedgerEntry): boolean {
  return kindRules[entry.ledger].account === 'purchase' && !entry.dpa && !entry.brokerage;
}

/** The recurring payments that the user watches, the one paid last first. */
export function subscriptions(book: LedgerBook, choices: readonly SubscriptionChoice[], today: Day): Subscription[] {
  const merchants = paymentsByMerchant(book);
  const decided = new Map(choices.map((choice) => [`${choice.merchant}\n${choice.region}`, choice]));
  const keys = new Set([...watchedByThemselves(book), ...decided.keys()]);
  return [...keys]
    .flatMap((key) => {
      const all = merchants.get(key);
      const choice = decided.get(key);
      if (!all || choice?.choice === 'remove') return [];
      const rows = subscribed(all);
      // What is entered ahead hasn't been charged yet.
      const charged = rows.slice(
        Math.max(
          0,
          rows.findIndex(({ date }) => dayOf(date) <= today),
        ),
      );
      const payments = paymentsOf(charged);
      // What was found by itself and is over is nothing to watch.
      return !choice && hasEnded(payments, today)
        ? []
        : [{ ...describe(key, charged, choice, payments, today), matchedTransactionIds: rows.map(({ id }) => id ?? 0) }];
    })
    .sort((first, second) => dayOf(second.lastSeenDate) - dayOf(first.lastSeenDate) || first.merchant.localeCompare(second.merchant));
}

const isSubscription = ({ category }: LedgerEntry) => category.trim().toLowerCase() === WATCHED_CATEGORY;

/** Who sells subscriptions often sells other things too. What keeps one rhythm is one subscription, whatever its category was. */
function subscribed(rows: readonly LedgerEntry[]): readonly LedgerEntry[] {
  const named = rows.filter(isSubscription);
  return named.length >= 2 && !isRecurring(paymentsOf(rows)) ? named : rows;
}

/** The badges of those rows, by id. */
export function subscriptionFlags(
  items: readonly Subscription[],
  isWanted: (id: number) => boolean = () => true,
): Record<string, SubscriptionFlag> {
  const flags: Record<string, SubscriptionFlag> = {};
  for (const { state, isTracked, matchedTransactionIds } of items)
    for (const id of matchedTransactionIds) if (isWanted(id)) flags[id] = { isTracked, label: 'SUB', state, tone: state };
  return flags;
}

/** Two contracts with one merchant are often paid on one day: together they keep its rhythm. */
function paymentsOf(rows: readonly LedgerEntry[]): Payment[] {
  const payments: Payment[] = [];
  for (const { date, amount } of rows) {
    const [day, last] = [dayOf(date), payments[payments.length - 1]];
    if (last?.day === day) last.pence += toPence(amount);
    else payments.push({ day, pence: toPence(amount) });
  }
  return payments;
}

function describe(
  key: string,
  rows: readonly LedgerEntry[],
  choice: SubscriptionChoice | undefined,
  payments: readonly Payment[],
  today: Day,
): Omit<Subscription, 'matchedTransactionIds'> {
  const [latest, first] = [rows[0], rows[rows.length - 1]];
  const cancelled = choice?.choice === 'cancel' ? choice.day : null;
  const lastWanted = cancelled === null ? undefined : rows.find((row) => dayOf(row.date) <= cancelled);
  const isCharged = latest !== lastWanted && dayOf(latest.date) <= today;
  const state: SubscriptionState = cancelled === null ? 'tracked' : isCharged ? 'alert' : 'cancelled';
  const total = rows.reduce((pence, row) => pence + toPence(row.amount), 0);
  return {
    key,
    merchant: latest.name,
    region: latest.region ?? '',
    category: latest.category,
    card: latest.card ?? '',
    state,
    isTracked: state === 'tracked',
    ...STATUS[state],
    transactionId: latest.id ?? 0,
    occurrenceCount: rows.length,
    averageAmount: fromPence(Math.round(total / rows.length)),
    monthlyAmount: hasEnded(payments, today) ? 0 : fromPence(paidPerMonth(payments)),
    lastAmount: latest.amount,
    firstSeenDate: first.date,
    lastSeenDate: latest.date,
    lastRenewalDate: state === 'tracked' ? latest.date : '',
    lastCancelledDate: lastWanted?.date ?? (cancelled === null ? '' : formatDay(cancelled)),
  };
}

const dayOf = (date: string): Day => parseDay(date) ?? 0;

type Payments = Map<string, LedgerEntry[]>;

function addPayments(payments: Payments, key: string, rows: readonly LedgerEntry[]): void {
  const known = payments.get(key);
  if (known) known.push(...rows);
  else payments.set(key, [...rows]);
}

const paymentsOfMonth = remembered((rows: LedgerMonth) => {
  const payments: Payments = new Map();
  for (const row of rows) if (canRecur(row)) addPayments(payments, subscriptionKey(row), [row]);
  return payments;
});

/** Newest payment first. */
const paymentsByMerchant = remembered((book: LedgerBook) => {
  const payments: Payments = new Map();
  for (const month of monthsOf(book)) for (const [key, rows] of paymentsOfMonth(book.get(month)!)) addPayments(payments, key, rows);
  return payments;
});

const watchedByThemselves = remembered((book: LedgerBook) =>
  [...paymentsByMerchant(book)]
    .filter(([, rows]) => rows.filter(isSubscription).length >= 2 || isRecurring(paymentsOf(rows)))
    .map(([key]) => key),
);
