import { expect, test } from 'vitest';
import { addDays, addMonths, isWeekend, type Day } from '#domain/dates';
import { hasEnded } from './contractSteps';
import { contractsOf, costPerMonth, type Payment } from './contracts';

const last = 20260131;

/** Newest first, until the last one, each on the next working day. */
function paid(amounts: readonly number[], step: (day: Day, count: number) => Day = addMonths, until: Day = last): Payment[] {
  return amounts.map((pence, index) => {
    let day = step(until, -index);
    while (isWeekend(day)) day = addDays(day, 1);
    return { day, pence };
  });
}

const everyMonths = (count: number) => (day: Day, index: number) => addMonths(day, index * count);
const everyDays = (count: number) => (day: Day, index: number) => addDays(day, index * count);
const times = (count: number, pence: number): number[] => Array.from({ length: count }, () => pence);
const together = (...all: Payment[][]): Payment[] => all.flat().sort((one, other) => other.day - one.day);

test.each<[string, Payment[], number[]]>([
  ['monthly, dearer since', paid([1199, 1199, 1099]), [1199]],
  ['monthly, and much dearer since', paid([1999, 1199, 1199, 1199, 1199]), [1999]],
  ['monthly, dearer once', paid([2000, 2750, 2000, 2000, 2000]), [2000]],
  ['monthly, with a pause', paid([1199, 1199, 1199, 1199, 1199, 1199]).toSpliced(2, 1), [1199]],
  [
    'monthly, once nine days late',
    paid(times(9, 95_000)).map((one, index) => (index === 2 ? { ...one, day: addDays(one.day, 9) } : one)),
    [95_000],
  ],
  ['monthly, another amount each time', paid([9000, 7000, 6000, 8000, 10_000]), [8000]],
  ['monthly, and much dearer in winter', paid([14_000, 9000, 4000, 3000, 6000, 12_000]), [8000]],
  ['weekly', paid(times(4, 500), everyDays(7)), [2167]],
  ['every four weeks', paid(times(5, 1200), everyDays(28)), [1300]],
  ['every eight weeks', paid(times(4, 1500), everyDays(56)), [813]],
  ['every other month', paid(times(4, 6200), everyMonths(2)), [3100]],
  ['yearly, dearer since', paid([12_000, 11_000, 11_000], everyMonths(12)), [1000]],
  ['two cars insured with one company', together(paid(times(6, 4520)), paid(times(6, 6175), addMonths, 20260115)), [4520, 6175]],
  ['two of one price on one day', together(paid(times(4, 1800)), paid(times(4, 1800))), [1800, 1800]],
  ['three of one price on one day, dearer since', together(...[1, 2, 3].map(() => paid([1944, 1800, 1800, 1800]))), [1944, 1944, 1944]],
  [
    'two of one price, both dearer since last month',
    together(...[20250512, 20250505].map((until) => paid([1124, 1124, 1060, 1060, 1060, 1060], addMonths, until))),
    [1124, 1124],
  ],
  [
    'two of one price, one of them kept by Christmas',
    together(
      paid(times(9, 5900), addMonths, 20260302),
      paid(times(7, 5900), addMonths, 20260225).map((one) => (one.day === 20251225 ? { ...one, day: 20251229 } : one)),
    ),
    [5900, 5900],
  ],
  [
    'two of one price, at the month’s beginning and end',
    together(paid(times(13, 1000), addMonths, 20260103), paid(times(13, 1000), addMonths, 20260127)),
    [1000, 1000],
  ],
  ['rent, and a deposit as much as that', together(paid(times(5, 95_000)), [{ day: 20250910, pence: 95_000 }]), [95_000]],
  ['a childminder by the week, for some hours more or less', paid([5000, 7000, 5000, 8000, 6000, 7000], everyDays(7)), [27_444]],
  ['a cleaner by the week, dearer three times', paid([4500, 6000, 6000, 6000, 4500, 4500, 4500, 4500], everyDays(7)), [19_500]],
  ['rent in halves', together(paid(times(6, 47_500)), paid(times(6, 47_500), addMonths, 20260115)), [47_500, 47_500]],
  [
    'rent in halves a week apart',
    together(paid(times(9, 47_500), addMonths, 20251001), paid(times(8, 47_500), addMonths, 20250908)),
    [47_500, 47_500],
  ],
  [
    'what ended, not carried on by shopping',
    together(paid(times(8, 1250), addMonths, 20250731), [
      { day: 20260130, pence: 1180 },
      { day: 20251118, pence: 6420 },
    ]),
    [1250],
  ],
  ['rent and a repair', together(paid(times(6, 95_000)), [{ day: 20251117, pence: 8000 }]), [95_000]],
  [
    'a telephone from where one shops',
    together(paid(times(6, 1250)), paid([3120, 780, 5410, 2265, 990, 4385, 1710], everyDays(11))),
    [1250],
  ],
  [
    'a subscription from where one buys things of the same price',
    together(
      paid(times(6, 899)),
      [20260112, 20251219, 20251109, 20251103].map((day) => ({ day, pence: 899, category: 'Home' })),
    ),
    [899],
  ],
  [
    'what one buys on each summer’s holiday, for the same sum thrice',
    together(paid(times(3, 1600), everyMonths(12)), paid([2100, 5600, 3150, 4400], everyMonths(12), 20260203)),
    [],
  ],
  ['the week’s shopping', paid([8120, 6460, 9910, 7035, 8800, 12_020, 6300, 9045], everyDays(7)), []],
  ['a cleaner every other week, for about as much', paid([6120, 5850, 6000, 6340, 5700, 6230], everyDays(14)), [13_087]],
  [
    'a bakery, where one price happens to come monthly',
    [
      { day: 20260129, pence: 485 },
      { day: 20260117, pence: 395 },
      { day: 20260108, pence: 535 },
      { day: 20251230, pence: 485 },
      { day: 20251213, pence: 620 },
      { day: 20251128, pence: 485 },
      { day: 20251119, pence: 310 },
    ],
    [],
  ],
  ['now and then', paid([500, 500, 500, 500], everyDays(19)), []],
  ['monthly, but any amount', paid([1199, 4000, 800]), []],
  ['twice', paid([1199, 1199]), []],
])('finds what is paid again and again: %s', (_what, payments, perMonth) => {
  expect(
    contractsOf(payments)
      .map(costPerMonth)
      .sort((one, other) => one - other),
  ).toEqual(perMonth);
});

test('what has not been paid for long has ended, each by its own step', () => {
  const [[monthly], [yearly]] = [contractsOf(paid(times(3, 500))), contractsOf(paid(times(3, 500), everyMonths(12)))];
  expect([hasEnded(monthly, 20260310), hasEnded(monthly, 20260420), hasEnded(yearly, 20261231)]).toEqual([false, true, false]);
});
