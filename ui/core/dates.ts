import { addMonths, formatDay, makeDay, twoDigits } from '#domain/dates';
import { ordinal } from './amounts';
import { monthNames, now } from './constants';

type DateFormat = 'DD/MM/YYYY' | 'DD-MM-YYYY' | 'YYYY-MM-DD' | 'DD-MMM-YYYY';

const dayFirst = /^(\d{1,2})[/-](\d{1,2})[/-](\d{4})$/;
const yearFirst = /^(\d{4})[/-](\d{1,2})[/-](\d{1,2})(?:T.*)?$/s;

function isValid(date: Date): boolean {
  return !Number.isNaN(date.getTime());
}

function readDate(value: unknown): Date | null {
  let date: Date | null = null;
  if (value instanceof Date) {
    date = value;
  } else if (typeof value === 'number') {
    date = new Date(value > 1_000_000_000_000 ? value : value * 1000);
  } else if (typeof value === 'string' && value.trim()) {
    const text = value.trim();
    const [, day, month, year] = dayFirst.exec(text) ?? [];
    const [, isoYear, isoMonth, isoDay] = yearFirst.exec(text) ?? [];
    if (day) date = new Date(Number(year), Number(month) - 1, Number(day));
    else if (isoDay) date = new Date(Number(isoYear), Number(isoMonth) - 1, Number(isoDay));
    else date = new Date(text);
  }
  return date && isValid(date) ? date : null;
}

/** Day (0), month from 1 to 12 (1) or year (2) of a date in local time; NaN when the value is no date. */
export function getDatePart(value: unknown, index: number): number {
  const date = readDate(value);
  if (!date) return Number.NaN;
  if (index === 0) return date.getDate();
  if (index === 1) return date.getMonth() + 1;
  if (index === 2) return date.getFullYear();
  throw new Error(`Invalid index ${index} for getDatePart`);
}

function readInputDate(value: Date | string, inputFormat: string): Date {
  if (inputFormat === 'DD/MM/YYYY') {
    const [day, month, year] = String(value).split('/').map(Number);
    return new Date(year, month - 1, day);
  }
  if (typeof value !== 'string') return value;
  // Without a time the parser would read midnight UTC, which is the day before in the Americas.
  return new Date(/^\d{4}-\d{2}-\d{2}$/.test(value) ? `${value}T00:00:00` : value);
}

export function formatDate(
  value: Date | string = now(),
  format: DateFormat = 'DD/MM/YYYY',
  inputFormat: 'DD/MM/YYYY' | 'YYYY-MM-DD' = 'YYYY-MM-DD',
): string {
  const date = readInputDate(value, inputFormat);
  if (!(date instanceof Date) || !isValid(date)) throw new Error('Invalid date provided.');
  const day = twoDigits(date.getDate());
  const month = twoDigits(date.getMonth() + 1);
  const year = date.getFullYear();
  switch (format) {
    case 'DD/MM/YYYY':
      return `${day}/${month}/${year}`;
    case 'DD-MM-YYYY':
      return `${day}-${month}-${year}`;
    case 'YYYY-MM-DD':
      return `${year}-${month}-${day}`;
    case 'DD-MMM-YYYY':
      return `${day}-${shortMonthName(date.getMonth()).toUpperCase()}-${year}`;
    default:
      throw new Error(`Invalid format type: ${String(format)}`);
  }
}

function shortMonthName(month: number): string {
  return monthNames[month].slice(0, 3);
}

/** Midnight UTC of the day a ledger date names, so that no clock change can move it; null when there is no such day. */
export function parseDayMonthYear(text: unknown): Date | null {
  if (typeof text !== 'string') return null;
  const parts = text.trim().split('/');
  if (parts.length !== 3 || !parts.every((part) => /^\s*\d+\s*$/.test(part))) return null;
  const [day, month, year] = parts.map(Number);
  const date = new Date(Date.UTC(year, month - 1, day));
  const isThatDay = date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  return isThatDay ? date : null;
}

/**
 * The date of the nth monthly payment from a ledger date on, held back to the end of a shorter month.
 * Negative numbers count back in time. Empty when the date or the number makes no sense.
 */
export function nthMonthlyDate(text: string, n: number): string {
  const start = parseDayMonthYear(text);
  if (!start || !Number.isInteger(n)) return '';
  const day = makeDay(start.getUTCFullYear(), start.getUTCMonth() + 1, start.getUTCDate());
  return formatDay(addMonths(day, n - Math.sign(n)));
}

const endsDayFirst = /(\d{2})\/(\d{2})\/(\d{4})$/;
const endsYearFirst = /(\d{4})-(\d{2})-(\d{2})(?:T.*)?$/s;

/** Local midnight of the day a value names; null when there is no such day. */
export function toLocalMidnight(value: unknown): Date | null {
  if (value === null || value === undefined) return null;
  if (value instanceof Date) return isValid(value) ? new Date(value.getFullYear(), value.getMonth(), value.getDate()) : null;

  const text = String(value).trim();
  const [, day, month, year] = endsDayFirst.exec(text) ?? [];
  const [, isoYear, isoMonth, isoDay] = endsYearFirst.exec(text) ?? [];
  const parts = (day ? [year, month, day] : [isoYear, isoMonth, isoDay]).map(Number);
  const date = new Date(parts[0], parts[1] - 1, parts[2]);
  const isThatDay = date.getFullYear() === parts[0] && date.getMonth() === parts[1] - 1 && date.getDate() === parts[2];
  return isThatDay ? date : null;
}

/** Whether one day is strictly earlier than another; null when either is missing. */
export function isDateBefore(first?: Date | string | null, second?: Date | string | null): boolean | null {
  if (!first || !second) return null;
  const [earlier, later] = [first, second].map((side) => (side instanceof Date ? side : toLocalMidnight(side)));
  return earlier && later ? earlier < later : false;
}

export function dateFromToday(days: number, direction: 'future' | 'ago' = 'future'): string {
  const today = now();
  const offset = direction === 'ago' ? -days : days;
  return formatDate(new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset), 'YYYY-MM-DD');
}

/** "1st Jan 2024" from a ledger date; empty when it is none. */
export function formatLongDate(text: string): string {
  const date = parseDayMonthYear(text);
  return date ? `${ordinal(date.getUTCDate())} ${shortMonthName(date.getUTCMonth())} ${date.getUTCFullYear()}` : '';
}

export function formatYearsMonths(value: number, short = false): string {
  const all = Math.round(value * 12);
  const [years, months] = [Math.floor(all / 12), all % 12];
  const count = (number: number, unit: string, brief: string): string => `${number} ${short ? brief : number === 1 ? unit : `${unit}s`}`;
  if (!all) return '0 months';
  return [years && count(years, 'year', 'y'), months && count(months, 'month', 'mo')].filter(Boolean).join(', ');
}

export function toDayMonthYear(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (!(value instanceof Date)) return String(value);
  return isValid(value) ? formatDate(value) : '';
}
