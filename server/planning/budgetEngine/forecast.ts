import { dateOf, monthIndexOfDay } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { firstDateOf, firstWholeMonth, wasKept } from '#server/ledger/book';
import type { BudgetData } from './scope';
import { dailySpend } from './spend';

const MOST_EARLIER_MONTHS = 6;
/** Fewer days of a month tell nothing of it, or of others: the week's shopping may lie in them or not. */
export const FEWEST_DAYS = 7;
/** Easter, or Christmas and a weekend, keep a payment so long. */
const LATEST_DAYS = 5;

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
export function forecastMonth({ book, today, fixed = [] }: BudgetData, categories: readonly string[], lastDate: number): Forecast | null {
  const [month, date] = [monthIndexOfDay(today), dateOf(today)];
  const earlier = Array.from({ length: MOST_EARLIER_MONTHS }, (_, index) => month - 1 - index).filter(
    (index) => wasKept(book, index) && index >= firstWholeMonth(book),
  );
  const daysKnown = date - firstDateOf(book, month) + 1;
  if (earlier.length === 0 && daysKnown < FEWEST_DAYS) return null;

  const isBill = (category: string): boolean => fixed.includes(category);
  const [bills, habits] = [categories.filter(isBill), categories.filter((category) => !isBill(category))].map((group) => {
    const days = dailySpend(book, month, group);
    const before = earlier.map((index) => fitInto(lastDate, dailySpend(book, index, group)));
    const usualBy = (on: number): number =>
      sumOf(before.map((course) => sumOf(course.slice(0, Math.max(0, on + 1))))) / Math.max(1, earlier.length);
    return { spent: sumOf(days.slice(0, date + 1)), enteredBy: (on: number) => sumOf(days.slice(date + 1, on + 1)), usualBy };
  });
  // A weekend moves the rent: it isn't expected once more, nor any longer so long after its day. What was paid beyond that is no usual bill.
  const settled = Math.min(Math.max(bills.spent, bills.usualBy(date - LATEST_DAYS)), bills.usualBy(Math.min(date + LATEST_DAYS, lastDate)));
  const pace = habits.spent / daysKnown;
  const course: (Pence | null)[] = Array.from({ length: lastDate + 1 }, () => null);
  for (let on = date; on <= lastDate; on++) {
    const billed = bills.spent + Math.max(bills.enteredBy(on), on === date ? 0 : Math.round(bills.usualBy(on) - settled));
    const expected = earlier.length > 0 ? habits.usualBy(on) - habits.usualBy(date) : pace * (on - date);
    course[on] = billed + habits.spent + Math.max(Math.round(expected), habits.enteredBy(on));
  }
  return { course, isByEarlierMonths: earlier.length > 0 && date < lastDate };
}

/** Rent due on the 31st is due on the last day of a shorter month. */
function fitInto(lastDate: number, days: readonly Pence[]): Pence[] {
  return [...days.slice(0, lastDate), sumOf(days.slice(lastDate))];
}
