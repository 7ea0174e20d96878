import {
  BarController, BarElement, CategoryScale, Chart, Decimation, Filler,
  Legend, LinearScale, LineController, LineElement, PointElement, Tooltip,
} from 'chart.js';
import { MatrixController, MatrixElement } from 'chartjs-chart-matrix';
import annotations from 'chartjs-plugin-annotation';
import { floatingTooltip } from './floatingTooltip';

Chart.register(
  [BarController, LineController, MatrixController],
  [BarElement, LineElement, MatrixElement, PointElement],
  [CategoryScale, LinearScale],
  [Decimation, Filler, Legend, Tooltip, annotations, floatingTooltip],
);

export { Chart };
