import { EventBus } from '#core/eventBus';
import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import { UserState } from '#core/state/userState';
import type { Graph } from '../graph';
import { GraphCanvas } from '../graphCanvas';
import { showGraphNote } from '../graphNote';
import { bringLedgerIntoView } from '../ledgerInView';
import { cellText, heatMapChart, type Cell } from './heatMapChart';
import { selectedDays, withDay } from './heatMapSelection';

/** What was spent on every day of the chosen years; each day leads to its rows. */
export class HeatMapGraph implements Graph {
  readonly #service = new LumetoService();
  readonly #canvas = new GraphCanvas('dayTotalGraph', 'DAILY_SPEND');
  #request = 0;
  #view = '';

  async show({ animate = false } = {}): Promise<void> {
    const request = ++this.#request;
    const { selectedYears: years } = getToolbarDateFilters();
    const { CURRENCY: currency } = UserState;
    const view = JSON.stringify([years, currency]);
    const reply = await readFresh(['transactions', 'config'], () => this.#service.getHeatmap(years, currency)).catch(() => null);
    if (request !== this.#request) return;
    if (!reply?.success) {
      if (view === this.#view) return;
      this.#view = '';
      showGraphNote('showDayGraph', { text: 'The days of spending couldn’t be read.', retry: () => void this.show({ animate }) });
      return;
    }
    this.#view = view;
    showGraphNote('showDayGraph', null);
    const { matrixData = [], meta = {} } = reply;
    describe(this.#canvas.id, matrixData);
    await this.#canvas.draw((reveal) => heatMapChart(matrixData, meta, showDay, reveal), animate);
  }

  dropRequests(): void {
    this.#request++;
  }

  forgetView(): void {
    this.#view = '';
  }

  /** The search may hold other days now. */
  markSelection(): void {
    this.#canvas.chart?.draw();
  }
}

/** The grid is for the eye; this is its main figure. */
function describe(canvasId: string, cells: readonly Cell[]): void {
  const largest = cells.reduce<Cell | null>((most, cell) => (cell.v > (most?.v ?? 0) ? cell : most), null);
  const canvas = document.getElementById(canvasId);
  if (canvas) canvas.ariaLabel = largest ? `Spending by day. Most on ${cellText(largest)}` : 'Spending by day. Nothing was spent';
}

function showDay(day: string, { ctrlKey, metaKey }: MouseEvent): void {
  const joins = ctrlKey || metaKey;
  EventBus.emit('ToolBar:ShowDays', withDay(selectedDays(), day, joins));
  // Whoever collects days stays with them.
  if (!joins) bringLedgerIntoView();
}
