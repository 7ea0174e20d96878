import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { addDays, addMonths, formatDay, monthIndexOfDay, parseDay } from '#domain/dates';
import { sumOf } from '#domain/money';
import type { LedgerBook } from '../book';
import { subscriptions, type SubscriptionChoice } from './subscriptions';

const today = 20261230;

/** Payments to one merchant, newest first. */
function bookOf(...payments: [date: string, amount: number, category?: string][]): LedgerBook {
  const months = new Map<number, LedgerEntry[]>();
  for (const [index, [date, amount, category = 'Subscription']] of payments.entries()) {
    const month = monthIndexOfDay(parseDay(date)!);
    const entry = { id: index + 1, ledger: 'Spending', name: 'Orchard', category, region: '', date, amount } as LedgerEntry;
    months.set(month, [...(months.get(month) ?? []), entry]);
  }
  return months as unknown as LedgerBook;
}

const cancelledOn = (day: number): SubscriptionChoice[] => [{ merchant: 'orchard', region: '', choice: 'cancel', day }];

test('two contracts with one merchant are two subscriptions, even if they are paid on one day', () => {
  const book = bookOf(
    ['10/12/2026', 10.99],
    ['10/12/2026', 2.99],
    ['10/11/2026', 10.99],
    ['10/11/2026', 2.99],
    ['10/10/2026', 10.99],
    ['10/10/2026', 2.99],
  );
  expect(subscriptions(book, [], today)).toMatchObject([{ monthlyAmount: 10.99 }, { monthlyAmount: 2.99 }]);
});

test.each([
  ['of the day on which it was cancelled may be why', '01/12/2026', 'cancelled'],
  ['to come is no charge before its day', '10/01/2027', 'cancelled'],
  ['since then raises the alarm', '29/12/2026', 'alert'],
])('a payment %s', (_when, date, state) => {
  const book = bookOf([date, 9.99], ['10/11/2026', 9.99], ['10/10/2026', 9.99]);
  expect(subscriptions(book, cancelledOn(20261201), today)).toMatchObject([{ state, matchedTransactionIds: [1, 2, 3] }]);
});

/** What is paid month after month until the last one, newest first. */
const contract = (date: string, amount: number, length = 8) =>
  Array.from({ length }, (_, index) => [formatDay(addMonths(parseDay(date)!, -index)), amount] as const);

type Payments = readonly (readonly [string, number, string?])[];
const newestFirst = (...all: Payments[]) =>
  all.flat().sort(([one], [other]) => parseDay(other)! - parseDay(one)!) as [string, number, string?][];

test.each<[string, Payments, number]>([
  ['of two contracts on different days, both', newestFirst(contract('20/12/2026', 2.99), contract('23/12/2026', 10.99)), 13.98],
  ['of two insurances, both', newestFirst(contract('02/12/2026', 45), contract('17/12/2026', 20)), 65],
  ['of two contracts in their first days, both', newestFirst([['20/12/2026', 2.99]], [['23/12/2026', 10.99]]), 13.98],
  ['of two in a young ledger, both', newestFirst(contract('20/12/2026', 2.99, 3), contract('23/12/2026', 10.99, 3)), 13.98],
  [
    'of a first bill for part of a month and the next one, their mean',
    [
      ['14/12/2026', 36],
      ['14/11/2026', 21.4],
    ],
    28.7,
  ],
  [
    'of a price that rose with the second payment, the new one',
    newestFirst([['08/12/2026', 12.99, 'Subscription']], [['08/11/2026', 10.99, 'Subscription']]),
    12.99,
  ],
  ['of two insurances in a young ledger, both', newestFirst(contract('02/12/2026', 45, 2), contract('17/12/2026', 20, 2)), 65],
  ['of rent, not the repair in between', newestFirst(contract('01/12/2026', 950), [['17/11/2026', 80]]), 950],
  ['of a year’s price in place of the monthly one, a twelfth', newestFirst([['05/12/2026', 99]], contract('05/11/2026', 9.99)), 8.25],
  ['of what is paid by the year beside it, a twelfth too', newestFirst(contract('05/12/2026', 9.99), [['20/10/2026', 95]]), 17.91],
  [
    'of two that a weekend brought together, both',
    newestFirst(contract('07/12/2026', 2.99, 5), contract('07/12/2026', 10.99, 1), contract('09/11/2026', 10.99, 4)),
    13.98,
  ],
  [
    'of a shop’s subscription, not the shopping',
    newestFirst(
      contract('12/12/2026', 8.99),
      [4, 9, 11, 25].flatMap((day) =>
        [1, 7, 10, 11].map((month) => [`${day}/${month}/2026`.replace(/\b\d\b/g, '0$&'), day * 7.3, 'Home'] as const),
      ),
    ),
    8.99,
  ],
  [
    'of what comes every four weeks, a thirteenth more than by the month',
    Array.from({ length: 8 }, (_, index) => [formatDay(addDays(20261218, -28 * index)), 1000] as const),
    1083.33,
  ],
])('counts by the month %s', (_what, payments, monthlyAmount) => {
  const items = subscriptions(bookOf(...(payments as [string, number, string?][])), [], today);
  expect(sumOf(items.map((item) => item.monthlyAmount))).toBeCloseTo(monthlyAmount);
});

