import { expect, test } from 'vitest';
import { addDays, addMonths, type Day } from '#domain/dates';
import { hasEnded, isRecurring, paymentsPerMonth } from './rhythm';

const last = 20260131;
const every = (step: (day: Day, count: number) => Day, amounts: number[]) =>
  amounts.map((pence, index) => ({ day: step(last, -index), pence }));
const months = (count: number) => (day: Day, index: number) => addMonths(day, index * count);
const days = (count: number) => (day: Day, index: number) => addDays(day, index * count);

test.each([
  ['monthly, dearer since', every(months(1), [1199, 1199, 1099]), true, 1],
  ['weekly', every(days(7), [500, 500, 500, 500]), true, 52 / 12],
  ['yearly', every(months(12), [12_000, 12_000, 11_000]), true, 1 / 12],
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
