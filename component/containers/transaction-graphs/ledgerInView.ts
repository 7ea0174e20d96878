/** In a narrow window the ledger stands above the graphs: whoever asks for rows there wants to see them. */
export function bringLedgerIntoView(): void {
  document.querySelector('transaction-container')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}
