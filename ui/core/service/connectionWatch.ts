import type { BanksPayload, ConnectionUpdate } from '#domain/banks';
import { parseJson } from '#domain/json';
import { normaliseConnectionId, normaliseConnectionUpdate, resolveConnectionStatus } from '../state/bankConnections';
import { addressOf } from './address';
import { isTourActive } from './tourGate';

const pollMs = 4000;

/**
 * Follows one bank connection until its outcome is known. The server's event
 * stream tells of it at once; asking again and again finds out without it.
 */
export class ConnectionWatch {
  /** Empty while nothing is watched. */
  activeConnectionId = '';
  private bankConnectionPoll: number | undefined;
  private bankConnectionPollInFlight = false;
  private bankEventSource: EventSource | null = null;

  constructor(
    private readonly refreshBankState: () => Promise<BanksPayload | null>,
    private readonly onOutcome: (update: ConnectionUpdate) => unknown,
  ) {}

  startConnectionWatch(connectionId: string): void {
    this.stopConnectionWatch();
    this.activeConnectionId = normaliseConnectionId(connectionId) ?? '';
    this.openBankSse();
    this.bankConnectionPoll = window.setInterval(() => void this.pollConnectionState(), pollMs);
  }

  stopConnectionWatch(): void {
    window.clearInterval(this.bankConnectionPoll);
    this.bankConnectionPollInFlight = false;
    this.activeConnectionId = '';
    this.bankEventSource?.close();
    this.bankEventSource = null;
  }

  applyConnectionUpdate(record: unknown): void {
    const update = normaliseConnectionUpdate(this.activeConnectionId, record);
    if (!update) return;
    // Stream and poll both tell; the second finds nothing watched any more.
    this.stopConnectionWatch();
    this.onOutcome(update);
  }

  private openBankSse(): void {
    const source = new EventSource(addressOf('GET /goCardless/events/bank-connections'), { withCredentials: true });
    this.bankEventSource = source;
    source.addEventListener('gocardless', ({ data }: MessageEvent<string>) => this.applyConnectionUpdate(parseJson(data)));
    source.addEventListener('error', () => {
      source.close();
      if (this.bankEventSource === source) this.bankEventSource = null;
    });
  }

  private async pollConnectionState(): Promise<void> {
    const { activeConnectionId } = this;
    if (!activeConnectionId || this.bankConnectionPollInFlight) return;
    this.bankConnectionPollInFlight = true;
    try {
      const reply = await this.refreshBankState();
      // A tour's banks say nothing about the user's.
      if (isTourActive()) return;
      // A reply from before a newer connection was asked for would take that one as cancelled.
      this.applyConnectionUpdate(resolveConnectionStatus(activeConnectionId, reply));
    } finally {
      this.bankConnectionPollInFlight = false;
    }
  }
}
