import { addDays, civilDate, dateKey, easterSunday, isWeekend, lastWeekday, nthWeekday, weekdayOf, type CivilDate } from './calendarDates';

/** Date key to the holiday's name. */
export type HolidayTable = Map<string, string>;

export type HolidayCalendar = 'US' | 'UK' | 'EU';

const MONDAY = 1;
const THURSDAY = 4;

/** Saturday is kept on the Friday before, Sunday on the Monday after. */
function observed(date: CivilDate): CivilDate {
  const weekday = weekdayOf(date);
  if (weekday === 6) return addDays(date, -1);
  return weekday === 0 ? addDays(date, 1) : date;
}

const thanksgiving = (year: number): CivilDate => nthWeekday(year, 11, THURSDAY, 4);

export function getUsMarketHolidays(year: number): HolidayTable {
  const days: [string, CivilDate][] = [
    ['New Year’s Day', observed(civilDate(year, 1, 1))],
    ['New Year’s Day', observed(civilDate(year + 1, 1, 1))],
    ['Martin Luther King Jr. Day', nthWeekday(year, 1, MONDAY, 3)],
    ['Presidents’ Day', nthWeekday(year, 2, MONDAY, 3)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Memorial Day', lastWeekday(year, 5, MONDAY)],
    ['Juneteenth', observed(civilDate(year, 6, 19))],
    ['Independence Day', observed(civilDate(year, 7, 4))],
    ['Labour Day', nthWeekday(year, 9, MONDAY, 1)],
    ['Thanksgiving', thanksgiving(year)],
    ['Christmas Day', observed(civilDate(year, 12, 25))],
  ];
  return new Map(days.filter(([, date]) => date.year === year).map(([name, date]) => [dateKey(date), name]));
}

export function getUkMarketHolidays(year: number): HolidayTable {
  const newYear = weekdayOf(civilDate(year, 1, 1));
  const christmas = weekdayOf(civilDate(year, 12, 25));
  const days: [string, CivilDate][] = [
    ['New Year’s Day', civilDate(year, 1, newYear === 0 ? 2 : newYear === 6 ? 3 : 1)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Easter Monday', addDays(easterSunday(year), 1)],
    ['Early May Bank Holiday', nthWeekday(year, 5, MONDAY, 1)],
    ['Spring Bank Holiday', lastWeekday(year, 5, MONDAY)],
    ['Summer Bank Holiday', lastWeekday(year, 8, MONDAY)],
    ['Christmas Day', civilDate(year, 12, christmas % 6 === 0 ? 27 : 25)],
    ['Boxing Day', civilDate(year, 12, christmas >= 5 ? 28 : 26)],
  ];
  return new Map(days.map(([name, date]) => [dateKey(date), name]));
}

/** Frankfurt also stays shut on the last day before Christmas and before the new year. */
export function getEuMarketHolidays(year: number): HolidayTable {
  const days: [string, CivilDate][] = [
    ['New Year’s Day', civilDate(year, 1, 1)],
    ['Good Friday', addDays(easterSunday(year), -2)],
    ['Easter Monday', addDays(easterSunday(year), 1)],
    ['Labour Day', civilDate(year, 5, 1)],
    ['Christmas Eve', civilDate(year, 12, 24)],
    ['Christmas Day', civilDate(year, 12, 25)],
    ['Boxing Day', civilDate(year, 12, 26)],
    ['New Year’s Eve', civilDate(year, 12, 31)],
  ];
  return new Map(days.map(([name, date]) => [dateKey(date), name]));
}

const TABLES = { US: getUsMarketHolidays, UK: getUkMarketHolidays, EU: getEuMarketHolidays };

export function holidayName(calendar: HolidayCalendar, date: CivilDate): string {
  return TABLES[calendar](date.year).get(dateKey(date)) ?? '';
}

function lastTradingDay(calendar: HolidayCalendar, until: CivilDate): CivilDate {
  let date = until;
  while (isWeekend(date) || holidayName(calendar, date)) date = addDays(date, -1);
  return date;
}

const EARLY_CLOSES: Record<HolidayCalendar, { hour: number; minute: number; days: (year: number) => CivilDate[] }> = {
  US: {
    hour: 13,
    minute: 0,
    days: (year) => [civilDate(year, 7, 3), addDays(thanksgiving(year), 1), civilDate(year, 12, 24)],
  },
  UK: {
    hour: 12,
    minute: 30,
    days: (year) => [lastTradingDay('UK', civilDate(year, 12, 24)), lastTradingDay('UK', civilDate(year, 12, 31))],
  },
  EU: { hour: 14, minute: 0, days: (year) => [lastTradingDay('EU', civilDate(year, 12, 30))] },
};

/** When the exchange ends its regular hours early on a trading day, else null. */
export function earlyClose(calendar: HolidayCalendar, date: CivilDate): { hour: number; minute: number } | null {
  const { hour, minute, days } = EARLY_CLOSES[calendar];
  return days(date.year).some((day) => dateKey(day) === dateKey(date)) ? { hour, minute } : null;
}
