import { Calendar } from '#core/constants';
import { LumetoService } from '#core/service/lumetoService';
import { UserState } from '#core/state/userState';
import { budgetsOf, keepFollowingYears, PERIODS_KEY, type BudgetDisplayPeriod, type BudgetPlan, type YearBudgets } from '#domain/budgets';
import { mergeChange } from '#domain/merge';
import type { ApiReply } from '#domain/reply';
import { lostReply, type OrLost } from '#core/service/lostAnswer';

export type Saved = OrLost<Pick<ApiReply, 'success' | 'message' | 'code'>>;

const service = new LumetoService();

/**
 * Changes the user's plan on the page, then saves it. When the server refuses or doesn't answer, only this change is
 * taken back: others may have been made meanwhile.
 */
export async function saveBudget(change: (plan: BudgetPlan) => BudgetPlan): Promise<Saved> {
  const before = UserState.BUDGET;
  const changed = change(before);
  UserState.BUDGET = changed;
  const reply = await service.insert({ budgets: changed }, 'budget').catch((): Saved => lostReply);
  if (reply?.success === true) return reply;
  UserState.BUDGET = mergeChange(changed, before, UserState.BUDGET);
  return { ...reply, success: false };
}

/** A year without a plan of its own begins with the latest one before it. */
export function changeYear(plan: BudgetPlan, year: number, change: (budgets: YearBudgets) => YearBudgets): BudgetPlan {
  return keepFollowingYears(plan, { ...plan, [year]: change(budgetsOf(plan, year)) }, Calendar.THIS_YEAR);
}

export function withDisplayPeriod(plan: BudgetPlan, key: string, period: BudgetDisplayPeriod | undefined): BudgetPlan {
  const { [key]: _earlier, ...others } = (plan[PERIODS_KEY] ?? {}) as Record<string, string>;
  const periods = period ? { ...others, [key]: period } : others;
  const { [PERIODS_KEY]: _periods, ...years } = plan;
  return Object.keys(periods).length > 0 ? { ...years, [PERIODS_KEY]: periods } : years;
}
