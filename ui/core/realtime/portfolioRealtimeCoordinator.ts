/*
 * Refreshes the portfolio, and when needed the financial summary, after polls, news on the event
 * bus and the end of the product tour. All of them set `refreshPending` and end in `flushRefresh`,
 * which runs one refresh at a time and then decides on a retry, another refresh or a timer for the
 * summary. `refreshVersion` ties a reply to the situation it was asked in; a reply with an older
 * version is not put in the portfolio store.
 */
import { isRecord } from '#domain/json';
import type { Portfolio } from '#domain/portfolio';
import { PollingTask } from '../containers/container';
import { EventBus } from '../eventBus';
import { refreshFigures, showFiguresOfNews } from '../ledger/figures';
import { LumetoService } from '../service/lumetoService';
import { delayBeforeRetry } from '../service/retry';
import { isTourActive } from '../service/tourGate';
import { fillPortfolio } from '../state/storeFill';
import type { PortfolioInvalidation } from './realtimeCoordinator';

declare module '../eventBus' {
  interface Topics {
    /** Whether the last question for the portfolio went unanswered. */
    'Portfolio:Stale': boolean;
  }
}

const fallbackSummaryIntervalMs = 30_000;

/** Null stands for a user without a brokerage. */
function normalisePortfolioSnapshot(portfolio: unknown): Portfolio | null {
  if (portfolio === undefined || portfolio === null) return null;
  // Throwing before anything is stored keeps the last good portfolio, and lets `flushRefresh` mark
  // it stale and try again.
  if (!isRecord(portfolio) || !isRecord(portfolio.account) || !Array.isArray(portfolio.asset_holdings)) {
    throw new Error('The server sent no portfolio.');
  }
  return portfolio as unknown as Portfolio;
}

/**
 * Keeps the portfolio and the user's overall figures current. News of a change bring their own figures, or the
 * server is asked for them, at most every half minute unless the sender needs them now.
 */
export class PortfolioRealtimeCoordinator extends PollingTask {
  /** On a clock that nobody can set. */
  private lastSummaryRefreshAt = performance.now();
  /**
   * Runs from 0 to 4 and selects the wait before the next retry.
   */
  private retryAttempt = 0;
  private isTourActive = isTourActive();
  /** Counts the occasions that make replies still under way worthless. */
  private refreshVersion = 0;
  private refreshInFlight = false;
  /**
   * Set while work is owed. News that come during a refresh only set this, and the refresh looks
   * at it when it ends.
   */
  private refreshPending = false;
  /**
   * The summary is owed but may wait for the half minute.
   */
  private summaryFallbackPending = false;
  /**
   * The summary was demanded: it doesn't wait, and its failure fails the whole refresh.
   */
  private summaryRefreshRequired = false;
  private summaryTimeoutId: number | null = null;
  private readonly lumetoService = new LumetoService();
  /**
   * Subscribed from construction on, so news count even before the first poll; `stop` ends this
   * for good.
   */
  private readonly unsubscribers = [
    EventBus.subscribe('Portfolio:Invalidated', (payload) => this.handleInvalidation(payload)),
    EventBus.subscribe('ProductTour:Active', (isActive) => this.setTourActive(isActive === true)),
  ];

  constructor() {
    super('PortfolioRealtimeCoordinator');
  }

  override async onPoll(): Promise<void> {
    if (this.isTourActive) return;
    // Without this flag `flushRefresh` would return at once. If a refresh is already under way,
    // the flag makes another follow it.
    this.refreshPending = true;
    await this.flushRefresh();
  }

  override stop(): void {
    super.stop();
    this.forgetPending();
    for (const unsubscribe of this.unsubscribers) unsubscribe();
  }

  private handleInvalidation({ financialSummary, refreshFinancialSummary }: PortfolioInvalidation = {}): void {
    if (this.isTourActive) return;
    // A demand must not be met by replies asked for earlier, hence the new version. The timers go
    // as well, because `scheduleRefresh` keeps a timer that is already set and the demand would
    // sit out a retry's wait.
    if (refreshFinancialSummary === true) {
      this.refreshVersion += 1;
      this.summaryRefreshRequired = true;
      this.clearTimers();
    }
    // Comes after the demand is noted, so that news carrying both a demand and usable figures
    // settle it here. The portfolio itself is fetched either way.
    const hasFigures = Boolean(financialSummary && showFiguresOfNews(financialSummary));
    if (hasFigures) {
      this.summaryRefreshRequired = false;
      this.clearFallbackSummaryTimer();
    }
    this.summaryFallbackPending = !hasFigures;
    this.scheduleRefresh();
  }

  /** The tour works on data of its own; the user's figures are read afresh when it ends. */
  private setTourActive(isActive: boolean): void {
    // A repeated value must not discard the work that is pending.
    if (isActive === this.isTourActive) return;
    this.isTourActive = isActive;
    this.forgetPending();
    if (isActive) return;
    // Any time since minus infinity is more than half a minute, so the summary goes out with the
    // next refresh.
    this.lastSummaryRefreshAt = Number.NEGATIVE_INFINITY;
    this.summaryFallbackPending = true;
    this.scheduleRefresh();
  }

