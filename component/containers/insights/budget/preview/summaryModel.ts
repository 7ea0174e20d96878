import { formatMoney, isBelowZero } from '#core/amounts';
import { fromPence, sumOf, toPence, type Pence } from '#domain/money';
import { ALL_BUDGETS, type BudgetDisplayPeriod, type BudgetInsights, type BudgetStat, type BurnGraphMode } from '#domain/budgets';
import { getAggregateStanding, getBudgetCardViewModel, type BudgetStanding } from '../figures/cardModel';
import { livedOf, usageOf, type SpentOfTotal } from '../figures/periodMetrics';
import { NEAR_LIMIT } from '../figures/status';
import type { PreviewSelectorItem, PreviewSummaryModel } from '../templates/previewTemplates';

export function statsOnPreview({ budgetStats }: BudgetInsights): BudgetStat[] {
  return budgetStats.filter((stat) => stat.onPreview);
}

/** Everything that the preview shows, or null while there is no budget on it. */
export function buildPreviewSummary(
  insights: BudgetInsights,
  { title, selectedKey, graphMode }: { title: string; selectedKey: string; graphMode: BurnGraphMode },
): PreviewSummaryModel | null {
  const rows = statsOnPreview(insights);
  if (rows.length === 0) return null;
  const all = aggregateOf(insights, rows);
  const cards = rows.map((stat) => getBudgetCardViewModel(stat, insights));
  const standing = addUp(getAggregateStanding(ALL_BUDGETS, all, insights), cards);
  const isOneMonth = insights.scopeMonths.length * insights.scopeYears.length === 1;
  const selected = rows.find(({ name }) => name === selectedKey) ?? all;
  const remaining = fromPence(toPence(selected.total) - toPence(selected.spent));
  const burns = insights.previewBurnInsights[selected === all ? ALL_BUDGETS : selectedKey];
  return {
    title,
    narrative: narrativeOf(rows.map((row) => livedOf(row, insights.scopeMonths))),
    spentLabel: formatMoney(selected.spent),
    remainingTitle: isBelowZero(remaining) ? 'Over By' : 'Remaining',
    remainingLabel: formatMoney(remaining),
    selectorItems: [
      {
        ...standing,
        per: isOneMonth && standing.activePeriod === 'monthly' ? '' : perPeriod[standing.activePeriod],
        selectionKey: ALL_BUDGETS,
        name: 'All budgets',
        hasCategories: true,
        isSelected: selected === all,
      },
      ...cards.map((card): PreviewSelectorItem => ({
        ...card,
        per: card.activePeriod === standing.activePeriod ? '' : perPeriod[card.activePeriod],
        selectionKey: card.name,
        hasCategories: card.categories.length > 0,
        isSelected: card.name === selectedKey,
      })),
    ],
    burnInsight: burns?.[graphMode] ?? burns?.monthly,
  };
}

/** A payment that two budgets cover counts once, so the rows don't simply add up. */
function aggregateOf({ totalBudget, budgetSpentTotal, lived, budgetPeriodSpend }: BudgetInsights, rows: readonly BudgetStat[]) {
  const years = [...new Set(rows.flatMap((row) => row.years))];
  return { years, total: totalBudget, spent: budgetSpentTotal, lived, periodSpend: budgetPeriodSpend };
}

const perPeriod: Record<BudgetDisplayPeriod, string> = { daily: 'a day', weekly: 'a week', monthly: 'a month' };

const leftOf = ({ balanceCaption, balanceValue }: BudgetStanding): Pence =>
  toPence(balanceCaption === 'Left' ? balanceValue : -balanceValue);

/** Of several months each row shows a rounded part: what is left of all is the sum of what stands below it. */
function addUp(all: BudgetStanding, rows: readonly BudgetStanding[]): BudgetStanding {
  const left = sumOf(rows.map(leftOf));
  const isRounding = Math.abs(left - leftOf(all)) <= rows.length;
  return isRounding ? { ...all, balanceCaption: left < 0 ? 'Over by' : 'Left', balanceValue: fromPence(Math.abs(left)) } : all;
}

function narrativeOf(rows: readonly SpentOfTotal[]): string {
  const count = (list: readonly SpentOfTotal[]): string => `${list.length} ${list.length === 1 ? 'budget is' : 'budgets are'}`;
  const over = rows.filter(({ spent, total }) => spent > total);
  const atRisk = rows.filter((row) => usageOf(row) >= NEAR_LIMIT);
  if (over.length > 0) return `${count(over)} over limit in this view.`;
  return atRisk.length > 0 ? `${count(atRisk)} close to the limit.` : 'Spending is aligned with your selected budgets.';
}
