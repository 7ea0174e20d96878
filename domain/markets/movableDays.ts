import { addDays, daysInMonth, makeDay, weekdayOf, type Day } from '../dates';

export function nthWeekday(year: number, month: number, weekday: number, nth: number): Day {
  const first = weekdayOf(makeDay(year, month, 1));
  return makeDay(year, month, 1 + ((weekday - first + 7) % 7) + 7 * (nth - 1));
}

export function lastWeekday(year: number, month: number, weekday: number): Day {
  const last = makeDay(year, month, daysInMonth(year, month));
  return addDays(last, -((weekdayOf(last) - weekday + 7) % 7));
}

/** Meeus, Jones and Butcher. */
export function easterSunday(year: number): Day {
  const a = year % 19;
  const b = Math.floor(year / 100);
  const c = year % 100;
  const d = Math.floor(b / 4);
  const e = b % 4;
  const f = Math.floor((b + 8) / 25);
  const g = Math.floor((b - f + 1) / 3);
  const h = (19 * a + b - d - g + 15) % 30;
  const i = Math.floor(c / 4);
  const k = c % 4;
  const l = (32 + 2 * e + 2 * i - h - k) % 7;
  const m = Math.floor((a + 11 * h + 22 * l) / 451);
  const sum = h + l - 7 * m + 114;
  return makeDay(year, Math.floor(sum / 31), (sum % 31) + 1);
}
