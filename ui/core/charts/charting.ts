import type { Chart } from 'chart.js';
import { EventBus } from '../eventBus';
import { retheme } from './chartTheme';

let loading: Promise<typeof Chart> | undefined;

async function load(): Promise<typeof Chart> {
  const [{ Chart, registerables }, { MatrixController, MatrixElement }, { default: annotations }] = await Promise.all([
    import('chart.js'),
    import('chartjs-chart-matrix'),
    import('chartjs-plugin-annotation'),
  ]);
  Chart.register(...registerables, MatrixController, MatrixElement, annotations);
  EventBus.subscribe('Appearance:Changed', ({ changed }) => {
    if (changed) retheme(Chart);
  });
  return Chart;
}

/** The charting library comes with the first chart, not with the page. */
export function loadCharting(): Promise<typeof Chart> {
  loading ??= load().catch((failure) => {
    loading = undefined;
    throw failure;
  });
  return loading;
}
