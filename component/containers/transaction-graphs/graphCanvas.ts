import type { Chart, ChartConfiguration, ChartType } from 'chart.js';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { loadCharting, renderChart } from '#core/charts/renderChart';
import { EventBus } from '#core/eventBus';
import { drawingTurn, framePainted } from '#core/motion/drawingTurns';
import type { Reveal } from './graphOptions';

/** The same chart with its legend and lines, but without a figure. */
function withoutFigures({ data, options, ...rest }: ChartConfiguration): ChartConfiguration {
  const scales = Object.entries(options?.scales ?? {}).map(([axis, scale]) => [axis, { ...scale, display: false }]);
  return { ...rest, data: { ...data }, options: { ...options, scales: Object.fromEntries(scales) } };
}

type Slot = 'TRANSACTION_CASHFLOW' | 'TRANSACTION_REST_EASY' | 'GAUSSIAN' | 'DAILY_SPEND';

/** The place of one chart.  */
export class GraphCanvas {
  #drawing = 0;
  #revealKey = 0;
  #isRevealDue = false;

  constructor(
    readonly id: string,
    private readonly slot: Slot,
  ) {}

  get chart(): Chart | null {
    return ChartRegistry[this.slot];
  }

  /** Of several drawings that wait, only the last is made. */
  async draw<Type extends ChartType, Data>(describe: (reveal: Reveal) => ChartConfiguration<Type, Data>, animate = false): Promise<void> {
    const drawing = ++this.#drawing;
    // What is drawn under the loading screen comes in once that has gone.
    this.#isRevealDue ||= animate || EventBus.get('Loader:Active') === true;
    await loadCharting();
    await drawingTurn();
    if (drawing !== this.#drawing) return;
    const animateReveal = this.#isRevealDue;
    this.#isRevealDue = false;
    if (animateReveal) this.#revealKey++;
    const description = describe({ animateReveal, revealKey: this.#revealKey }) as unknown as ChartConfiguration;
    if (!this.chart?.canvas?.isConnected) await this.#prepare(description);
    if (drawing === this.#drawing) ChartRegistry[this.slot] = await renderChart(this.id, this.chart, description);
  }

  /** Canvas, legend and lines are made with the first drawing: together with the figures, they would take more than a frame. */
  async #prepare(description: ChartConfiguration): Promise<void> {
    const { datasets } = description.data;
    const figures = datasets.map(({ data }) => data);
    for (const dataset of datasets) dataset.data = [];
    ChartRegistry[this.slot] = await renderChart(this.id, null, withoutFigures(description));
    await framePainted();
    for (const [index, dataset] of datasets.entries()) dataset.data = figures[index];
  }
}
