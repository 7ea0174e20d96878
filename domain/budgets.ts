export interface BudgetDefinition {
  amount: number;
  categories: string[];
  onPreview: boolean;
}

export type YearBudgets = Record<string, BudgetDefinition>;

/** Year → budgets by name, in the order they are shown; beside the years, how each figure is divided. */
export type BudgetPlan = Record<string, YearBudgets | Record<string, string>>;
