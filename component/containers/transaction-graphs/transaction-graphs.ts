/*
 * Keeps one graph object for each view and draws the one on show. Bus news, tabs, legends and
 * cards all end in a few paths: selectView changes the view, the schedule gathers bursts of
 * changes into one draw, and cash flow news goes straight to its graph. The draws share the active
 * view and one timer. Subscriptions begin with the object itself and end in onDestroy, so a
 * destroyed panel has to be replaced by a new one.
 */
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { bringIntoView } from '#core/motion/intoView';
import { reducedMotion } from '#core/motion/motion';
import { getStored, tryStored } from '#core/state/storage';
import { CashFlowGraph } from './cash-flow/cashFlowGraph';
import { FirstPayment } from './firstPayment';
import type { Graph } from './graph';
import { GaussianGraph } from './gaussian/gaussianGraph';
import { isEnabled, markActiveTab, viewByKey, views, type GraphView } from './graphTabs';
import { HeatMapGraph } from './heat-map/heatMapGraph';
import { RestEasyGraph } from './rest-easy/restEasyGraph';

interface ViewRequest {
  view: string;
  animate?: boolean;
  /** Also when the view is on show already. */
  refreshGraph?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'TransactionGraphs:SelectView': ViewRequest;
    'TransactionGraphs:ActiveView': GraphView;
    'ProductTour:Restoring': boolean;
    'Shortcut:PreviewGaussian': void;
    'Shortcut:PreviewHeatmap': void;
  }
}

const STORED_TAB = 'transaction.graph.tab';
/** A burst of changes is drawn once. */
const BURST_MS = 160;

/** The panel of graphs. Only the one on show is read and drawn; the others are when their turn comes. */
export class TransactionGraphs extends Container {
  static override readonly containerId = 'TransactionGraphs';

