import type { ChartConfiguration, Plugin } from 'chart.js';
import { htmlLegend } from '#core/charts/htmlLegend';
import { renderChart } from '#core/charts/renderChart';
import { html } from '#core/markup';
import { chartFrame } from './chartExample';
import { months, options } from './options';

const description: ChartConfiguration<'line'> = {
  type: 'line',
  data: { labels: months, datasets: [] },
  options,
  plugins: [htmlLegend('emptyLegend')] as Plugin<'line'>[],
};

export const empty = {
  markup: () => chartFrame({ id: 'empty', title: 'Nothing to show yet' }, html`<p class="exampleNote muted">No payments in this year</p>`),
  start: () => renderChart('empty', null, description),
};
