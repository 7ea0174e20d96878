import { isRecord } from './json';
import { isSame } from './merge';

export interface BudgetDefinition {
  /** For each month. */
  amount: number;
  categories: string[];
  onPreview: boolean;
}

export type YearBudgets = Record<string, BudgetDefinition>;

/** Year → budgets by name, in the order they are shown; beside the years, how each figure is divided. */
export type BudgetPlan = Record<string, YearBudgets | Record<string, string>>;

export const DISPLAY_PERIODS = ['daily', 'weekly', 'monthly'] as const;

export type BudgetDisplayPeriod = (typeof DISPLAY_PERIODS)[number];

/** Where a plan holds the display periods, by budget. */
export const PERIODS_KEY = '__display_periods';

/** In the place of a budget's name: all budgets together. */
export const ALL_BUDGETS = '__all__';

/** Letters of any language, with single spaces between words. */
export function isBudgetName(text: string): boolean {
  return /^[\p{L}\p{M}]+( [\p{L}\p{M}]+)*$/u.test(text);
}

export function isPlanYear(key: string): boolean {
  return /^[1-9]\d{3}$/.test(key);
}

/** A year nobody planned yet carries on with the budgets of the latest year before it. */
export function budgetsOf(plan: BudgetPlan, year: number): YearBudgets {
  const latest = Object.keys(plan)
    .filter((key) => isPlanYear(key) && Number(key) <= year)
    .sort()
    .at(-1);
  return latest !== undefined && isRecord(plan[latest]) ? (plan[latest] as YearBudgets) : {};
}

/** The year after a past one that is changed keeps what it had carried on with until then. */
export function keepFollowingYears(before: BudgetPlan, after: BudgetPlan, thisYear: number): BudgetPlan {
  const followers = Object.keys(after)
    .filter((key) => isPlanYear(key) && Number(key) < thisYear && !isSame(budgetsOf(before, Number(key)), after[key]))
    .map((key) => Number(key) + 1)
    .filter((year) => !Object.hasOwn(after, year) && Object.keys(budgetsOf(before, year)).length > 0);
  return { ...after, ...Object.fromEntries(followers.map((year) => [year, budgetsOf(before, year)])) };
}

/** GET `/insights`. */
export interface BudgetInsightsReply {
  processed: BudgetInsights;
}

/** What the budgets of some months and years allow and what they cost. */
export interface BudgetInsights {
  /** Ascending, as are the years. */
  scopeMonths: number[];
  scopeYears: number[];
  budgetStats: BudgetStat[];
  /** Of the budgets on preview, or of all while none is; a payment in two of them counts once. */
  totalBudget: number;
  budgetSpentTotal: number;
  lived?: LivedBudget;
  budgetPeriodSpend?: PeriodSpend;
  /** Whether the ledger knows the whole period that this one is compared with. */
  comparisonAvailable: boolean;
  /** By budget or `__all__`, then by what a line stands for. */
  previewBurnInsights: Record<string, Partial<Record<BurnGraphMode, BurnForecastInsight>>>;
}

export interface BudgetStat {
  name: string;
  categories: string[];
  onPreview: boolean;
  /** The years of the scope in which the budget stands. Nothing else counts in it. */
  years: number[];
  total: number;
  spent: number;
  lived?: LivedBudget;
  transactionCount: number;
  /** Of the running day, week and month, when the running month is looked at alone. */
  periodSpend?: PeriodSpend;
  categorySpend: Record<string, number>;
  /** The same days of this period and of the one before it. */
  compared: { current: number; previous: number };
}

/** The part of a scope from the ledger's first month to the running one. Replies from before an update don't have it. */
export interface LivedBudget {
  months: number;
  days: number;
  total: number;
  spent: number;
}

export type PeriodSpend = Record<BudgetDisplayPeriod, number>;

/** Whether a line of the graph is a month or a year. */
export type BurnGraphMode = 'monthly' | 'yearly';

export interface BurnForecastInsight {
  state: 'idle' | 'track' | 'watch' | 'over';
  headline: string;
  narrative: string;
  graphMode: BurnGraphMode;
  /** Whether there is an entry for the other mode. */
  canToggleGranularity: boolean;
  chart?: BurnForecastSeries;
}

/** Everything spent up to each label; null where there is nothing to draw. */
type SpendLine = (number | null)[];

export interface BurnForecastSeries {
  labels: (number | string)[];
  /** One line, or several. */
  actual?: SpendLine;
  actualLines?: { label: string; legendLabel: string; data: SpendLine }[];
  previousMonth?: SpendLine;
  previousMonthLabel?: string;
  sameMonthLastYear?: SpendLine;
  sameMonthLastYearLabel?: string;
  forecast?: SpendLine;
  /** The limit, once for each label. */
  budget?: number[];
  /** The day on which the forecast reaches the limit. */
  hitDay?: number;
  /** Make a date of a label. */
  month?: number;
  year?: number;
  tooltipTitleMode?: 'day' | 'label';
}
