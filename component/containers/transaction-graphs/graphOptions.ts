import type { ChartOptions, ScriptableContext } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { chartAxisBorder, chartAxisFitX, chartAxisFitY, chartLayoutPadding } from '#core/charts/chartStyle';

/** How a chart enters: each new key does so once. */
export interface Reveal {
  animateReveal?: boolean;
  revealKey?: number;
}

const noGrid = { grid: { display: false, drawTicks: false } };

export const xAxis = { ...noGrid, afterFit: chartAxisFitX, border: chartAxisBorder };
export const yAxis = { ...noGrid, afterFit: chartAxisFitY, border: chartAxisBorder };

/** Of money; more labels than six would crowd the panel. Where a balance hardly moves, short ones would all be "£9K". */
export const moneyTicks = {
  maxTicksLimit: 6,
  callback: (value: number | string, _index: number, ticks: readonly { value: number }[]) => {
    const isShort = new Set(ticks.map((tick) => formatCompactMoney(tick.value))).size === ticks.length;
    return isShort ? formatCompactMoney(Number(value)) : formatMoney(Number(value)).replace(/\.00$/, '');
  },
};

/** What all graphs of the panel have in common: they move by their reveal alone. */
export const graphOptions = {
  responsive: true,
  maintainAspectRatio: false,
  animation: { duration: 0 },
  layout: { ...chartLayoutPadding },
} satisfies ChartOptions;

/** The chosen figure of a point, and the usual one of all others. */
export const byIndex =
  <T>(choose: (index: number) => T) =>
  ({ dataIndex }: Pick<ScriptableContext<'line'>, 'dataIndex'>): T =>
    choose(dataIndex);
