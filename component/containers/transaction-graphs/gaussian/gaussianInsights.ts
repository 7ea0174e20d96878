import { formatMoney } from '#core/amounts';
import { Calendar } from '#core/constants';
import { formatLongDate } from '#core/dates';
import { UserState } from '#core/state/userState';
import type { DistributionReply } from '#domain/ledger/graphs';

export interface GaussianMetric {
  label: string;
  value: string;
  meta: string;
  tone: 'neutral' | 'good' | 'warn' | 'danger';
  /** A text that can't be counted to. */
  staticValue?: boolean;
}

interface Insights {
  headline: string;
  /** Short, under the headline. */
  trend: string;
  /** The same with what it was worked out from. */
  subline: string;
  metrics: GaussianMetric[];
}

type Summary = DistributionReply['summary'];

const headlines = { tightening: 'Tightening', widening: 'Widening', flat: 'Holding steady' };

/** What the curves come to, in words and four cards. */
export function gaussianInsights(datasets: readonly unknown[], summary: Partial<Summary>, isGrouped: boolean): Insights {
  // A single day has no spread to draw, but something was spent.
  if (datasets.length === 0 && !summary.observationCount) {
    return {
      headline: 'No spend yet',
      trend: 'Awaiting active days',
      subline: 'Insights appear once active spending days exist.',
      metrics: [],
    };
  }
  const { observationCount: days = 0, periodCount: periods = 0, spreadTrend } = summary;
  const basis = `${counted(days, 'active day')} and ${counted(periods, 'period')}`;
  const trend = trendText(spreadTrend);
  return {
    headline: spreadTrend ? headlines[spreadTrend.direction] : 'No trend yet',
    trend,
    subline: spreadTrend ? `${trend} over ${basis}` : `${basis} analysed`,
    metrics: metricsOf(summary, trend, isGrouped),
  };
}

function metricsOf(summary: Partial<Summary>, trend: string, isGrouped: boolean): GaussianMetric[] {
  const { observationCount = 0, averageDailySpend, mostStable, mostVolatile, highestOutlier } = summary;
  return [
    { label: 'Typical day', value: amountText(averageDailySpend), meta: counted(observationCount, 'active day'), tone: 'neutral' },
    {
      label: 'Most stable',
      value: periodText(mostStable, isGrouped),
      meta: `${mostStable?.stabilityScore ?? 0}/100 stability`,
      tone: 'good',
      staticValue: true,
    },
    {
      label: 'Most volatile',
      value: periodText(mostVolatile, isGrouped),
      meta: `Std dev ${amountText(mostVolatile?.stdDev)}`,
      tone: 'warn',
      staticValue: true,
    },
    {
      label: 'Largest day',
      value: amountText(highestOutlier?.amount),
      meta: formatLongDate(highestOutlier?.date ?? '') || trend,
      tone: highestOutlier?.isOutlier ? 'danger' : 'neutral',
    },
  ];
}

function trendText(trend: Summary['spreadTrend'] | undefined): string {
  if (!trend) return 'Spread trend unavailable';
  if (trend.direction === 'flat') return 'Spread broadly flat';
  const change = Math.round(Math.abs(trend.change) * 100) || 0;
  return `${change}% ${trend.direction === 'widening' ? 'wider' : 'tighter'} recently`;
}

function counted(count: number, unit: string): string {
  return `${count} ${unit}${count === 1 ? '' : 's'}`;
}

function periodText(period: { month: number; year?: number } | null | undefined, isGrouped: boolean): string {
  const name = period && Calendar.MONTH_ALPHABETICAL_SHORT[period.month];
  if (!name) return 'N/A';
  return isGrouped && period.year ? `${name} ${period.year}` : String(name);
}

function amountText(amount: unknown): string {
  return typeof amount === 'number' && Number.isFinite(amount) ? formatMoney(amount) : `${UserState.CURRENCY}0.00`;
}
