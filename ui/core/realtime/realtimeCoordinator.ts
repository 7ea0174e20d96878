import { dayOf } from '#domain/dates';
import { isRecord } from '#domain/json';
import type { ResourceName, ResourceVersions } from '#domain/resources';
import type { FinancialSummary } from '#domain/summary';
import { PollingTask } from '../containers/container';
import { EventBus } from '../eventBus';
import { ApiClient } from '../service/apiClient';
import { LumetoService } from '../service/lumetoService';
import { dailyResources } from '../service/serviceCache';
import { isTourActive } from '../service/tourGate';
import { FinancialState } from '../state/financialState';
import { storedResources } from '../state/resources';
import { getAppliedVersion, isUnread, noteOwnChange } from '../state/storeVersions';
import { UserState } from '../state/userState';
import { openEventStream } from './eventStream';
import {
  areFiguresCurrent,
  getSafeVersion,
  normaliseFinancialSummary,
  parseEventPayload,
  refreshableResources,
  supportedResources,
} from './resourceEvents';
import { refreshResources } from './resourceRefresh';

/** Sent by whoever changed data: what to fetch again, and what their own change has already put into the stores. */
interface HydrationRequest {
  resources?: readonly string[];
  resourceVersions?: ResourceVersions | null;
  appliedResources?: readonly string[];
  source?: string;
}

/** Sent when the portfolio is no longer what the page shows. */
export interface PortfolioInvalidation {
  /** Figures that came with the news. */
  financialSummary?: FinancialSummary | null;
  /** Asks the server for fresh figures at once. */
  refreshFinancialSummary?: boolean;
  source?: string;
}

declare module '#core/eventBus' {
  interface Topics {
    'Realtime:HydrateRequested': HydrationRequest;
    'Realtime:ResourcesChanged': { resources: ResourceName[]; source: string };
    'Portfolio:Invalidated': PortfolioInvalidation | undefined;
    /** The user ends the session themselves, and reads what comes of it. */
    'Account:Deleting': boolean;
    /** The computer has slept, and the page with it. */
    'Computer:Woken': void;
    /** A change was refused because the session has ended. */
    'Session:Refused': void;
    'Network:Offline': void;
    'Network:Restored': void;
  }
}

const fallbackIntervalMs = 300_000;
const refreshDebounceMs = 150;
const refreshRetryMs = 5000;

function readSource(source: unknown, fallback: string): string {
  return String(source || fallback)
    .trim()
    .slice(0, 64);
}

/**
 * Keeps the stores in step with the server: listens to its event stream, fetches again what has changed, and
 * leaves out what the page has already applied itself.
 */
export class RealtimeCoordinator extends PollingTask {
  private eventSource: { close(): void } | null = null;
  private eventStreamConnected = false;
  private wasCutOff = false;
  /** What waits to be fetched, with the version that called for it: a store that gets there by itself needs no fetch. */
  private readonly pendingResources = new Map<ResourceName, number>();
  /** The newest change that the page made itself. */
  private readonly ownVersions: ResourceVersions = {};
  private pendingSource = 'server';
  private refreshTimer: number | null = null;
  private shownDay = dayOf(new Date());
  /** What is being fetched at this moment; empty between fetches. */
  private refreshing: ReadonlySet<ResourceName> = new Set();
  private readonly lumetoService = new LumetoService();
  private readonly unsubscribers = [
    EventBus.subscribe('Realtime:HydrateRequested', (request) => this.requestResourceHydration(request)),
    EventBus.subscribe('Computer:Woken', () => this.catchUpAfterSleep()),
    EventBus.subscribe('Session:Refused', () => void this.leaveEndedSession()),
    EventBus.subscribe('Network:Offline', () => (this.wasCutOff = true)),
    EventBus.subscribe('Network:Restored', () => this.catchUpAfterOutage()),
    EventBus.subscribe('ProductTour:Active', (isActive) => isActive || this.catchUpAfterTour()),
  ];

  constructor() {
    super('RealtimeCoordinator');
    this.retryFailedStart();
    document.addEventListener('visibilitychange', this.followDay);
  }

