import { currencies, withoutDirection } from '../currencies';
import { signsAtHome } from '../currencySigns';
import { groupThousands } from '../money';
import { readTypedAmount } from '../typedAmount';
import type { LedgerEntry } from './entry';

/** A search may name several texts: the heat map asks for several days at once. One of them may still be untyped. */
const ALTERNATIVES = /(?:^|\s)\|(?=\s|$)/;
const signs = new Set(Object.values(currencies).flatMap(({ CODE }) => signsAtHome(CODE).map((sign) => sign.toLowerCase())));
/** Somewhere "1.234" is a thousand: as a text it is looked for anyway. */
const rules = { region: 'Germany', currency: 'EUR', isSigned: false, places: 2, limit: 1e12, isRate: false };

/** An amount as people write it anywhere, in the form that the ledger has: "- 1.234,50 €" is "1234.50" there. */
function readAmount(text: string): string | undefined {
  const [, before = '', number = '', after = ''] = /^(?:[-–−+] ?)?([^\d\s]{0,6}) ?(\d[\d.,'’\s]*)([^\d\s]{0,6})$/.exec(text) ?? [];
  const sign = before + after;
  const hasDecimals = /[.,]\d\d$/.test(number.trim());
  // What begins with letters may be a name, as "Q8" and "M6" are.
  const isName = /^\p{L}+\.?$/u.test(sign) && !hasDecimals && !/\s/.test(text);
  if (isName || (sign && !signs.has(sign) && !signs.has(sign.replace(/\.$/, '')))) return undefined;
  // A day such as "05" isn't five.
  if (/^\d+$/.test(number.trim())) return number.trim();
  const { amount } = readTypedAmount(number, rules);
  return amount === null ? undefined : hasDecimals ? amount.toFixed(2) : String(amount);
}

/** A day as people write it anywhere, in the form that the ledger has: "4.1.2027", "2027-01-04" and "4.1." are "04/01/2027" and "04/01/" there. */
function readDate(text: string): string | undefined {
  const [, date, month, year] = /^(\d{1,2})[./-](\d{1,2})[./-](\d{0,4})$/.exec(text) ?? [];
  // "26" is a year, and "20" the beginning of one that is being typed.
  if (date) return `${date.padStart(2, '0')}/${month.padStart(2, '0')}/${year.replace(/^(?!19|20)\d\d$/, '20$&')}`;
  return /^\d{4}[./-]\d{1,2}[./-]\d{1,2}$/.test(text) ? readDate(text.split(/\D/).reverse().join('/')) : undefined;
}

/** `price` and `cardType` are older names of `amount` and `card`. */
const FIELDS: Record<string, (entry: LedgerEntry) => unknown> = {
  amount: amountTexts,
  price: amountTexts,
  card: (entry) => entry.card,
  cardType: (entry) => entry.card,
  category: (entry) => entry.category,
  date: (entry) => entry.date,
  description: (entry) => entry.description,
  name: (entry) => entry.name,
};

/** As a number and as the list shows it: both "12.5" and "12.50" find it, both "1234.5" and "1,234.50". */
function amountTexts(entry: LedgerEntry): string {
  const amount = Number(entry.amount);
  if (!Number.isFinite(amount)) return '';
  const [units, pence] = Math.abs(amount).toFixed(2).split('.');
  const grouped = units.length > 3 ? `\n${groupThousands(units)}.${pence}` : '';
  return `${amount}\n${units}.${pence}${grouped}`;
}

/** Everything that a search of all fields looks at, in lower case. Line breaks keep the fields apart. */
export function searchableText(entry: LedgerEntry): string {
  const { name, category, card, region, date, ledger, sinkingFund, description } = entry;
  return [name, category, card, region, date, amountTexts(entry), ledger, sinkingFund, description].join('\n').toLowerCase();
}

/** The texts that a search asks for: a row has to hold one of them. */
export function searchedTexts(search = ''): string[] {
  return withoutDirection(search)
    .toLowerCase()
    .split(ALTERNATIVES)
    .map((text) => text.trim())
    .flatMap((text) => [...new Set([text, readDate(text) ?? readAmount(text) ?? text])])
    .filter(Boolean);
}

/**
 * Whether an entry holds the searched text. Who searches the same rows again and
 * again hands over a `textOf` that remembers what it once put together.
 */
export function searchMatcher(
  search?: string,
  searchFields: readonly string[] = ['all'],
  textOf: (entry: LedgerEntry) => string = searchableText,
): (entry: LedgerEntry) => boolean {
  const wanted = searchedTexts(search);
  if (wanted.length === 0) return () => true;

  const fields = searchFields.filter((field) => Object.hasOwn(FIELDS, field)).map((field) => FIELDS[field]);
  if (fields.length === 0 || searchFields.includes('all')) {
    return (entry) => {
      const text = textOf(entry);
      return wanted.some((part) => text.includes(part));
    };
  }
  return (entry) =>
    fields.some((field) => {
      const text = String(field(entry) ?? '').toLowerCase();
      return wanted.some((part) => text.includes(part));
    });
}
