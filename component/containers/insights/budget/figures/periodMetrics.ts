import type { BudgetDisplayPeriod, BudgetStat, LivedBudget } from '#domain/budgets';
import { daysInMonth } from '#domain/dates';
import { fromPence, toPence } from '#domain/money';
import { getBudgetDisplayPeriod } from './displayPeriods';

/** What the figures of a budget need, or those of several together. */
export type ScopedFigures = Pick<BudgetStat, 'years' | 'total' | 'spent' | 'lived' | 'periodSpend'>;

interface PeriodMetrics {
  period: BudgetDisplayPeriod;
  /** Of one period. */
  total: number;
  spent: number;
  remainder: number;
  /** Of the running period where that is known, else of the whole scope. */
  usage: SpentOfTotal;
}

export interface SpentOfTotal {
  spent: number;
  total: number;
}

/** A figure of the running day, week or month is the real one; longer ago, a period is an equal part of the whole. */
export function getBudgetPeriodMetrics(key: string, figures: ScopedFigures, scopeMonths: readonly number[]): PeriodMetrics {
  const period = getBudgetDisplayPeriod(key);
  const lived = livedOf(figures, scopeMonths);
  const parts = period === 'monthly' ? lived.months : lived.days / (period === 'weekly' ? 7 : 1);
  const running = figures.periodSpend?.[period];
  // What is left follows from the two sums as they are shown.
  const [total, spent] = [lived.total / parts, running ?? lived.spent / parts].map(toPence);
  const shown = { total: fromPence(total), spent: fromPence(spent) };
  return { period, ...shown, remainder: fromPence(total - spent), usage: running === undefined ? lived : shown };
}

/** What a budget is judged by: months to come have spent nothing yet. Of a scope that is all to come, the whole. */
export function livedOf({ lived, years, total, spent }: ScopedFigures, scopeMonths: readonly number[]): LivedBudget {
  if (lived && lived.months > 0) return lived;
  const days = years.flatMap((year) => scopeMonths.map((month) => daysInMonth(year, month))).reduce((sum, count) => sum + count, 0);
  return { months: Math.max(1, scopeMonths.length * years.length), days: Math.max(1, days), total, spent };
}

/** In percent. */
export function usageOf({ spent, total }: SpentOfTotal): number {
  return total > 0 ? (spent / total) * 100 : 0;
}
