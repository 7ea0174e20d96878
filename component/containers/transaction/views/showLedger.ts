import { EventBus } from '#core/eventBus';

/** In place of subscriptions or bank activity: whoever asks for payments wants to see them. */
export function showLedger(): void {
  if (document.getElementById('transactionTable')?.checkVisibility() === false) EventBus.emit('BankSync:OpenCashflow');
}

/** What covered the workspace had been there from the start, and has no place to give the focus back to. */
export function startAtLedger(): void {
  if (document.activeElement === document.body) document.getElementById('transactionContent')?.focus({ preventScroll: true });
}
