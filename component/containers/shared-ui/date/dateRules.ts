import { now } from '#core/constants';
import { addDays, addMonths, dayOf, firstDayOfMonth, formatDay, formatIsoDay, makeDay, parseDay, weekdayOf, type Day } from '#domain/dates';

const minimumYear = 1900;
const maximumYear = 2100;

const isoPattern = /^(?<year>\d{4})-(?<month>\d{2})-(?<date>\d{2})$/;
const displayPattern = /^(?<date>\d{1,2})[./-](?<month>\d{1,2})[./-](?<year>\d{4})$/;
const yearFirstPattern = /^(?<year>\d{4})[./-](?<month>\d{1,2})[./-](?<date>\d{2})$/;
const digitsPattern = /^(?<date>\d{2})(?<month>\d{2})(?<year>\d{4})$/;
/** All but the last digits of the year, or of what follows it. */
const unfinishedPattern = /^(\d{1,2}[./-]\d{1,2}[./-]\d{0,3}|\d{4}[./-]\d{0,2}|\d{4}[./-]\d{1,2}[./-]\d?)$/;
/** "19" and "20" are rather the beginning of a year. */
const shortYear = /^(\d{1,2}[./-]\d{1,2}[./-])(?!19|20)(\d{2})$/;
const shortDate = /^(\d{4}[./-]\d{1,2}[./-])(\d)$/;

const earliest = makeDay(minimumYear, 1, 1);
const latest = makeDay(maximumYear, 12, 31);

export interface DateRange {
  start: Day;
  end: Day;
}

/** The day that a text or a date names, or null; day and month come first unless the year does, and may do without separators or zeros. */
export function normaliseDateValue(value: unknown): Day | null {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : withinYears(dayOf(value));
  const text = String(value ?? '').trim();
  const parts = [digitsPattern, displayPattern, yearFirstPattern].map((pattern) => pattern.exec(text)?.groups).find(Boolean);
  if (!parts) return null;
  const { date, month, year } = parts;
  return withinYears(parseDay([date!.padStart(2, '0'), month!.padStart(2, '0'), year].join('/')));
}

/** The same once nothing more will be typed: then "21.11.26" and "2026/11/2" are whole dates, too. */
export function readFinishedText(text: string): Day | null {
  return normaliseDateValue(text.trim().replace(shortYear, '$120$2').replace(shortDate, '$10$2'));
}

function withinYears(day: Day | null): Day | null {
  return day !== null && day >= earliest && day <= latest ? day : null;
}

/** Whether nothing typed on could still make a date of a text that is none. */
export function isCompleteUserInput(text: string): boolean {
  return text.trim().length >= 8 && /[\d/-]/.test(text) && !unfinishedPattern.test(text.trim());
}

/** From `min` to `max`; bounds that contradict each other don't count. */
export function getRange(min: string | null, max: string | null): DateRange {
  const start = readBound(min) ?? earliest;
  const end = readBound(max) ?? latest;
  return start <= end ? { start, end } : { start: earliest, end: latest };
}

const readBound = (text: string | null) => (isoPattern.test(text ?? '') ? normaliseDateValue(text) : null);

export const isDateDisabled = (day: Day, { start, end }: DateRange): boolean => day < start || day > end;

export const getFocusableDate = (day: Day, { start, end }: DateRange): Day => Math.min(Math.max(day, start), end);

/** Today, or the nearest day to it that may be chosen. */
export const getDefaultDateValue = (range: DateRange): Day => getFocusableDate(dayOf(now()), range);

/** Whether any day of the month before or after may be chosen. */
export function canMoveMonth(month: Day, step: 1 | -1, { start, end }: DateRange): boolean {
  return step === 1 ? addMonths(firstDayOfMonth(month), 1) <= end : firstDayOfMonth(month) > start;
}

const daysIntoWeek = (day: Day) => (weekdayOf(day) + 6) % 7;

/** The Monday on or before the first of a month. */
export function firstShownDay(month: Day): Day {
  const first = firstDayOfMonth(month);
  return addDays(first, -daysIntoWeek(first));
}

/** Where each key of the calendar leads. */
export const keySteps: Readonly<Record<string, (day: Day) => Day>> = {
  ArrowLeft: (day) => addDays(day, -1),
  ArrowRight: (day) => addDays(day, 1),
  ArrowUp: (day) => addDays(day, -7),
  ArrowDown: (day) => addDays(day, 7),
  Home: (day) => addDays(day, -daysIntoWeek(day)),
  End: (day) => addDays(day, 6 - daysIntoWeek(day)),
  PageUp: (day) => addMonths(day, -1),
  PageDown: (day) => addMonths(day, 1),
};

interface DateState {
  value: Day | null;
  isTextInvalid: boolean;
  isRequired: boolean;
  range: DateRange;
}

/** The first thing that is wrong, in the words for the user; null when all is well. */
export function findFault({
  value,
  isTextInvalid,
  isRequired,
  range,
}: DateState): { flag: keyof ValidityStateFlags; message: string } | null {
  if (isTextInvalid)
    return { flag: 'badInput', message: `Enter a date such as 31/12/2026, the day first, between ${minimumYear} and ${maximumYear}.` };
  if (value === null) return isRequired ? { flag: 'valueMissing', message: 'Please select a date.' } : null;
  if (value < range.start) return { flag: 'rangeUnderflow', message: `Select a date on or after ${formatDay(range.start)}.` };
  if (value > range.end) return { flag: 'rangeOverflow', message: `Select a date on or before ${formatDay(range.end)}.` };
  return null;
}

export const toDisplay = (day: Day | null): string => (day === null ? '' : formatDay(day));
export const toIso = (day: Day | null): string => (day === null ? '' : formatIsoDay(day));

/** Local midnight. */
export function toDate(day: Day): Date {
  return new Date(`${formatIsoDay(day)}T00:00:00`);
}
