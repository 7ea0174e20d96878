import { PollingTask } from '#core/containers/container';
import type { SnapTradeService } from '#core/service/snapTradeService';
import type { SyncEstimate } from '#domain/brokerages';
import { msUntilUpdate } from './syncEstimate';

const LONGEST_TIMER_MS = 2_147_483_647;
/** The server needs a moment for its update. */
const AFTER_UPDATE_MS = 1000;

/** Asks when the brokerage's next figures are due: every five minutes, and right after they were. */
export class PortfolioSyncPolling extends PollingTask {
  static readonly estimateIntervalMs = 300_000;

  private loading = false;
  /** Replies to requests of an earlier version are dropped. */
  private version = 0;

  constructor(
    private readonly service: SnapTradeService,
    /** Null for a failed request; undefined when the server has no estimate. */
    private readonly onStatus: (estimate: SyncEstimate | null | undefined) => void,
    private readonly onLoading: (isLoading: boolean) => void,
  ) {
    super('PortfolioSyncPolling');
  }

  override async onPoll(): Promise<void> {
    if (this.loading) return;
    const version = (this.version += 1);
    this.loading = true;
    this.onLoading(true);
    const reply = await this.service.getSyncEstimate().catch(() => null);
    if (version !== this.version) return;
    this.onStatus(reply?.success ? (reply.estimate ?? undefined) : null);
    if (version !== this.version) return;
    this.loading = false;
    this.onLoading(false);
  }

  override scheduleNext(estimate: SyncEstimate | null = null, { elapsedMs = 0 } = {}): void {
    this.clearTimer();
    const untilUpdate = estimate?.status === 'estimated' ? msUntilUpdate(estimate, elapsedMs) : 0;
    const { estimateIntervalMs } = PortfolioSyncPolling;
    const delay = untilUpdate > 0 ? Math.min(estimateIntervalMs, untilUpdate + AFTER_UPDATE_MS) : estimateIntervalMs;
    this.timeoutId = window.setTimeout(() => void this.onPoll(), Math.min(delay, LONGEST_TIMER_MS));
  }

  override stop(): void {
    this.clearTimer();
    this.version += 1;
    this.loading = false;
  }

  private clearTimer(): void {
    if (this.timeoutId !== null) window.clearTimeout(this.timeoutId);
    this.timeoutId = null;
  }
}
