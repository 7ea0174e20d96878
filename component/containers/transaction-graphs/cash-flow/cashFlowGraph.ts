import { EventBus } from '#core/eventBus';
import type { CashFlowNews } from '#core/ledger/ledgerTopics';
import type { CashFlowInsight, CashFlowPayload } from '#domain/ledger/replies';
import { InsightCards } from '../cards/insightCards';
import { offerDpa } from '../dpaToggle';
import type { Graph } from '../graph';
import { GraphCanvas } from '../graphCanvas';
import { showEmptyNote, showGraphNote } from '../graphNote';
import { LineChoices } from '../lineChoices';
import { cashFlowChart } from './cashFlowChart';
import { lockLegend } from './legendLock';
import { MonthFocus } from './monthFocus';

const PANEL = 'cashflowGraphPanel';

/** Money in and out of the chosen years, as the ledger's answers bring it. */
export class CashFlowGraph implements Graph {
  readonly #canvas = new GraphCanvas('cashFlowDiagram', 'TRANSACTION_CASHFLOW');
  readonly #cards = new InsightCards('cashFlow');
  readonly #lines = new LineChoices('transaction.graph.cashflow.hidden');
  readonly #month = new MonthFocus();
  /** The card whose lines alone are shown. */
  #lineCard: string | null = null;
  #view = '';
  #payload: CashFlowPayload | null = null;
  #drawn = '';
  #isRevealDue = false;

  /** True when there is something new to draw. */
  take({ view, cashFlow }: CashFlowNews): boolean {
    this.#month.reconcile();
    if (cashFlow) {
      this.#view = view;
      this.#payload = cashFlow;
      showGraphNote(PANEL, null);
      this.#cards.show(cashFlow.insights);
      offerDpa('CashFlow', cashFlow.hasDpaAllocations);
    } else if (view !== this.#view) {
      this.#view = view;
      this.#payload = null;
      this.#cards.withhold();
      showGraphNote(PANEL, { text: 'The cash flow couldn’t be read.', retry: () => EventBus.emit('Financial:SpendingList') });
    }
    this.#dropOutdatedFocus();
    this.#markCards();
    return this.#payload !== null && (this.#isRevealDue || JSON.stringify(this.#payload) !== this.#drawn);
  }

  /** The next drawing comes in from the left. */
  revealNext(): void {
    this.#isRevealDue = true;
  }

  countFromZero(): void {
    this.#cards.countFromZero();
    this.#markCards();
  }

  async show({ animate = false } = {}): Promise<void> {
    const payload = this.#payload;
    if (!payload) return;
    const isRevealed = animate || this.#isRevealDue;
    this.#isRevealDue = false;
    this.#drawn = JSON.stringify(payload);
    const { queryActive, hasIncome, hasSpending, theme, labels, hiddenLegendIndexes } = payload.queryState;
    showEmptyNote('noCashFlowNote', !queryActive && !hasIncome && !hasSpending);
    await this.#canvas.draw(
      (reveal) =>
        cashFlowChart(payload.state, (index, label) => !this.#isVisible(index, label), {
          legendHiddenIndexes: hiddenLegendIndexes,
          labels,
          theme,
          queryTheme: queryActive,
          ...reveal,
        }),
      isRevealed,
    );
    this.#lockLegend();
  }

  /** A card shows its lines alone or leads to its month; the same card again undoes it. */
  activate(card: HTMLElement): void {
    const insight = this.#cards.insightOf(card);
    if (insight?.action === 'datasets') this.#toggleLines(card.id);
    if (insight?.action === 'month' && insight.month && insight.year) {
      this.#month.toggle({ cardId: card.id, month: insight.month, year: insight.year });
    }
    this.#markCards();
  }

  toggleDpa(): void {
    this.forgetFocus();
    this.revealNext();
    EventBus.emit('TransactionGraphs:DpaChanged');
  }

  forgetFocus(): void {
    this.#lineCard = null;
    this.#month.forget();
    this.#markCards();
    this.#syncLines();
  }

  forgetView(): void {
    this.#view = '';
  }

  takeLegendChoice(): void {
    const { chart } = this.#canvas;
    if (chart && !this.#lineCard) this.#lines.takeFrom(chart, this.#payload?.queryState.hiddenDatasetIndexes);
  }

  #toggleLines(cardId: string): void {
    this.#lineCard = this.#lineCard === cardId ? null : cardId;
    this.#syncLines();
  }

  #isVisible(index: number, label: string): boolean {
    if (this.#payload?.queryState.hiddenDatasetIndexes.includes(index)) return false;
    const focused = this.#focusedLines();
    return focused.length > 0 ? focused.includes(index) : !this.#lines.isHidden(label);
  }

  /** Those of the active card that the search or filter has left. */
  #focusedLines(): number[] {
    const wanted = (this.#lineCard && this.#cards.insightById(this.#lineCard)?.datasets) || [];
    return wanted.filter((index) => !this.#payload?.queryState.hiddenDatasetIndexes.includes(index));
  }

  #syncLines(): void {
    const { chart } = this.#canvas;
    if (chart) {
      for (const [index, { label = '' }] of chart.data.datasets.entries()) chart.setDatasetVisibility(index, this.#isVisible(index, label));
      chart.update('none');
    }
    this.#lockLegend();
  }

  #lockLegend(): void {
    lockLegend(
      'cashflowLegend',
      (index) => this.#lineCard !== null || Boolean(this.#payload?.queryState.disabledLegendIndexes.includes(index)),
    );
  }

  /** A card that says something else now has no claim to what was chosen with it. */
  #dropOutdatedFocus(): void {
    const insightOf = (id: string | null): CashFlowInsight | undefined => (id ? this.#cards.insightById(id) : undefined);
    if (this.#lineCard && !insightOf(this.#lineCard)?.datasets.length) this.#lineCard = null;
    const month = insightOf(this.#month.cardId);
    if (month && !this.#month.isOn({ cardId: this.#month.cardId!, month: month.month!, year: month.year! })) this.#month.forget();
  }

  #markCards(): void {
    this.#cards.markActive([this.#lineCard, this.#month.cardId].filter((id) => id !== null));
  }
}
