/** Calendar days without any time zone, and the way between them and instants. */
export interface CivilDate {
  year: number;
  /** 1 to 12. */
  month: number;
  day: number;
}

export interface ZonedDateParts extends CivilDate {
  hour: number;
  minute: number;
  second: number;
}

const DAY_MS = 86_400_000;

export const civilDate = (year: number, month: number, day: number): CivilDate => ({ year, month, day });

const utcOf = (date: CivilDate): number => Date.UTC(date.year, date.month - 1, date.day);

export function addDays(date: CivilDate, days: number): CivilDate {
  const moved = new Date(utcOf(date) + days * DAY_MS);
  return civilDate(moved.getUTCFullYear(), moved.getUTCMonth() + 1, moved.getUTCDate());
}

/** 0 is Sunday. */
export const weekdayOf = (date: CivilDate): number => new Date(utcOf(date)).getUTCDay();

export const isWeekend = (date: CivilDate): boolean => weekdayOf(date) % 6 === 0;

export function dateKey({ year, month, day }: CivilDate): string {
  return `${year}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`;
}

export function nthWeekday(year: number, month: number, weekday: number, nth: number): CivilDate {
  const first = weekdayOf(civilDate(year, month, 1));
  return civilDate(year, month, 1 + ((weekday - first + 7) % 7) + 7 * (nth - 1));
}

export function lastWeekday(year: number, month: number, weekday: number): CivilDate {
  const last = addDays(civilDate(month === 12 ? year + 1 : year, (month % 12) + 1, 1), -1);
  return addDays(last, -((weekdayOf(last) - weekday + 7) % 7));
}

/** Meeus, Jones and Butcher. */
export function easterSunday(year: number): CivilDate {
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
  return civilDate(year, Math.floor(sum / 31), (sum % 31) + 1);
}

const formatters = new Map<string, Intl.DateTimeFormat>();

function formatterOf(timeZone: string): Intl.DateTimeFormat {
  let formatter = formatters.get(timeZone);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat('en-GB', {
      timeZone,
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    });
    formatters.set(timeZone, formatter);
  }
  return formatter;
}

/** What a wall clock in the zone shows at the instant. */
export function getZonedDateParts(instant: Date, timeZone: string): ZonedDateParts {
  const parts = Object.fromEntries(formatterOf(timeZone).formatToParts(instant).map(({ type, value }) => [type, Number(value)]));
  return { year: parts.year, month: parts.month, day: parts.day, hour: parts.hour, minute: parts.minute, second: parts.second };
}

/** The instant at which a clock in the zone shows the time. */
export function zonedTimeToInstant(date: CivilDate, hour: number, minute: number, timeZone: string): Date {
  const wanted = utcOf(date) + (hour * 60 + minute) * 60_000;
  let candidate = wanted;
  for (let pass = 0; pass < 3; pass += 1) {
    const shown = getZonedDateParts(new Date(candidate), timeZone);
    candidate -= utcOf(shown) + ((shown.hour * 60 + shown.minute) * 60 + shown.second) * 1000 - wanted;
  }
  return new Date(candidate);
}