  /** What could not be read at the start is asked for until it arrives. */
  private retryFailedStart(): void {
    const missing: ResourceName[] = storedResources.filter(isUnread);
    // The summary comes along with the ledger, which the cache answers when nothing has changed.
    if (FinancialState.SERVER_DISPOSABLE === null) missing.push('transactions');
    this.refreshLater(refreshableResources(missing), 'server', refreshDebounceMs);
  }

  override onPoll(): void {
    this.openEventStream();
    if (document.visibilityState === 'hidden') return;
    this.followDay();
    EventBus.emit('BankSync:Refresh');
    if (!this.eventStreamConnected || this.hasUnsyncedNotifications()) EventBus.emit('Notification:Refresh');
  }

  /** No news tell of midnight. */
  private readonly followDay = (): void => {
    if (document.visibilityState === 'hidden') return;
    const today = dayOf(new Date());
    if (today !== this.shownDay) this.refreshLater(dailyResources, 'server', 0);
    this.shownDay = today;
  };

  private hasUnsyncedNotifications(): boolean {
    const history = EventBus.get('Notification:HistoryChanged') as { syncError?: string } | undefined;
    return Boolean(history?.syncError);
  }

  override scheduleNext(): void {
    this.intervalId = window.setInterval(() => this.onPoll(), fallbackIntervalMs);
  }

  override stop(): void {
    super.stop();
    if (this.refreshTimer !== null) window.clearTimeout(this.refreshTimer);
    this.refreshTimer = null;
    this.closeEventStream();
    document.removeEventListener('visibilitychange', this.followDay);
    for (const unsubscribe of this.unsubscribers) unsubscribe();
  }

  private openEventStream(): void {
    this.eventSource ??= openEventStream({
      onEvent: (name, data) => this.handleStreamEvent(name, data),
      onConnection: (isOpen) => this.followConnection(isOpen),
      onSessionEnded: () => void this.leaveEndedSession(),
    });
  }

  private closeEventStream(): void {
    this.eventSource?.close();
    this.eventSource = null;
    this.eventStreamConnected = false;
  }

  /** The connection may be dead without knowing it; a new one begins with what has changed. */
  private catchUpAfterSleep(): void {
    this.closeEventStream();
    this.onPoll();
  }

  /** By itself the stream may wait for another minute. */
  private catchUpAfterOutage(): void {
    if (this.wasCutOff) this.catchUpAfterSleep();
    this.wasCutOff = false;
  }

  /** The server's snapshot tells what was missed here, but not what it has missed itself. */
  private followConnection(isOpen: boolean): void {
    this.eventStreamConnected = isOpen;
    if (isOpen && this.hasUnsyncedNotifications()) EventBus.emit('Notification:Refresh');
  }

  /** A session that was ended elsewhere, by a new password say: the page starts anew and signs in again, or asks to. */
  private async leaveEndedSession(): Promise<void> {
    if (EventBus.get('Account:Deleting')) return;
    const account = await this.lumetoService.getAccountStatus().catch(() => null);
    if (account?.message === 'Unauthorized') window.location.reload();
  }

  private handleStreamEvent(name: string, data: unknown): void {
    if (name === 'resources-snapshot') this.handleResourceEvent(data, true);
    else if (name === 'resources-changed') this.handleResourceEvent(data, false);
  }

  /** A snapshot lists everything with its version, so only what is newer than the stores is fetched again. */
  private handleResourceEvent(data: unknown, isSnapshot: boolean): void {
    const event = parseEventPayload(data);
    if (!event) return;
    const isNews = (name: ResourceName) => {
      const version = getSafeVersion(event.resourceVersions[name]);
      if (isSnapshot) return (version ?? 0) > getAppliedVersion(name);
      // The answer to an own change may overtake its news.
      return version === null || version > Math.min(getAppliedVersion(name), this.ownVersions[name] ?? -1);
    };
    const changed = refreshableResources(event.resources).filter(isNews);
    this.mergeResourceVersions(event.resourceVersions);

    const source = readSource(event.source, 'server');
    if (event.resources.includes('portfolio')) {
      const isCurrent = areFiguresCurrent(event.figureVersions, UserState.RESOURCE_VERSIONS);
      const financialSummary = isCurrent ? normaliseFinancialSummary(event.financialSummary) : null;
      EventBus.emit('Portfolio:Invalidated', { financialSummary, source });
    }
    this.refreshLater(changed, source, refreshDebounceMs, event.resourceVersions);
  }

