import { ALL_MONTHS, ALL_YEARS } from './query';

const DAY_FIRST = /^\s*(\d{1,2})[/-](\d{1,2})[/-](\d{4})\s*$/;
const YEAR_FIRST = /^\s*(\d{4})[/-](\d{1,2})[/-](\d{1,2})(?:T|\s*$)/;

const SLASH = 47;
const digit = (text: string, at: number): number => text.charCodeAt(at) - 48;

/** Months counted from year 0 (year × 12 + month − 1), or NaN when the text names no month. */
export function monthIndexOf(date: string): number {
  if (date.length === 10 && date.charCodeAt(2) === SLASH && date.charCodeAt(5) === SLASH) {
    const year = digit(date, 6) * 1000 + digit(date, 7) * 100 + digit(date, 8) * 10 + digit(date, 9);
    return monthIndex(year, digit(date, 3) * 10 + digit(date, 4));
  }
  const dayFirst = DAY_FIRST.exec(date);
  if (dayFirst) return monthIndex(Number(dayFirst[3]), Number(dayFirst[2]));
  const yearFirst = YEAR_FIRST.exec(date);
  return yearFirst ? monthIndex(Number(yearFirst[1]), Number(yearFirst[2])) : Number.NaN;
}

function monthIndex(year: number, month: number): number {
  return month >= 1 && month <= 12 ? year * 12 + month - 1 : Number.NaN;
}

/** Whether a date lies in the chosen months and years. */
export function scopeMatcher(months: readonly number[], years: readonly number[]): (date: string | undefined) => boolean {
  const anyMonth = months.includes(ALL_MONTHS);
  const anyYear = years.includes(ALL_YEARS);
  return (date) => {
    const index = date ? monthIndexOf(date) : Number.NaN;
    if (Number.isNaN(index)) return false;
    return (anyMonth || months.includes((index % 12) + 1)) && (anyYear || years.includes(Math.trunc(index / 12)));
  };
}
