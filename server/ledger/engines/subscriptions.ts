import { daysBetween, formatDay, parseDay, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import type { SubscriptionFlag, SubscriptionState } from '#domain/ledger/entry';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';
import { fromPence, sumOf, type Pence } from '#domain/money';
import type { LedgerBook } from '../book';
import { hasEnded, MOST_MOVED_DAYS, paymentsPerMonth, RECENT_PAYMENTS } from './contractSteps';
import { costPerMonth, without, type Contract } from './contracts';
import { chargedBy, contractsByMerchant, habitOf, paymentsByMerchant, type Paid } from './contractsInLedger';

/** What the user decided about one of a merchant's contracts, and when. */
export interface SubscriptionChoice {
  merchant: string;
  region: string;
  choice: 'track' | 'cancel' | 'remove';
  day: Day;
  /** The payment at which it was decided. Older decisions name none, and hold for all that the merchant is paid. */
  paid?: Day | null;
  pence?: Pence | null;
  /** Its row. Older decisions name none, and hold for all contracts that cost the same then. */
  entryId?: number | null;
}

export type Subscription = SubscriptionTrackingReply['subscriptionTracking']['items'][number];

const STATUS: Record<SubscriptionState, { statusLabel: string; warningText: string }> = {
  tracked: { statusLabel: 'Active subscription', warningText: '' },
  cancelled: { statusLabel: 'Cancelled subscription', warningText: '' },
  alert: { statusLabel: 'Potential active subscription', warningText: 'A charge was detected after cancellation.' },
};

/**
 * The recurring payments that the user watches, the one paid last first. What is `flexible` spending, and mostly comes to another sum, is
 * shopping, however regular.
 */
export function subscriptions(
  book: LedgerBook,
  allChoices: readonly SubscriptionChoice[],
  today: Day,
  flexible: readonly string[] = [],
): Subscription[] {
  const isShopping = ({ payments, step }: Contract<Paid>): boolean => {
    const recent = payments.slice(0, RECENT_PAYMENTS).map(({ pence }) => pence);
    // By chance a coffee comes on one weekday for some weeks.
    const isNewHabit = paymentsPerMonth(step) > 2 && recent.length < RECENT_PAYMENTS;
    return flexible.includes(payments[0].entry.category) && (isNewHabit || new Set(recent).size * 2 > recent.length);
  };
  const choicesByMerchant = groupBy(allChoices, ({ merchant, region }) => `${merchant}\n${region}`);
  return [...contractsByMerchant(book)]
    .flatMap(([key, found]) => {
      const decided = choicesByMerchant.get(key);
      if (!decided) return found.flatMap((contract) => (isShopping(contract) ? [] : (describe(contract, undefined, today) ?? [])));
      const payments = paymentsByMerchant(book).get(key)!;
      // What keeps no days is watched if the user says so.
      if (found.length === 0) return describe(habitOf(payments), decided.at(-1), today) ?? [];
      const contracts = [...found, ...lostContracts(found, payments, decided)];
      const choices = choicesAbout(contracts, decided);
      return contracts.flatMap((contract) => describe(contract, choices.get(contract), today) ?? []);
    })
    .sort((first, second) => lastPaid(second) - lastPaid(first) || first.merchant.localeCompare(second.merchant));
}

const lastPaid = ({ lastSeenDate }: Subscription): Day => parseDay(lastSeenDate)!;

/** The last one about each contract. */
function choicesAbout(contracts: readonly Contract<Paid>[], decided: readonly SubscriptionChoice[]): Map<Contract, SubscriptionChoice> {
  const choices = new Map<Contract, SubscriptionChoice>();
  for (const choice of decided) {
    const alike = contracts.filter((contract) => isAbout(choice, contract));
    const meant = choice.entryId ? findMeant(choice, alike, choices) : undefined;
    for (const contract of meant ? [meant] : alike) choices.set(contract, choice);
  }
  return choices;
}

/** Of contracts that cost the same a decision is about one: rather what has ended since, and then the one of its row. */
function findMeant(
  { choice, day: decidedOn, entryId }: SubscriptionChoice,
  alike: readonly Contract<Paid>[],
  earlier: ReadonlyMap<Contract, SubscriptionChoice>,
): Contract<Paid> | undefined {
  // The same decision once more is about another one, unless this one was charged in between.
  const isOpen = (contract: Contract<Paid>): boolean => {
    const last = earlier.get(contract);
    return last?.choice !== choice || contract.payments.some(({ day }) => day > last.day && day <= decidedOn);
  };
  const isPaidSince = ({ payments }: Contract<Paid>): number => Number(payments[0].day > decidedOn);
  const hasRow = ({ payments }: Contract<Paid>): number => Number(payments.some(({ entry }) => entry.id === entryId));
  return alike.filter(isOpen).sort((one, other) => isPaidSince(one) - isPaidSince(other) || hasRow(other) - hasRow(one))[0];
}

/** The bank may have mended the payment's day since. */
function isAbout({ paid, pence }: SubscriptionChoice, { payments }: Contract): boolean {
  return !paid || payments.some((payment) => payment.pence === pence && Math.abs(daysBetween(payment.day, paid)) <= MOST_MOVED_DAYS);
}

/** They were cancelled, and charged again on another day, so that their price keeps no days any more. */
function lostContracts(
  found: readonly Contract<Paid>[],
  payments: readonly Paid[],
  decided: readonly SubscriptionChoice[],
): Contract<Paid>[] {
  const lost = decided.filter((each) => each.choice === 'cancel' && !found.some((contract) => isAbout(each, contract)));
  const prices = groupBy(without(payments, found), ({ pence }) => pence);
  return [...prices.values()].map(habitOf).filter((contract) => lost.some((choice) => isAbout(choice, contract)));
}

/** None if it isn't watched. */
function describe(contract: Contract<Paid>, choice: SubscriptionChoice | undefined, today: Day): Subscription | null {
  const [charged] = chargedBy(today, [contract]);
  // What was found by itself and is over is nothing to watch.
  if (!charged || choice?.choice === 'remove' || (!choice && hasEnded(charged, today))) return null;
  const { payments } = charged;
  const [latest, first] = [payments[0], payments[payments.length - 1]];
  const cancelled = choice?.choice === 'cancel' ? choice.day : null;
  const lastWanted = cancelled === null ? undefined : payments.find(({ day }) => day <= cancelled);
  const state: SubscriptionState = cancelled === null ? 'tracked' : latest === lastWanted ? 'cancelled' : 'alert';
  return {
    key: String(first.entry.id),
    merchant: latest.entry.name,
    region: latest.entry.region ?? '',
    category: latest.entry.category,
    card: latest.entry.card ?? '',
    state,
    isTracked: state === 'tracked',
    ...STATUS[state],
    transactionId: latest.entry.id ?? 0,
    matchedTransactionIds: contract.payments.map(({ entry }) => entry.id ?? 0),
    occurrenceCount: payments.length,
    averageAmount: fromPence(Math.round(sumOf(payments.map(({ pence }) => pence)) / payments.length)),
    monthlyAmount: hasEnded(charged, today) ? 0 : fromPence(costPerMonth(charged)),
    lastAmount: latest.entry.amount,
    firstSeenDate: first.entry.date,
    lastSeenDate: latest.entry.date,
    lastRenewalDate: state === 'tracked' ? latest.entry.date : '',
    lastCancelledDate: lastWanted?.entry.date ?? (cancelled === null ? '' : formatDay(cancelled)),
  };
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
