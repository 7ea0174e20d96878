import type { ChartConfiguration, Plugin, TooltipItem } from 'chart.js';
import { formatMoney } from '#core/amounts';
import { themeColour } from '#core/appearance/appearance';
import { Palette } from '#core/appearance/palette';
import { chartKeys } from '#core/charts/chartKeys';
import { chartTextColour, verticalGradient } from '#core/charts/chartStyle';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine, zeroLine } from '#core/charts/linePlugins';
import { cashFlowLineReveal } from '#core/charts/lineReveal';
import { standOut } from '#core/charts/standOut';
import { fromPence, toPence } from '#domain/money';
import { byIndex, graphOptions, moneyTicks, xAxis, yAxis, type Reveal } from '../graphOptions';
import { chartDateLabels } from './chartDates';
import { largest, smallest, type RestEasySeries } from './restEasySeries';

const { LUNAR_GREEN, NEGATIVE, OXFORD_BLUE, HOT_PINK } = Palette.VARIANT;
const RATE_BARS = [0, 1];

type Description = ChartConfiguration<'line' | 'bar', (number | null)[]>;

/** The reserve's balance with its trend, and as bars how much it rose and fell. */
export function restEasyChart(
  series: RestEasySeries,
  isHidden: (name: string) => boolean,
  { animateReveal = false, revealKey = 0 }: Reveal = {},
): Description {
  const { axis, titles } = chartDateLabels(series.labels);
  return {
    type: 'line',
    data: { labels: axis, datasets: datasetsOf(series).map((dataset) => ({ ...dataset, hidden: isHidden(dataset.label!) })) },
    options: {
      ...graphOptions,
      interaction: { mode: 'index', intersect: false },
      plugins: {
        legend: { display: false },
        tooltip: {
          filter: ({ raw }) => raw !== null,
          callbacks: {
            title: ([item]) => (item ? titles[item.dataIndex] : ''),
            label: (item) => pointText(series, item as TooltipItem<'line'>),
            afterBody: ([item]) => balanceNotes(series, item?.dataIndex),
          },
        },
        cashFlowLineReveal: { animate: animateReveal, duration: 1200, revealKey },
        // Without a bar on it, the line would be taken for the balance.
        zeroLine: series.changeRates.some((rate) => rate !== 0) ? {} : false,
      },
      scales: {
        x: {
          ...xAxis,
          offset: false,
          ticks: {
            autoSkip: true,
            maxRotation: 0,
            minRotation: 0,
            maxTicksLimit: 7,
            padding: 4,
            color: () => chartTextColour(HOT_PINK(0.54)),
          },
        },
        y: { ...yAxis, position: 'left', ...balanceBounds(series.balance), ticks: { ...moneyTicks, maxTicksLimit: 5 } },
        yChange: { position: 'right', display: false, ...rateBounds(series) },
      },
    },
    plugins: [cashFlowLineReveal(animateReveal), htmlLegend('restEasyLegend'), zeroLine('yChange'), hoverLine(), chartKeys()] as Plugin<
      'line' | 'bar'
    >[],
  };
}

function datasetsOf({ balance, changeRates, trend, trendLabel }: RestEasySeries): Description['data']['datasets'] {
  const [last, peak, low] = [balance.length - 1, balance.indexOf(largest(balance)), balance.indexOf(smallest(balance))];
  const ratesWhere = (isShown: (rate: number) => boolean) => changeRates.map((rate) => (isShown(rate) ? rate : null));
  return [
    { label: 'Increase rate', data: ratesWhere((rate) => rate > 0), ...rateBar(LUNAR_GREEN, 0.35, 0.9), order: 4 },
    { label: 'Decrease rate', data: ratesWhere((rate) => rate < 0), ...rateBar(NEGATIVE, 0.42, 0.85), order: 3 },
    {
      type: 'line',
      label: 'Reserve balance',
      data: balance,
      borderColor: standOut(OXFORD_BLUE(1)),
      borderWidth: 3,
      tension: 0.35,
      fill: 'origin',
      backgroundColor: (context) => verticalGradient(context, OXFORD_BLUE),
      pointRadius: byIndex((index) => (index === last ? 4 : index === peak || index === low ? 3 : 1.5)),
      pointHoverRadius: 5,
      pointHitRadius: 14,
      pointBackgroundColor: byIndex((index) => (index === last ? themeColour('text') : standOut(OXFORD_BLUE(0.9)))),
      pointBorderColor: standOut(OXFORD_BLUE(1)),
      pointBorderWidth: 2,
      borderCapStyle: 'round',
      borderJoinStyle: 'round',
      order: 1,
    },
    {
      type: 'line',
      label: trendLabel || 'Trend',
      data: trend,
      borderColor: standOut(themeColour('purple', 0.7)),
      borderWidth: 2,
      borderDash: [6, 4],
      tension: 0.3,
      fill: false,
      pointRadius: 0,
      pointHitRadius: 10,
      order: 2,
    },
  ];
}

/** At the ends of the axis, half a bar stands outside the plot. */
const rateBar = (colour: (alpha: number) => string, fill: number, border: number) => ({
  type: 'bar' as const,
  yAxisID: 'yChange',
  stack: 'change',
  backgroundColor: colour(fill),
  borderColor: standOut(colour(border)),
  borderWidth: 2,
  borderRadius: 5,
  borderSkipped: false as const,
  maxBarThickness: 18,
  barPercentage: 0.86,
  categoryPercentage: 0.72,
  clip: { left: 12, right: 12, top: 0, bottom: 0 },
});

/** Room above and below, also for a balance that never moved. */
function balanceBounds(balance: readonly number[]) {
  const margin = marginOf(balance);
  return { suggestedMin: smallest(balance) - margin, suggestedMax: largest(balance) + margin };
}

function marginOf(balance: readonly number[]): number {
  const range = largest(balance) - smallest(balance);
  return range > 0 ? range * 0.18 : Math.max(Math.abs(largest(balance)) * 0.12, 50);
}

function rateBounds({ balance, changeRates }: RestEasySeries) {
  const reach = Math.max(Math.abs(smallest(changeRates)), Math.abs(largest(changeRates)));
  const margin = reach > 0 ? reach * 0.25 : Math.max(marginOf(balance), 25);
  return { suggestedMin: smallest(changeRates) - margin, suggestedMax: largest(changeRates) + margin };
}

function pointText({ changes, changeRates }: RestEasySeries, { datasetIndex, dataIndex, dataset, parsed }: TooltipItem<'line'>): string {
  if (!RATE_BARS.includes(datasetIndex)) return `${dataset.label}: ${formatMoney(parsed.y)}`;
  return `Reserve move: ${signedPercentage(changeRates[dataIndex])} (${formatMoney(changes[dataIndex])})`;
}

function signedPercentage(value: number): string {
  const size = Math.abs(value);
  return `${value > 0 ? '+' : ''}${value.toFixed(size >= 100 ? 0 : size >= 10 ? 1 : 2)}%`;
}

function balanceNotes({ balance, openings, changes, balancePeak }: RestEasySeries, index: number | undefined): string[] {
  if (index === undefined) return [];
  const change = changes[index];
  const belowPeak = fromPence(toPence(balancePeak) - toPence(balance[index]));
  return [
    openings.has(index) ? 'Opening balance' : `Vs previous: ${change > 0 ? '+' : ''}${formatMoney(change)}`,
    ...(belowPeak > 0 ? [`${formatMoney(belowPeak)} below peak`] : []),
  ];
}
