import type { Chart, ChartConfiguration, ChartType } from 'chart.js';
import { reducedMotion } from '../motion/motion';
import { ChartRegistry } from './chartRegistry';
import { workspaceShown } from './workspaceShown';

type Drawing = typeof import('./drawing');

let loading: Promise<Drawing> | undefined;

/**
 * The charting library comes with the first chart, and not before the workspace shows. Whoever is about to
 * show a chart calls this while its data is still on the way.
 */
export function loadCharting(): Promise<Drawing> {
  loading ??= workspaceShown()
    .then(() => import('./drawing'))
    .catch((failure: unknown) => {
      loading = undefined;
      throw failure;
    });
  return loading;
}

/** What a builder fills in of its own animation stays; the rest follows the registry. */
function animationOf(wanted: unknown): object | false {
  if (!ChartRegistry.ALLOW_ANIMATIONS || reducedMotion.matches) return false;
  const { ANIMATION_DURATION: duration, ANIMATION_EASING: easing, ANIMATION_STAGGER_MS: stagger } = ChartRegistry;
  const delay = stagger > 0 ? ChartRegistry.ANIMATION_SEQUENCE++ * stagger : 0;
  return { duration, easing, ...(delay && { delay }), ...(typeof wanted === 'object' && wanted) };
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
  const { options, plugins, ...rest } = description as unknown as ChartConfiguration;
  // Read at the call: features set the registry for one drawing and set it back right after.
  const animation = animationOf(options?.animation);
  const { drawChart } = await loadCharting();
  const canvas = document.getElementById(canvasId);
  if (!(canvas instanceof HTMLCanvasElement)) return null;
  const own = { ...rest, options: { ...options, animation }, plugins: plugins && [...plugins] };
  return drawChart(canvas, existing, own as ChartConfiguration);
}
