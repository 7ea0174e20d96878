import { expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import { ALL_BUDGETS, type BudgetInsights } from '#domain/budgets';
import { viewBudgetTransactions } from './viewTransactions';

test('a category counts in the years of its budgets alone', () => {
  const stat = (name: string, years: number[], ...categories: string[]) => ({ name, years, categories, onPreview: false });
  const budgetStats = [stat('Food', [2024, 2025], 'Groceries'), stat('Trips', [2025], 'Travel', 'Groceries')];
  const insights = { budgetStats, scopeYears: [2024, 2025] } as unknown as BudgetInsights;
  const heard: unknown[] = [];
  const unsubscribe = EventBus.subscribe('ToolBar:ApplyBudgetFilter', (filter) => heard.push(filter?.categories, filter?.years));
  for (const key of [ALL_BUDGETS, 'Trips']) viewBudgetTransactions(key, insights, { isAllYears: false } as never);
  unsubscribe();
  expect(heard).toEqual([['Groceries', 'spendingIn::2025::Travel'], undefined, ['Travel', 'Groceries'], [2025]]);
});
