/**
 * Calendar days without a clock: "DD/MM/YYYY" in the API, and inside as the
 * number YYYYMMDD, which sorts and compares by itself.
 */
export type Day = number;

const DAY_TEXT = /^\d{2}\/\d{2}\/\d{4}$/;

export const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const;

export function makeDay(year: number, month: number, date: number): Day {
  return year * 10000 + month * 100 + date;
}

export const yearOf = (day: Day): number => Math.trunc(day / 10000);
/** 1 to 12. */
export const monthOf = (day: Day): number => Math.trunc(day / 100) % 100;
export const dateOf = (day: Day): number => day % 100;
/** Counts on from month to month and from year to year: year × 12 + month − 1. */
export const monthIndexOfDay = (day: Day): number => yearOf(day) * 12 + monthOf(day) - 1;
/** The year of a month that is counted so. */
export const yearOfMonth = (month: number): number => Math.floor(month / 12);

/** The day that a text names, or null when it names none: 31/04/2025 is no day. */
export function parseDay(text: unknown): Day | null {
  if (typeof text !== 'string' || !DAY_TEXT.test(text)) return null;
  const [date, month, year] = [Number(text.slice(0, 2)), Number(text.slice(3, 5)), Number(text.slice(6))];
  const exists = year >= 1000 && month >= 1 && month <= 12 && date >= 1 && date <= daysInMonth(year, month);
  return exists ? makeDay(year, month, date) : null;
}

export function formatDay(day: Day): string {
  return `${twoDigits(dateOf(day))}/${twoDigits(monthOf(day))}/${String(yearOf(day)).padStart(4, '0')}`;
}

/** "YYYY-MM-DD". */
export function formatIsoDay(day: Day): string {
  return formatDay(day).split('/').reverse().join('-');
}

/** The day that "YYYY-MM-DD" names; null for every other text. */
export function parseIsoDay(text: string): Day | null {
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? parseDay(text.split('-').reverse().join('/')) : null;
}

/** "28 January". */
export function dateText(day: Day): string {
  return `${dateOf(day)} ${monthNames[monthOf(day) - 1]}`;
}

export function daysInMonth(year: number, month: number): number {
  return daysBetween(makeDay(year, month, 1), makeDay(year, month + 1, 1));
}

/** The local calendar day of an instant. */
export function dayOf(instant: Date): Day {
  return makeDay(instant.getFullYear(), instant.getMonth() + 1, instant.getDate());
}

export function addDays(day: Day, days: number): Day {
  const moved = new Date(Date.UTC(yearOf(day), monthOf(day) - 1, dateOf(day) + days));
  return makeDay(moved.getUTCFullYear(), moved.getUTCMonth() + 1, moved.getUTCDate());
}

/** The same date months later or earlier; the last day of a shorter month. */
export function addMonths(day: Day, months: number): Day {
  const index = monthIndexOfDay(day) + months;
  const [year, month] = [yearOfMonth(index), (((index % 12) + 12) % 12) + 1];
  return makeDay(year, month, Math.min(dateOf(day), daysInMonth(year, month)));
}

/** A date of the day's month; the last day of a shorter one. */
export function dayInMonth(day: Day, date: number): Day {
  const [year, month] = [yearOf(day), monthOf(day)];
  return makeDay(year, month, Math.min(date, daysInMonth(year, month)));
}

export function firstDayOfMonth(day: Day): Day {
  return makeDay(yearOf(day), monthOf(day), 1);
}

export function lastDayOfPreviousMonth(day: Day): Day {
  return addDays(firstDayOfMonth(day), -1);
}

/** Days from the first to the second. */
export function daysBetween(from: Day, to: Day): number {
  return dayNumber(to) - dayNumber(from);
}

/** 0 is Sunday. */
export function weekdayOf(day: Day): number {
  return (dayNumber(day) + 2) % 7;
}

export const isWeekend = (day: Day): boolean => weekdayOf(day) % 6 === 0;

/** Counts on from day to day. A ledger asks for hundreds of thousands of these, and a `Date` takes ten times as long. */
function dayNumber(day: Day): number {
  // A year that begins in March ends with its leap day.
  const months = monthIndexOfDay(day) - 2;
  const year = yearOfMonth(months);
  const leapDays = Math.floor(year / 4) - Math.floor(year / 100) + Math.floor(year / 400);
  // From March on, each five months have 153 days.
  const daysBeforeMonth = Math.floor((153 * (months - 12 * year) + 2) / 5);
  return 365 * year + leapDays + daysBeforeMonth + dateOf(day);
}

export function twoDigits(value: number): string {
  return value < 10 ? `0${value}` : String(value);
}