  private mergeResourceVersions(versions: Record<string, unknown>): void {
    const supported = supportedResources.filter((name) => getSafeVersion(versions[name]) !== null);
    ApiClient.adoptResourceVersions(Object.fromEntries(supported.map((name) => [name, versions[name]])));
  }

  requestResourceHydration(request: HydrationRequest = {}): void {
    const { resources, resourceVersions, appliedResources, source } = request;
    if (isRecord(resourceVersions)) {
      this.mergeResourceVersions(resourceVersions);
      this.acknowledgeAppliedResources(appliedResources, resourceVersions);
    }
    this.refreshLater(refreshableResources(resources), readSource(source, 'local_mutation'), 0);
  }

  /** The sender's own change needs no fetching, neither now nor when the next snapshot tells of it. */
  private acknowledgeAppliedResources(applied: readonly string[] = [], versions: Record<string, unknown>): void {
    for (const name of supportedResources.filter((supported) => applied.some((given) => String(given).trim() === supported))) {
      const version = getSafeVersion(versions[name]);
      // A change put into a store that was never filled does not make it whole.
      if (version === null || isUnread(name)) continue;
      // The reply under way may date from before the change, and will replace it in the store.
      if (!this.refreshing.has(name)) {
        noteOwnChange(name, version);
        this.ownVersions[name] = Math.max(version, this.ownVersions[name] ?? 0);
      }
      this.forgetReached(name);
      // Somebody else's change came before it.
      if (version > getAppliedVersion(name)) this.refreshLater([name], 'server', refreshDebounceMs, versions);
    }
  }

  private forgetReached(name: ResourceName): void {
    if ((this.pendingResources.get(name) ?? Infinity) <= getAppliedVersion(name)) this.pendingResources.delete(name);
  }

  private refreshLater(names: readonly ResourceName[], source: string, delay: number, versions: Record<string, unknown> = {}): void {
    if (names.length === 0) return;
    this.pendingSource = source;
    for (const name of names) this.awaitVersion(name, getSafeVersion(versions[name]) ?? Infinity);
    this.scheduleResourceRefresh(delay);
  }

  private awaitVersion(name: ResourceName, version: number): void {
    this.pendingResources.set(name, Math.max(version, this.pendingResources.get(name) ?? 0));
  }

  /** A timer that is already set stands: it gathers everything that comes until it fires. */
  private scheduleResourceRefresh(delay = refreshDebounceMs): void {
    this.refreshTimer ??= window.setTimeout(() => {
      this.refreshTimer = null;
      void this.flushResourceRefresh();
    }, delay);
  }

  /** News are told once only, so they wait until the tour has given the stores back. */
  private catchUpAfterTour(): void {
    ApiClient.adoptResourceVersions({});
    if (this.pendingResources.size > 0) this.scheduleResourceRefresh();
  }

  private async flushResourceRefresh(): Promise<void> {
    if (isTourActive()) return;
    if (this.refreshing.size > 0) return this.scheduleResourceRefresh();
    if (this.pendingResources.size === 0) return;
    const pending = new Map(this.pendingResources);
    const changed = new Set(pending.keys());
    const source = this.pendingSource;
    this.pendingResources.clear();
    this.pendingSource = 'server';
    this.refreshing = changed;

    // A version that rises while the reads are under way must still count as news afterwards.
    const versions = { ...UserState.RESOURCE_VERSIONS };
    try {
      await refreshResources(this.lumetoService, changed, { source, versions });
      if (isTourActive()) throw new Error('A product tour began meanwhile, and its end puts the older stores back.');
      changed.forEach((name) => this.forgetReached(name));
      EventBus.emit('Realtime:ResourcesChanged', { resources: [...changed], source });
    } catch {
      pending.forEach((version, name) => this.awaitVersion(name, version));
      this.scheduleResourceRefresh(refreshRetryMs);
    } finally {
      this.refreshing = new Set();
      if (this.pendingResources.size > 0) this.scheduleResourceRefresh();
    }
  }
}
