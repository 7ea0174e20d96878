/*
 * Reads a number out of display text and writes other numbers in the same manner. Parsing splits a
 * text into prefix, number and suffix; two parsed texts are merged into one format, and that
 * format turns a value back into text. Signs stay in the parsed prefix and are only replaced when
 * a value is written.
 */
import { groupThousands } from '#domain/money';

/** What a text such as "-£1,234.50" says, and how it says it. */
interface ParsedNumber {
  value: number;
  isNumeric: boolean;
  prefix: string;
  suffix: string;
  grouped: boolean;
  decimals: number;
  explicitPositive: boolean;
  text: string;
}

export interface NumberFormat {
  decimals: number;
  grouped: boolean;
  prefix: string;
  suffix: string;
  showPositiveSign: boolean;
}

const mostDecimals = 8;
const currencies = '£$€¥₹';
/**
 * The grouped form is tried first, or "1,234.50" would be read as 1. Groups need three digits
 * each, so "12,34" gives 12.
 */
const number = /\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?/;
const bracketed = /^\s*\(.+\)\s*$/s;

/** A sign that belongs to the number, unlike the hyphen of "ID-12". */
const signPlace = (signs: string) => new RegExp(`(^|[\\s(${currencies}])[${signs}](?=[\\s${currencies}]|$)`);
/**
 * The sign must follow the start, a space, a bracket or a currency, and be followed by a space, a
 * currency or the end of the prefix. In "ID-" the hyphen follows a letter, so it doesn't count.
 */
const minusBefore = signPlace('\\-\u2212');
const plusBefore = signPlace('+');
const signBefore = signPlace('+\\-\u2212');

/**
 * Looks for the first point followed by digits, so a text without one has 0 decimals.
 */
const countDecimals = (text: string) => Math.min(mostDecimals, /\.(\d+)/.exec(text)?.[1].length ?? 0);

function plainNumber(value: number, text: string): ParsedNumber {
  const isNumeric = Number.isFinite(value);
  const decimals = isNumeric ? countDecimals(text) : 0;
  return { value, isNumeric, prefix: '', suffix: '', grouped: false, decimals, explicitPositive: false, text };
}

export function parseNumberText(value: unknown): ParsedNumber {
  if (value === undefined || value === null) return plainNumber(NaN, '');
  const text = String(value);
  // `Number.isFinite` converts nothing, so a numeric string such as "12" goes on to the text
  // parser. A negative number keeps an empty prefix here, and its sign comes from the value when
  // it is written.
  if (typeof value === 'bigint' || Number.isFinite(value)) return plainNumber(Number(value), text);

  const match = number.exec(text);
  if (!match) return plainNumber(NaN, text);
  const prefix = text.slice(0, match.index);
  const suffix = text.slice(match.index + match[0].length);
  // Three forms are negative: brackets, a sign before and a sign after. "(£1,234.50)" gives
  // -1234.5, with "(£" and ")" kept as prefix and suffix.
  const isNegative = bracketed.test(text) || minusBefore.test(prefix) || /^\s*[-\u2212]/.test(suffix);
  const size = Number(match[0].replaceAll(',', ''));
  return {
    value: isNegative ? -size : size,
    isNumeric: true,
    prefix,
    suffix,
    grouped: match[0].includes(','),
    decimals: countDecimals(match[0]),
    explicitPositive: !isNegative && (plusBefore.test(prefix) || /^\s*\+/.test(suffix)),
    text,
  };
}

/** How to write the numbers between two texts: as the later one does, where it says anything about it. */
export function resolveNumberFormat(start: ParsedNumber, target: ParsedNumber, wanted: Partial<NumberFormat> = {}): NumberFormat {
  // Prefix and suffix come from the same text. Going from "£1,000" to the bare number 1234.5, the
  // target has neither, so the pound sign of the start is kept.
  const source = target.prefix || target.suffix || !start.isNumeric ? target : start;
  return {
    decimals: wanted.decimals ?? Math.max(start.decimals, target.decimals),
    grouped: wanted.grouped ?? (start.grouped || target.grouped),
    prefix: wanted.prefix ?? source.prefix,
    suffix: wanted.suffix ?? source.suffix,
    showPositiveSign: start.explicitPositive || target.explicitPositive,
  };
}

function signPrefix(prefix: string, sign: string): string {
  if (!signBefore.test(prefix)) return sign + prefix;
  // The old sign is swapped where it stands, and the character before it is put back by `$1`. With
  // no sign, "£ - " becomes "£" and two spaces, which the next line reduces to one.
  const signed = prefix.replace(signBefore, `$1${sign}`);
  return sign ? signed : signed.trimStart().replace(/\s{2,}/g, ' ');
}

export function formatNumberText(value: number, format: NumberFormat): string {
  // Rounding comes before the sign is chosen: -0.004 with two decimals becomes "0.00" and so gets
  // no minus.
  const size = Math.abs(value).toFixed(format.decimals);
  const [whole, decimals] = size.split('.');
  const digits = format.grouped ? groupThousands(whole) : whole;
  const fraction = decimals === undefined ? '' : `.${decimals}`;
  const positiveSign = format.showPositiveSign ? '+' : '';
  // What rounds to zero reads as zero: a figure on its way there would else end as "-0%".
  const sign = Number(size) === 0 ? '' : value < 0 ? '-' : positiveSign;
  return signPrefix(format.prefix, sign) + digits + fraction + format.suffix;
}
