import { expect, test } from 'vitest';
import { addDays, addMonths, lastDayOfPreviousMonth } from '#domain/dates';
import type { Loan } from './agreement';
import { knowLoan, loanFigures } from './figures';
import { loanSchedule, outstandingOn, type LoanPaymentRecord } from './schedule';
import { loanState } from './state';

const car: Loan = {
  id: 1,
  name: 'Car',
  pence: 1_000_000,
  depositPence: 0,
  overpaymentMode: 'REDUCE_TERM',
  phases: [{ id: 1, startDay: 20240115, months: 12, periods: [{ rate: 0.05 }] }],
};
const paid = (months: number, pence: number): LoanPaymentRecord[] =>
  Array.from({ length: months }, (_, index) => ({ day: addMonths(20240201, index), pence }));

/** The lender asks for 856.07 a month. */
test.each<[string, number[], number]>([
  ['in halves', [42_804, 42_804], 85_608],
  ['twice, after a month without', [85_608, 85_608], 85_608],
  ['with some more beside it', [85_608, 10_000], 85_608],
  ['once, and higher', [90_000], 90_000],
])('an instalment paid %s tells what the next ones will be', (_how, amounts, next) => {
  const payments = amounts.map((pence, index) => ({ day: 20240205 + index, pence }));
  expect(loanSchedule(car, payments, 20240220)[2].paid).toBe(next);
});

test.each([
  ['on the 26th and the 11th', [15, 15, 14, 16], [856.08, '2025-02']],
  ['every other week, which makes two more a year,', [14, 14, 14, 14, 14], [927.42, '2025-01']],
  ['every other week, and once two of them together,', [14, 14, 28, 14, 14], [927.42, '2025-01']],
  ['every other week, and two of them together just now,', [14, 14, 14, 14, 28], [927.42, '2025-01']],
])('whoever pays half an instalment %s ends the loan in time, also if the first half was alone in its month', (_when, gaps, expected) => {
  const days = gaps.reduce((known, gap) => [...known, addDays(known.at(-1)!, gap)], [20240226]);
  const payments = days.map((day, index) => ({ day, pence: gaps[index - 1] === 28 ? 85_608 : 42_804 }));
  const { summary } = loanFigures([knowLoan(car, payments, 20240520)], 20240520);
  expect([summary.currentMonthlyPayment, summary.projectedPayoffDate]).toEqual(expected);
});

test.each<[string, LoanPaymentRecord[], number, object]>([
  ['before it starts', [], 20240114, { status: 'upcoming', currentOutstandingBalance: 0 }],
  ['on its first day', [], 20240115, { status: 'active', currentOutstandingBalance: 10_000 }],
  ['after a month nobody recorded', [], 20240314, { status: 'active', currentOutstandingBalance: 9185.59 }],
  ['when the next instalment is due, with its interest', [], 20240315, { currentOutstandingBalance: 9223.86 }],
  ['whose instalment came before its day', paid(2, 85_608), 20240301, { currentOutstandingBalance: 8367.78 }],
  ['with an instalment recorded this month', paid(1, 85_608), 20240202, { currentOutstandingBalance: 9185.59 }],
  ['after its end without any record', [], 20250201, { status: 'archived', completedDate: '15/01/2025', currentOutstandingBalance: 0 }],
  [
    'after the last instalment, which is a little less',
    [...paid(11, 85_608), { day: 20250102, pence: 85_570 }],
    20250103,
    { status: 'archived', completedDate: '02/01/2025' },
  ],
  ['paid off early', [{ day: 20240310, pence: 950_000 }], 20240310, { status: 'archived', completedDate: '10/03/2024' }],
  ['half a year behind at its end', paid(12, 42_804), 20250301, { status: 'overdue', isArchived: false }],
])('a loan %s', (_when, payments, today, state) => {
  expect(loanState(car, payments, today)).toMatchObject(state);
});

test('a loan whose first instalment comes in its second month has all of them', () => {
  const loan = { ...car, pence: 120_000, phases: [{ id: 1, startDay: 20250920, months: 12, periods: [{ rate: 0 }] }] };
  const on = (today: number, count: number) => {
    const payments = Array.from({ length: count }, (_, index) => ({ day: addMonths(20251103, index), pence: 10_000 }));
    const { status, currentOutstandingBalance } = loanState(loan, payments, today);
    return [status, currentOutstandingBalance];
  };
  expect(on(20251103, 1)).toEqual(['active', 1100]);
  expect(on(20261001, 11), 'the last one is due on the 3rd').toEqual(['active', 100]);
  expect(on(20261101, 11), 'the last one missed').toEqual(['overdue', 100]);
  expect(on(20261003, 12)).toEqual(['archived', 0]);
});

