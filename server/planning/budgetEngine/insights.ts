import { ALL_BUDGETS, type BudgetInsights, type BudgetStat, type PeriodSpend } from '#domain/budgets';
import { addDays, dateOf, daysInMonth, monthIndexOfDay, weekdayOf, yearOf, yearOfMonth, type Day } from '#domain/dates';
import { fromPence, sumOf, type Pence } from '#domain/money';
import { firstMonth, firstWholeMonth } from '#server/ledger/book';
import { burnInsights } from './burn';
import { FEWEST_DAYS } from './forecast';
import {
  budgetsIn,
  monthsOfScope,
  scopeOf,
  together,
  type Allowance,
  type BudgetData,
  type BudgetQuery,
  type BudgetScope,
  type ScopedBudget,
} from './scope';
import { countSpending, dailySpend, figuresOfMonths } from './spend';

/** How the budgets of the chosen months and years stand. */
export function budgetInsights(data: BudgetData, query: BudgetQuery): BudgetInsights {
  const scope = scopeOf(data, query);
  const budgets = budgetsIn(data.plan, scope.years);
  const onPreview = budgets.filter((budget) => budget.onPreview);
  const all = together(onPreview.length > 0 ? onPreview : budgets, scope.years);
  const { total, spent, lived, periodSpend } = figuresOf(data, scope, all);
  const compared = comparedMonths(data, scope, scope.years);
  const selections: [string, Allowance][] = [
    [ALL_BUDGETS, all],
    ...budgets.map(({ name, allowance }): [string, Allowance] => [name, allowance]),
  ];
  return {
    scopeMonths: scope.months,
    scopeYears: scope.years,
    budgetStats: budgets.map((budget) => statOf(data, scope, budget)),
    totalBudget: total,
    budgetSpentTotal: spent,
    lived,
    budgetPeriodSpend: periodSpend,
    comparisonAvailable:
      sumOf(compared.map(({ days }) => days)) >= FEWEST_DAYS && compared.every(({ previous }) => previous >= firstWholeMonth(data.book)),
    previewBurnInsights: Object.fromEntries(
      selections.map(([key, allowance]) => [key, burnInsights(data, scope, allowance, query.currency)]),
    ),
  };
}

function statOf(data: BudgetData, scope: BudgetScope, { name, categories, onPreview, allowance }: ScopedBudget): BudgetStat {
  const years = [...allowance.keys()];
  const months = monthsOfScope(scope, years);
  const lived = livedMonths(data, months, allowance);
  const judged = lived.length > 0 ? lived : months;
  const spentOn = (category: string) => sumOf(judged.map((month) => sumOf(dailySpend(data.book, month, [category]))));
  const compared = comparedMonths(data, scope, years);
  const spentIn = (period: 'current' | 'previous') =>
    fromPence(sumOf(compared.map((pair) => sumOf(dailySpend(data.book, pair[period], categories).slice(0, pair.days + 1)))));
  return {
    name,
    categories,
    onPreview,
    years,
    ...figuresOf(data, scope, allowance),
    transactionCount: sumOf(months.map((month) => countSpending(data.book, month, categories))),
    categorySpend: Object.fromEntries(categories.map((category) => [category, fromPence(spentOn(category))])),
    compared: { current: spentIn('current'), previous: spentIn('previous') },
  };
}

function figuresOf(
  data: BudgetData,
  scope: BudgetScope,
  allowance: Allowance,
): Pick<BudgetStat, 'total' | 'spent' | 'lived' | 'periodSpend'> {
  const { book, today } = data;
  const thisMonth = monthIndexOfDay(today);
  const months = monthsOfScope(scope, [...allowance.keys()]);
  const lived = livedMonths(data, months, allowance);
  const [{ limit, spent }, soFar] = [months, lived].map((each) => figuresOfMonths(book, allowance, each));
  const [month, ...others] = monthsOfScope(scope, scope.years);
  const isRunningMonth = others.length === 0 && month === thisMonth;
  return {
    total: fromPence(limit),
    spent: fromPence(spent),
    lived: {
      months: lived.length,
      days: sumOf(lived.map((each) => daysInMonth(yearOfMonth(each), (each % 12) + 1))),
      total: fromPence(soFar.limit),
      spent: fromPence(soFar.spent),
    },
    periodSpend: isRunningMonth ? periodSpend(data, allowance.get(yearOf(today))?.categories ?? []) : undefined,
  };
}

/**
 * Those that are over and that the ledger knows whole; as long as there is none, what the others have come to. Beside whole
 * ones they would count as cheap months, unless they are overspent already.
 */
function livedMonths({ book, today }: BudgetData, months: readonly number[], allowance: Allowance): number[] {
  const begun = months.filter((month) => month <= monthIndexOfDay(today) && month >= firstMonth(book));
  const isOverspent = (month: number): boolean => {
    const { limit, spent } = figuresOfMonths(book, allowance, [month]);
    return spent > limit;
  };
  const isWhole = (month: number): boolean => month >= firstWholeMonth(book) && month < monthIndexOfDay(addDays(today, 1));
  const judged = begun.filter((month) => isWhole(month) || isOverspent(month));
  return judged.length > 0 ? judged : begun;
}

/** Whole periods, with the instalments that are still to come in them, as the ledger shows them. */
function periodSpend({ book, today }: BudgetData, categories: readonly string[]): PeriodSpend {
  const spentOn = (day: Day): Pence => dailySpend(book, monthIndexOfDay(day), categories)[dateOf(day)];
  const monday = addDays(today, -((weekdayOf(today) + 6) % 7));
  return {
    daily: fromPence(spentOn(today)),
    weekly: fromPence(sumOf(Array.from({ length: 7 }, (_, index) => spentOn(addDays(monday, index))))),
    monthly: fromPence(sumOf(dailySpend(book, monthIndexOfDay(today), categories))),
  };
}

/** Months of the scope with those they are compared with, and up to which date: a month just begun is no match for a whole one. */
function comparedMonths(
  { today }: BudgetData,
  scope: BudgetScope,
  years: readonly number[],
): { current: number; previous: number; days: number }[] {
  if (scope.isAllYears) return [];
  const isOneMonth = scope.months.length === 1 && scope.years.length === 1;
  const distance = isOneMonth ? 1 : 12 * (scope.years.at(-1)! - scope.years[0] + 1);
  const thisMonth = monthIndexOfDay(today);
  const isOver = monthIndexOfDay(addDays(today, 1)) > thisMonth;
  return monthsOfScope(scope, years)
    .filter((month) => month <= thisMonth)
    .map((month) => ({ current: month, previous: month - distance, days: month === thisMonth && !isOver ? dateOf(today) : 31 }));
}
