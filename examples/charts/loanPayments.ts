import type { ChartConfiguration, Plugin } from 'chart.js';
import { themeColour, type ThemeName } from '#core/appearance/appearance';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { htmlLegend } from '#core/charts/htmlLegend';
import { zeroLine } from '#core/charts/linePlugins';
import { renderChart } from '#core/charts/renderChart';
import { chartFrame } from './chartExample';
import { months, options } from './options';

const bars = (label: string, data: number[], name: ThemeName) => ({
  label,
  data,
  stack: 'loan',
  backgroundColor: () => themeColour(name, 0.82),
  hoverBackgroundColor: () => themeColour(name),
  borderRadius: 3,
  borderSkipped: false as const,
  maxBarThickness: 16,
});

const description = (): ChartConfiguration<'bar'> => ({
  type: 'bar',
  data: {
    labels: months,
    datasets: [
      bars(
        'Principal Paid',
        months.map((_, month) => 610 + month * 6),
        'positive',
      ),
      bars(
        'Interest Charged',
        months.map((_, month) => -(240 - month * 6)),
        'negative',
      ),
    ],
  },
  options: { ...options, animation: {} } as ChartConfiguration<'bar'>['options'],
  plugins: [htmlLegend('loanPaymentsLegend'), zeroLine()] as Plugin<'bar'>[],
});

export const loanPayments = {
  markup: () => chartFrame({ id: 'loanPayments', title: 'Loan payments' }),
  start: () => {
    ChartRegistry.ALLOW_ANIMATIONS = true;
    const drawing = renderChart('loanPayments', null, description());
    ChartRegistry.ALLOW_ANIMATIONS = false;
    return drawing;
  },
};
