import type { Chart } from 'chart.js';
import { workspaceUncovered } from '#containers/shared-ui/workspaceUncovered';
import { renderChart } from '#core/charts/renderChart';
import { drawingTurn } from '#core/motion/drawingTurns';
import type { BurnForecastSeries } from '#domain/budgets';
import { BudgetChartBuilder } from '../chart/budgetChartBuilder';

const CANVAS = 'previewBudgetForecastGraph';

/** The graph of how fast the selected budget is spent. */
export class ForecastGraph {
  #chart: Chart | null = null;
  #drawing = 0;
  #revealKey = 0;
  /** The first one comes in with the workspace. */
  #isRevealDue = true;

  /** Of several drawings that wait, only the last is made. */
  async draw(series: BurnForecastSeries | undefined, animate = false): Promise<void> {
    const drawing = ++this.#drawing;
    this.#isRevealDue ||= animate;
    if (!series) return this.destroy();
    await workspaceUncovered();
    // A graph area that was just written has no size yet.
    await drawingTurn();
    if (drawing !== this.#drawing) return;
    const animateReveal = this.#isRevealDue;
    this.#isRevealDue = false;
    if (animateReveal) this.#revealKey++;
    const description = BudgetChartBuilder.previewBurnForecast(series, { animateReveal, revealKey: this.#revealKey });
    this.#chart = await renderChart(CANVAS, this.#chart, description);
  }

  destroy(): void {
    this.#chart?.destroy();
    this.#chart = null;
  }
}
