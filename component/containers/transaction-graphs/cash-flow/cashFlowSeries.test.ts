import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildCashFlowSeries } from './cashFlowSeries';
import { monthNotes } from './cashFlowTooltip';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 10), toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test('a year has twelve months, and says which of them stand out', () => {
  const series = buildCashFlowSeries([100, '200', 300], [], 2025);
  expect(series.labels).toEqual(['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']);
  expect(series.income3m.map((value) => value && Math.round(value * 100) / 100).slice(0, 7)).toEqual([null, null, 200, 166.67, 100, 0, 0]);
  expect(series).toMatchObject({ bestNetIndex: 2, worstNetIndex: 0, latestObservedIndex: 2, activeIndexes: [0, 1, 2] });
  expect(buildCashFlowSeries(Array(18).fill(1), [], 2023).labels.filter((_label, month) => month % 12 === 0)).toEqual(['Jan 23', 'Jan 24']);
});

test('a month before its payday is compared with no other, and instalments to come are no activity', () => {
  const income = [900, 1000, 1100, 1000, 1000, 0];
  const spending = [500, 500, 500, 500, 500, 400, 50];
  const series = buildCashFlowSeries(income, spending, 2026);
  expect(series.income3m.findLastIndex((value) => value !== null)).toBe(4);
  expect(monthNotes(series, 5)).toEqual(['Running net: £2100.00', 'Coverage: 0%']);
  expect(series).toMatchObject({
    bestNetIndex: 2,
    worstNetIndex: 0,
    latestObservedIndex: 5,
    firstIndex: 0,
    lastIndex: 6,
  });
  expect(buildCashFlowSeries([0, 0, 0, 0, 0, 10], [], 2026)).toMatchObject({ bestNetIndex: 5, firstIndex: 5, lastIndex: 5 });
});

test('a year that was left out is no year without money', () => {
  const months = [...Array(12).fill(90), ...Array(12).fill(0), ...Array(12).fill(60)];
  const series = buildCashFlowSeries(months, [], 2023, [2024]);
  expect(series.income3m.slice(11, 28)).toEqual([90, ...Array(14).fill(null), 60, 60]);
  expect([11, 12, 23, 24].map(series.isInView)).toEqual([true, false, false, true]);
  expect(monthNotes(series, 24)).toEqual(['Running net: £1140.00', 'Coverage: no spending']);
});

test('only a month far above the others is unusual, and the tooltip says so', () => {
  const usual = Array(11).fill(100);
  const series = buildCashFlowSeries(Array(12).fill(150.1), [...usual, 400], 2025);
  expect([...series.spendingAnomalyIndexes]).toEqual([11]);
  expect(series.incomeAnomalyIndexes.size).toBe(0);
  expect(monthNotes(series, 11)).toEqual([
    'Running net: £301.20',
    'Coverage: 38%',
    'Vs previous month: -£300.00',
    'Anomaly: spending spike versus your typical month',
  ]);
  const begun = buildCashFlowSeries([0, 500, 600, 900, 900], [], 2025, [], 2025 * 12 + 2);
  const compared = begun.labels.filter((_label, month) => monthNotes(begun, month).some((note) => note.startsWith('Vs previous')));
  expect(compared, 'a ledger that begins late in February').toEqual(['Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']);
  expect(begun.income3m.findIndex((value) => value !== null)).toBe(4);
  expect(monthNotes(buildCashFlowSeries([50], [], 2025), 0)).toEqual(['Running net: £50.00', 'Coverage: no spending']);
  expect(buildCashFlowSeries([], [10, 10, 900], 2025).spendingAnomalyIndexes.size).toBe(0);
  const few = buildCashFlowSeries([], [0, 0, 60, 1800, 2600, 30], 2026, [], 2026 * 12 + 3);
  expect(few.spendingAnomalyIndexes.size, 'two whole months between a last few days and a first few').toBe(0);
});
