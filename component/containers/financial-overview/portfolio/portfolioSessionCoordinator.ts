import { PollingTask } from '#core/containers/container';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { getPortfolioMarketStatus, type PortfolioMarketStatus } from '#domain/markets/sessions';

declare module '#core/eventBus' {
  interface Topics {
    'Portfolio:Change': void;
    'Portfolio:SessionChange': PortfolioMarketStatus;
  }
}

const SHORTEST_WAIT_MS = 250;
/** Timers stand still while a computer sleeps, and a closed market changes its name at midnight. */
const LONGEST_WAIT_MS = 60_000;

/** Keeps the word about the markets right from one opening or closing to the next. */
export class PortfolioSessionCoordinator extends PollingTask {
  private lastSessionSignature = '';
  private readonly unsubscribe = EventBus.subscribe('Portfolio:Change', () => this.onPoll());

  constructor() {
    super('PortfolioSessionCoordinator');
  }

  override onPoll(): void {
    if (!document.getElementById('ageOfFetch')) return;
    const status = getPortfolioMarketStatus(FinancialState.INVESTMENT.PORTFOLIO);
    this.renderSession(status);
    this.scheduleTransition(status);
  }

  renderSession(status: PortfolioMarketStatus): void {
    const label = document.getElementById('ageOfFetch');
    write('ageOfFetch', status.label || 'Market Closed');
    if (label) Object.assign(label.dataset, { session: status.key || 'closed', active: String(status.isActive) });
    const signature = this.getSessionSignature(status);
    if (signature === this.lastSessionSignature) return;
    this.lastSessionSignature = signature;
    EventBus.emit('Portfolio:SessionChange', status);
  }

  getSessionSignature({ key, label, isActive, isRegularHours, sessions }: PortfolioMarketStatus): string {
    const parts = sessions.map((session, index) =>
      [index, session.exchangeLabel, session.key, session.label, session.isActive, session.isRegularHours].join(':'),
    );
    return [key, label, isActive, isRegularHours, parts.join(',')].join('|');
  }

  scheduleTransition({ nextTransitionMs }: PortfolioMarketStatus): void {
    super.stop();
    this.timeoutId = null;
    if (!Number.isFinite(nextTransitionMs)) return;
    const wait = Math.min(LONGEST_WAIT_MS, Math.max(SHORTEST_WAIT_MS, nextTransitionMs));
    this.timeoutId = window.setTimeout(() => this.onPoll(), wait);
  }

  override stop(): void {
    super.stop();
    this.unsubscribe();
  }
}
