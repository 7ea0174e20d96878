import { currencies, currencyOfRegion, withoutDirection } from '#domain/currencies';
import { signsAtHome } from '#domain/currencySigns';
import { takesDecimalComma } from '#domain/decimalComma';
import type { Pence } from '#domain/money';

/** One cell that should be an amount. Without pence it can't be read for certain. */
export interface AmountReading {
  pence: Pence | null;
  /** In another currency than the ledger's: the person has to say what it cost. */
  foreign?: Pence;
  /** Its code, where the cell itself doesn't name it. */
  currency?: string;
}

type DecimalSign = '.' | ',';

interface NumberFormat {
  decimal: DecimalSign;
  /** False when no cell settles it and the region has to. */
  isCertain: boolean;
  /** Digits behind it that count. */
  places: number;
}

/** Where money has thousandths, which banks always write. */
const regionsWithThousandths = new Set(['Kuwait', 'Bahrain', 'Oman', 'Jordan', 'Tunisia']);

interface SignedDigits {
  isNegative: boolean;
  /** Marked as money in. */
  isCredit: boolean;
  /** Digits, full stops and commas. */
  digits: string;
  isForeign: boolean;
}

const unreadable: AmountReading = { pence: null };

/** A whole column at once: "1.234" alone could be either of two amounts, but one bank writes all of them alike. */
export function readAmounts(cells: readonly string[], region: string | null): AmountReading[] {
  const parts = cells.map((cell) => splitAmount(cell, region));
  const format = findNumberFormat(parts, region);
  // Card statements mark repayments alone, as "250.00 CR" or "+ £250.00": everything else there was spent.
  if (parts.some((part) => part?.isCredit) && !parts.some((part) => part?.isNegative))
    for (const part of parts) if (part) part.isNegative = !part.isCredit;
  return parts.map((part) => (part ? readParts(part, format) : unreadable));
}

function readParts({ isNegative, digits, isForeign }: SignedDigits, format: NumberFormat): AmountReading {
  const read = readDigits(digits, format);
  if (read === null) return unreadable;
  const pence = isNegative && read !== 0 ? -read : read;
  return isForeign ? { pence: null, foreign: pence } : { pence };
}

/** Nearly every amount is one, and files have tens of thousands of them. */
const plainAmount = /^([-+]?)(\d[\d.,]*)$/;

