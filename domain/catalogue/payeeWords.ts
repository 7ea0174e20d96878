import { normaliseName } from '../merchants';

/** What banks put behind or before a name: kinds of company, payment services and places where money is taken. */
const EXTRAS = new Set(
  'ach bbp bcc bgc card cb cd ch clp co com compra contactless corp direct gb gbr gmbh inc int intl limited llc ltd payment payments plc pos sa sacat sarl store stores superstore travel uk vdc vdp www'.split(
    ' ',
  ),
);

export function allWords(text: string): string[] {
  return normaliseName(text)
    .replaceAll("'", '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

/** A number, or a code that is new with each payment: "SPOTIFY P2F7B31D". */
const CHANGES = /(?:\d\D*){3}/;

/** The words of a payee that stay the same from payment to payment: "tesco" for "TESCO STORES 3124". */
export function payeeWords(counterparty: string): string[] {
  const words = allWords(counterparty);
  const lasting = words.filter((word) => !CHANGES.test(word) && !EXTRAS.has(word));
  return lasting.length > 0 ? lasting : words;
}
