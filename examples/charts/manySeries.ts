import type { ChartConfiguration, Plugin } from 'chart.js';
import { Palette } from '#core/appearance/palette';
import { htmlLegend } from '#core/charts/htmlLegend';
import { hoverLine, zeroLine } from '#core/charts/linePlugins';
import { renderChart } from '#core/charts/renderChart';
import { chartFrame, repeatableRandom } from './chartExample';
import { months, options } from './options';

const years = [2024, 2025, 2026];
const days = Array.from({ length: 31 }, (_, day) => String(day + 1));

/** How far each month was ahead of its plan, day by day. */
function datasets() {
  const random = repeatableRandom(7);
  return years.flatMap((year) =>
    months.map((month, index) => {
      let sum = 0;
      return {
        label: `${month} ${year}`,
        legendGroup: String(year),
        legendLabel: month,
        hidden: year !== 2026,
        data: days.map(() => (sum += (random() - 0.48) * 90)),
        borderColor: Palette.CONSTANT.GRAPHS.ANALYSIS[index],
        pointBackgroundColor: Palette.CONSTANT.GRAPHS.ANALYSIS[index],
        borderWidth: 1.75,
        tension: 0.3,
        pointRadius: 0,
      };
    }),
  );
}

const description = (): ChartConfiguration<'line'> => ({
  type: 'line',
  data: { labels: days, datasets: datasets() },
  options,
  plugins: [htmlLegend('manySeriesLegend'), hoverLine(), zeroLine()] as Plugin<'line'>[],
});

export const manySeries = {
  markup: () => chartFrame({ id: 'manySeries', title: 'Months against their plan', wide: true }),
  start: () => renderChart('manySeries', null, description()),
};
