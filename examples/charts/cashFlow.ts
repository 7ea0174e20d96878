import type { ChartConfiguration, Plugin } from 'chart.js';
import type { ThemeName } from '#core/appearance/appearance';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine, zeroLine } from '#core/charts/linePlugins';
import { cashFlowLineReveal } from '#core/charts/lineReveal';
import { renderChart } from '#core/charts/renderChart';
import { html } from '#core/markup';
import { chartFrame } from './chartExample';
import { lineLook, months, options, softFill } from './options';

const income = [4210, 4180, 4390, 4230, 4290, 4520, 4300, 4260, 4410, 4390, 4480, 4460];
const spending = [3120, 3480, 2870, 3330, 3720, 3050, 4130, 3890, 3000, 3250, 3480, 2210];
const average = (values: number[]) =>
  values.map((value, month) => (month < 2 ? null : (values[month - 2] + values[month - 1] + value) / 3));

const line = (label: string, data: (number | null)[], name: ThemeName) => ({ label, data, tension: 0.3, ...lineLook(name) });
const dashed = { borderDash: [6, 4], borderWidth: 1.5 };

const description = (revealKey: number): ChartConfiguration<'line', (number | null)[]> => ({
  type: 'line',
  data: {
    labels: months,
    datasets: [
      line('Spending', spending, 'orange'),
      { ...line('3m Spending Avg', average(spending), 'muted'), ...dashed },
      {
        ...line(
          'Net Cashflow',
          income.map((amount, month) => amount - spending[month]),
          'purple',
        ),
        ...dashed,
      },
      { ...line('Income', income, 'blue'), ...softFill('blue') },
    ],
  },
  options: { ...options, plugins: { ...options.plugins, cashFlowLineReveal: { animate: true, revealKey } } },
  plugins: [cashFlowLineReveal(true), htmlLegend('cashFlowLegend'), hoverLine(), zeroLine()] as Plugin<'line'>[],
});

let revealKey = 0;

async function draw(): Promise<void> {
  ChartRegistry.TRANSACTION_CASHFLOW = await renderChart('cashFlow', ChartRegistry.TRANSACTION_CASHFLOW, description(++revealKey));
}

export const cashFlow = {
  markup: () =>
    chartFrame({
      id: 'cashFlow',
      title: 'Cash flow',
      wide: true,
      actions: html`<button id="replay" class="control" type="button" data-legend_action="replay">Replay</button>`,
    }),
  start: async () => {
    document.getElementById('replay')!.onclick = draw;
    await draw();
  },
};