  /**
   * Held by name as well as in the record, because the panel also calls methods of theirs that
   * belong to one graph alone, such as take and markSelection.
   */
  readonly #cashFlow = new CashFlowGraph();
  readonly #heatMap = new HeatMapGraph();
  readonly #graphs: Record<GraphView, Graph> = {
    cashflow: this.#cashFlow,
    restEasy: new RestEasyGraph(),
    gaussian: new GaussianGraph(),
    heatmap: this.#heatMap,
  };
  #activeView: GraphView = 'cashflow';
  #timer = 0;
  /**
   * Set by a change of year and used up by the next scheduled draw, so later changes in the same
   * year are drawn without animation.
   */
  #isYearNew = false;

  readonly #subscriptions = [
    EventBus.subscribe('Transaction:CashFlow', (news) => this.#takeCashFlow(news)),
    EventBus.subscribe('FinancialYear:Change', ({ animate, animateGraphs = animate }) => {
      this.#isYearNew = animateGraphs;
      if (animateGraphs) this.#cashFlow.revealNext();
      this.#schedule();
    }),
    EventBus.subscribe('Financial:SpendingList', (request) => {
      FirstPayment.follow();
      // A tour's restore is drawn at once, since the schedule does nothing while Restoring is set.
      if (request?.productTourRestore) void this.#show(request.animate === true);
      else if (!request?.localOnly) this.#schedule();
    }),
    EventBus.batchSubscribe('ProductTour:Active ProductTour:Restoring', (isBeginning) => {
      // Requests are dropped at the beginning and at the end of either state, but the views are
      // forgotten only at the beginning.
      this.#dropRequests();
      if (isBeginning) for (const graph of Object.values(this.#graphs)) graph.forgetView();
    }),
    EventBus.subscribe('ProductTour:Restoring', (isRestoring) => isRestoring && this.#cashFlow.forgetFocus()),
    EventBus.batchSubscribe('Spending:Search HeatMap:SpendingMonth', () => this.#heatMap.markSelection()),
    EventBus.subscribe('RestEasy:Change', () => this.#schedule()),
    EventBus.subscribe('TransactionGraphs:SelectView', ({ view, ...options }) => this.selectView(view, options)),
    EventBus.subscribe('Shortcut:PreviewGaussian', () => this.#choose('gaussian')),
    EventBus.subscribe('Shortcut:PreviewHeatmap', () => this.#choose('heatmap')),
    EventBus.subscribe('Interface:Changed', () => {
      // The view on show may just have been switched off in the settings.
      if (!isEnabled(this.#activeView)) void this.selectView('cashflow');
    }),
    // What isn't on show now is drawn in the new colours when it is.
    EventBus.subscribe('Appearance:Changed', ({ changed }) => {
      if (changed) void this.#show(false);
    }),
    EventBus.subscribe('Loader:RevealStart', ({ restoredWorkspace }) => {
      if (!restoredWorkspace) for (const graph of Object.values(this.#graphs)) graph.countFromZero?.();
    }),
  ];

  override onInit(): void {
    UiEvents.onClick('.graphButtons', (_event, { dataset }) => this.#choose(dataset.graph_view));
    UiElement.onEvent('transactionGraphTabs', 'keydown', 'graphTabKeys', (event) => this.#followKey(event));
    UiElement.onEvent('cashFlowInsights', 'click', 'insightCard', (event) => this.#activateCard(event));
    UiElement.onEvent('cashFlowInsights', 'keydown', 'insightCardKeys', (event) => {
      if (['Enter', ' '].includes(event.key)) this.#activateCard(event);
    });
    UiElement.onEvent('includeCashFlowDpaAllocations', 'change', 'includeDpa', () => this.#cashFlow.toggleDpa());
    UiElement.onEvent('includeGaussianDpaAllocations', 'change', 'includeDpa', () => this.#show(true));
    for (const id of ['cashflowLegend', 'restEasyLegend', 'gaussianLegend']) {
      // The choice goes to the graph on show; one without lines to choose has no such method.
      UiElement.onEvent(id, 'click', 'lineChoice', () => this.#graphs[this.#activeView].takeLegendChoice?.());
    }
  }

  override afterInit(): void {
    FirstPayment.attach();
    FirstPayment.follow();
    const news = EventBus.get('Transaction:CashFlow');
    // News from before this panel existed is still on the bus and is taken over here.
    if (news) this.#cashFlow.take(news);
    const stored = getStored(STORED_TAB);
    // The cash flow is the active view from the start, so without refreshGraph choosing it would
    // return before anything is drawn.
    void this.selectView(isEnabled(stored) ? stored : 'cashflow', { animate: false, refreshGraph: true });
  }

  override onDestroy(): void {
    this.#dropRequests();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
  }

  /** Ends when the view's graph is drawn. */
  async selectView(view: unknown, { animate = true, refreshGraph = false }: Omit<ViewRequest, 'view'> = {}): Promise<void> {
    // Unknown and switched-off views are ignored, which lets callers pass on whatever a data
    // attribute or the storage held.
    if (!isEnabled(view) || (view === this.#activeView && !refreshGraph)) return;
    this.#activeView = view;
    markActiveTab(view);
    EventBus.set('TransactionGraphs:ActiveView', view);
    // Tabs opened during a tour are not stored, so the user's own choice outlives it.
    if (!EventBus.get('ProductTour:Active')) tryStored(STORED_TAB, view);
    await this.#show(animate && !reducedMotion.matches);
  }

  #choose(view: unknown): Promise<void> {
    bringIntoView('transaction-graphs-container');
    return this.selectView(view);
  }

  /**
   * Failures end here in the console; callers can leave the promise unawaited without an unhandled
   * rejection.
   */
  async #show(animate: boolean): Promise<void> {
    await this.#graphs[this.#activeView]
      .show({ animate })
      .catch((failure: unknown) => console.error('Failed to refresh transaction graph', failure));
  }

  /** What was asked for before is another workspace's. */
  #dropRequests(): void {
    clearTimeout(this.#timer);
    for (const graph of Object.values(this.#graphs)) graph.dropRequests?.();
  }

  #schedule(): void {
    // Each call starts the wait anew: changes at 0, 100 and 200 ms give one draw at 360. The timer
    // is cleared before the check below, so a restore also cancels a draw that was already
    // waiting.
    clearTimeout(this.#timer);
    if (EventBus.get('ProductTour:Restoring')) return;
    this.#timer = window.setTimeout(() => {
      // Read when the timer fires, not when it is set, so a year change anywhere in the burst can
      // still ask for animation.
      const animate = this.#isYearNew;
      this.#isYearNew = false;
      // The cash flow comes with the ledger's own answer.
      if (this.#activeView !== 'cashflow') void this.#show(animate);
    }, BURST_MS);
  }

  #takeCashFlow(news: Parameters<CashFlowGraph['take']>[0]): void {
    FirstPayment.follow();
    // The graph takes the news even when another view is on show, so its figures are current when
    // its turn comes.
    const isNew = this.#cashFlow.take(news);
    if (isNew && this.#activeView === 'cashflow') void this.#show(false);
  }

  #followKey(event: KeyboardEvent): void {
    const from = (event.target as Element).closest<HTMLElement>('.graphButtons')?.dataset.graph_view;
    // Undefined when the event came from outside a tab, which counts as not enabled and leaves the
    // key alone.
    const view = isEnabled(from) && viewByKey(from, event.key);
    if (!view) return;
    event.preventDefault();
    // The focus must not scroll by itself, as #choose brings the whole panel into view.
    document.getElementById(views[view].tab)?.focus({ preventScroll: true });
    void this.#choose(view);
  }

  #activateCard(event: Event): void {
    const card = (event.target as Element).closest<HTMLElement>('.cashFlowInsightCard');
    if (!card) return;
    // Holds back the key's own effect: Space would scroll the page, and on a button either key
    // would also send a click and activate the card a second time.
    if (event instanceof KeyboardEvent) event.preventDefault();
    this.#cashFlow.activate(card);
  }
}
