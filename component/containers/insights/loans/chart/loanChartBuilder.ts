import type { ChartConfiguration, ChartDataset, Plugin, TooltipItem } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { themeColour } from '#core/appearance/appearance';
import { Palette, parseColour } from '#core/appearance/palette';
import { chartTextColour, verticalGradient } from '#core/charts/chartStyle';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine, zeroLine } from '#core/charts/linePlugins';
import { cashFlowLineReveal } from '#core/charts/lineReveal';
import { standOut } from '#core/charts/standOut';
import type { LoanGraphMarker } from '../analytics/graphMarkers';
import type { LoanGraphModel } from '../analytics/graphModel';
import { loanBarRise } from './loanBarRise';
import { describeMonth } from './loanTooltip';
import { loanMarkers } from './monthMarkers';
import { fitPayments } from './paymentAxis';

type Line = ChartDataset<'line', number[]> & { readonly legendColor?: string };
type Bar = ChartDataset<'bar', number[]> & { legendColor?: string; legendHidden?: boolean };

interface LoanChartOptions {
  animateReveal?: boolean;
  /** A reveal plays once for each key. */
  revealKey?: number;
  revealStartsAt?: number;
  revealStartsAtPerformance?: number;
  legendId?: string;
  showHtmlLegend?: boolean;
}

const REVEAL_MS = 1200;
const MOST_LABELS = 7;
const CAPITALISED = 'Capitalised Interest';

/** The library takes functions for all colours; its types forget some. */
const colour = (of: () => string): string => of as unknown as string;

function faded(base: string, alpha: number): string {
  const { r, g, b } = parseColour(base)!;
  return `rgba(${r}, ${g}, ${b}, ${alpha})`;
}

function balanceLine({ timeline, currentMonthIndex, actualPayoffIndex }: LoanGraphModel): Line {
  const line = () => standOut(Palette.VARIANT.OXFORD_BLUE(1));
  const isFuture = (index: number) => currentMonthIndex !== null && index >= currentMonthIndex;
  const radius = (index: number) => (index === currentMonthIndex ? 5 : index === actualPayoffIndex ? 4 : 0);
  return {
    label: 'Current Balance',
    // The legend would take the colour of the first point.
    get legendColor() {
      return line();
    },
    data: timeline.map(({ actualBalance }) => actualBalance),
    borderColor: colour(line),
    borderWidth: 3,
    tension: 0.28,
    fill: 'origin',
    backgroundColor: (context) => verticalGradient(context, (alpha) => faded(line(), alpha)),
    segment: {
      borderDash: ({ p0DataIndex }) => (isFuture(p0DataIndex) ? [7, 4] : undefined),
      borderColor: ({ p0DataIndex }) => (isFuture(p0DataIndex) ? standOut(faded(line(), 0.72)) : undefined),
    },
    pointRadius: ({ dataIndex }) => radius(dataIndex),
    pointHoverRadius: ({ dataIndex }) => Math.max(4, radius(dataIndex)),
    pointHitRadius: 12,
    pointBackgroundColor: ({ dataIndex }) => (dataIndex === currentMonthIndex ? themeColour('text') : Palette.CONSTANT.POSITIVE),
    pointBorderColor: colour(() => themeColour('text')),
    pointBorderWidth: 2,
    order: 0,
  };
}

function scheduledLine({ timeline, baselinePayoffIndex }: LoanGraphModel): Line {
  const radius = (index: number, size: number) => (index === baselinePayoffIndex ? size : 0);
  const line = () => standOut(themeColour('text', 0.48));
  return {
    label: 'Scheduled Balance',
    get legendColor() {
      return line();
    },
    data: timeline.map(({ scheduledBalance }) => scheduledBalance),
    borderColor: colour(line),
    borderWidth: 2,
    borderDash: [7, 5],
    tension: 0.28,
    fill: false,
    pointRadius: ({ dataIndex }) => radius(dataIndex, 4),
    pointHoverRadius: ({ dataIndex }) => radius(dataIndex, 5),
    pointHitRadius: 10,
    pointBackgroundColor: colour(() => themeColour('text', 0.72)),
    pointBorderColor: colour(() => themeColour('text')),
    pointBorderWidth: 2,
    order: 0,
  };
}

interface BarLook {
  base: string;
  past: number;
  future: number;
  stack: string;
}

function bars(label: string, data: number[], now: number | null, { base, past, future, stack }: BarLook): Bar {
  return {
    type: 'bar',
    label,
    data,
    yAxisID: 'yPayments',
    stack,
    backgroundColor: ({ dataIndex }) => faded(base, now !== null && dataIndex > now ? future : past),
    hoverBackgroundColor: base,
    legendColor: base,
    borderRadius: 8,
    borderSkipped: false,
    maxBarThickness: 16,
    order: 1,
  };
}

