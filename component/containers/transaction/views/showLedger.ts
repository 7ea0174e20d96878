import { EventBus } from '#core/eventBus';

/** In place of subscriptions or bank activity: whoever asks for payments wants to see them. */
export function showLedger(): void {
  if (document.getElementById('transactionTable')?.hidden) EventBus.emit('BankSync:OpenCashflow');
}
