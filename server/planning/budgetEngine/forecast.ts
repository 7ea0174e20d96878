import { dateOf, monthIndexOfDay, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { firstDateOf, firstWholeMonth, wasKept, type LedgerBook } from '#server/ledger/book';
import { dailySpend } from './spend';

const MOST_EARLIER_MONTHS = 6;
/** Fewer days of a month tell nothing of it, or of others: the week's shopping may lie in them or not. */
export const FEWEST_DAYS = 7;

interface Forecast {
  /** Everything spent up to each date of the running month, from today to its last day; the first place stays empty. */
  course: (Pence | null)[];
  /** Else the month goes on as it began, or has come to its last day. */
  isByEarlierMonths: boolean;
}

/**
 * The running month goes on as those before did on average: rent and habits have their days, which a straight line misses.
 * Payments that are entered already count at least. Null while the ledger knows too little.
 */
export function forecastMonth(book: LedgerBook, today: Day, categories: readonly string[], lastDate: number): Forecast | null {
  const [month, date] = [monthIndexOfDay(today), dateOf(today)];
  const days = dailySpend(book, month, categories);
  const spent = sumOf(days.slice(0, date + 1));
  const earlier = Array.from({ length: MOST_EARLIER_MONTHS }, (_, index) => month - 1 - index)
    .filter((index) => wasKept(book, index) && index >= firstWholeMonth(book))
    .map((index) => fitInto(lastDate, dailySpend(book, index, categories)));
  const daysKnown = date - firstDateOf(book, month) + 1;
  if (earlier.length === 0 && daysKnown < FEWEST_DAYS) return null;
  const usual = (on: number): number =>
    earlier.length > 0 ? sumOf(earlier.map((course) => course[on])) / earlier.length : spent / daysKnown;

  const course: (Pence | null)[] = Array.from({ length: lastDate + 1 }, () => null);
  course[date] = spent;
  let [expected, entered] = [0, 0];
  for (let on = date + 1; on <= lastDate; on++) {
    expected += usual(on);
    entered += days[on];
    course[on] = spent + Math.max(Math.round(expected), entered);
  }
  return { course, isByEarlierMonths: earlier.length > 0 && date < lastDate };
}

/** Rent due on the 31st is due on the last day of a shorter month. */
function fitInto(lastDate: number, days: readonly Pence[]): Pence[] {
  return [...days.slice(0, lastDate), sumOf(days.slice(lastDate))];
}
