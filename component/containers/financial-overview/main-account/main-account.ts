import { formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { areTotalsKnown } from '#core/ledger/ledgerTotals';
import { NumberRoll } from '#core/motion/numberRoll';
import { FinancialState } from '#core/state/financialState';
import { isWorkspaceRevealed, showHeadline, unknown, withholdHeadline } from '../headline';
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
    // The tour's household has nothing to confirm, whatever the user has.
    const isOwnMoney = !EventBus.get('ProductTour:Connections');
    const isConfirming = FinancialState.SERVER_MAIN_CONFIRMATION_REQUIRED || (isOwnMoney && this.capitalConfirmationRequired);
    const isStale = EventBus.get('Financial:SummaryStale') === true;
    const stale = staleNote('Your main account could not be updated', () => EventBus.emit('Financial:RefreshSummary'));
    showNote('mainAccountNote', isConfirming ? confirmationNote : isStale ? stale : null);
    const { SERVER_DISPOSABLE: disposable, TOTALS, INCOME } = FinancialState;
    if (isConfirming || disposable === null) withholdHeadline(NumberRoll, headline);
    else showHeadline(NumberRoll, headline, this.moneyRevealStarted ? disposable : 0, { fromZero });
    const small = { fixed: TOTALS.FIXED, spent: TOTALS.SPENT, monthly: INCOME.TOTAL - INCOME.BASELINE };
    for (const [id, amount] of Object.entries(small)) write(id, areTotalsKnown() ? formatMoney(amount) : unknown);
  }

  revealMoneyFromZero({ force = false } = {}): void {
    if (this.moneyRevealStarted && !force) return;
    this.moneyRevealStarted = true;
    window.clearTimeout(this.renderTimer);
    this.renderDisposable({ fromZero: true });
  }
}
