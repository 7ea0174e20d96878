import { payeeWords } from '#domain/catalogue/payeeWords';

/** A cheque's own number and kind say nothing of whom it pays. */
const CHEQUE = /^(?:ch[eè]que|check|chq|scheck)(?: (?:no|nr|n|paid|in|deposit|\d+))*$/;

/** Names a payee of bank records. Empty where the bank gives no name. */
export function payeeKey(counterparty: string): string {
  const key = payeeWords(counterparty).join(' ');
  return CHEQUE.test(key) ? '' : key;
}

/** "Tesco Stores" for "TESCO STORES"; a name in mixed letters stays as the bank gives it, without whoever took the money for it. */
export function readableName(counterparty: string): string {
  const whole = counterparty.trim();
  // What follows may also be no name but a number: "AMAZON* 4K2HS81".
  const behindTaker = /^[^*]*\*\s*(?=\p{L})([^\d]+)$/u.exec(whole)?.[1];
  const name = behindTaker ?? whole;
  const isShouted = name === name.toUpperCase() || name === name.toLowerCase();
  return isShouted ? name.toLowerCase().replace(STARTS, (start) => start.toUpperCase()) : name;
}

/** After any sign, as in "M&S", but for "Sainsbury's"; after a full stop only where that stands behind an initial. */
const STARTS = /(?<![\p{L}\p{N}.'’])\p{L}|(?<=(?<!\p{L})\p{L}\.)\p{L}/gu;
