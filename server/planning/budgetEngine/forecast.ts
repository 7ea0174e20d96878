import { addDays, addMonths, dateOf, daysBetween, lastDayOfPreviousMonth, monthIndexOfDay, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { firstDay, firstWholeMonth, wasKept, type LedgerBook } from '#server/ledger/book';
import { daysToCome, hasEnded } from '#server/ledger/engines/contractSteps';
import { priceOf, type Contract } from '#server/ledger/engines/contracts';
import { chargedBy, expectedContracts, type Paid } from '#server/ledger/engines/contractsInLedger';
import { subscriptions } from '#server/ledger/engines/subscriptions';
import type { BudgetData } from './scope';
import { counts, cumulate, dailySpend } from './spend';

const MOST_EARLIER_MONTHS = 6;
const WEEK = 7;
/** Fewer days of a month tell nothing of it, or of others: the week's shopping may lie in them or not. */
export const FEWEST_DAYS = WEEK;
/** Whether something is paid each week or each month shows in the second week. */
const FEWEST_WEEKS = 2;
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
 * Each contract is paid on its days, other bills come when they usually do, and habits go on as in the months before, or as in
 * the weeks before while the ledger knows no whole month. Payments that are entered already count at least. Null while it knows
 * too little, and in the month in which it begins.
 */
export function forecastMonth(data: BudgetData, categories: readonly string[], lastDate: number): Forecast | null {
  const { book, today, fixed = [], irregular = [] } = data;
  const [month, date] = [monthIndexOfDay(today), dateOf(today)];
  const earlier = Array.from({ length: MOST_EARLIER_MONTHS }, (_, index) => month - 1 - index).filter((each) => wasKept(book, each));
  const whole = earlier.filter((each) => each >= firstWholeMonth(book));
  const isNew = whole.length === 0 && (date < FEWEST_DAYS || daysBetween(firstDay(book), today) < FEWEST_WEEKS * WEEK - 1);
  if (month < firstWholeMonth(book) || isNew) return null;

  // The few days that the ledger knows of its first month tell at least of the bills that are due on them.
  const known = whole.length > 0 ? whole : earlier;
  const allContracts = chargedBy(today, expectedContracts(book));
  const isCancelled = ({ payments: [{ entry }] }: Contract<Paid>): boolean => lastOfCancelled(data).has(entry.id);
  const expectations = categories.map((category) => {
    const contracts = allContracts.filter(({ payments: [{ entry }] }) => entry.category === category && counts(entry));
    const running = contracts.filter((contract) => !isCancelled(contract) && !hasEnded(contract, today));
    // Who moves doesn't pay the old rent any more, and who cancels nothing in its place, while a habit goes on at another shop.
    const explained = fixed.includes(category) ? contracts : [...running, ...contracts.filter(isCancelled)];
    const others = [month, ...known].map((each) => spendBeside(explained, book, each, category));
    const [spentOnOthers, usual] = [cumulate(others[0]), meanCourse(others.slice(1), lastDate)];
    // A travel card and nursery fees are no habits, whatever their category.
    const isBill = fixed.includes(category) || others.every((days) => days.filter((pence) => pence > 0).length <= 1);
    const habit = whole.length > 0 ? (on: number) => usual[on] - usual[date] : paceOf(spentOnOthers, date);
    // Who has booked a flight once won't do so each month.
    const isExpected = !irregular.includes(category) || isUsual(others.slice(1));
    const outlooks = [
      ...(isExpected ? [isBill ? billOutlook(spentOnOthers, usual, date) : habit] : []),
      ...running.map((contract) => contractOutlook(contract, today)),
    ];
    const spent = cumulate(dailySpend(book, month, [category]));
    const toCome = (on: number): Pence => (on > date ? Math.round(sumOf(outlooks.map((outlook) => outlook(on)))) : 0);
    return (on: number): Pence => Math.max(spent[on], spent[date] + toCome(on));
  });

  const course = Array.from({ length: lastDate + 1 }, (_, on) =>
    on < date ? null : sumOf(expectations.map((expectedBy) => expectedBy(on))),
  );
  return { course, isByEarlierMonths: whole.length > 0 && date < lastDate };
}

/** The rows of the last payments of subscriptions that the user has cancelled. All budgets of one request ask. */
const lastOfCancelled = remembered(({ book, subscriptionChoices = [], today }: BudgetData): ReadonlySet<number | undefined> => {
  const cancelled = subscriptions(book, subscriptionChoices, today).filter(({ state }) => state === 'cancelled');
  return new Set(cancelled.map(({ transactionId }) => transactionId));
});

/** What a category costs on each date of a month, apart from these contracts. */
function spendBeside(contracts: readonly Contract<Paid>[], book: LedgerBook, month: number, category: string): Pence[] {
  const days = dailySpend(book, month, [category]);
  for (const { day, pence, entry } of contracts.flatMap(({ payments }) => payments))
    if (monthIndexOfDay(day) === month && entry.category === category && counts(entry)) days[dateOf(day)] -= pence;
  return days;
}

/** Whether something was spent in most of these months, and not in one alone. */
function isUsual(months: readonly (readonly Pence[])[]): boolean {
  return months.filter((days) => days.some((pence) => pence > 0)).length > Math.max(1, months.length / 2);
}

/** By the calendar two payments may come in one month, and none in the next. */
function contractOutlook(contract: Contract, today: Day): Outlook {
  const days = daysToCome(contract, lastDayOfPreviousMonth(addMonths(today, 1))).filter((day) => day > addDays(today, -LATEST_DAYS));
  const dates = days.map((day) => dateOf(Math.max(day, addDays(today, 1))));
  return (on) => priceOf(contract) * dates.filter((date) => date <= on).length;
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

function meanCourse(months: readonly (readonly Pence[])[], lastDate: number): Course {
  const days = Array.from({ length: lastDate + 1 }, () => 0);
  // Rent due on the 31st is due on the last day of a shorter month.
  for (const month of months) month.forEach((pence, date) => (days[Math.min(date, lastDate)] += pence / months.length));
  return cumulate(days);
}