/** £1,200.00 at 0 %, due on the last of each month; 31 January and 28 February 2026 are Saturdays. */
const monthsEnd: Loan = { ...car, pence: 120_000, phases: [{ id: 1, startDay: 20251130, months: 12, periods: [{ rate: 0 }] }] };
const instalments = [
  20251231, 20260202, 20260302, 20260331, 20260430, 20260601, 20260630, 20260731, 20260901, 20260930, 20261102, 20261130,
];

test('an instalment that a weekend moves into the next month counts for the one in which it was due', () => {
  const on = (today: number, count: number) => {
    const payments = instalments.slice(0, count).map((day) => ({ day, pence: 10_000 }));
    const schedule = loanSchedule(monthsEnd, payments, today);
    const { status, completedDate } = loanState(monthsEnd, payments, today);
    const owedBefore = outstandingOn(monthsEnd, payments, schedule, lastDayOfPreviousMonth(today));
    return [status, outstandingOn(monthsEnd, payments, schedule, today), owedBefore, schedule.length - 1, completedDate];
  };
  expect(on(20260201, 1), 'on its way').toEqual(['active', 110_000, 110_000, 12, null]);
  expect(on(20260202, 2), 'booked').toEqual(['active', 100_000, 110_000, 12, null]);
  expect(on(20260206, 1), 'missed').toEqual(['active', 110_000, 110_000, 13, null]);
  expect(on(20261201, 11), 'the last one on its way').toEqual(['active', 10_000, 10_000, 12, null]);
  expect(on(20261206, 11), 'the last one missed').toEqual(['overdue', 10_000, 10_000, 13, null]);
  expect(on(20261201, 12), 'all paid').toEqual(['archived', 0, 0, 12, '30/11/2026']);
});

test('a loan that was entered later is not overdue before the date on which it is paid', () => {
  const loan = { ...car, pence: 120_000, phases: [{ id: 1, startDay: 20240110, months: 12, periods: [{ rate: 0 }] }] };
  const payments = Array.from({ length: 8 }, (_, index) => ({ day: addMonths(20240528, index), pence: 10_000 }));
  const on = (today: number) => loanState(loan, payments, today).status;
  expect([on(20250127), on(20250203)]).toEqual(['active', 'overdue']);
});

test('while February’s instalment is on its way in March, all figures wait for it', () => {
  const loan = { ...car, phases: [{ ...car.phases[0], startDay: 20260131 }] };
  const on = (today: number) => {
    const { remainingMonths, summary } = loanFigures([knowLoan(loan, [], today)], today);
    return [remainingMonths, summary.interestAccruedToDate, summary.currentOutstandingBalance];
  };
  expect(on(20260301)).toEqual([12, 41.67, 10_041.67]);
  expect(on(20260306)).toEqual([11, 41.67, 9185.59]);
});

test('what was due before a running loan was entered counts as paid, and nothing changes until the next instalment', () => {
  const phases = [{ id: 1, startDay: 20250105, months: 60, periods: [{ rate: 0.069 }] }];
  const on = (enteredDay: number, today: number, payments: LoanPaymentRecord[] = []) =>
    loanState({ ...car, pence: 1_315_000, phases, enteredDay }, payments, today).currentOutstandingBalance;
  expect([20270131, 20270201, 20270204].map((today) => on(20270131, today))).toEqual([8425.26, 8425.26, 8425.26]);
  expect(on(20270131, 20270205), 'due, but not recorded').toBe(8473.71);
  expect(on(20270131, 20270205, [{ day: 20270205, pence: 25_977 }])).toBe(8213.94);
  expect(on(20270220, 20270220)).toBe(8213.94);
  expect(on(20270220, 20270220, [{ day: 20270205, pence: 25_977 }]), 'typed all the same').toBe(8213.94);
  expect(on(20270204, 20270204), 'entered before it was due').toBe(8425.26);
  expect(on(20250205, 20250305, [{ day: 20250305, pence: 25_977 }]), 'entered when its first one was due').toBe(12_780.62);
});
