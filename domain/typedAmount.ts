import { withoutDirection } from './currencies';
import { signsAtHome } from './currencySigns';
import { takesDecimalComma } from './decimalComma';
import { groupThousands } from './money';

export interface AmountRules {
  region: string | null;
  /** The amount's, by its code: the sign of another one is refused. */
  currency: string;
  isSigned: boolean;
  /** What to do with a minus where none is taken. */
  noMinus?: string;
  /** How many decimals there may be. */
  places: number;
  /** The first amount that is too large. */
  limit: number;
  /** A percentage, whose separator is always the decimal one. */
  isRate: boolean;
}

/** An amount, or what is wrong with it; an empty text has neither. */
export type TypedAmount = { amount: number; problem?: undefined } | { amount: null; problem?: string };

const digitsOf = (text: string) => text.replace(/\D/g, '');
const inGroups = /^[1-9]\d{0,2}(?:([ .,'])\d{3})(?:\1\d{3})*$|^[1-9]\d?(?:,\d{2})+,\d{3}$/;
const isWhole = (text: string) => /^\d*$/.test(text) || inGroups.test(text);
/** "1.234" is 1234 in one half of the world and 1.234 in the other. */
const isTwofold = (text: string) => /^[1-9]\d{0,2}\.\d{3}$/.test(text);

/** Behind letters a point belongs to the sign: "kr.50" and "Rs.50" are fifty. */
function signsOf(code: string): string[] {
  const signs = signsAtHome(code).map((sign) => sign.normalize('NFKC').toLowerCase());
  const written = signs.flatMap((sign) => (/[\p{L}/]$/u.test(sign) ? [sign, `${sign}.`] : [sign]));
  // "CLP" begins "CLP$" too.
  return written.sort((one, other) => other.length - one.length);
}

/** Thousands and millions, even where "K" and "m" are signs too. */
const isMultiple = (text: string) => /\d ?[km]\.?$/.test(text);

function withoutSign(text: string, signs: readonly string[]): string {
  const sign = signs.find((each) => text.startsWith(each) || (text.endsWith(each) && !isMultiple(text)));
  if (!sign) return text;
  return (text.startsWith(sign) ? text.slice(sign.length) : text.slice(0, -sign.length)).trim();
}

/** The digits before and behind the decimal separator; nothing for what is no number. */
function splitNumber(text: string, { isRate, places, region }: AmountRules): [whole: string, decimals: string] | undefined {
  const isDecimal = isRate || (isTwofold(text) && places > 2 && !takesDecimalComma(region));
  if (isWhole(text) && !isDecimal) return [digitsOf(text), ''];
  const [, whole, separator = '', decimals = ''] = /^(.*?)(?:([.,])(\d*))?$/.exec(text) ?? [];
  if (whole === undefined || !isWhole(whole) || (separator && whole.includes(separator))) return undefined;
  return whole || decimals ? [digitsOf(whole), decimals] : undefined;
}

/**
 * Reads an amount as people write it in any region: "850,20", "1.234,56", "1,234.56" or "1 234,56". Whatever can't be
 * read for certain is refused as a whole.
 */
export function readTypedAmount(typed: string, rules: AmountRules): TypedAmount {
  const text = withoutDirection(typed)
    .normalize('NFKC')
    .replace(/[‐‑–−]/g, '-')
    .replace(/[’`´]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^\+ ?(?=.)/, '')
    .toLowerCase();
  if (!text) return { amount: null };
  const refuse = (problem: string): TypedAmount => ({ amount: null, problem });

  const [, before, minus, after] = /^([^\d-]*)(-? ?)(.*)$/.exec(text)!;
  const number = withoutSign((before + after).trim(), rules.isRate ? ['%'] : signsOf(rules.currency));
  const parts = splitNumber(number, rules);
  if (!parts) return refuse(rules.isRate ? 'Enter a rate such as 4.9.' : 'Enter an amount such as 1,234.56.');
  const [whole, decimals] = parts;
  if (minus.trim() && !rules.isSigned) return refuse(rules.noMinus ?? 'Enter it without a minus.');
  if (isTwofold(number) && decimals === '' && !takesDecimalComma(rules.region)) {
    return refuse(`"${number}" can be read in two ways: write ${whole} or ${number.slice(0, -1)}.`);
  }
  if (decimals.length > rules.places) return refuse(`Enter at most ${rules.places} decimals.`);
  const size = Number(`${whole || 0}.${decimals || 0}`);
  if (size >= rules.limit) return refuse(`Enter ${rules.isRate ? 'a rate' : 'an amount'} below ${groupThousands(String(rules.limit))}.`);
  return { amount: minus.trim() && size ? -size : size };
}
