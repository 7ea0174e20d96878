import { formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { NumberRoll } from '#core/motion/numberRoll';
import { FinancialState } from '#core/state/financialState';
import { isWorkspaceRevealed, showHeadline, withholdHeadline } from '../headline';
import { confirmationNote, showNote, staleNote } from '../panelNote';
import { watchStats } from '../statsLayout';

declare module '#core/eventBus' {
  interface Topics {
    'MainAccount:Change': void;
    'BrokerageCapital:Status': { confirmationRequired: boolean };
    'LoanRepayment:Change': void;
    'SinkingFund:Change': void;
  }
}

const headline = { value: 'disposableValue', currency: 'disposableCurrency' };

/** Money free to spend, and what came in and went out in the period on view. */
export class MainAccount extends Container {
  static override readonly containerId = 'MainAccount';

  private moneyRevealStarted = isWorkspaceRevealed();
  private renderTimer: number | undefined;
  private capitalConfirmationRequired = false;

  constructor(private readonly host: HTMLElement) {
    super(host);
    EventBus.batchSubscribe(
      [
        'MainAccount:Change',
        'LoanRepayment:Change',
        'SinkingFund:Change',
        'Portfolio:Change',
        'RestEasy:Change',
        'Financial:SpendingList',
        'Financial:TotalsUpdated',
        'Financial:ServerSummaryUpdated',
        'Financial:SummaryStale',
      ],
      () => this.queueRenderDisposable(),
    );
    EventBus.subscribe('BrokerageCapital:Status', (status) => {
      this.capitalConfirmationRequired = status?.confirmationRequired === true;
      this.queueRenderDisposable();
    });
    EventBus.subscribe('Loader:RevealStart', () => this.revealMoneyFromZero());
  }

  override afterInit(): void {
    watchStats(this.host);
    this.renderDisposable();
  }

  override onDestroy(): void {
    window.clearTimeout(this.renderTimer);
  }

  /** One render for all the topics of a turn. */
  queueRenderDisposable(): void {
    window.clearTimeout(this.renderTimer);
    this.renderTimer = window.setTimeout(() => this.renderDisposable());
  }

  renderDisposable({ fromZero = false } = {}): void {
    const isConfirming = FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED || this.capitalConfirmationRequired;
    const isStale = EventBus.get('Financial:SummaryStale') === true;
    const stale = staleNote('Your main account could not be updated', () => EventBus.emit('Financial:RefreshSummary'));
    showNote('mainAccountNote', isConfirming ? confirmationNote : isStale ? stale : null);
    if (isConfirming) withholdHeadline(NumberRoll, headline);
    else showHeadline(NumberRoll, headline, this.moneyRevealStarted ? FinancialState.DISPOSABLE : 0, { fromZero });
    write('fixed', formatMoney(FinancialState.TOTALS.FIXED));
    write('spent', formatMoney(FinancialState.TOTALS.SPENT));
    write('monthly', formatMoney(FinancialState.INCOME.TOTAL));
  }

  revealMoneyFromZero({ force = false } = {}): void {
    if (this.moneyRevealStarted && !force) return;
    this.moneyRevealStarted = true;
    window.clearTimeout(this.renderTimer);
    this.renderDisposable({ fromZero: true });
  }
}
