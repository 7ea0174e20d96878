import { EventBus } from '#core/eventBus';
import { sameList } from '#core/state/selections';
import { ALL_BUDGETS, type BudgetInsights } from '#domain/budgets';
import { spendingIn } from '#domain/ledger/filters';
import { ascending, type BudgetViewDetails } from './figures/view';
import { statsOnPreview } from './preview/summaryModel';

/** Lets the ledger show what a budget, or all of them, counts as spent. */
export function viewBudgetTransactions(key: string, insights: BudgetInsights, { isAllYears }: BudgetViewDetails): void {
  const { budgetStats, scopeYears } = insights;
  const onPreview = statsOnPreview(insights);
  const all = onPreview.length > 0 ? onPreview : budgetStats;
  const stats = key === ALL_BUDGETS ? all : budgetStats.filter(({ name }) => name === key);
  const years = ascending([...new Set(stats.flatMap((stat) => stat.years))]);
  const categories = [...new Set(stats.flatMap((stat) => stat.categories))].flatMap((category) => {
    const standing = years.filter((year) => stats.some((stat) => stat.years.includes(year) && stat.categories.includes(category)));
    return standing.length === years.length ? [category] : standing.map((year) => spendingIn(year, category));
  });
  if (categories.length === 0) return;
  EventBus.emit('ToolBar:ApplyBudgetFilter', {
    categories,
    excludeSinkingFunds: true,
    // All years of the ledger may hold more than those with a budget, such as an instalment of the next one.
    ...((isAllYears || !sameList(years, scopeYears)) && { years }),
  });
}
