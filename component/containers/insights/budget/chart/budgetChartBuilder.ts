import type { ChartConfiguration, ChartDataset, Plugin, TooltipItem } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { themeColour } from '#core/appearance/appearance';
import { chartAxisBorder, chartTextColour, verticalGradient } from '#core/charts/chartStyle';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine } from '#core/charts/linePlugins';
import { cashFlowLineReveal } from '#core/charts/lineReveal';
import { roundAxis } from '#core/charts/roundAxis';
import { standOut } from '#core/charts/standOut';
import type { BurnForecastSeries } from '#domain/budgets';
import { burnColours, spendColour } from './burnColours';
import { BUDGET_LIMIT, previewBudgetLimitMarker } from './limitMarker';
import { previewActualSpendPulse } from './spendPulse';

type Line = ChartDataset<'line', (number | null)[]>;

interface BurnReveal {
  animateReveal?: boolean;
  /** A reveal plays once for each key. */
  revealKey?: number;
  revealStartsAtPerformance?: number;
}

const REVEAL_MS = 1000;
/** More lines than this are put together in the legend. */
const MOST_LEGEND_ENTRIES = 6;
/** The preview is low: more amounts would touch each other. */
const STEPS = 4;

/** What was spent in all never falls; other curves would dip before a large payment. */
const risingCurve = { cubicInterpolationMode: 'monotone' } as const;

const isNumber = (value: number | null | undefined): value is number => typeof value === 'number' && Number.isFinite(value);

function spendLine(label: string, data: (number | null)[], index: number, isOnly: boolean): Line & { legendLabel?: string } {
  const colour = spendColour(index);
  const last = data.findLastIndex(isNumber);
  const border = () => standOut(colour(0.98));
  return {
    label,
    data,
    borderColor: border as unknown as string,
    borderWidth: isOnly ? 3 : 2.5,
    ...risingCurve,
    spanGaps: false,
    fill: isOnly,
    backgroundColor: (context) => verticalGradient(context, colour),
    pointRadius: ({ dataIndex }) => (dataIndex === last ? 3 : 0),
    pointBackgroundColor: () => themeColour('text'),
    pointBorderColor: border,
    pointBorderWidth: 2,
    pointHoverRadius: 4,
    pointHitRadius: 12,
    actualSpendPulseIndex: last,
    actualSpendPulseColour: colour,
    order: 1,
  };
}

function quietLine(label: string, data: (number | null)[], colour: () => string, look: Partial<Line>): Line {
  return {
    label,
    data,
    borderColor: colour as unknown as string,
    borderWidth: 2,
    ...risingCurve,
    spanGaps: false,
    fill: false,
    pointRadius: 0,
    pointHitRadius: 10,
    ...look,
  };
}

function linesOf(series: BurnForecastSeries): Line[] {
  const { actual = [], actualLines = [], previousMonth = [], sameMonthLastYear = [], forecast = [], budget = [] } = series;
  const spending = actualLines.length > 0 ? actualLines : [{ label: 'Actual spend', legendLabel: 'Actual spend', data: actual }];
  const lines: (Line & { legendLabel?: string })[] = spending.map(({ label, legendLabel, data }, index) => ({
    ...spendLine(label, data, index, spending.length === 1),
    legendLabel,
  }));
  if (previousMonth.some(isNumber))
    lines.push(quietLine(series.previousMonthLabel ?? 'Previous month', previousMonth, burnColours.previousMonth, { order: 2 }));
  if (sameMonthLastYear.some(isNumber)) {
    const label = series.sameMonthLastYearLabel ?? 'Same month last year';
    lines.push(quietLine(label, sameMonthLastYear, burnColours.sameMonthLastYear, { borderDash: [4, 5], order: 2 }));
  }
  if (forecast.some(isNumber)) lines.push(quietLine('Forecast', forecast, burnColours.forecast, { borderDash: [7, 5], order: 3 }));
  if (budget.length > 0) {
    const look = { borderWidth: 1.5, borderDash: [2, 4], pointHitRadius: 6, order: 4 };
    lines.push(quietLine(BUDGET_LIMIT, budget, burnColours.limit, look));
  }
  if (lines.length <= MOST_LEGEND_ENTRIES) return lines;
  return lines.map((line) => ({
    ...line,
    legendGroup: line.label === BUDGET_LIMIT ? BUDGET_LIMIT : 'Selected periods',
    legendDefaultOpen: false,
    legendLabel: line.legendLabel ?? line.label,
  }));
}

function titleOf({ tooltipTitleMode, month, year }: BurnForecastSeries, label: string): string {
  if (!label || tooltipTitleMode === 'label') return label;
  if (tooltipTitleMode === 'day') return `Day ${label}`;
  return month && year ? `${label}/${month}/${year}` : '';
}

/** Describes the graph of how fast the money of budgets goes. */
export const BudgetChartBuilder = {
  previewBurnForecast(series: BurnForecastSeries, reveal: BurnReveal = {}): ChartConfiguration<'line', (number | null)[]> {
    const datasets = linesOf(series);
    const { max, stepSize } = roundAxis(
      datasets.flatMap(({ data }) => data.map((value) => Math.abs(value ?? 0))),
      STEPS,
    );
    const { animateReveal = false, revealKey = 0, revealStartsAtPerformance = 0 } = reveal;
    return {
      type: 'line',
      data: { labels: series.labels.map(String), datasets },
      options: {
        animation: { duration: 0 },
        responsive: true,
        maintainAspectRatio: false,
        normalized: true,
        interaction: { mode: 'index', intersect: false },
        layout: { padding: { top: 8, right: 6, bottom: 0, left: 10 } },
        elements: { line: { borderCapStyle: 'round', borderJoinStyle: 'round' } },
        plugins: {
          legend: { display: false },
          decimation: { enabled: true, algorithm: 'lttb' },
          tooltip: {
            filter: ({ parsed }) => isNumber(parsed.y),
            callbacks: {
              title: ([item]: TooltipItem<'line'>[]) => (item ? titleOf(series, item.label) : ''),
              label: ({ dataset, parsed }) => `${dataset.label}: ${formatMoney(parsed.y)}`,
              afterBody: () => (series.hitDay ? `Forecast hit: day ${series.hitDay}` : []),
            },
          },
          cashFlowLineReveal: { animate: animateReveal, duration: REVEAL_MS, revealKey, revealStartsAtPerformance },
        },
        scales: {
          y: {
            beginAtZero: true,
            max,
            afterFit: (axis) => void (axis.width = 62),
            border: chartAxisBorder,
            grid: { display: false },
            ticks: {
              stepSize,
              padding: 8,
              callback: (value) => formatCompactMoney(Number(value)),
            },
          },
          x: {
            border: chartAxisBorder,
            grid: { display: false },
            ticks: {
              autoSkip: true,
              maxTicksLimit: 6,
              maxRotation: 0,
              padding: 6,
              color: () => chartTextColour(themeColour('muted')),
            },
          },
        },
      },
      plugins: [
        cashFlowLineReveal(animateReveal),
        previewActualSpendPulse,
        previewBudgetLimitMarker,
        htmlLegend('previewBudgetForecastLegend'),
        hoverLine(),
      ] as Plugin<'line'>[],
    };
  },
};
