import {
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  Decimation,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
  type Plugin,
} from 'chart.js';
import { MatrixController, MatrixElement } from 'chartjs-chart-matrix';
import { floatingTooltip } from './floatingTooltip';

/** The library lays down its drawing tools when a canvas leaves the page; frames that were still to come would fail. */
const stopsOutsidePage: Plugin = {
  id: 'stopsOutsidePage',
  beforeDraw: ({ canvas }) => canvas.isConnected,
};

Chart.register(
  [BarController, LineController, MatrixController],
  [BarElement, LineElement, MatrixElement, PointElement],
  [CategoryScale, LinearScale],
  [Decimation, Filler, Legend, Tooltip, floatingTooltip, stopsOutsidePage],
);

export { Chart };
