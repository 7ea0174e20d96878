import { payeeWords } from '#domain/catalogue/payeeWords';
import { shopsCard } from '#domain/ledger/cardMovements';
import { longestMerchantName } from '#domain/merchants';
import { MEANS, TAKERS, tidyMerchantText } from '#domain/merchantText';
import { rememberedText } from '#domain/remembered';

/** A cheque's own number and kind say nothing of whom it pays. */
const CHEQUE = /^(?:ch[eè]que|check|chq|scheck)(?: (?:no|nr|n|paid|in|deposit|\d+))*$/;

/** "PAYPAL *9922ABC" */
const TAKEN = new RegExp(`^(?:${TAKERS}) *\\*`, 'i');

/**
 * Names a payee, whichever bank or file tells of it. Empty where nobody is named. Three tables keep the answer: whoever changes it adds a
 * step to each, like the last ones that end in "-payees".
 */
export const payeeKey = rememberedText((counterparty) => {
  const text = tidyMerchantText(counterparty.slice(0, longestMerchantName));
  const words = TAKEN.test(text) ? text.split('*').flatMap(payeeWords) : payeeWords(text);
  const key = words.join(' ').replace(MEANS, '');
  if (CHEQUE.test(key) || !/\p{L}/u.test(key)) return '';
  return shopsCard.test(text) ? `${key} card` : key;
});

/** "TRANSFER 00123" only says how somebody was paid. */
export const namesSomebody = (key: string): boolean => `${key} `.replace(MEANS, '').trim() !== '';

/** "Tesco Stores" for "TESCO STORES"; a name in mixed letters stays as the bank gives it, without whoever took the money for it. */
export function readableName(counterparty: string): string {
  // What names nobody is told from the next one by its number: "CHEQUE 100214".
  const whole = (namesSomebody(payeeKey(counterparty)) ? tidyMerchantText(counterparty) : counterparty).trim();
  // What follows may also be no name but a number: "AMAZON* 4K2HS81".
  const behindTaker = /^[^*]*\*\s*(?=\p{L})([^\d]+)$/u.exec(whole)?.[1];
  const name = behindTaker ?? whole;
  const isShouted = name === name.toUpperCase() || name === name.toLowerCase();
  return isShouted ? name.toLowerCase().replace(STARTS, (start) => start.toUpperCase()) : name;
}

/** After any sign, as in "M&S", but for "Sainsbury's"; after a full stop only where that stands behind an initial. */
const STARTS = /(?<![\p{L}\p{N}.'’])\p{L}|(?<=(?<!\p{L})\p{L}\.)\p{L}/gu;
