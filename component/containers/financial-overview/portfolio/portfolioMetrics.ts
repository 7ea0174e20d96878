import type { PortfolioSummary } from '#domain/portfolio';

export interface PortfolioMetrics {
  /** Profit, or less than zero for a loss. */
  ppl: number;
  invested: number;
  investedUnavailable: boolean;
  costBasisUnavailable: boolean;
  /** Cash that waits at the brokerage. */
  free: number;
  /** Holdings and cash together. */
  currentInvestment: number;
  /** Return on investment in per cent, with two decimals. */
  roi: string;
  isEmpty: boolean;
}

type PartialSummary = { [Group in keyof PortfolioSummary]?: Partial<PortfolioSummary[Group]> };

const numberOr = (value: unknown, other: number) =>
  value !== null && value !== '' && Number.isFinite(Number(value)) ? Number(value) : other;

export function getPortfolioMetrics(summary: PartialSummary): PortfolioMetrics {
  const { currentValue, totalCost, unrealizedProfitLoss, costBasisUnavailable, costBasisEstimated } = summary.investments ?? {};
  const cost = numberOr(totalCost, Number.NaN);
  const unavailable = costBasisUnavailable === true || costBasisEstimated === true || Number.isNaN(cost);
  const free = numberOr(summary.cash?.availableToTrade, 0);
  const isEmpty = Object.keys(summary).length === 0;
  return {
    ppl: numberOr(unrealizedProfitLoss, 0),
    invested: numberOr(totalCost, 0),
    investedUnavailable: unavailable && !isEmpty,
    costBasisUnavailable: unavailable && !isEmpty,
    free,
    currentInvestment: numberOr(currentValue, Number.NaN) + free || 0,
    roi: calculateReturnPercentage(numberOr(unrealizedProfitLoss, Number.NaN), cost),
    isEmpty,
  };
}

function calculateReturnPercentage(ppl: number, totalCost: number): string {
  const percentage = (ppl / totalCost) * 100;
  return Number.isFinite(percentage) ? percentage.toFixed(2) : '0.00';
}
