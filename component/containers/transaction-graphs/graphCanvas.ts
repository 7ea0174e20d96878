import type { Chart, ChartConfiguration, ChartType } from 'chart.js';
import { ChartRegistry } from '#core/charts/chartRegistry';
import { loadCharting, renderChart } from '#core/charts/renderChart';
import { EventBus } from '#core/eventBus';
import { drawingTurn } from '#core/motion/drawingTurns';
import type { Reveal } from './graphOptions';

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
    ChartRegistry[this.slot] = await renderChart(this.id, this.chart, description);
  }
}
