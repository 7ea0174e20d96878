import type { ChartConfiguration, ChartDataset, Plugin } from 'chart.js';
import { chartKeys } from '#core/charts/chartKeys';
import { verticalGradient } from '#core/charts/chartStyle';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine, zeroLine } from '#core/charts/linePlugins';
import { cashFlowLineReveal } from '#core/charts/lineReveal';
import type { CashFlowQueryState, CashFlowTotals } from '#domain/ledger/replies';
import { byIndex, graphOptions, moneyTicks, xAxis, yAxis, type Reveal } from '../graphOptions';
import { cashFlowColours, type CashFlowLook } from './cashFlowColours';
import { buildCashFlowSeries, type CashFlowSeries } from './cashFlowSeries';
import { lineText, monthNotes } from './cashFlowTooltip';

interface CashFlowChartOptions extends CashFlowLook, Reveal {
  /** Lines left out of the legend. */
  legendHiddenIndexes?: readonly number[];
  labels?: CashFlowQueryState['labels'];
}

const AVERAGES = [2, 3];

type Line = ChartDataset<'line', (number | null)[]>;
type Colours = ReturnType<typeof cashFlowColours>;

/** The chart of money in, money out and what is left, month by month. Other parts know its lines by their order. */
export function cashFlowChart(
  {
    totalPerMonth_i,
    totalPerMonth_s,
    startYear,
    yearsLeftOut,
    firstWholeMonth,
  }: Omit<CashFlowTotals, 'entries' | 'startYear'> & { startYear?: number },
  isHidden: (index: number, label: string) => boolean,
  { legendHiddenIndexes = [], labels, queryTheme, theme, animateReveal = false, revealKey = 0 }: CashFlowChartOptions = {},
): ChartConfiguration<'line', (number | null)[]> {
  const series = buildCashFlowSeries(totalPerMonth_i, totalPerMonth_s, startYear, yearsLeftOut, firstWholeMonth);
  // What a search finds nothing in is nothing; before the ledger begins, there is nothing to tell.
  const isDrawn = (line: number, month: number) =>
    series.isInView(month) && (queryTheme || month >= series.firstIndex + (AVERAGES.includes(line) ? 2 : 0)) && month <= series.lastIndex;
  const datasets = cashFlowLines(series, labels ?? {}, cashFlowColours({ queryTheme, theme })).map((line, index) => ({
    ...line,
    // In January half of each point stands outside the plot.
    clip: 8,
    data: line.data.map((value, month) => (isDrawn(index, month) ? value : null)),
    hidden: isHidden(index, line.label!),
    legendHidden: legendHiddenIndexes.includes(index),
  }));
  return {
    type: 'line',
    data: { labels: series.labels, datasets },
    options: {
      ...graphOptions,
      interaction: { mode: 'index', intersect: false },
      plugins: {
        legend: { display: false },
        tooltip: {
          callbacks: {
            label: ({ dataset, parsed }) => lineText(dataset.label!, parsed.y!),
            afterBody: ([item]) => monthNotes(series, item?.dataIndex),
          },
        },
        cashFlowLineReveal: { animate: animateReveal, duration: 1200, revealKey },
      },
      scales: {
        x: { ...xAxis, ticks: { autoSkip: true, maxRotation: 0, minRotation: 0, padding: 4 } },
        y: { ...yAxis, beginAtZero: true, ticks: moneyTicks },
      },
    },
    plugins: [cashFlowLineReveal(animateReveal), htmlLegend('cashflowLegend'), hoverLine(), zeroLine(), chartKeys()] as Plugin<'line'>[],
  };
}

function cashFlowLines(series: CashFlowSeries, labels: NonNullable<CashFlowQueryState['labels']>, colours: Colours): Line[] {
  return [
    {
      label: labels.spending ?? 'Spending',
      data: series.spending,
      ...mainLine('spending', colours),
      ...unusualPoints(series.spendingAnomalyIndexes, 'rectRot', colours),
      fill: false,
    },
    {
      label: labels.income ?? 'Income',
      data: series.income,
      ...mainLine('income', colours),
      ...unusualPoints(series.incomeAnomalyIndexes, 'triangle', colours),
      fill: 'start',
      backgroundColor: (context) => verticalGradient(context, colours.incomeFill),
    },
    { label: labels.incomeAverage ?? '3m Income Avg', data: series.income3m, ...averageLine('incomeAverage', colours) },
    { label: labels.spendingAverage ?? '3m Spending Avg', data: series.spending3m, ...averageLine('spendingAverage', colours) },
    { label: labels.net ?? 'Net Cashflow', data: series.net, ...netLine(series, colours) },
  ];
}

type ColourName = 'income' | 'spending' | 'incomeAverage' | 'spendingAverage';

const mainLine = (name: ColourName, colours: Colours) =>
  ({
    borderColor: colours[name],
    borderWidth: 3,
    tension: 0.3,
    pointBackgroundColor: colours[name],
    pointHitRadius: 12,
  }) satisfies Partial<Line>;

/** A month far from the usual ones has a shape of its own. */
function unusualPoints(unusual: ReadonlySet<number>, shape: 'rectRot' | 'triangle', { text }: Colours): Partial<Line> {
  if (unusual.size === 0) return { pointRadius: 3, pointHoverRadius: 4, pointBorderWidth: 0 };
  return {
    pointRadius: byIndex((index) => (unusual.has(index) ? 6 : 3)),
    pointHoverRadius: byIndex((index) => (unusual.has(index) ? 7 : 4)),
    pointStyle: byIndex((index) => (unusual.has(index) ? shape : 'circle')),
    pointBorderWidth: byIndex((index) => (unusual.has(index) ? 2 : 0)),
    pointBorderColor: text,
  };
}

const averageLine = (name: ColourName, colours: Colours) =>
  ({
    borderColor: colours[name],
    borderWidth: 1.5,
    borderDash: [6, 4],
    tension: 0.25,
    fill: false,
    pointRadius: 0,
    pointHitRadius: 10,
    order: 1,
  }) satisfies Partial<Line>;

/** Its points mark the latest, the best and the worst month. */
function netLine({ net, latestObservedIndex: latest, bestNetIndex: best, worstNetIndex: worst }: CashFlowSeries, colours: Colours) {
  const isMarked = (index: number) => index === latest || index === best || index === worst;
  return {
    borderColor: colours.net,
    borderWidth: 2,
    borderDash: [3, 3],
    tension: 0.2,
    fill: false,
    pointRadius: byIndex((index) => (index === latest ? 5 : isMarked(index) ? 4 : 2)),
    pointBorderWidth: byIndex((index) => (isMarked(index) ? 2 : 0)),
    pointBorderColor: colours.text,
    pointBackgroundColor: byIndex((index) => {
      if (index === worst && net[index] < 0) return colours.worst;
      if (index === best && net[index] > 0) return colours.best;
      return index === latest ? colours.text : colours.netPoint;
    }),
  } satisfies Partial<Line>;
}
