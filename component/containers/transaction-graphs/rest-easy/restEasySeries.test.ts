/*
 * Checks the path from a raw history through the chosen years to series, cards and axis labels.
 * The shared history skips from 2024 to 2026 in one case, which shows how openings are kept out of
 * the moves.
 */
import { expect, test } from 'vitest';
import { chartDateLabels } from './chartDates';
import { restEasyInsights } from './restEasyInsights';
import { buildSeries, scopeGraph } from './restEasySeries';

const history = { labels: ['15/06/2023', '01/02/2024', '01/03/2024', '05/05/2025', '02/02/2026'], values: [100, 150, 120, 900, 950] };

test('a year begins with the balance that it found', () => {
  // Nothing moved on 1 January 2024, so that day carries over the 100 from June 2023.
  const series = buildSeries(scopeGraph(history, [2024]));
  expect(series).toMatchObject({
    labels: ['01/01/2024', '01/02/2024', '01/03/2024'],
    balance: [100, 150, 120],
    changes: [0, 50, -30],
    changeRates: [0, 50, -20],
    trendLabel: '3-point trend',
  });
  // The average divides by moves, not points: 50 and -30 make 20, over two moves 10.
  expect(restEasyInsights(series).map(({ value, tone }) => `${value} ${tone}`)).toEqual([
    '£120.00 positive',
    '+£20.00 positive',
    '+£10.00 positive',
    '£150.00 positive',
    '-£30.00 negative',
  ]);
  expect(chartDateLabels(series.labels)).toEqual({
    axis: ['Jan', 'Feb', 'Mar'],
    titles: ['1 January 2024', '1 February 2024', '1 March 2024'],
  });
});

test('a year on whose first day something moved begins on the day before', () => {
  // The first day has a point of its own, so the opening goes under 31 December.
  const { labels, balance } = buildSeries(scopeGraph({ labels: ['01/12/2026', '01/01/2027'], values: [100, 103] }, [2027]));
  expect([chartDateLabels(labels).axis, balance]).toEqual([
    ['31 Dec', '1 Jan'],
    [100, 103],
  ]);
});

test('what happened in a year that was left out is no move of those that are shown', () => {
  // 2026 opens with the 900 left by 2025, which is no move: 50 - 30 + 50 = 70, over three moves
  // 23.33.
  const series = buildSeries(scopeGraph(history, [2026, 2024]));
  expect(series.balance).toEqual([100, 150, 120, 900, 950]);
  expect(series.changes).toEqual([0, 50, -30, 0, 50]);
  expect(series).toMatchObject({ periodDelta: 70, averageChange: 23.33, largestRise: 50 });
});

test('from next to nothing, a rise counts as doubled; a balance that never moved has no dip', () => {
  // Less than one pound before the move gives a flat 100 per cent.
  expect(buildSeries({ labels: ['01/01/2024', '02/01/2024'], values: [0.5, 10] }).changeRates).toEqual([0, 100]);
  expect(restEasyInsights(buildSeries({ labels: ['01/01/2024'], values: [10] }))[4]).toMatchObject({
    hint: 'No decrease',
    tone: 'neutral',
  });
  expect(buildSeries(scopeGraph({ labels: [], values: [] }, [2024])).balance).toEqual([0]);
});
