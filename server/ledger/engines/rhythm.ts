import { addDays, addMonths, dateOf, daysBetween, firstDayOfMonth, isWeekend, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';

/** One payment of a merchant. */
export interface Payment {
  day: Day;
  pence: Pence;
}

/** Banks move payments by weekends and holidays, and months differ. */
const rhythms = [
  { least: 6, most: 8, perMonth: 52 / 12 },
  { least: 12, most: 16, perMonth: 26 / 12 },
  { least: 26, most: 36, perMonth: 1 },
  { least: 84, most: 98, perMonth: 1 / 3 },
  { least: 175, most: 190, perMonth: 1 / 6 },
  { least: 355, most: 376, perMonth: 1 / 12 },
];

const fewestPayments = 3;
/** What came before may have had another rhythm, or another price. */
const looksBack = 6;
const largestRise = 1.25;
const daysInMonth = 365.25 / 12;
const shortestMonth = 26;
/** Over a weekend and holidays. */
const lateDays = 4;

const gapsOf = (payments: readonly Payment[]): number[] => payments.slice(1).map(({ day }, index) => daysBetween(day, payments[index].day));

/** Whether payments, newest first, come again and again: each at its time, and for about the same amount. */
export function isRecurring(payments: readonly Payment[]): boolean {
  if (payments.length < fewestPayments) return false;
  const recent = payments.slice(0, looksBack);
  const amounts = recent.map(({ pence }) => pence);
  const gaps = gapsOf(recent);
  const isAlike = areAlike(amounts);
  const isKnown = recent.length > fewestPayments;
  return rhythms.some(({ least, most }) => {
    const others = gaps.filter((gap) => gap < least || gap > most);
    if (others.length === 0) return isAlike || (isKnown && changesOnce(amounts));
    // It may have been paused.
    return isAlike && isKnown && least >= shortestMonth && others.length === 1 && others[0] > most && gaps.length > 3;
  });
}

const areAlike = (amounts: readonly Pence[]): boolean => Math.max(...amounts) <= Math.min(...amounts) * largestRise;

/** One price, and another one since. */
function changesOnce(amounts: readonly Pence[]): boolean {
  return amounts.filter((pence, index) => index > 0 && pence !== amounts[index - 1]).length === 1;
}

/** Two contracts with one merchant are paid by turns, after gaps that tell nothing by themselves, or seem to be a fortnight. */
function takesTurns(payments: readonly Payment[]): boolean {
  const recent = payments.slice(0, looksBack);
  const gaps = gapsOf(recent);
  const hasRhythm = rhythms.some(({ least, most }) => gaps.filter((gap) => gap < least || gap > most).length <= 1);
  return !hasRhythm || (usualGap(payments) < shortestMonth && !areAlike(recent.map(({ pence }) => pence)));
}

/**
 * What they come to in a month: a quarter tells it, unless something came only once in it, then a year. A ledger that is
 * younger tells it by the whole months that it knows; in its first one, what was paid is all there is.
 */
function paidByTurns(payments: readonly Payment[]): Pence {
  const [latest] = payments;
  const isKnown = (months: number) => payments[payments.length - 1].day <= addMonths(latest.day, -months);
  const paidIn = (months: number) => {
    const from = addMonths(latest.day, -months);
    // The latest one's forerunner of that time may have come some days late.
    return payments.filter(({ day, pence }) => day > (areAlike([pence, latest.pence]) ? addDays(from, lateDays) : from));
  };
  const quarter = paidIn(3);
  const comesAgain = (one: Payment) => quarter.some((other) => other !== one && areAlike([one.pence, other.pence]));
  const isUsual = isKnown(3) && quarter.every(comesAgain);
  const months = isUsual ? 3 : ([12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2].find(isKnown) ?? 1);
  return Math.round(paidIn(months).reduce((sum, { pence }) => sum + pence, 0) / months);
}

/** The usual time between payments, newest first; a month for somebody who was paid once. */
function usualGap(payments: readonly Payment[]): number {
  const gaps = gapsOf(payments.slice(0, looksBack)).sort((first, second) => first - second);
  return Math.max(1, gaps[Math.floor(gaps.length / 2)] ?? daysInMonth);
}

/** How many of them fall in a month. */
export function paymentsPerMonth(payments: readonly Payment[]): number {
  const gap = usualGap(payments);
  // Four weeks: only February is as short.
  if (payments.length > fewestPayments && gap >= 26 && gap <= 28) return 52 / 12 / 4;
  return rhythms.find(({ least, most }) => gap >= least && gap <= most)?.perMonth ?? daysInMonth / gap;
}

/**
 * What they come to in a month. A fixed price is the newest one, as it stands in the list;
 * of what is another amount each time it is the mean.
 */
export function paidPerMonth(payments: readonly Payment[]): Pence {
  if (takesTurns(payments)) return paidByTurns(payments);
  const perMonth = paymentsPerMonth(payments);
  const [latest, ...before] = payments.slice(0, 3).map(({ pence }) => pence);
  const isYearly = perMonth < 1 / 6;
  const isFixed = isYearly || (perMonth < 2 && (latest === before[0] || (before.length > 1 && before[0] === before[1])));
  const price = isFixed ? latest : payments.reduce((sum, { pence }) => sum + pence, 0) / payments.length;
  return Math.round(price * perMonth);
}

/** Whether the next payment is so late that none will come. */
export function hasEnded(payments: readonly Payment[], today: Day): boolean {
  // The first payments of two contracts may be days apart.
  const gap = takesTurns(payments) ? Math.max(daysInMonth, ...gapsOf(payments.slice(0, looksBack))) : usualGap(payments);
  return addDays(payments[0].day, Math.ceil(gap * 1.5) + 7) < today;
}

/** On which it is due after the latest payment, up to and with `end`. */
export function daysToCome(payments: readonly Payment[], end: Day): Day[] {
  const perMonth = paymentsPerMonth(payments);
  const recent = payments.slice(0, looksBack).map(({ day }) => day);
  const date = dateOfMost(recent);
  const next = (count: number): Day =>
    perMonth > 1 ? addDays(recent[0], count * usualGap(payments)) : dueAbout(addMonths(recent[0], Math.round(count / perMonth)), date);
  const days: Day[] = [];
  for (let day = next(1); day <= end; day = next(days.length + 1)) days.push(day);
  return days;
}

/** The date of the month that explains most of these days, weekends considered; the newest one's in doubt. */
function dateOfMost(days: readonly Day[]): number {
  const dates = days.map(dateOf);
  const explained = dates.map((date) => days.filter((day) => dueAbout(day, date) === day).length);
  return dates[explained.indexOf(Math.max(...explained))];
}

/** The working day nearest to this one on which something is paid that is due on a date of each month. */
function dueAbout(day: Day, date: number): Day {
  const distance = (other: Day): number => Math.abs(daysBetween(day, other));
  return [-1, 0, 1]
    .map((months) => addMonths(firstDayOfMonth(day), months))
    .map((first) => nextWorkingDay(Math.min(first + date - 1, addDays(addMonths(first, 1), -1))))
    .reduce((best, other) => (distance(other) < distance(best) ? other : best));
}

function nextWorkingDay(day: Day): Day {
  return isWeekend(day) ? nextWorkingDay(addDays(day, 1)) : day;
}
