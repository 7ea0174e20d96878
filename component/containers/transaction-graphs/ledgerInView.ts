import { EventBus } from '#core/eventBus';
import { bringIntoView } from '#core/motion/intoView';

/** Whoever asks for payments wants to see them, in place of subscriptions or bank activity. */
export function bringLedgerIntoView(): void {
  if (document.getElementById('transactionTable')?.checkVisibility() === false) EventBus.emit('BankSync:OpenCashflow');
  bringIntoView('transaction-container');
}
