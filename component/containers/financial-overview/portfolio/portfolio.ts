import { formatAmount, formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { NumberRoll } from '#core/motion/numberRoll';
import { Retry } from '#core/service/retry';
import { SnapTradeService } from '#core/service/snapTradeService';
import { FinancialState } from '#core/state/financialState';
import type { SyncEstimate } from '#domain/brokerages';
import { arrowOf, isWorkspaceRevealed, showHeadline, signColour } from '../headline';
import { showNote, staleNote } from '../panelNote';
import { watchStats } from '../statsLayout';
import { loadBrokerageConnections } from './brokerageConnections';
import { getPortfolioMetrics, type PortfolioMetrics } from './portfolioMetrics';
import { showPortfolioState } from './portfolioState';
import { PortfolioSyncPolling } from './portfolioSyncPolling';
import { describeSyncEstimate, readSyncEstimate, type SyncText } from './syncEstimate';

const headline = { value: 'portfolioValue', currency: 'portfolioCurrency' };
const unavailable = 'Unavailable';

/** What the user's investments are worth, and when the brokerage will tell next. */
export class Portfolio extends Container {
  static override readonly containerId = 'Portfolio';

  private moneyRevealStarted = isWorkspaceRevealed();
  private syncEstimate: SyncEstimate | null = null;
  private syncEstimateReceivedAt: number | null = null;
  private syncStatusLoading = false;
  private readonly syncService = new SnapTradeService();
  private readonly connectionsRetry = new Retry(() => this.loadConnections());
  private readonly syncPoller = new PortfolioSyncPolling(
    this.syncService,
    (estimate) => this.updateSyncEstimate(estimate),
    (isLoading) => {
      this.syncStatusLoading = isLoading;
      this.renderSync();
    },
  );

  constructor(private readonly host: HTMLElement) {
    super(host);
    EventBus.subscribe('SnapTrade:Connections', () => {
      this.forgetEstimate();
      this.refreshSyncStatus();
      this.handlePortfolio();
    });
    EventBus.subscribe('ProductTour:Active', () => this.refreshSyncStatus());
    EventBus.batchSubscribe(['Portfolio:Change', 'Portfolio:Stale', 'ProductTour:Connections'], () => this.handlePortfolio());
    EventBus.subscribe('Portfolio:Invalidated', (news) => {
      if (news?.source === 'snaptrade') void this.loadConnections();
    });
    EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
      // Its amounts may have come before the currency that they are in.
      if (resources.includes('config')) this.handlePortfolio();
    });
    EventBus.subscribe('Loader:RevealStart', () => this.revealMoneyFromZero());
  }

  override afterInit(): void {
    watchStats(this.host);
    this.handlePortfolio();
    this.renderSync();
    const icon = document.getElementById('portfolioSync');
    UiElement.onEvent(icon, 'click', 'Portfolio:sync', (event) => {
      event.preventDefault();
      event.stopPropagation();
    });
    UiElement.onEvent(icon, 'focus', 'Portfolio:sync', () => this.refreshSyncStatus());
    this.refreshSyncStatus();
    void this.loadConnections();
  }

  override onDestroy(): void {
    this.forgetEstimate();
    this.connectionsRetry.stop();
    UiElement.offEvent('portfolioSync', 'focus', 'Portfolio:sync');
  }

  handlePortfolio({ fromZero = false } = {}): void {
    const metrics = getPortfolioMetrics(FinancialState.INVESTMENT.SUMMARY);
    this.renderDom(metrics, fromZero);
    const retry = () => this.askAgain();
    const isStale = EventBus.get('Portfolio:Stale') === true && !metrics.isEmpty;
    showNote('portfolioNote', isStale ? staleNote('Your portfolio could not be updated', retry) : null);
    showPortfolioState(metrics.isEmpty, retry);
  }

  renderDom(metrics: PortfolioMetrics, fromZero = false): void {
    showHeadline(NumberRoll, headline, this.moneyRevealStarted ? metrics.currentInvestment : 0, { fromZero });
    write('investedLabel', 'Invested');
    write('invested', metrics.investedUnavailable ? unavailable : formatMoney(metrics.invested));
    write('cash', formatMoney(metrics.free));
    this.renderReturns(metrics);
  }

  renderReturns({ costBasisUnavailable, isEmpty, ppl, roi }: PortfolioMetrics): void {
    write('returnsDirection', costBasisUnavailable || isEmpty ? '' : arrowOf(ppl));
    UiElement.getId('returns').style({ color: costBasisUnavailable ? '' : signColour(ppl) });
    write('returnsValue', costBasisUnavailable ? unavailable : formatMoney(ppl));
    write('returnsRoi', costBasisUnavailable ? '' : `${formatAmount(roi)}%`);
  }

  revealMoneyFromZero({ force = false } = {}): void {
    if (this.moneyRevealStarted && !force) return;
    this.moneyRevealStarted = true;
    this.handlePortfolio({ fromZero: true });
  }

  refreshSyncStatus(): void {
    if (EventBus.get('ProductTour:Active')) {
      this.forgetEstimate();
      this.renderSync();
    } else if (document.getElementById('portfolioSync') && !this.syncStatusLoading) {
      void this.syncPoller.onPoll();
    }
  }

  /** After a failed request the last estimate stays, and its clock runs on. */
  updateSyncEstimate(estimate: SyncEstimate | null | undefined): void {
    if (estimate !== null) {
      this.syncEstimate = readSyncEstimate(estimate);
      this.syncEstimateReceivedAt = performance.now();
    }
    this.syncPoller.scheduleNext(this.syncEstimate, { elapsedMs: this.elapsedMs });
    this.renderSync();
  }

  getSyncEstimateTooltip(): SyncText {
    return describeSyncEstimate(this.syncEstimate, { elapsedMs: this.elapsedMs, isLoading: this.syncStatusLoading });
  }

  renderSync(): void {
    const icon = document.getElementById('portfolioSync');
    const { title, description } = this.getSyncEstimateTooltip();
    // A title always comes with the same description.
    if (!icon || icon.dataset.tooltipTitle === title) return;
    icon.dataset.tooltipTitle = title;
    if (description) icon.dataset.tooltipDescription = description;
    else delete icon.dataset.tooltipDescription;
  }

  private get elapsedMs(): number {
    return this.syncEstimateReceivedAt === null ? 0 : performance.now() - this.syncEstimateReceivedAt;
  }

  private async loadConnections(): Promise<void> {
    this.connectionsRetry.note(!(await loadBrokerageConnections(this.syncService)));
  }

  private askAgain(): void {
    void this.loadConnections();
    EventBus.emit('Portfolio:Invalidated', { source: 'retry', refreshFinancialSummary: true });
  }

  private forgetEstimate(): void {
    this.syncPoller.stop();
    this.syncEstimate = null;
    this.syncEstimateReceivedAt = null;
    this.syncStatusLoading = false;
  }
}
