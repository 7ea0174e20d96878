import { dateOf, monthOf, yearOf, type Day } from '../dates';

/** What a clock on the wall shows. */
interface ZonedDateParts {
  year: number;
  /** 1 to 12. */
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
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
  const parts = Object.fromEntries(
    formatterOf(timeZone)
      .formatToParts(instant)
      .map(({ type, value }) => [type, Number(value)]),
  );
  return { year: parts.year, month: parts.month, day: parts.day, hour: parts.hour, minute: parts.minute, second: parts.second };
}

/** The instant at which a clock in the zone shows the time. */
export function zonedTimeToInstant(day: Day, hour: number, minute: number, timeZone: string): Date {
  const wanted = Date.UTC(yearOf(day), monthOf(day) - 1, dateOf(day), hour, minute);
  let candidate = wanted;
  for (let pass = 0; pass < 3; pass += 1) {
    const shown = getZonedDateParts(new Date(candidate), timeZone);
    candidate -= Date.UTC(shown.year, shown.month - 1, shown.day, shown.hour, shown.minute, shown.second) - wanted;
  }
  return new Date(candidate);
}
