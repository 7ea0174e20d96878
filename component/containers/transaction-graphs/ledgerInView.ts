import { EventBus } from '#core/eventBus';

/**
 * Whoever asks for payments wants to see them: in place of subscriptions or bank activity, and in a narrow window, where
 * the ledger stands above everything else.
 */
export function bringLedgerIntoView(): void {
  if (document.getElementById('transactionTable')?.checkVisibility() === false) EventBus.emit('BankSync:OpenCashflow');
  document.querySelector('transaction-container')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}
