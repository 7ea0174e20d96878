import { UserState } from '#core/state/userState';
import { DISPLAY_PERIODS, PERIODS_KEY, type BudgetDisplayPeriod } from '#domain/budgets';
import { isRecord } from '#domain/json';

const DEFAULT_PERIOD: BudgetDisplayPeriod = 'monthly';

export const periodLabels: Record<BudgetDisplayPeriod, string> = { daily: 'Day', weekly: 'Week', monthly: 'Month' };

export function normaliseBudgetDisplayPeriod(value: unknown): BudgetDisplayPeriod | undefined {
  return DISPLAY_PERIODS.find((period) => period === String(value ?? '').trim());
}

/** How the figures of a budget, or of all together, are divided. */
export function getBudgetDisplayPeriod(key: string): BudgetDisplayPeriod {
  const periods = UserState.BUDGET[PERIODS_KEY];
  const period = isRecord(periods) && Object.hasOwn(periods, key) ? normaliseBudgetDisplayPeriod(periods[key]) : undefined;
  return period ?? DEFAULT_PERIOD;
}
