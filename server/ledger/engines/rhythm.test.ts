import { expect, test } from 'vitest';
import { addDays, addMonths, type Day } from '#domain/dates';
import { hasEnded, isRecurring, paidPerMonth, paymentsPerMonth } from './rhythm';

const last = 20260131;
const every = (step: (day: Day, count: number) => Day, amounts: number[]) =>
  amounts.map((pence, index) => ({ day: step(last, -index), pence }));
const months = (count: number) => (day: Day, index: number) => addMonths(day, index * count);
const days = (count: number) => (day: Day, index: number) => addDays(day, index * count);
const payOn = (...paidOn: Day[]) => paidOn.map((day) => ({ day, pence: 1199 }));

test.each([
  ['monthly, dearer since', every(months(1), [1199, 1199, 1099]), true, 1],
  ['weekly', every(days(7), [500, 500, 500, 500]), true, 52 / 12],
  ['yearly', every(months(12), [12_000, 12_000, 11_000]), true, 1 / 12],
  ['monthly, and much dearer since', every(months(1), [1999, 1199, 1199, 1199]), true, 1],
  [
    'monthly, with a pause',
    [...every(months(1), [1199, 1199]), { day: 20251001, pence: 1199 }, ...payOn(20250901, 20250801, 20250701)],
    true,
    1,
  ],
  ['monthly, but any amount', every(months(1), [1199, 4000, 800]), false, 1],
  ['twice', every(months(1), [1199, 1199]), false, 1],
  ['now and then', [...every(months(1), [500, 500]), { day: 20250601, pence: 500 }], false, null],
])('%s', (_what, payments, isFound, perMonth) => {
  expect(isRecurring(payments)).toBe(isFound);
  if (perMonth !== null) expect(paymentsPerMonth(payments)).toBeCloseTo(perMonth);
});

test('what has not been paid for long has ended, each by its own rhythm', () => {
  const [monthly, yearly] = [every(months(1), [500, 500, 500]), every(months(12), [500, 500, 500])];
  expect([hasEnded(monthly, 20260310), hasEnded(monthly, 20260420), hasEnded(yearly, 20261231)]).toEqual([false, true, false]);
});

test.each([
  ['a price that was raised', every(months(1), [1199, 999, 999, 999]), 1199],
  ['the same bill, used more or less', every(months(1), [1200, 900, 600]), 900],
  ['a price by the year, raised since', every(months(12), [12_000, 11_000]), 1000],
])('counts by the month: %s', (_what, payments, pence) => expect(paidPerMonth(payments)).toBe(pence));
