import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import { ALL_YEARS } from '#domain/ledger/query';
import { isDpaIncluded, offerDpa } from '../dpaToggle';
import type { Graph } from '../graph';
import { GraphCanvas } from '../graphCanvas';
import { showEmptyNote, showGraphNote } from '../graphNote';
import { LineChoices } from '../lineChoices';
import { gaussianChart } from './gaussianChart';
import { syncGaussianInsightMetrics } from './gaussianCards';
import { gaussianInsights, type GaussianMetric } from './gaussianInsights';

/** How the days of each month differ in spending. */
export class GaussianGraph implements Graph {
  readonly #service = new LumetoService();
  readonly #canvas = new GraphCanvas('bellCurveGraph', 'GAUSSIAN');
  readonly #lines = new LineChoices('transaction.graph.gaussian.hidden');
  #metrics: GaussianMetric[] = [];
  #request = 0;
  #view = '';

  async show({ animate = false } = {}): Promise<void> {
    const request = ++this.#request;
    const { selectedYears: years } = getToolbarDateFilters();
    const includeDpa = isDpaIncluded('Gaussian');
    const view = JSON.stringify([years, includeDpa]);
    const ask = () => this.#service.getGaussianData(years, includeDpa);
    const reply = await readFresh(['transactions', 'config'], ask).catch(() => null);
    if (request !== this.#request) return;
    if (!reply?.success) {
      if (view !== this.#view) this.#withhold(() => void this.show({ animate }));
      return;
    }
    this.#view = view;
    showGraphNote('showGaussianGraph', null);
    const { datasets = [], summary = {}, hasDpaAllocations = false } = reply;
    offerDpa('Gaussian', hasDpaAllocations);
    const isGrouped = years.includes(ALL_YEARS) || years.length > 1;
    this.#showInsights(gaussianInsights(datasets, summary, isGrouped));
    showEmptyNote('noCurvesNote', datasets.length === 0);
    await this.#canvas.draw((reveal) => gaussianChart(datasets, isGrouped, (name) => this.#lines.isHidden(name), reveal), animate);
  }

  dropRequests(): void {
    this.#request++;
  }

  forgetView(): void {
    this.#view = '';
  }

  takeLegendChoice(): void {
    if (this.#canvas.chart) this.#lines.takeFrom(this.#canvas.chart);
  }

  countFromZero(): void {
    syncGaussianInsightMetrics(this.#metrics, { fromZero: true });
  }

  #showInsights({ headline, trend, subline, metrics }: ReturnType<typeof gaussianInsights>): void {
    writeLead('gaussianInsightHeadline', headline, metrics.length > 0 ? subline : '');
    writeLead('gaussianInsightSubline', trend, subline);
    this.#metrics = metrics;
    syncGaussianInsightMetrics(metrics);
  }

  #withhold(retry: () => void): void {
    this.#view = '';
    this.#showInsights({ headline: '—', trend: '', subline: '', metrics: [] });
    showGraphNote('showGaussianGraph', { text: 'The spread of spending couldn’t be read.', retry });
  }
}

function writeLead(id: string, text: string, title: string): void {
  const element = document.getElementById(id);
  if (!element) return;
  element.textContent = text;
  element.title = title;
}
