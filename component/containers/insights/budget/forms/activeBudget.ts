import { UserState } from '#core/state/userState';
import { budgetsOf, type BudgetDefinition, type BudgetStat } from '#domain/budgets';
import { describeMonthSelection, describeYears, getViewDetails } from '../figures/view';
import { keyOf } from './budgetNames';

/** The budget in the settings, as it was last saved. */
export interface ActiveBudget extends BudgetDefinition {
  name: string;
  year: number;
}

export function findBudget(name: string, year: number): ActiveBudget | null {
  const budgets = budgetsOf(UserState.BUDGET, year);
  return Object.hasOwn(budgets, name) ? { ...budgets[name], name, year } : null;
}

export function othersOf({ name, year }: ActiveBudget): [name: string, budget: BudgetDefinition][] {
  return Object.entries(budgetsOf(UserState.BUDGET, year)).filter(([other]) => other !== name);
}

/** Under the name that another device has given it: a plan doesn't tell that one, but what the budget is about stays. */
export function findRenamed(budget: ActiveBudget): ActiveBudget | null {
  const isHeir = ({ amount, categories }: BudgetDefinition) =>
    amount === budget.amount && categories.length > 0 && isSameCategorySet(categories, budget.categories);
  const [name] = othersOf(budget).find(([, other]) => isHeir(other)) ?? [];
  return name === undefined ? null : findBudget(name, budget.year);
}

export function isSameCategorySet(first: readonly string[], second: readonly string[]): boolean {
  const [keys, others] = [new Set(first.map(keyOf)), new Set(second.map(keyOf))];
  return keys.size === others.size && [...keys].every((key) => others.has(key));
}

/** "15 transactions • November 2026". */
export function attributedTransactionLabel({ transactionCount = 0, years = [] }: Partial<BudgetStat>): string {
  const { viewMonths, isAllMonths } = getViewDetails();
  const [months, span] = [describeMonthSelection(viewMonths), describeYears(years)];
  const scope = isAllMonths ? span || months : [months, span].filter(Boolean).join(' ');
  return [`${transactionCount} ${transactionCount === 1 ? 'transaction' : 'transactions'}`, scope].filter(Boolean).join(' • ');
}
