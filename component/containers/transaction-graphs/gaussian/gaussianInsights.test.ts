import { expect, test } from 'vitest';
import { gaussianInsights } from './gaussianInsights';

test('the words say what the curves come to', () => {
  const summary = {
    observationCount: 40,
    periodCount: 3,
    averageDailySpend: 35.5,
    mostStable: { month: 2, year: 2025, stabilityScore: 67 },
    mostVolatile: { month: 3, year: 2025, stdDev: 40 },
    highestOutlier: { date: '11/03/2025', amount: 900, isOutlier: true },
    spreadTrend: { direction: 'widening', change: 0.125 } as const,
  };
  const { metrics, ...words } = gaussianInsights([1], summary, true);
  expect(words).toEqual({
    headline: 'Widening',
    trend: '13% wider recently',
    subline: '13% wider recently over 40 active days and 3 periods',
  });
  expect(metrics.map(({ label, value, meta, tone }) => [label, value, meta, tone].join(' | '))).toEqual([
    'Typical day | £35.50 | 40 active days | neutral',
    'Most stable | Feb 2025 | 67/100 stability | good',
    'Most volatile | Mar 2025 | Std dev £40.00 | warn',
    'Largest day | £900.00 | 11th Mar 2025 | danger',
  ]);
});

test('a single month or day has no trend, and none has no cards', () => {
  expect(gaussianInsights([1], { observationCount: 1, periodCount: 1, spreadTrend: null }, false)).toMatchObject({
    headline: 'No trend yet',
    subline: '1 active day and 1 period analysed',
  });
  const oneDay = { observationCount: 1, periodCount: 1, averageDailySpend: 5, mostStable: null, mostVolatile: null, spreadTrend: null };
  expect(gaussianInsights([], oneDay, false)).toMatchObject({ headline: 'No trend yet', metrics: { 0: { value: '£5.00' } } });
  expect(gaussianInsights([], {}, false)).toMatchObject({ headline: 'No spend yet', trend: 'Awaiting active days', metrics: [] });
});
