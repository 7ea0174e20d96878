import { formatMoney, isBelowZero } from '#core/amounts';
import type { BudgetDisplayPeriod, BudgetInsights, BudgetStat } from '#domain/budgets';
import { fromPence, toPence } from '#domain/money';
import { getBudgetPeriodMetrics, livedOf, usageOf, type ScopedFigures } from './periodMetrics';
import { getAggregateStatus, getBudgetStatus, type BudgetStatus, type StatusTone } from './status';

/** How one budget stands, or all together, for one of the periods that it is read by. */
export interface BudgetStanding {
  activePeriod: BudgetDisplayPeriod;
  statusLabel: string;
  statusTone: StatusTone;
  usagePercent: number;
  spentValue: number;
  totalValue: number;
  balanceCaption: 'Left' | 'Over by';
  /** Without its sign, which the caption tells. */
  balanceValue: number;
}

export interface BudgetCardViewModel extends BudgetStanding {
  name: string;
  categories: string[];
  averageLabel: string;
  averageHint: string;
  topCategoryLabel: string;
  topCategoryHint: string;
  comparisonValue: string;
  comparisonHint: string;
  comparisonTone: 'neutral' | 'up' | 'down';
}

type Scope = Pick<BudgetInsights, 'scopeMonths' | 'scopeYears' | 'comparisonAvailable'>;

function standingOf(key: string, figures: ScopedFigures, { scopeMonths }: Scope, judge: typeof getBudgetStatus): BudgetStanding {
  const { period, total, spent, remainder, usage } = getBudgetPeriodMetrics(key, figures, scopeMonths);
  const status: BudgetStatus = judge(usage);
  return {
    activePeriod: period,
    statusLabel: status.label,
    statusTone: status.tone,
    usagePercent: usageOf(usage),
    spentValue: spent,
    totalValue: total,
    balanceCaption: isBelowZero(remainder) ? 'Over by' : 'Left',
    balanceValue: Math.abs(remainder),
  };
}

export function getAggregateStanding(key: string, figures: ScopedFigures, scope: Scope): BudgetStanding {
  return standingOf(key, figures, scope, getAggregateStatus);
}

export function getBudgetCardViewModel(stat: BudgetStat, scope: Scope): BudgetCardViewModel {
  const { months, spent } = livedOf(stat, scope.scopeMonths);
  return {
    ...standingOf(stat.name, stat, scope, getBudgetStatus),
    name: stat.name,
    categories: stat.categories,
    averageLabel: formatMoney(fromPence(toPence(spent / months))),
    averageHint: months === 1 ? 'Current selection' : `Across ${months} selected months`,
    ...topCategoryOf(stat, spent),
    ...getBudgetComparisonSummary(stat.compared, scope),
  };
}

const inPercent = (value: number): string => value.toFixed(Math.abs(value) >= 10 ? 0 : 1);

function topCategoryOf(
  { categories, categorySpend }: BudgetStat,
  spent: number,
): Pick<BudgetCardViewModel, 'topCategoryLabel' | 'topCategoryHint'> {
  const [top] = Object.entries(categorySpend).sort(([first, most], [second, more]) => more - most || first.localeCompare(second));
  if (!top || top[1] <= 0) {
    const noun = categories.length === 1 ? 'category' : 'categories';
    return { topCategoryLabel: 'No spend yet', topCategoryHint: `${categories.length} ${noun}` };
  }
  const [name, amount] = top;
  return { topCategoryLabel: name, topCategoryHint: `${formatMoney(amount)} · ${inPercent((amount / spent) * 100)}% of spend` };
}

export function getBudgetComparisonSummary(
  { current, previous }: BudgetStat['compared'],
  { comparisonAvailable, scopeMonths, scopeYears }: Scope,
): Pick<BudgetCardViewModel, 'comparisonValue' | 'comparisonHint' | 'comparisonTone'> {
  const comparisonHint = scopeMonths.length === 1 && scopeYears.length === 1 ? 'vs previous month' : 'vs previous year';
  const summary = (comparisonValue: string, comparisonTone: BudgetCardViewModel['comparisonTone'] = 'neutral') => ({
    comparisonValue,
    comparisonHint,
    comparisonTone,
  });
  if (!comparisonAvailable) return summary('No baseline');
  if (previous <= 0) return current > 0 ? summary('New spend', 'up') : summary('Flat');
  const change = ((current - previous) / previous) * 100;
  if (Math.abs(change) < 0.05) return summary('0.0%');
  return summary(`${change > 0 ? '+' : ''}${inPercent(change)}%`, change > 0 ? 'up' : 'down');
}
