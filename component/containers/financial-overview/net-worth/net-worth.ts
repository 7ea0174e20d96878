import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { refreshFigures } from '#core/ledger/figures';
import { NumberTween } from '#core/motion/numberTween';
import { Retry } from '#core/service/retry';
import { FinancialState } from '#core/state/financialState';
import {
  arrowOf,
  isWorkspaceRevealed,
  showAmount,
  showHeadline,
  showMoney,
  signColour,
  withholdAmount,
  withholdHeadline,
} from '../headline';
import { confirmationNote, showNote, staleNote } from '../panelNote';
import { watchStats } from '../statsLayout';

declare module '#core/eventBus' {
  interface Topics {
    /** Whether the last question for the user's overall figures went unanswered. */
    'Financial:SummaryStale': boolean;
    'Financial:RefreshSummary': void;
    'LoanBalance:Change': void;
  }
}

const refetchDelayMs = 1000;
const headline = { value: 'netWorthValue', currency: 'netWorthCurrency' };
const percent = { grouped: false, suffix: '%' };

/** Everything the user owns less everything they owe, as the server works it out. */
export class NetWorth extends Container {
  static override readonly containerId = 'NetWorth';

  private moneyRevealStarted = isWorkspaceRevealed();
  private refetchTimer: number | undefined;
  private readonly retry = new Retry(() => this.setupNetWorth());

  constructor(private readonly host: HTMLElement) {
    super(host);
    EventBus.batchSubscribe(['LoanBalance:Change', 'RestEasy:Change', 'Financial:TotalsUpdated'], (change) =>
      change?.localOnly ? this.showLocalChange() : this.setupNetWorth(),
    );
    EventBus.subscribe('Financial:ServerSummaryUpdated', () => this.noteOutcome(false));
    EventBus.subscribe('Financial:RefreshSummary', () => this.setupNetWorth());
    EventBus.subscribe('Loader:RevealStart', () => this.revealMoneyFromZero());
  }

  override afterInit(): void {
    watchStats(this.host);
    this.setupNetWorth();
  }

  override onDestroy(): void {
    this.cancelSummaryRefresh();
    this.retry.stop();
  }

  /** Shows what is known, and a second after the last of a burst of changes what the server makes of them. */
  setupNetWorth(): void {
    this.renderNetWorth();
    this.cancelSummaryRefresh();
    this.refetchTimer = window.setTimeout(() => void this.refetchSummary(), refetchDelayMs);
  }

  cancelSummaryRefresh(): void {
    window.clearTimeout(this.refetchTimer);
  }

  renderNetWorth(): void {
    const { SERVER_NET_WORTH: netWorth, SERVER_ASSETS: assets, SERVER_LIABILITIES: liabilities } = FinancialState;
    const isConfirming = FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED;
    const isStale = EventBus.get('Financial:SummaryStale') === true;
    const stale = staleNote('Your net worth could not be updated', () => this.setupNetWorth());
    showNote('netWorthNote', isConfirming ? confirmationNote : isStale ? stale : null);
    showMoney(NumberTween, 'netWorthLiabilities', liabilities);

    if (isConfirming || netWorth === null) {
      withholdHeadline(NumberTween, headline);
      withholdAmount(NumberTween, 'netWorthAssets');
      this.renderDelta(null);
      return;
    }
    showMoney(NumberTween, 'netWorthAssets', assets);
    showHeadline(NumberTween, headline, this.moneyRevealStarted ? netWorth : 0);
    this.renderDelta(FinancialState.SERVER_NET_WORTH_DELTA);
  }

  revealMoneyFromZero(): void {
    if (this.moneyRevealStarted) return;
    this.moneyRevealStarted = true;
    this.renderNetWorth();
  }

  private renderDelta(delta: number | null): void {
    const isKnown = delta !== null && Number.isFinite(delta);
    UiElement.getId('netWorthDelta').style({ color: isKnown && delta !== 0 ? signColour(delta) : 'var(--muted)' });
    if (!isKnown) {
      write('netWorthDeltaDirection', '');
      withholdAmount(NumberTween, 'netWorthDeltaValue');
      return;
    }
    write('netWorthDeltaDirection', delta === 0 ? '-' : arrowOf(delta));
    showAmount(NumberTween, 'netWorthDeltaValue', Math.abs(delta), percent);
  }

  private showLocalChange(): void {
    this.cancelSummaryRefresh();
    this.renderNetWorth();
  }

  private async refetchSummary(): Promise<void> {
    try {
      await refreshFigures();
    } catch (error) {
      console.error('Failed to fetch financial summary from backend', error);
      this.noteOutcome(true);
    }
  }

  private noteOutcome(isStale: boolean): void {
    this.retry.note(isStale);
    EventBus.set('Financial:SummaryStale', isStale);
    this.renderNetWorth();
  }
}