/** There is room for seven labels. */
function labelStep(step: number, { min, max }: { min: number; max: number }): number {
  return (max - min) / step > MOST_LABELS - 1 ? 2 * step : step;
}

/** Describes the graph of a loan, or of all that run: its balance, the plan, and what goes into it each month. */
export const LoanChartBuilder = {
  line(
    model: LoanGraphModel,
    markers: readonly LoanGraphMarker[] = [],
    options: LoanChartOptions = {},
  ): ChartConfiguration<'line', number[]> {
    const { timeline, currentMonthIndex: now, actualPayoffIndex, showScheduledComparison } = model;
    const { animateReveal = false, revealKey = 0, revealStartsAt = 0, revealStartsAtPerformance = 0, showHtmlLegend = true } = options;
    const principal = timeline.map(({ principalPaid }) => principalPaid);
    const interest = timeline.map(({ interestCharged }) => interestCharged);
    const capitalised = timeline.map(({ capitalisedInterest }) => (capitalisedInterest > 0 ? -capitalisedInterest : capitalisedInterest));
    const { POSITIVE, NEGATIVE } = Palette.CONSTANT;
    const datasets = [
      balanceLine(model),
      ...(showScheduledComparison ? [scheduledLine(model)] : []),
      bars('Principal Paid', principal, now, { base: POSITIVE, past: 0.82, future: 0.34, stack: 'payments' }),
      bars('Interest Charged', interest, now, { base: NEGATIVE, past: 0.76, future: 0.3, stack: 'Interest Charged' }),
      {
        ...bars(CAPITALISED, capitalised, now, {
          base: standOut(Palette.CONSTANT.PRIMARY),
          past: 0.62,
          future: 0.24,
          stack: 'capitalised',
        }),
        legendHidden: true,
        hidden: !capitalised.some((value) => Math.abs(value) > 0.01),
      },
    ];
    const { stepSize, ...bounds } = fitPayments([principal, interest, capitalised], actualPayoffIndex);
    const highest = Math.max(0, ...timeline.flatMap(({ actualBalance, scheduledBalance }) => [actualBalance, scheduledBalance]));
    const compact = (value: number | string) => formatCompactMoney(Number(value));
    return {
      type: 'line',
      data: { labels: model.labels, datasets: datasets as Line[] },
      options: {
        animation: { duration: 0 },
        animations: { x: false, y: false, tension: false } as never,
        responsive: true,
        maintainAspectRatio: false,
        normalized: true,
        interaction: { mode: 'index', intersect: false },
        layout: { padding: { top: 8, right: 8, bottom: 0, left: 8 } },
        elements: { line: { borderCapStyle: 'round', borderJoinStyle: 'round' } },
        plugins: {
          legend: { display: false },
          decimation: { enabled: true, algorithm: 'lttb' },
          tooltip: {
            itemSort: (one, other) => one.datasetIndex - other.datasetIndex,
            callbacks: {
              title: ([item]: TooltipItem<'line'>[]) => item?.label ?? '',
              label: ({ dataset: { label }, parsed: { y } }) =>
                label === CAPITALISED ? `${label}: ${formatMoney(Math.abs(y ?? 0))} added` : `${label}: ${formatMoney(y ?? 0)}`,
              afterBody: ([item]) => (item ? describeMonth(model, item.dataIndex) : []),
            },
          },
          cashFlowLineReveal: { animate: animateReveal, duration: REVEAL_MS, revealKey, revealStartsAt, revealStartsAtPerformance },
          loanBarRise: { animate: animateReveal, staggerPortion: 0.68 },
          loanMarkers: { markers },
        },
        scales: {
          y: {
            beginAtZero: true,
            suggestedMax: Math.max(100, Math.ceil((highest * 1.08) / 100) * 100),
            border: { display: false },
            grid: { lineWidth: ({ tick }) => (tick?.value === 0 ? 1.4 : 1) },
            ticks: { maxTicksLimit: 6, callback: compact },
          },
          yPayments: {
            position: 'right',
            stacked: true,
            ...bounds,
            border: { color: colour(() => chartTextColour(themeColour('row', 0.08))), width: 1 },
            grid: { drawOnChartArea: false },
            ticks: { maxTicksLimit: MOST_LABELS, stepSize: labelStep(stepSize, bounds), includeBounds: false, callback: compact },
          },
          x: {
            stacked: true,
            border: { color: colour(() => chartTextColour(themeColour('row', 0.1))), width: 1 },
            grid: { display: false },
            ticks: { autoSkip: true, maxTicksLimit: 12, maxRotation: 0 },
          },
        },
      },
      plugins: [
        cashFlowLineReveal(animateReveal),
        loanBarRise(),
        ...(showHtmlLegend ? [htmlLegend(options.legendId?.trim() || 'loansGraphLegend')] : []),
        hoverLine(),
        zeroLine('yPayments'),
        loanMarkers,
      ] as Plugin<'line'>[],
    };
  },
};
