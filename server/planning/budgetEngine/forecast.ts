import { addDays, addMonths, dateOf, lastDayOfPreviousMonth, makeDay, monthIndexOfDay, yearOfMonth, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { firstWholeMonth, wasKept, type LedgerBook } from '#server/ledger/book';
import { daysToCome, hasEnded, isRecurring, type Payment } from '#server/ledger/engines/rhythm';
import type { BudgetData } from './scope';
import { cumulate, dailySpend } from './spend';

const MOST_EARLIER_MONTHS = 6;
/** The last three payments of a quarterly bill lie in as many. */
const MONTHS_OF_BILLS = 9;
const WEEK = 7;
/** Fewer days of a month tell nothing of it, or of others: the week's shopping may lie in them or not. */
export const FEWEST_DAYS = WEEK;
/** Easter, or Christmas and a weekend, keep a payment so long. */
const LATEST_DAYS = 5;

interface Forecast {
  /** Everything spent up to each date of the running month, from today to its last day; the first place stays empty. */
  course: (Pence | null)[];
  /** Else the month goes on as it began, or has come to its last day. */
  isByEarlierMonths: boolean;
}

/** What is spent by the end of each date; the first place is 0. */
type Course = readonly number[];

/** What is expected to be spent from today to the end of a date. */
type Outlook = (on: number) => number;

/**
 * Each bill comes on its days, and habits go on as in the months before, or as in the weeks before while the ledger knows no
 * whole month. Payments that are entered already count at least. Null while it knows too little, and in the month in which it begins.
 */
export function forecastMonth({ book, today, fixed = [] }: BudgetData, categories: readonly string[], lastDate: number): Forecast | null {
  const [month, date] = [monthIndexOfDay(today), dateOf(today)];
  const earlier = Array.from({ length: MOST_EARLIER_MONTHS }, (_, index) => month - 1 - index).filter((each) => wasKept(book, each));
  const whole = earlier.filter((each) => each >= firstWholeMonth(book));
  if (month < firstWholeMonth(book) || (whole.length === 0 && date < FEWEST_DAYS)) return null;

  const spentOn = (group: readonly string[]): Course => cumulate(dailySpend(book, month, group));
  // The few days that the ledger knows of its first month tell at least of the bills that are due on them.
  const usualOn = (group: readonly string[]): Course => meanCourse(book, whole.length > 0 ? whole : earlier, group, lastDate);
  const [bills, habits] = [true, false].map((isBill) => categories.filter((category) => fixed.includes(category) === isBill));
  const groups: { spent: Course; outlook: Outlook }[] = bills.map((bill) => {
    const spent = spentOn([bill]);
    return { spent, outlook: standingOutlook(paymentsOf(book, bill, today), today) ?? billOutlook(spent, usualOn([bill]), date) };
  });
  const [spent, usual] = [spentOn(habits), usualOn(habits)];
  groups.push({ spent, outlook: whole.length > 0 ? (on) => usual[on] - usual[date] : paceOf(spent, date) });

  const expectedBy = (on: number): Pence =>
    sumOf(groups.map((group) => Math.max(group.spent[on], group.spent[date] + (on > date ? Math.round(group.outlook(on)) : 0))));
  const course = Array.from({ length: lastDate + 1 }, (_, on) => (on < date ? null : expectedBy(on)));
  return { course, isByEarlierMonths: whole.length > 0 && date < lastDate };
}

/** Of a bill that keeps to its days, as rent does: by the calendar two of them may come in one month, and none in the next. */
function standingOutlook(payments: readonly Payment[], today: Day): Outlook | null {
  if (!isRecurring(payments)) return null;
  const days = hasEnded(payments, today) ? [] : daysToCome(payments, lastDayOfPreviousMonth(addMonths(today, 1)));
  const expected = days.filter((day) => day > addDays(today, -LATEST_DAYS)).map((day) => dateOf(Math.max(day, addDays(today, 1))));
  return (on) => payments[0].pence * expected.filter((date) => date <= on).length;
}

/** Newest first. */
function paymentsOf(book: LedgerBook, bill: string, today: Day): Payment[] {
  const month = monthIndexOfDay(today);
  return Array.from({ length: MONTHS_OF_BILLS }, (_, index) => month - index).flatMap((each) =>
    dailySpend(book, each, [bill])
      .map((pence, date) => ({ day: makeDay(yearOfMonth(each), (each % 12) + 1, date), pence }))
      .filter(({ day, pence }) => pence > 0 && day <= today)
      .reverse(),
  );
}

/**
 * Of several bills together, or of one whose days aren't known yet. A weekend moves the rent: it isn't expected once more, nor
 * any longer so long after its day. What was paid beyond that is no usual bill.
 */
function billOutlook(spent: Course, usual: Course, date: number): Outlook {
  const [due, dueSoon] = [usual[Math.max(0, date - LATEST_DAYS)], usual[Math.min(date + LATEST_DAYS, usual.length - 1)]];
  const settled = Math.min(Math.max(spent[date], due), dueSoon);
  return (on) => usual[on] - settled;
}

/** As fast as in whole weeks before, as many do their shopping on one day of each. */
function paceOf(spent: Course, date: number): Outlook {
  const days = date - (date % WEEK);
  const pace = (spent[date] - spent[date - days]) / days;
  return (on) => pace * (on - date);
}

function meanCourse(book: LedgerBook, months: readonly number[], categories: readonly string[], lastDate: number): Course {
  const days = Array.from({ length: lastDate + 1 }, () => 0);
  // Rent due on the 31st is due on the last day of a shorter month.
  for (const month of months)
    dailySpend(book, month, categories).forEach((pence, date) => (days[Math.min(date, lastDate)] += pence / months.length));
  return cumulate(days);
}
