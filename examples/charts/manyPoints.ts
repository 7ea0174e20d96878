import type { ChartConfiguration, Plugin } from 'chart.js';
import { hoverLine } from '#core/charts/linePlugins';
import { renderChart } from '#core/charts/renderChart';
import { chartFrame, repeatableRandom } from './chartExample';
import { lineLook, options } from './options';

const POINTS = 50_000;

function balance(): { x: number; y: number }[] {
  const random = repeatableRandom(11);
  let y = 12_000;
  return Array.from({ length: POINTS }, (_, x) => ({ x, y: (y += (random() - 0.49) * 40) }));
}

const description = (): ChartConfiguration<'line', { x: number; y: number }[]> => ({
  type: 'line',
  data: {
    datasets: [{ label: 'Balance', data: balance(), ...lineLook('blue') }],
  },
  options: {
    ...options,
    parsing: false,
    normalized: true,
    plugins: { ...options.plugins, decimation: { enabled: true, algorithm: 'lttb' } },
    scales: { x: { ...options.scales.x, type: 'linear', max: POINTS }, y: options.scales.y },
  },
  plugins: [hoverLine()] as Plugin<'line'>[],
});

export const manyPoints = {
  markup: () => chartFrame({ id: 'manyPoints', title: `Balance after each of ${POINTS.toLocaleString('en-GB')} payments` }),
  start: () => renderChart('manyPoints', null, description()),
};
