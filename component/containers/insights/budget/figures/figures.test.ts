import { afterEach, expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import type { BudgetStat } from '#domain/budgets';
import { buildPreviewSummary } from '../preview/summaryModel';
import { getBudgetCardViewModel, getBudgetComparisonSummary } from './cardModel';
import { getBudgetStatus } from './status';
import { describeBudgetScope, describeMonthSelection, describeYears } from './view';

const scope = { scopeMonths: [3], scopeYears: [2025], comparisonAvailable: true };
const stat: BudgetStat = {
  name: 'Food',
  categories: ['Groceries', 'Snacks'],
  onPreview: true,
  years: [2025],
  total: 600,
  spent: 450,
  transactionCount: 9,
  categorySpend: { Snacks: 45, Groceries: 405 },
  compared: { current: 120, previous: 100 },
};

afterEach(() => void (UserState.BUDGET = {}));

test.each([
  ['a past month by week', 'weekly', {}, { totalValue: 135.48, spentValue: 101.61, balanceValue: 33.87, usagePercent: 75 }],
  ['parts that add up as they are shown', 'weekly', { spent: 442.88 }, { totalValue: 135.48, spentValue: 100.01, balanceValue: 35.47 }],
  [
    'the running month by week',
    'weekly',
    { periodSpend: { daily: 0, weekly: 140, monthly: 450 } },
    { totalValue: 135.48, spentValue: 140, balanceCaption: 'Over by', balanceValue: 4.52, statusLabel: 'Over Budget' },
  ],
  ['a period that is none', 'yearly', {}, { activePeriod: 'monthly', totalValue: 600, balanceValue: 150, statusLabel: 'On Track' }],
])('a card divides its figures: %s', (_what, period, running, expected) => {
  UserState.BUDGET = { __display_periods: { Food: period } };
  const card = getBudgetCardViewModel({ ...stat, ...running }, scope);
  const rounded = Object.fromEntries(
    Object.entries(card).map(([key, value]) => [key, typeof value === 'number' ? Math.round(value * 100) / 100 : value]),
  );
  expect(rounded).toMatchObject(expected);
});

test('a card names average, largest category and trend', () => {
  expect(getBudgetCardViewModel(stat, { ...scope, scopeMonths: [1, 2, 3] })).toMatchObject({
    averageLabel: '£150.00',
    averageHint: 'Across 3 selected months',
    topCategoryLabel: 'Groceries',
    topCategoryHint: '£405.00 · 90% of spend',
    comparisonValue: '+20%',
    comparisonHint: 'vs previous year',
  });
  const unused = getBudgetCardViewModel({ ...stat, spent: 0, categories: ['Groceries'], categorySpend: { Groceries: 0 } }, scope);
  expect(unused).toMatchObject({ topCategoryLabel: 'No spend yet', topCategoryHint: '1 category', statusLabel: 'Unused' });
});

test.each([
  ['the months until now', { months: 3, days: 90, total: 600, spent: 662.56 }, 'Over by', 20.85, 'Over Budget', '£220.85'],
  ['a year to come', { months: 0, days: 0, total: 0, spent: 0 }, 'Left', 12.5, 'On Track', '£37.50'],
])('a year is judged by %s', (_what, lived, balanceCaption, balanceValue, statusLabel, averageLabel) => {
  const year = { ...scope, scopeMonths: Array.from({ length: 12 }, (_, index) => index + 1) };
  const card = getBudgetCardViewModel({ ...stat, lived, categorySpend: { Food: lived.spent || stat.spent } }, year);
  expect(card).toMatchObject({ balanceCaption, balanceValue, statusLabel, averageLabel });
  expect(card.topCategoryHint).toContain('100% of spend');
});

test('what all budgets have left is the sum of the rows below', () => {
  const budgetStats = ['Food', 'Fun', 'Home'].map((name) => ({ ...stat, name, spent: 100 }));
  const insights = { ...scope, scopeMonths: [1, 2, 3], budgetStats, totalBudget: 1800, budgetSpentTotal: 300, previewBurnInsights: {} };
  const { selectorItems } = buildPreviewSummary(insights, { title: '', selectedKey: '', graphMode: 'monthly' })!;
  expect(selectorItems.map(({ balanceValue, per }) => `${balanceValue} ${per}`)).toEqual([
    '500.01 a month',
    '166.67 ',
    '166.67 ',
    '166.67 ',
  ]);
});

test('spending and its average are rounded alike', () => {
  const { spentValue, averageLabel } = getBudgetCardViewModel({ ...stat, spent: 112.99 }, { ...scope, scopeMonths: [1, 2] });
  expect([spentValue, averageLabel]).toEqual([56.5, '£56.50']);
});

test.each([
  [120, 100, '+20%', 'up'],
  [95, 100, '-5.0%', 'down'],
  [100, 100, '0.0%', 'neutral'],
  [99_999, 100_000, '0.0%', 'neutral'],
  [50, 0, 'New spend', 'up'],
  [0, 0, 'Flat', 'neutral'],
])('%d against %d reads %s', (current, previous, comparisonValue, comparisonTone) => {
  expect(getBudgetComparisonSummary({ current, previous }, scope)).toMatchObject({ comparisonValue, comparisonTone });
});

test('a budget is near its limit from 85 % and over it from 100 %', () => {
  const labels = [84.99, 85, 100].map((spent) => getBudgetStatus({ spent, total: 100 }).label);
  expect([...labels, getBudgetStatus({ spent: 5, total: 0 }).label]).toEqual(['On Track', 'Near Limit', 'Over Budget', 'Over Budget']);
});

test('months and years are named as short as they can be', () => {
  expect([[0], [3], [3, 1], [1, 2, 3], [1, 3, 5], [1, 3, 5, 7, 9]].map(describeMonthSelection)).toEqual([
    'All Months',
    'March',
    'Jan + Mar',
    'Jan-Mar',
    'Jan, Mar, May',
    '5 Months',
  ]);
  const view = (viewMonths: number[], years: number[], isAllYears = false) =>
    describeBudgetScope({ viewMonths, viewYears: years, viewYear: years[0], isAllMonths: viewMonths.includes(0), isAllYears }, years);
  expect([view([0], [2024, 2025], true), view([3], [2025]), view([3], [2024, 2025]), view([1, 2, 3], [2023, 2024, 2025])]).toEqual([
    'All Time',
    'March 2025',
    'All Years March',
    'Jan-Mar Across 3 Years',
  ]);
  expect([[2025], [2024, 2025], [2023, 2024, 2025], [2021, 2023, 2025]].map(describeYears)).toEqual([
    '2025',
    '2024 + 2025',
    '2023–2025',
    '3 years',
  ]);
});
