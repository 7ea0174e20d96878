/*
 * Turns loose filter values into clean lists and maps years to two-digit shortcut keys and back.
 * Both directions read the same list of years, this year first and then those of FinancialState at
 * the time of the call, so the keys follow the ledger as it is refilled.
 */
import { Calendar } from '../constants';
import { FinancialState } from './financialState';

export function toTextList(value: unknown): string[] {
  const items = Array.isArray(value) ? value : [value ?? ''];
  return items.map((item) => String(item).trim()).filter(Boolean);
}

/** The whole numbers of a filter's choice: `fallback` when there are none, `allValue` alone when it is among them. */
export function normaliseNumericSelection(values: unknown, allValue: number, fallback: number): number[] {
  // Blank texts are gone before Number sees them, since Number('') is 0 and could pass for
  // `allValue`. Flooring comes before the Set, so 7 and 7.9 end as one 7.
  const numbers = [...new Set(toTextList(values).map(Number).filter(Number.isFinite).map(Math.floor))];
  if (numbers.length === 0) return [fallback];
  return numbers.includes(allValue) ? [allValue] : numbers;
}

export function sameList(first: readonly unknown[], second: readonly unknown[]): boolean {
  return first.length === second.length && first.every((item, index) => item === second[index]);
}

export function removeFirstMatch<T>(list: T[], match: T | ((item: T) => boolean)): boolean {
  if (!Array.isArray(list)) return false;
  const index = typeof match === 'function' ? list.findIndex(match as (item: T) => boolean) : list.indexOf(match);
  // Changes the caller's own list, and takes out one entry even if more match.
  if (index >= 0) list.splice(index, 1);
  return index >= 0;
}

const allYearsKey = '00';

function availableYears(): number[] {
  return [Calendar.THIS_YEAR, ...FinancialState.YEARS].map(Number).filter(Number.isInteger);
}

function yearSuffix(year: number): string {
  return String(year).slice(-2);
}

/** The keys 0 to 12 pick a month, so years that end so low have no key. */
export function yearShortcutKeys(): string[] {
  const suffixes = availableYears()
    .map(yearSuffix)
    .filter((suffix) => Number(suffix) > 12);
  return [...new Set([allYearsKey, ...suffixes])];
}

export function yearFromSuffix(suffix: string): number | null {
  // With 2013 and 1913 both listed, the earlier entry in the list wins.
  return availableYears().find((year) => yearSuffix(year) === suffix) ?? null;
}

export function shortcutKeys(entry: { keyType?: string; key?: readonly string[] }): readonly string[] {
  return entry.keyType === 'year' ? yearShortcutKeys() : (entry.key ?? []);
}
