import { expect, test } from 'vitest';
import {
  addDays,
  addMonths,
  dateOf,
  daysBetween,
  firstDayOfMonth,
  formatDay,
  isWeekend,
  lastDayOfPreviousMonth,
  makeDay,
  weekdayOf,
  type Day,
} from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { sumOf, toPence, type Pence } from '#domain/money';
import { bindBook } from '#server/ledger/book';
import { forecastMonth } from './forecast';

const fixed = ['Rent', 'Utilities', 'Phone'];
const irregular = ['Travel'];
const categories = [...fixed, 'Groceries', 'Coffee', 'Transport', ...irregular];

type Payment = LedgerEntry & { day: Day; ledger: 'Spending' | 'Income' };

function payment(day: Day, category: string, amount: number): Payment {
  return { day, ledger: 'Spending', name: category, date: formatDay(day), amount, category };
}

/** A date, from which a weekend moves it on or back, or a number of days. */
type Rent = { on: number; moves?: 1 | -1 } | { every: number };

/** Bills and the travel card are booked on the next working day; the shopping has its weekday, and coffee is for the way to work. */
function household(from: Day, months: number, rent: Rent = { on: 1 }): Payment[] {
  const rows: Payment[] = [{ ...payment(from, 'baseline', 900), ledger: 'Income', name: 'baseline' }];
  const end = addMonths(firstDayOfMonth(from), months);
  for (let first = firstDayOfMonth(from); first < end; first = addMonths(first, 1)) {
    const due: [date: number, category: string, amount: number][] = [
      ...('on' in rent ? [[rent.on, 'Rent', 850] as [number, string, number]] : []),
      [1, 'Transport', 160],
      [3, 'Utilities', 95],
      [20, 'Phone', 28],
    ];
    for (const [date, category, amount] of due) {
      let day = Math.min(addDays(first, date - 1), lastDayOfPreviousMonth(addMonths(first, 1)));
      while (isWeekend(day)) day = addDays(day, category === 'Rent' && 'on' in rent ? (rent.moves ?? 1) : 1);
      rows.push(payment(day, category, amount));
    }
  }
  for (let day = from; day < end; day = addDays(day, 1)) {
    if (weekdayOf(day) === from % 7) rows.push(payment(day, 'Groceries', 45));
    if (!isWeekend(day)) rows.push(payment(day, 'Coffee', 3.4));
    if ('every' in rent && daysBetween(from, day) % rent.every === 4) rows.push(payment(day, 'Rent', 30 * rent.every));
  }
  return rows.filter(({ day }) => day >= from);
}

/** By the end of the month, as it looks on a day on which nobody knows what will be spent later. */
function expectedOn(today: Day, rows: readonly Payment[]): Pence | undefined {
  const lastDate = dateOf(lastDayOfPreviousMonth(addMonths(today, 1)));
  const book = bindBook(rows.filter(({ day }) => day <= today).sort((one, other) => other.day - one.day));
  return forecastMonth({ book, plan: {}, today, fixed, irregular }, categories, lastDate)?.course.at(-1) ?? undefined;
}

const spentIn = (first: Day, rows: readonly Payment[]): Pence =>
  sumOf(rows.filter(({ day, ledger }) => ledger === 'Spending' && firstDayOfMonth(day) === first).map(({ amount }) => toPence(amount)));

test.each([
  ['on the 1st', 1, [0, 1, 2, 9]],
  ['in the middle of a month', 14, [1, 2, 9]],
  ['at its end', 28, [1, 2, 9]],
])(
  'whoever begins %s is told each month’s end on every day to within a tenth, whatever weekday the rent is due on',
  (_when, date, months) => {
    for (let start = 1; start <= 12; start++) {
      const from = makeDay(2026, start, date);
      const rows = household(from, 10);
      for (const month of months) {
        const first = addMonths(firstDayOfMonth(from), month);
        const end = spentIn(first, rows);
        // Until the ledger knows a month from its first day to its last, it has to see a week of this one, and two in all.
        const isKnown = month > (date === 1 ? 0 : 1);
        for (
          let today = isKnown ? first : Math.max(addDays(first, 6), addDays(from, 13));
          firstDayOfMonth(today) === first;
          today = addDays(today, 1)
        ) {
          const miss = Math.abs(expectedOn(today, rows)! - end) / end;
          expect(miss, `from ${from}, on ${today}`).toBeLessThan(0.1);
        }
      }
    }
  },
);

test.each<[string, Rent]>([
  ['on the 30th', { on: 30 }],
  ['on the last day of each month', { on: 31 }],
  ['by the last working day of each month', { on: 31, moves: -1 }],
  ['every week', { every: 7 }],
  ['every four weeks', { every: 28 }],
])('rent that is due %s is expected in the month in which it comes, though another has two of them or none', (_when, rent) => {
  const rows = household(20260105, 12, rent);
  for (let today = 20260601; today <= 20261231; today = addDays(today, 1)) {
    const end = spentIn(firstDayOfMonth(today), rows);
    expect(Math.abs(expectedOn(today, rows)! - end), `on ${today}`).toBeLessThan(100_00);
  }
});

test('who moves has one rent, from its second payment on', () => {
  const old = [20260201, 20260301, 20260401, 20260501, 20260601].map((day) => payment(day, 'Rent', 850));
  const rows = [...old, ...[20260615, 20260715].map((day) => ({ ...payment(day, 'Rent', 900), name: 'New rent' }))];
  expect([20260720, 20260801, 20260901].map((today) => expectedOn(today, rows))).toEqual([90_000, 90_000, 90_000]);
});

test('a quarterly bill is expected in the month in which it is due', () => {
  const rows = [20260115, 20260415, 20260715, 20261015].map((day) => payment(day, 'Utilities', 120));
  expect([20260901, 20261001].map((today) => expectedOn(today, rows))).toEqual([0, 12_000]);
});

test('a flight isn’t expected once more, while travelling each month is', () => {
  const rows = household(20260101, 3);
  const flights = [20260121, 20260221].map((day) => payment(day, 'Travel', 850.2));
  const more = (today: Day, count: number) => expectedOn(today, [...rows, ...flights.slice(0, count)])! - expectedOn(today, rows)!;
  expect([more(20260219, 1), more(20260319, 1), more(20260319, 2)]).toEqual([0, 0, 85_020]);
});

test.each<[string, Day, Payment[], number]>([
  ['an unusual bill is no other one’s', 20260612, [payment(20260612, 'Utilities', 400)], 400],
  ['rent that is two days late is still to come', 20260603, [], 0],
  ['rent that isn’t paid any more is believed in the second week', 20260607, [], -850],
])('%s', (_what, today, more, change) => {
  const rows = household(20260101, 6);
  const without = rows.filter(({ day, category }) => day < 20260601 || category !== 'Rent' || more.length > 0);
  const usual = expectedOn(today, rows)!;
  expect(expectedOn(today, [...without, ...more])! - usual).toBeCloseTo(change * 100, -3);
});
