/*
 * Reads the reserve's history, keeps it, and draws cards and a line chart from it. One reply
 * covers all years, so each draw cuts the kept history down to the toolbar's years and builds the
 * figures from that. Requests are numbered: after the wait, only the newest may store its reply or
 * draw.
 */
import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import { InsightCards } from '../cards/insightCards';
import type { Graph } from '../graph';
import { GraphCanvas } from '../graphCanvas';
import { showGraphNote } from '../graphNote';
import { LineChoices } from '../lineChoices';
import { restEasyChart } from './restEasyChart';
import { restEasyInsights } from './restEasyInsights';
import { buildSeries, scopeGraph, type BalanceHistory } from './restEasySeries';

/** The reserve's balance over the chosen years. */
export class RestEasyGraph implements Graph {
  readonly #service = new LumetoService();
  readonly #canvas = new GraphCanvas('restEasyDiagram', 'TRANSACTION_REST_EASY');
  readonly #cards = new InsightCards('restEasy');
  readonly #lines = new LineChoices('transaction.graph.restEasy.hidden');
  /** All years at once: other years need no other answer. */
  #history: BalanceHistory | null = null;
  #request = 0;

  async show({ animate = false } = {}): Promise<void> {
    const request = ++this.#request;
    // A failed read becomes null and leaves the last history in place, so the note appears only
    // when there is no history at all.
    const reply = await readFresh(['restEasy'], () => this.#service.getComputedRestEasy()).catch(() => null);
    // A later show or dropRequests has raised the counter during the wait, so this reply is
    // neither stored nor drawn.
    if (request !== this.#request) return;
    if (reply?.success && reply.graph) this.#history = readHistory(reply.graph);
    const retry = () => void this.show({ animate });
    showGraphNote('restEasyGraphPanel', this.#history ? null : { text: 'Rava Devi’s balance couldn’t be read.', retry });
    if (!this.#history) return;

    const series = buildSeries(scopeGraph(this.#history, getToolbarDateFilters().selectedYears));
    this.#cards.show(restEasyInsights(series));
    await this.#canvas.draw((reveal) => restEasyChart(series, (name) => this.#lines.isHidden(name), reveal), animate);
  }

  dropRequests(): void {
    this.#request++;
  }

  forgetView(): void {
    this.#history = null;
  }

  takeLegendChoice(): void {
    if (this.#canvas.chart) this.#lines.takeFrom(this.#canvas.chart);
  }

  countFromZero(): void {
    this.#cards.countFromZero();
  }
}

/**
 * A list that is no array counts as empty, and a balance that is no finite number becomes 0.
 */
function readHistory({ labels, values }: { labels: unknown; values: unknown }): BalanceHistory {
  const [dates, balances] = [Array.isArray(labels) ? labels : [], Array.isArray(values) ? values : []];
  // Dates and balances pair by index, so the longer list is cut: three dates with two balances
  // leave two points.
  const length = Math.min(dates.length, balances.length);
  return {
    labels: dates.slice(0, length).map(String),
    values: balances.slice(0, length).map((value) => (Number.isFinite(Number(value)) ? Number(value) : 0)),
  };
}
