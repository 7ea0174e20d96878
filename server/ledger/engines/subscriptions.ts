import { SUBSCRIPTION } from '#domain/config';
import { addMonths, daysBetween, formatDay, parseDay, type Day } from '#domain/dates';
import type { LedgerEntry, SubscriptionFlag, SubscriptionState } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';
import { normaliseName } from '#domain/merchants';
import { fromPence, sumOf, toPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { contractsOf, costPerMonth, hasEnded, type Contract, type Payment } from './contracts';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

/** What the user decided about one merchant's payments, and when. */
export interface SubscriptionChoice {
  merchant: string;
  region: string;
  choice: 'track' | 'cancel' | 'remove';
  day: Day;
  /** What the cancelled contract cost: the merchant may have others. */
  pence?: Pence | null;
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

export interface Paid extends Payment {
  entry: LedgerEntry;
}

/** The recurring payments that the user watches, the one paid last first. */
export function subscriptions(book: LedgerBook, choices: readonly SubscriptionChoice[], today: Day): Subscription[] {
  const decided = new Map(choices.map((choice) => [`${choice.merchant}\n${choice.region}`, choice]));
  return [...contractsByMerchant(book)]
    .flatMap(([key, { payments, contracts }]) => {
      const choice = decided.get(key);
      if (choice?.choice === 'remove') return [];
      const kept = choice?.choice === 'cancel' ? contracts.filter((contract) => isKept(contract, contracts, choice)) : [];
      const chosen = contracts.filter((contract) => !kept.includes(contract));
      const watched = choice && chosen.length === 0 ? [allOf(payments)] : chosen;
      return [...watch(key, watched, choice, today), ...watch(`${key}\nkept`, kept, undefined, today)];
    })
    .sort((first, second) => dayOf(second.lastSeenDate) - dayOf(first.lastSeenDate) || first.merchant.localeCompare(second.merchant));
}

function watch(key: string, contracts: readonly Contract<Paid>[], choice: SubscriptionChoice | undefined, today: Day): Subscription[] {
  const charged = chargedBy(contracts, today);
  const running = charged.filter((contract) => !hasEnded(contract, today));
  // What was found by itself and is over is nothing to watch.
  if (charged.length === 0 || (!choice && running.length === 0)) return [];
  const item = describe(key, rowsOf(charged), choice, today);
  return [
    {
      ...item,
      monthlyAmount: fromPence(sumOf(running.map(costPerMonth))),
      matchedTransactionIds: rowsOf(contracts).map(({ id }) => id ?? 0),
    },
  ];
}

/** What is entered ahead hasn't been charged yet. */
function chargedBy(contracts: readonly Contract<Paid>[], today: Day): Contract<Paid>[] {
  return contracts
    .map((contract) => ({ ...contract, payments: contract.payments.filter(({ day }) => day <= today) }))
    .filter(({ payments }) => payments.length > 0);
}

function rowsOf(contracts: readonly Contract<Paid>[]): LedgerEntry[] {
  const payments = contracts.flatMap((contract) => contract.payments);
  return payments.sort((one, other) => other.day - one.day).map(({ entry }) => entry);
}

/** Who cancels one of a merchant's contracts goes on with the others. */
function isKept(contract: Contract<Paid>, contracts: readonly Contract<Paid>[], { day, pence }: SubscriptionChoice): boolean {
  const isCancelled = ({ payments }: Contract) => payments.some((payment) => payment.pence === pence && payment.day <= day);
  return !isCancelled(contract) && contracts.some(isCancelled) && contract.payments.at(-1)!.day <= day;
}

const isSubscription = ({ category }: LedgerEntry) => category.trim().toLowerCase() === WATCHED_CATEGORY;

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

function describe(
  key: string,
  rows: readonly LedgerEntry[],
  choice: SubscriptionChoice | undefined,
  today: Day,
): Omit<Subscription, 'monthlyAmount' | 'matchedTransactionIds'> {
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

/** What each merchant is paid again and again. */
const contractsByMerchant = remembered((book: LedgerBook) => {
  const merchants = new Map<string, { payments: Paid[]; contracts: Contract<Paid>[] }>();
  for (const [key, rows] of paymentsByMerchant(book)) {
    const payments = rows.map((entry) => ({ entry, day: dayOf(entry.date), pence: toPence(entry.amount) }));
    const contracts = contractsOf(payments);
    const named = without(payments, contracts).filter(({ entry }) => isSubscription(entry));
    // The user calls them subscriptions: two payments are enough, even if their days tell nothing yet.
    contracts.push(...contractsOf(named, 2));
    if (contracts.length === 0 && named.length >= 2) contracts.push(allOf(named));
    const [years, ...others] = without(payments, contracts).filter((payment) => isYearsPrice(payment, payments[0].day, contracts));
    if (years && others.length === 0) contracts.push({ payments: [years], perMonth: 1 / 12 });
    merchants.set(key, { payments, contracts });
  }
  return merchants;
});

/** What is paid again and again, and runs today. */
export function runningContracts(book: LedgerBook, today: Day): Contract<Paid>[] {
  const contracts = [...contractsByMerchant(book).values()].flatMap((merchant) => merchant.contracts);
  return chargedBy(contracts, today).filter((contract) => !hasEnded(contract, today));
}

function without(payments: readonly Paid[], contracts: readonly Contract<Paid>[]): Paid[] {
  const taken = new Set(contracts.flatMap((contract) => contract.payments));
  return payments.filter((payment) => !taken.has(payment));
}

/** By how many times a year costs more than a month. */
const yearsPrice = { least: 6, most: 13 };

/** Whether it is the price for a year of something that is paid by the month, or was. */
function isYearsPrice({ day, pence, entry }: Paid, latest: Day, contracts: readonly Contract<Paid>[]): boolean {
  return contracts.some(({ payments: [month], perMonth }) => {
    const times = pence / month.pence;
    const isLike = times >= yearsPrice.least && times <= yearsPrice.most && month.entry.category === entry.category;
    return perMonth === 1 && isLike && day > addMonths(latest, -12);
  });
}

/** Payments that keep no step, or of which too few are known. */
function allOf(payments: readonly Paid[]): Contract<Paid> {
  const months = daysBetween(payments.at(-1)!.day, payments[0].day) / 30;
  // The newest one pays for the time to come.
  return { payments, perMonth: Math.min(payments.length, Math.max(1, payments.length - 1) / months) };
}
