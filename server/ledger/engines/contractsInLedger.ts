import { daysBetween, parseDay, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import { normaliseName } from '#domain/merchants';
import { toPence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { MONTH_DAYS, everyDays, stepOf } from './contractSteps';
import { contractsOf, isSubscription, without, type Contract, type Payment } from './contracts';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

export interface Paid extends Payment {
  entry: LedgerEntry;
  /** By its key. */
  merchant: string;
}

export const merchantKey = (name: string, region = ''): string => `${normaliseName(name)}\n${region}`;

/** Instalments end by themselves, and a brokerage's rows are no merchant's. */
function canRecur(entry: LedgerEntry): boolean {
  return kindRules[entry.ledger].account === 'purchase' && !entry.dpa && !entry.brokerage;
}

const paymentsOfMonth = remembered((rows: LedgerMonth): Paid[] =>
  rows.filter(canRecur).map((entry) => ({
    entry,
    merchant: merchantKey(entry.name, entry.region),
    day: parseDay(entry.date)!,
    pence: toPence(entry.amount),
    category: entry.category,
  })),
);

/** Newest payment first. */
export const paymentsByMerchant = remembered((book: LedgerBook) => {
  const payments = monthsOf(book).flatMap((month) => paymentsOfMonth(book.get(month)!));
  return groupBy(payments, ({ merchant }) => merchant);
});

export const contractsByMerchant = remembered((book: LedgerBook) => {
  const merchants = new Map<string, Contract<Paid>[]>();
  for (const [key, payments] of paymentsByMerchant(book)) {
    const contracts = contractsOf(payments);
    const named = without(payments, contracts).filter(isSubscription);
    merchants.set(key, [...contracts, ...subscriptionsOf(named)]);
  }
  return merchants;
});

/** The user calls these payments subscriptions: two are enough, even if their days tell nothing yet. */
function subscriptionsOf(payments: readonly Paid[]): Contract<Paid>[] {
  const contracts = contractsOf(payments, 2);
  return contracts.length === 0 && payments.length >= 2 ? [habitOf(payments)] : contracts;
}

/** Payments that go on as often as they came. */
export function habitOf(payments: readonly Paid[]): Contract<Paid> {
  const days = daysBetween(payments.at(-1)!.day, payments[0].day) / Math.max(1, payments.length - 1);
  // A month is expected to bring no more of them than came in all.
  return { payments, step: stepOf(payments) ?? everyDays(Math.max(days, MONTH_DAYS / payments.length)) };
}

/** What is entered ahead hasn't been charged yet. */
export function chargedBy(today: Day, contracts: readonly Contract<Paid>[]): Contract<Paid>[] {
  return contracts
    .map((contract) => ({ ...contract, payments: contract.payments.filter(({ day }) => day <= today) }))
    .filter(({ payments }) => payments.length > 0);
}

/** What may be paid again. Two payments a month apart are enough for that: who moves has a new rent at once. */
export const expectedContracts = remembered((book: LedgerBook) =>
  [...contractsByMerchant(book)].flatMap(([merchant, found]) =>
    found.length > 0 ? found : contractsOf(paymentsByMerchant(book).get(merchant)!, 2).filter(({ step }) => step.months === 1),
  ),
);