function splitAmount(cell: string, region: string | null): SignedDigits | null {
  const [, sign, plainDigits] = plainAmount.exec(cell) ?? [];
  if (plainDigits) return { isNegative: sign === '-', isCredit: sign === '+', digits: plainDigits, isForeign: false };
  let text = withoutDirection(cell)
    .normalize('NFKC')
    .trim()
    .replace(/[\u2010-\u2015\u2212]/g, '-');
  let isNegative = /(?<![a-z])(?:debit|dr)(?![a-z])/i.test(text);
  const isCredit = /(?<![a-z])(?:credit|cr)(?![a-z])/i.test(text);
  const [, currencySign = '', inside] = /^([^\d()]*)\((.*)\)$/.exec(text) ?? [];
  if (inside !== undefined) [text, isNegative] = [currencySign + inside, true];
  text = text.replace(/(?<![a-z])(?:debit|credit|dr|cr)(?![a-z])/gi, '').replace('()', '');

  // A sign may hold points of its own: "Bs.12.50", "kr. 12,50". Each letter fits in one way only, or a long name takes for ever.
  const [, before = '', digits = '', after = ''] =
    /^((?:[\p{L}\p{M}/]\.*|[^\d.,\p{L}\p{M}/])*)([\d.,](?:[\d.,\s'’]*\d)?)(.*)$/su.exec(text) ?? [];
  const signs = (before + after).replace(/\s/g, '');
  const currency = signs.replace(/[-+]/g, '');
  if (!digits || signs.length - currency.length > 2 || (currency && !isCurrency(currency))) return null;
  const joined = digits.replace(/(?<=\d)[\s'’](?=\d{3}(?!\d))/g, '');
  if (/[\s'’]/.test(joined)) return null;
  return {
    isNegative: isNegative || signs.includes('-'),
    isCredit: isCredit || signs.includes('+'),
    digits: joined,
    isForeign: Boolean(currency) && !isOwnCurrency(currency, region),
  };
}

/** Whether any of a column's amounts says by itself which way its money went. */
export function hasSigns(cells: readonly string[]): boolean {
  return cells.some((cell) => /[-+(\u2010-\u2015\u2212]|(?<![a-z])(?:debit|credit|dr|cr)(?![a-z])/i.test(cell));
}

const currencyCodes = new Set(Object.values(currencies).map(({ CODE }) => CODE));
/** However it is written: with points or without, in wide letters or narrow ones. */
const plainSign = (sign: string) => sign.normalize('NFKC').replaceAll('.', '').toUpperCase();
const currencySigns = new Set([...currencyCodes].flatMap(signsAtHome).map(plainSign));

/** The currency that a column's name gives to its amounts, as in "Amount (EUR)" or "Débit euros"; empty without one. */
export function findNamedCurrency(columnName: string): string {
  const names = columnName.toUpperCase().replace(/\bEURO[AS]?\b/g, 'EUR');
  const words = names.match(/\p{L}+|\p{Sc}/gu) ?? [];
  return words.find((word) => currencyCodes.has(word) || /\p{Sc}/u.test(word)) ?? '';
}

/** Whether a column says in which currency each row is. */
export function areCurrencyCodes(cells: readonly string[]): boolean {
  let [filled, known] = [0, 0];
  for (const cell of cells) {
    if (!cell) continue;
    if (!/^[A-Z]{3}$/i.test(cell)) return false;
    filled += 1;
    known += Number(currencyCodes.has(cell.toUpperCase()));
  }
  return known > 0 && known * 2 >= filled;
}

function isCurrency(text: string): boolean {
  return currencySigns.has(plainSign(text)) || /^\p{Sc}$/u.test(text);
}

export function isOwnCurrency(text: string, region: string | null): boolean {
  return signsAtHome(currencyOfRegion(region).CODE).map(plainSign).includes(plainSign(text));
}

function findNumberFormat(parts: readonly (SignedDigits | null)[], region: string | null): NumberFormat {
  const votes = { '.': 0, ',': 0 };
  const places = regionsWithThousandths.has(region ?? '') ? 3 : 2;
  for (const part of parts) {
    const decimal = part && tellDecimalSign(part.digits, places);
    if (decimal) votes[decimal] += 1;
  }
  if (votes['.'] !== votes[',']) return { decimal: votes['.'] > votes[','] ? '.' : ',', isCertain: true, places };
  return { decimal: takesDecimalComma(region) ? ',' : '.', isCertain: false, places };
}

const other = (sign: DecimalSign): DecimalSign => (sign === '.' ? ',' : '.');

/** Which sign parts pounds from pence, as far as one amount can tell. */
function tellDecimalSign(digits: string, places: number): DecimalSign | null {
  const at = Math.max(digits.lastIndexOf('.'), digits.lastIndexOf(','));
  if (at < 0) return null;
  const last = digits[at] as DecimalSign;
  if (digits.includes(other(last))) return last;
  if (digits.indexOf(last) !== at) return other(last);
  const couldBeThousands = places === 2 && digits.length - at === 4 && at >= 1 && at <= 3 && digits[0] !== '0';
  return couldBeThousands ? null : last;
}

function readDigits(digits: string, { decimal, isCertain, places }: NumberFormat): Pence | null {
  const [whole, fraction = '', ...rest] = digits.split(decimal);
  const thousands = other(decimal);
  const groups = whole.split(thousands);
  const isGrouped = groups.every((group, index) =>
    (index === 0 ? /^\d{1,3}$/ : index === groups.length - 1 ? /^\d{3}$/ : /^\d{2,3}$/).test(group),
  );
  const isPlain = groups.length === 1 && /^\d*$/.test(whole) && whole + fraction !== '';
  const hasPence = /^0*$/.test(fraction.slice(places)) && /^\d*$/.test(fraction) && (isCertain || fraction.length < 3);
  if (rest.length || !hasPence || !(isGrouped || isPlain)) return null;
  const pence = Math.round(Number(groups.join('') + fraction.slice(0, places).padEnd(places, '0')) / 10 ** (places - 2));
  return Number.isSafeInteger(pence) ? pence : null;
}
