/** POST `/charts/heatmap`: what was spent on every day of the chosen years. */
export interface HeatMapReply {
  matrixData: HeatMapCell[];
  meta: { rowLabels: string[]; groupLabels: string[]; groupSize: number; showGroupLines: boolean; rowCount: number };
}

interface HeatMapCell {
  x: number;
  y: number;
  v: number;
  bg: string;
  /** Finds the day's rows in the ledger. */
  search: string;
  tooltip: string;
}

/** POST `/api/charts/gaussian`: how a month's daily spending spreads around its mean. */
export interface DistributionReply {
  datasets: { month: number; year: number; data: [number, number][] }[];
  summary: {
    observationCount: number;
    periodCount: number;
    averageDailySpend: number;
    mostStable: { month: number; year: number; stabilityScore: number } | null;
    mostVolatile: { month: number; year: number; stdDev: number } | null;
    highestOutlier: { date: string; amount: number; isOutlier: boolean } | null;
    /** Null until there are two months to compare. */
    spreadTrend: { direction: 'widening' | 'tightening' | 'flat'; change: number } | null;
  };
  hasDpaAllocations: boolean;
}
