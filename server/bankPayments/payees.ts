import { payeeWords } from '#domain/catalogue/payeeWords';

/** A cheque's own number and kind say nothing of whom it pays. */
const CHEQUE = /^(?:ch[eè]que|check|chq|scheck)(?: (?:no|nr|n|paid|in|deposit|\d+))*$/;

/** Names a payee of bank records. Empty where the bank gives no name. */
export function payeeKey(counterparty: string): string {
  const key = payeeWords(counterparty).join(' ');
  return CHEQUE.test(key) ? '' : key;
}
