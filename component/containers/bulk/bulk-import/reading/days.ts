import { addDays, addMonths, dayOf, daysBetween, daysInMonth, makeDay, monthNames, type Day } from '#domain/dates';

/** Which part of 01/02/03 is which; with four digits a year says itself where it stands. */
type DateOrder = 'dayFirst' | 'monthFirst' | 'yearFirst';

/** Where 05/06 is the sixth of May, and with which signs. */
const monthFirstRegions = new Map([
  ['USA', './-'],
  ['Philippines', './-'],
  ['Puerto Rico', './-'],
  ['Canada', '/'],
]);

const yearFirst = /^(\d{4})([./-])(\d{1,2})\2(\d{1,2})(?!\d)/;
const separated = /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|\d{2})(?!\d)/;
const namedDayFirst = /^(\d{1,2})[ /-]?([a-z]+)\.?[ /-]?(\d{4}|\d{2})(?: \d{1,2}:.*)?$/i;
const namedMonthFirst = /^([a-z]+)\.? (\d{1,2}) (\d{4}|\d{2})(?: \d{1,2}:.*)?$/i;
const compact = /^(\d{4})(\d{2})(\d{2})$/;

/** A whole column at once: 05/06/2026 alone could be either of two days, but one bank writes all of them alike. */
export function readDays(cells: readonly string[], region: string | null, today = dayOf(new Date())): (Day | null)[] {
  const texts = cells.map(tidy);
  const order = findDateOrder(texts, region, today);
  return texts.map((text) => readDay(text, order));
}

interface DoubtfulDay {
  cell: string;
  day: Day;
  /** What it would be if the bank wrote months and days the other way round. */
  other: Day;
}

const MONTHS_APART_DAYS = 60;
const CLOSE_TOGETHER_DAYS = 45;

/** Where no cell tells the order, payments that lie close together are more likely than some that lie months apart. */
export function findDoubtfulDay(cells: readonly string[], region: string | null, today = dayOf(new Date())): DoubtfulDay | null {
  const texts = cells.map(tidy);
  const order = findDateOrder(texts, region, today);
  const dates = texts.map((text) => separated.exec(text)).filter((parts) => parts !== null);
  const read = (as: DateOrder) => dates.map((parts) => readParts(parts, as)).filter((day) => day !== null);
  const [days, others] = [read(order), read(order === 'monthFirst' ? 'dayFirst' : 'monthFirst')];
  if (order === 'yearFirst' || others.length < dates.length || days.length < dates.length) return null;
  if (spanOf(days) < MONTHS_APART_DAYS || spanOf(others) > CLOSE_TOGETHER_DAYS) return null;
  const index = days.findIndex((day, at) => day !== others[at]);
  return { cell: dates[index][0], day: days[index], other: others[index] };
}

function spanOf(days: readonly Day[]): number {
  if (!days.length) return 0;
  const [first, last] = days.reduce(([least, most], day) => [Math.min(least, day), Math.max(most, day)], [days[0], days[0]]);
  return daysBetween(first, last);
}

/** Spreadsheets from Prague to Budapest write "30. 12. 2026" and "2026. 12. 30." */
function tidy(cell: string): string {
  return cell
    .replace(/\b(\d{1,2})(?:st|nd|rd|th)\b/gi, '$1')
    .replace(/^\d{1,2}:\d{2}(?::\d{2})?,? /, '')
    .replaceAll(',', '')
    .replace(/\s+/g, ' ')
    .replace(/(?<=\d\.) (?=\d+(?![\d:]))/g, '')
    .trim();
}

function findDateOrder(texts: readonly string[], region: string | null, today: Day): DateOrder {
  const dates = texts.map((text) => separated.exec(text)).filter((parts) => parts !== null);
  let balance = 0;
  for (const [, first, , second] of dates) {
    if (Number(first) > 12) balance += 1;
    else if (Number(second) > 12) balance -= 1;
  }
  const monthFirstSigns = monthFirstRegions.get(region ?? '') ?? '';
  const isMonthFirst = balance === 0 ? dates.every(([, , sign]) => monthFirstSigns.includes(sign)) : balance < 0;
  const [usual, other]: DateOrder[] = isMonthFirst ? ['monthFirst', 'dayFirst'] : ['dayFirst', 'monthFirst'];
  // Nobody's file holds payments of next summer, or from before there were such files.
  const [first, last] = [addMonths(today, -12 * 15), addDays(today, 31)];
  const isLikely = (order: DateOrder) =>
    dates.every((parts) => {
      const day = readParts(parts, order);
      return day !== null && day >= first && day <= last;
    });
  return [usual, other, 'yearFirst' as const].find(isLikely) ?? usual;
}

function readParts([, first, , second, third]: readonly string[], order: DateOrder): Day | null {
  if (order === 'dayFirst') return existingDay(third, second, first);
  return order === 'monthFirst' ? existingDay(third, first, second) : third.length === 2 ? existingDay(first, second, third) : null;
}

function readDay(text: string, order: DateOrder): Day | null {
  const iso = yearFirst.exec(text);
  if (iso) return existingDay(iso[1], iso[3], iso[4]);
  const parts = separated.exec(text);
  if (parts) return readParts(parts, order);
  const named = namedDayFirst.exec(text);
  if (named) return existingDay(named[3], monthNumber(named[2]), named[1]);
  const american = namedMonthFirst.exec(text);
  if (american) return existingDay(american[3], monthNumber(american[1]), american[2]);
  const digits = compact.exec(text);
  return digits && existingDay(digits[1], digits[2], digits[3]);
}

function monthNumber(name: string): number {
  const wanted = name.toLowerCase();
  if (wanted === 'sept') return 9;
  return monthNames.findIndex((month) => [month.toLowerCase(), month.slice(0, 3).toLowerCase()].includes(wanted)) + 1;
}

function existingDay(yearText: string, monthText: string | number, dateText: string): Day | null {
  const [month, date] = [Number(monthText), Number(dateText)];
  const year = yearText.length === 2 ? Number(yearText) + (Number(yearText) >= 70 ? 1900 : 2000) : Number(yearText);
  const exists = year >= 1000 && month >= 1 && month <= 12 && date >= 1 && date <= daysInMonth(year, month);
  return exists ? makeDay(year, month, date) : null;
}
