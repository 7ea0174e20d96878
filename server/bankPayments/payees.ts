import { payeeWords } from '#domain/catalogue/payeeWords';

/** Names a payee of bank records. Empty where the bank gives no name. */
export function payeeKey(counterparty: string): string {
  return payeeWords(counterparty).join(' ');
}
