import { addDays, formatIsoDay, isWeekend, makeDay, weekdayOf, yearOf, type Day } from '../dates';
import { easterSunday, lastWeekday, nthWeekday } from './movableDays';

/** The day, as "YYYY-MM-DD", to the holiday's name. */
type HolidayTable = Map<string, string>;

export type HolidayCalendar = 'US' | 'UK' | 'EU' | 'FRANKFURT';

const MONDAY = 1;
const THURSDAY = 4;

/** Saturday is kept on the Friday before, Sunday on the Monday after. A new year's Saturday isn't kept: the books close on that Friday. */
function observed(date: Day): Day {
  const weekday = weekdayOf(date);
  if (weekday === 6) return addDays(date, -1);
  return weekday === 0 ? addDays(date, 1) : date;
}

const thanksgiving = (year: number): Day => nthWeekday(year, 11, THURSDAY, 4);

export function getUsMarketHolidays(year: number): HolidayTable {
  const days: [string, Day][] = [
    ['New Year’s Day', observed(makeDay(year, 1, 1))],
    ['Martin Luther King Jr. Day', nthWeekday(year, 1, MONDAY, 3)],
    ['Presidents’ Day', nthWeekday(year, 2, MONDAY, 3)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Memorial Day', lastWeekday(year, 5, MONDAY)],
    ['Juneteenth', observed(makeDay(year, 6, 19))],
    ['Independence Day', observed(makeDay(year, 7, 4))],
    ['Labour Day', nthWeekday(year, 9, MONDAY, 1)],
    ['Thanksgiving', thanksgiving(year)],
    ['Christmas Day', observed(makeDay(year, 12, 25))],
  ];
  return new Map(days.filter(([, date]) => yearOf(date) === year).map(([name, date]) => [formatIsoDay(date), name]));
}

export function getUkMarketHolidays(year: number): HolidayTable {
  const newYear = weekdayOf(makeDay(year, 1, 1));
  const christmas = weekdayOf(makeDay(year, 12, 25));
  const days: [string, Day][] = [
    ['New Year’s Day', makeDay(year, 1, newYear === 0 ? 2 : newYear === 6 ? 3 : 1)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Easter Monday', addDays(easterSunday(year), 1)],
    ['Early May Bank Holiday', nthWeekday(year, 5, MONDAY, 1)],
    ['Spring Bank Holiday', lastWeekday(year, 5, MONDAY)],
    ['Summer Bank Holiday', lastWeekday(year, 8, MONDAY)],
    ['Christmas Day', makeDay(year, 12, christmas % 6 === 0 ? 27 : 25)],
    ['Boxing Day', makeDay(year, 12, christmas >= 5 ? 28 : 26)],
  ];
  return new Map(days.map(([name, date]) => [formatIsoDay(date), name]));
}

export function getEuMarketHolidays(year: number): HolidayTable {
  const days: [string, Day][] = [
    ['New Year’s Day', makeDay(year, 1, 1)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Easter Monday', addDays(easterSunday(year), 1)],
    ['Labour Day', makeDay(year, 5, 1)],
    ['Christmas Day', makeDay(year, 12, 25)],
    ['Boxing Day', makeDay(year, 12, 26)],
  ];
  return new Map(days.map(([name, date]) => [formatIsoDay(date), name]));
}

/** Frankfurt also stays shut on the last day before Christmas and before the new year. */
function getFrankfurtHolidays(year: number): HolidayTable {
  const eves: [string, Day][] = [
    ['Christmas Eve', makeDay(year, 12, 24)],
    ['New Year’s Eve', makeDay(year, 12, 31)],
  ];
  return new Map([...getEuMarketHolidays(year), ...eves.map(([name, date]): [string, string] => [formatIsoDay(date), name])]);
}

const TABLES = { US: getUsMarketHolidays, UK: getUkMarketHolidays, EU: getEuMarketHolidays, FRANKFURT: getFrankfurtHolidays };

export function holidayName(calendar: HolidayCalendar, date: Day): string {
  return TABLES[calendar](yearOf(date)).get(formatIsoDay(date)) ?? '';
}

function lastTradingDay(calendar: HolidayCalendar, until: Day): Day {
  let date = until;
  while (isWeekend(date) || holidayName(calendar, date)) date = addDays(date, -1);
  return date;
}

const EARLY_CLOSES: Record<HolidayCalendar, { hour: number; minute: number; days: (year: number) => Day[] }> = {
  US: {
    hour: 13,
    minute: 0,
    days: (year) => [makeDay(year, 7, 3), addDays(thanksgiving(year), 1), makeDay(year, 12, 24)],
  },
  UK: {
    hour: 12,
    minute: 30,
    days: (year) => [lastTradingDay('UK', makeDay(year, 12, 24)), lastTradingDay('UK', makeDay(year, 12, 31))],
  },
  EU: { hour: 14, minute: 5, days: (year) => [makeDay(year, 12, 24), makeDay(year, 12, 31)] },
  FRANKFURT: { hour: 14, minute: 0, days: (year) => [lastTradingDay('FRANKFURT', makeDay(year, 12, 30))] },
};

/** When the exchange ends its regular hours early on a trading day, else null. */
export function earlyClose(calendar: HolidayCalendar, date: Day): { hour: number; minute: number } | null {
  const { hour, minute, days } = EARLY_CLOSES[calendar];
  return days(yearOf(date)).includes(date) ? { hour, minute } : null;
}