  private forgetPending(): void {
    // Replies under way are no longer stored in the portfolio, and with the flags and timers
    // cleared nothing follows them.
    this.refreshVersion += 1;
    this.refreshPending = false;
    this.summaryFallbackPending = false;
    this.summaryRefreshRequired = false;
    this.retryAttempt = 0;
    this.clearTimers();
  }

  private clearTimers(): void {
    if (this.timeoutId !== null) window.clearTimeout(this.timeoutId);
    this.timeoutId = null;
    this.clearFallbackSummaryTimer();
  }

  private clearFallbackSummaryTimer(): void {
    if (this.summaryTimeoutId !== null) window.clearTimeout(this.summaryTimeoutId);
    this.summaryTimeoutId = null;
  }

  private scheduleRefresh(delay = 0): void {
    if (this.isTourActive) return;
    this.refreshPending = true;
    // No timer is needed: the refresh under way sees `refreshPending` when it ends.
    if (this.refreshInFlight) return;
    // A timer that is set stays as it is. After a failure with a wait of 5 s, news 2 s later are
    // served when the 5 s are over, not sooner.
    this.timeoutId ??= window.setTimeout(() => {
      this.timeoutId = null;
      void this.flushRefresh();
    }, delay);
  }

  private async flushRefresh(): Promise<void> {
    if (this.isTourActive || this.refreshInFlight || !this.refreshPending) return;
    const version = this.refreshVersion;
    this.refreshInFlight = true;
    // Cleared before the first await, so that news arriving during the refresh can set it again.
    this.refreshPending = false;

    let retryDelay: number | null = null;
    try {
      await this.refresh(version);
      if (version === this.refreshVersion) this.retryAttempt = 0;
      EventBus.set('Portfolio:Stale', false);
    } catch {
      EventBus.set('Portfolio:Stale', true);
      // A failure that a demand has overtaken gets no wait; the pending refresh below follows at
      // once.
      if (version === this.refreshVersion) retryDelay = this.getRetryDelay();
    }

    this.refreshInFlight = false;
    // The order matters: a retry goes first, with its wait, then news that came meanwhile. Only
    // when neither is due does a summary still owed get its timer.
    if (retryDelay !== null) this.scheduleRefresh(retryDelay);
    else if (this.refreshPending) this.scheduleRefresh();
    else this.scheduleFallbackSummary();
  }

  private async refresh(version: number): Promise<void> {
    // Both requests run side by side, and either can fail the refresh. When no summary is due, the
    // second entry is just false.
    await Promise.all([this.refreshPortfolio(version), this.isFallbackSummaryDue() && this.refreshSummary(version)]);
  }

  private async refreshPortfolio(version: number): Promise<void> {
    const reply = await this.lumetoService.getPortfolio();
    // Checked before the reply is judged, so an overtaken reply is neither stored nor counted as a
    // failure.
    if (version !== this.refreshVersion) return;
    if (reply?.success !== true) throw new Error(reply?.message);
    fillPortfolio(normalisePortfolioSnapshot(reply.portfolio));
    EventBus.emit('Portfolio:Change');
  }

  private async refreshSummary(version: number): Promise<void> {
    // Noted when the question is asked, not when it is answered, so a failed summary is also
    // followed by a full half minute unless one is demanded.
    this.lastSummaryRefreshAt = performance.now();
    try {
      await refreshFigures(() => this.lumetoService.getCurrentFinancialSummary());
      // A newer demand keeps its flags, as this answer was asked for before it.
      if (version !== this.refreshVersion) return;
      this.summaryFallbackPending = false;
      this.summaryRefreshRequired = false;
    } catch (failure) {
      // Without a demand the failure is swallowed and the portfolio's success stands.
      // `summaryFallbackPending` stays set, so the fallback timer asks again.
      if (this.summaryRefreshRequired) throw failure;
    }
  }

  private getRetryDelay(): number {
    const delay = delayBeforeRetry(this.retryAttempt);
    // The last step is 4, so from the fifth failure on the wait no longer grows.
    this.retryAttempt = Math.min(this.retryAttempt + 1, 4);
    return delay;
  }

  private isFallbackSummaryDue(): boolean {
    const isOld = performance.now() - this.lastSummaryRefreshAt >= fallbackSummaryIntervalMs;
    return this.summaryFallbackPending && (this.summaryRefreshRequired || isOld);
  }

  private scheduleFallbackSummary(): void {
    if (this.isTourActive || !this.summaryFallbackPending) return;
    // With the last summary 10 s ago this gives 20,000 ms; once the half minute is over it gives
    // 0.
    const delay = Math.max(0, fallbackSummaryIntervalMs - (performance.now() - this.lastSummaryRefreshAt));
    this.summaryTimeoutId ??= window.setTimeout(() => {
      this.summaryTimeoutId = null;
      // News may have brought the figures since. Otherwise the summary goes with a normal refresh,
      // so the portfolio is read again too.
      if (this.summaryFallbackPending) this.scheduleRefresh();
    }, delay);
  }
}
