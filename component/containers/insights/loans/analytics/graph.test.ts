import { expect, test } from 'vitest';
import { emptyLoans } from '#core/state/emptyLoans';
import { FinancialState } from '#core/state/financialState';
import type { LoanScheduleEntry, RateStructure } from '#domain/loans';
import { describeMonth } from '../chart/loanTooltip';
import { fitPayments, paymentAxisBounds } from '../chart/paymentAxis';
import { buildInterestRateMarkers, buildLoanGraphMarkers } from './graphMarkers';
import { buildLoanGraphModel } from './graphModel';
import { loanGraphSummary } from './graphSummary';
import { loanMetrics } from './metricsList';
import { formatPayoffDelta } from './months';

const entries = (first: number, balances: number[], payment: number, interest = 0): LoanScheduleEntry[] =>
  balances.map((remainingBalance, index) => ({
    date: `2026-${String(first + index).padStart(2, '0')}`,
    remainingBalance,
    totalPayment: index === 0 ? 0 : payment,
    totalPrincipal: index === 0 ? 0 : payment - interest,
    totalInterest: index === 0 ? 0 : interest,
    totalCapitalisedInterest: 0,
    isNegAmort: false,
  }));

test('sets a loan beside its plan, month by month', () => {
  const model = buildLoanGraphModel(entries(1, [300, 150, 0], 150, 1), entries(1, [300, 200, 100, 0], 100, 2), 1);
  expect(model).toMatchObject({ labels: ['Jan 26', 'Feb 26', 'Mar 26', 'Apr 26'], payoffDeltaMonths: 1, showScheduledComparison: true });
  expect(describeMonth(model, 1)).toEqual([
    'Ahead of schedule: £50.00',
    'Extra paid: £50.00',
    'Interest saved to date: £1.00',
    'Marker: current month',
  ]);
  expect(buildLoanGraphMarkers(model, []).map(({ label, month }) => `${label} ${month}`)).toEqual(['Now 1', 'Plan 3', 'Paid 2']);
});

test.each<[string, RateStructure[], string[]]>([
  [
    'two stages',
    [{ startDate: '10/01/2025', endDate: '10/01/2050', periods: [{ rate: 0.05, length: 24 }, { rate: 0.035 }] }],
    ['0 5.00%', '24 3.50%'],
  ],
  [
    'a refinance within the first stage',
    [
      { startDate: '10/01/2025', endDate: '05/07/2025', periods: [{ rate: 0.05, length: 24 }, { rate: 0.035 }] },
      { startDate: '05/07/2025', endDate: '05/07/2030', periods: [{ rate: 0.02 }] },
    ],
    ['0 5.00%', '6 2.00%'],
  ],
  [
    'two refinances in one month',
    [
      { startDate: '10/01/2025', endDate: '05/07/2025', periods: [{ rate: 0.05 }] },
      { startDate: '05/07/2025', endDate: '20/07/2025', periods: [{ rate: 0.03 }] },
      { startDate: '20/07/2025', endDate: '05/07/2030', periods: [{ rate: 0.02 }] },
    ],
    ['0 5.00%', '6 2.00%'],
  ],
  ['no interest', [{ startDate: '10/01/2025', endDate: '10/01/2026', periods: [{ rate: 0 }] }], []],
])('marks where rates change: %s', (_what, structures, marks) => {
  expect(buildInterestRateMarkers(structures).map(({ month, label }) => `${month} ${label}`)).toEqual(marks);
});

test('the axis of payments has round steps, and leaves a last lump sum out', () => {
  expect(paymentAxisBounds([1234.56])).toEqual({ max: 1400, min: 0, stepSize: 200 });
  expect(paymentAxisBounds([0])).toEqual({ max: 100, min: 0, stepSize: 20 });
  expect(paymentAxisBounds([-80])).toMatchObject({ max: 0, min: -100 });
  expect(fitPayments([[100, 100, 1000]], 2).max).toBeLessThan(200);
  expect(fitPayments([[100, 100, 300]], 2).max).toBeGreaterThan(300);
});

test.each([
  [14, '1 y, 2 mo earlier'],
  [-3, '3 mo later'],
  [0, 'On schedule'],
  [null, 'Unresolved'],
])('a payoff %s months before the plan reads "%s"', (months, text) => {
  expect(formatPayoffDelta(months)).toBe(text);
});

test('of a loan that its payments never clear, nothing is told that only its end could tell', () => {
  const countUnresolved = (projectedPayoffDate: string | null, balances: number[]): number[] => {
    const SUMMARY = { ...emptyLoans.metrics.SUMMARY, currentOutstandingBalance: 300, projectedPayoffDate };
    const metrics = loanMetrics({ ...FinancialState.LOANS, METRICS: { ...emptyLoans.metrics, SUMMARY } });
    const summary = loanGraphSummary(buildLoanGraphModel(entries(1, balances, 1, 1), entries(1, [300, 0], 300), 1), -8640);
    return [metrics, summary].map((markup) => String(markup).split('>Unresolved<').length - 1);
  };
  expect([countUnresolved(null, [300, 300]), countUnresolved('2026-02', [300, 0])]).toEqual([
    [4, 2],
    [0, 0],
  ]);
});

test('a new loan is never a debt of "0.00×" its equity', () => {
  const ratio = (loanToEquity: number) => {
    const LE_RATIO = { balance: 12_000, principal: 12_000, loanToValue: 1, loanToEquity };
    const text = String(loanMetrics({ ...FinancialState.LOANS, METRICS: { ...emptyLoans.metrics, LE_RATIO } }));
    return /Debt-to-Equity<[^>]*>\s*<[^>]*>([^<]*)/.exec(text)?.[1];
  };
  expect([ratio(0), ratio(2.5)]).toEqual(['No equity yet', '2.50×']);
});
