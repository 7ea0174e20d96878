import type { ChartConfiguration, ChartData } from 'chart.js';
import { EventBus } from '../eventBus';
import { applyChartTheme, retheme } from './chartTheme';
import { Chart } from './library';

// Everything here comes with the charting library: only `loadCharting` may import it.

EventBus.subscribe('Appearance:Changed', ({ changed }) => {
  if (changed) retheme();
});

/** Keeps charts sharp on a screen of another density; the library only looks when the window's size changes too. */
function followDensity(): void {
  const redraw = () => {
    retheme();
    for (const chart of Object.values(Chart.instances)) chart.resize();
    followDensity();
  };
  matchMedia(`(resolution: ${devicePixelRatio}dppx)`).addEventListener('change', redraw, { once: true });
}
followDensity();

function canUpdate(chart: Chart, canvas: HTMLCanvasElement, { type, plugins }: ChartConfiguration): boolean {
  const { config } = chart;
  const drawn = config.plugins ?? [];
  const isSameType = !('type' in config) || !type || config.type === type;
  const hasSamePlugins = !plugins || (plugins.length === drawn.length && plugins.every(({ id }, place) => id === drawn[place].id));
  return chart.canvas === canvas && isSameType && hasSamePlugins;
}

/** What was switched on or off in the legend stays so for lines of the same name. */
function replaceData(chart: Chart, data: ChartData): void {
  const choices = new Map(chart.data.datasets.map(({ label }, index) => [label, chart.getDatasetMeta(index).hidden as boolean | null]));
  chart.data = data;
  for (const [index, { label }] of data.datasets.entries()) {
    const isHidden = label && choices.get(label);
    if (typeof isHidden === 'boolean') chart.setDatasetVisibility(index, !isHidden);
  }
}

export function drawChart(canvas: HTMLCanvasElement, existing: Chart | null | undefined, description: ChartConfiguration): Chart {
  applyChartTheme();
  // While the library was loading, an earlier call may have drawn here.
  const chart = Chart.getChart(canvas) ?? existing;
  if (chart && canUpdate(chart, canvas, description)) {
    const { data, options = {} } = description;
    const { animation } = options;
    const isStill = !animation || ('duration' in animation && Number(animation.duration) === 0);
    if (data) replaceData(chart, data);
    chart.options = options;
    chart.update(isStill ? 'none' : undefined);
    return chart;
  }
  chart?.destroy();
  if (existing !== chart) existing?.destroy();
  return new Chart(canvas, description);
}
