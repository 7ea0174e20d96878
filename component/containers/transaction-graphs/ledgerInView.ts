import { showLedger } from '#containers/transaction/views/showLedger';
import { bringIntoView } from '#core/motion/intoView';

export function bringLedgerIntoView(): void {
  showLedger();
  bringIntoView('transaction-container');
}
