import type { BudgetDisplayPeriod, BudgetStat } from '#domain/budgets';
import { daysInMonth } from '#domain/dates';
import { fromPence, toPence } from '#domain/money';
import { getBudgetDisplayPeriod } from './displayPeriods';

/** What the figures of a budget need, or those of several together. */
export type ScopedFigures = Pick<BudgetStat, 'years' | 'total' | 'spent' | 'periodSpend'>;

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
export function getBudgetPeriodMetrics(key: string, figures: ScopedFigures, months: readonly number[]): PeriodMetrics {
  const period = getBudgetDisplayPeriod(key);
  const parts = countPeriods(period, months, figures.years);
  const running = figures.periodSpend?.[period];
  // What is left follows from the two sums as they are shown.
  const [total, spent] = [figures.total / parts, running ?? figures.spent / parts].map(toPence);
  const shown = { total: fromPence(total), spent: fromPence(spent) };
  return { period, ...shown, remainder: fromPence(total - spent), usage: running === undefined ? figures : shown };
}

function countPeriods(period: BudgetDisplayPeriod, months: readonly number[], years: readonly number[]): number {
  if (period === 'monthly') return Math.max(1, months.length * years.length);
  const days = years.flatMap((year) => months.map((month) => daysInMonth(year, month))).reduce((sum, count) => sum + count, 0);
  return Math.max(1, days) / (period === 'weekly' ? 7 : 1);
}

/** In percent. */
export function usageOf({ spent, total }: SpentOfTotal): number {
  return total > 0 ? (spent / total) * 100 : 0;
}