const phones = (...payments: [string, number][]) =>
  newestFirst(contract('10/11/2026', 20, 5), contract('20/11/2026', 9), payments).map(([date, amount]) => [date, amount, 'Phone'] as const);

test.each<[string, Payments, string[]]>([
  ['again on another day', phones(['28/11/2026', 20]), ['20 alert', '9 tracked']],
  ['nothing more', phones(), ['9 tracked', '20 cancelled']],
  ['for something else', phones(['28/11/2026', 31]), ['9 tracked', '20 cancelled']],
  ['more for the other one', phones(['28/12/2026', 11]), ['9 tracked', '20 cancelled']],
])('one of two contracts is cancelled, and its merchant charges %s', (_what, payments, expected) => {
  const choices = [{ ...cancelledOn(20261115)[0], paid: 20261110, pence: 2000 }];
  const items = subscriptions(bookOf(...(payments as [string, number, string][])), choices, today);
  expect(items.map(({ lastAmount, state }) => `${lastAmount} ${state}`)).toEqual(expected);
});

test('a chemist’s bill each month is shopping, and so are three coffees on Mondays; a gym’s isn’t, nor gas, nor the week’s rent', () => {
  const monthly = (category: string, ...sums: number[]) =>
    bookOf(...sums.map((amount, index) => [formatDay(addMonths(20261210, -index)), amount, category] as [string, number, string]));
  const weekly = (category: string, ...sums: number[]) =>
    bookOf(...sums.map((amount, index) => [formatDay(addDays(20261214, -7 * index)), amount, category] as [string, number, string]));
  const count = (book: ReturnType<typeof bookOf>) => subscriptions(book, [], today, ['Health']).length;
  expect([
    count(monthly('Health', 15.3, 31.2, 8.9, 22.4)),
    count(monthly('Health', 29.99, 29.99, 27.99, 27.99)),
    count(monthly('Gas', 15.3, 31.2, 8.9, 22.4)),
    count(weekly('Health', 3.95, 4.15, 3.95)),
    count(weekly('Rent', 175, 175, 175)),
  ]).toEqual([0, 1, 1, 0, 1]);
});

test('who cancels one of three contracts, and then another one, keeps the third', () => {
  const book = bookOf(...newestFirst(contract('20/12/2026', 2.99), contract('23/11/2026', 10.99), contract('05/12/2026', 8.99)));
  const [first] = cancelledOn(20261125);
  const choices = [
    { ...first, paid: 20261123, pence: 1099 },
    { ...first, day: 20261201, paid: 20261105, pence: 899 },
  ];
  expect(subscriptions(book, choices, today)).toMatchObject([
    { state: 'tracked', monthlyAmount: 2.99 },
    { state: 'alert', monthlyAmount: 8.99 },
    { state: 'cancelled', monthlyAmount: 10.99 },
  ]);
});

test('two contracts stay in the list between their first payments and the next', () => {
  const book = bookOf(['23/12/2026', 10.99], ['20/12/2026', 2.99]);
  expect(subscriptions(book, [], 20270118)).toMatchObject([{ monthlyAmount: 13.98 }]);
});
