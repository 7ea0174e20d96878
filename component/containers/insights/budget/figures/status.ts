import { usageOf, type SpentOfTotal } from './periodMetrics';

export type StatusTone = 'idle' | 'track' | 'watch' | 'over';

export interface BudgetStatus {
  label: string;
  tone: StatusTone;
}

export const NEAR_LIMIT = 85;

const budgetLabels: Record<StatusTone, string> = { idle: 'Unused', track: 'On Track', watch: 'Near Limit', over: 'Over Budget' };
const aggregateLabels: Record<StatusTone, string> = { idle: 'Unused', track: 'On track', watch: 'At risk', over: 'Over limit' };

function toneOf(figures: SpentOfTotal): StatusTone {
  if (!(figures.spent > 0)) return 'idle';
  const usage = usageOf(figures);
  if (!(figures.total > 0) || usage >= 100) return 'over';
  return usage >= NEAR_LIMIT ? 'watch' : 'track';
}

export function getBudgetStatus(figures: SpentOfTotal): BudgetStatus {
  const tone = toneOf(figures);
  return { label: budgetLabels[tone], tone };
}

/** Of all budgets together. */
export function getAggregateStatus(figures: SpentOfTotal): BudgetStatus {
  const tone = toneOf(figures);
  return { label: aggregateLabels[tone], tone };
}
