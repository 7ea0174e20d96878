import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { bindBook } from '#server/ledger/book';
import { spendingDistribution } from './distribution';
import { spendingHeatMap } from './heatMap';

const today = 20250315;
const buckets = { fixed: ['Rent'], flexible: [], irregular: [] };
const paid = (date: string, amount: number, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  ledger: 'Spending',
  date,
  amount,
  name: 'Tesco',
  category: 'Groceries',
  ...fields,
});

const book = bindBook([
  paid('11/03/2025', 90),
  paid('10/03/2025', 10),
  paid('02/02/2025', 30),
  paid('01/02/2025', 800, { category: 'Rent' }),
  paid('01/02/2025', 10),
  paid('01/02/2025', 200, { ledger: 'LoanRepay', loanId: 1 }),
  paid('29/02/2024', 5),
]);

test('the heat map has every day of the chosen years, and no other', () => {
  const { matrixData, meta } = spendingHeatMap(book, [1], today, '£');
  expect(matrixData).toHaveLength(366 + 365);
  expect(meta).toMatchObject({ groupLabels: ['2024', '2025'], groupSize: 12, showGroupLines: true, rowCount: 24 });
  expect(matrixData.find((cell) => cell.search === '29/02/2024')).toMatchObject({ x: 29, y: 2, v: 5 });
  expect(matrixData.find((cell) => cell.search === '01/02/2025')).toMatchObject({ x: 1, y: 14, v: 1010, bg: 'rgba(61, 158, 255, 1)' });
  const everyYear = Array.from({ length: 9000 }, (_year, index) => 1000 + index);
  expect(spendingHeatMap(book, everyYear, today, '£').matrixData).toHaveLength(366 + 365);
  expect(spendingHeatMap(book, [2019], today, '£').matrixData[0].search).toBe('01/01/2019');
  expect(spendingHeatMap(book, [2025], today, '£').meta).toMatchObject({ groupLabels: [], showGroupLines: false, rowCount: 12 });
});

test('the distribution compares ordinary days: February 10 and 30, March 10 and 90', () => {
  const { datasets, summary } = spendingDistribution(book, buckets, [2025], 20250401, false);
  expect(datasets.map(({ month, year, data }) => [month, year, data[0][0], data.at(-1)![0]])).toEqual([
    [2, 2025, -30, 30],
    [3, 2025, -120, 120],
  ]);
  expect(summary).toEqual({
    observationCount: 4,
    periodCount: 2,
    averageDailySpend: 35,
    mostStable: { month: 2, year: 2025, stabilityScore: 67 },
    mostVolatile: { month: 3, year: 2025, stdDev: 40 },
    highestOutlier: { date: '11/03/2025', amount: 90, isOutlier: false },
    spreadTrend: { direction: 'widening', change: 3 },
  });
  expect(spendingDistribution(book, buckets, [2024], today, false)).toMatchObject({
    datasets: [],
    summary: { observationCount: 1, periodCount: 1, averageDailySpend: 5, mostStable: null },
  });
  const isRunning = spendingDistribution(book, buckets, [2025], today, false);
  expect(isRunning, 'March has only begun').toMatchObject({
    datasets: [{ month: 2 }, { month: 3 }],
    summary: { observationCount: 4, mostStable: null, mostVolatile: null, spreadTrend: null },
  });
  expect(spendingDistribution(book, buckets, [2020], today, false)).toMatchObject({
    datasets: [],
    summary: { highestOutlier: null, spreadTrend: null },
  });
});
