import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { isPayment } from '#domain/ledger/entry';

/** To somebody new the graphs have nothing to show: they say how to begin. */
export const FirstPayment = {
  attach(): void {
    UiEvents.onClick('#addFirstPayment', () => EventBus.emit('InputLedger:OpenManual', { mode: 'spending' }));
  },

  /** A ledger that couldn't be read is empty as well, but for its opening balance. */
  follow(): void {
    const { LIST } = FinancialState.TRANSACTION;
    const isMissing = LIST.length > 0 && !LIST.some(isPayment);
    document.querySelector('.graphPanels')?.classList.toggle('isBeforePayments', isMissing);
  },
};
