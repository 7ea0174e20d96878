import type { ChartConfiguration, Plugin } from 'chart.js';
import type { ThemeName } from '#core/appearance/appearance';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine } from '#core/charts/linePlugins';
import { renderChart } from '#core/charts/renderChart';
import { chartFrame } from './chartExample';
import { lineLook, options, softFill } from './options';

const TODAY = 17;
const LIMIT = 700;
const days = Array.from({ length: 31 }, (_, index) => index + 1);
const spent = [12, 41, 66, 66, 102, 131, 131, 168, 190, 232, 250, 250, 291, 322, 348, 389, 402];

const line = (label: string, data: (number | null)[], name: ThemeName, borderDash: number[] = []) => ({
  label,
  data,
  borderDash,
  ...lineLook(name),
});

const description = (): ChartConfiguration<'line', (number | null)[]> => ({
  type: 'line',
  data: {
    labels: days,
    datasets: [
      {
        ...line(
          'Spent',
          days.map((day) => spent[day - 1] ?? null),
          'blue',
        ),
        ...softFill('blue'),
      },
      line(
        'Forecast',
        days.map((day) => (day < TODAY ? null : 402 + (day - TODAY) * 20)),
        'blue',
        [2, 4],
      ),
      line(
        'Budget limit',
        days.map(() => LIMIT),
        'negative',
        [4, 4],
      ),
    ],
  },
  options,
  plugins: [htmlLegend('forecastLegend'), hoverLine()] as Plugin<'line'>[],
});

export const forecast = {
  markup: () => chartFrame({ id: 'forecast', title: 'Groceries this month' }),
  start: () => renderChart('forecast', null, description()),
};
