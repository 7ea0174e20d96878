import type { Chart, ChartConfiguration, ChartType, Plugin } from 'chart.js';
import { loadCharting } from './charting';
import { ChartRegistry } from './chartRegistry';
import { applyChartTheme } from './chartTheme';

/** What a builder fills in of its own animation stays; the rest follows the registry. */
function animationOf(wanted: unknown): object | false {
  if (!ChartRegistry.ALLOW_ANIMATIONS) return false;
  const { ANIMATION_DURATION: duration, ANIMATION_EASING: easing, ANIMATION_STAGGER_MS: stagger } = ChartRegistry;
  const delay = stagger > 0 ? ChartRegistry.ANIMATION_SEQUENCE++ * stagger : 0;
  return { duration, easing, ...(delay && { delay }), ...(typeof wanted === 'object' && wanted) };
}

const pluginIds = (plugins: readonly Plugin[]) => plugins.map(({ id }) => id).join();

function canUpdate(chart: Chart, canvas: HTMLCanvasElement, { type, plugins }: ChartConfiguration): boolean {
  const { config } = chart;
  const isSameType = !('type' in config) || !type || config.type === type;
  const hasSamePlugins = !plugins || pluginIds(plugins) === pluginIds(config.plugins ?? []);
  return chart.canvas === canvas && isSameType && hasSamePlugins;
}

/**
 * Draws a chart, in place where the same kind of chart with the same plugins is
 * there already: its plugins then keep what they remember. Null when the page
 * has no such canvas.
 */
export async function renderChart<T extends ChartType>(
  canvasId: string,
  existing: Chart | null | undefined,
  description: ChartConfiguration<T>,
): Promise<Chart | null> {
  const { data, options = {}, plugins, ...rest } = description as unknown as ChartConfiguration;
  // Read at the call: features set the registry for one drawing and set it back right after.
  const animation = animationOf(options.animation);
  const Charting = await loadCharting();
  const canvas = document.getElementById(canvasId);
  if (!(canvas instanceof HTMLCanvasElement)) return null;
  applyChartTheme(Charting);

  const next = { ...rest, data, options: { ...options, animation }, plugins: plugins && [...plugins] } as ChartConfiguration;
  // While the library was loading, an earlier call may have drawn here.
  const chart = Charting.getChart(canvas) ?? existing;
  if (chart && canUpdate(chart, canvas, next)) {
    const isStill = !animation || ('duration' in animation && Number(animation.duration) === 0);
    if (data) chart.data = data;
    chart.options = next.options!;
    chart.update(isStill ? 'none' : undefined);
    return chart;
  }
  chart?.destroy();
  return new Charting(canvas, next);
}
