import { addDays, daysBetween, type Day } from '#domain/dates';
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

const gapsOf = (payments: readonly Payment[]): number[] => payments.slice(1).map(({ day }, index) => daysBetween(day, payments[index].day));

/** Whether payments, newest first, come again and again: each at its time, and for about the same amount. */
export function isRecurring(payments: readonly Payment[]): boolean {
  if (payments.length < fewestPayments) return false;
  const recent = payments.slice(0, looksBack);
  const amounts = recent.map(({ pence }) => pence);
  const gaps = gapsOf(recent);
  const isAlike = Math.max(...amounts) <= Math.min(...amounts) * largestRise;
  const isKnown = recent.length > fewestPayments;
  return rhythms.some(({ least, most }) => {
    const others = gaps.filter((gap) => gap < least || gap > most);
    if (others.length === 0) return isAlike || (isKnown && changesOnce(amounts));
    // It may have been paused.
    return isAlike && isKnown && least >= shortestMonth && others.length === 1 && others[0] > most && gaps.length > 3;
  });
}

/** One price, and another one since. */
function changesOnce(amounts: readonly Pence[]): boolean {
  return amounts.filter((pence, index) => index > 0 && pence !== amounts[index - 1]).length === 1;
}

/** The usual time between payments, newest first; a month for somebody who was paid once. */
function usualGap(payments: readonly Payment[]): number {
  const gaps = gapsOf(payments.slice(0, looksBack)).sort((first, second) => first - second);
  return Math.max(1, gaps[Math.floor(gaps.length / 2)] ?? daysInMonth);
}

/** How many of them fall in a month. */
export function paymentsPerMonth(payments: readonly Payment[]): number {
  const gap = usualGap(payments);
  return rhythms.find(({ least, most }) => gap >= least && gap <= most)?.perMonth ?? daysInMonth / gap;
}

/**
 * What they come to in a month. A fixed price is the newest one, as it stands in the list;
 * of what is another amount each time it is the mean.
 */
export function paidPerMonth(payments: readonly Payment[]): Pence {
  const perMonth = paymentsPerMonth(payments);
  const [latest, ...before] = payments.slice(0, 3).map(({ pence }) => pence);
  const isYearly = perMonth < 1 / 6;
  const isFixed = isYearly || (perMonth <= 1 && (latest === before[0] || (before.length > 1 && before[0] === before[1])));
  const price = isFixed ? latest : payments.reduce((sum, { pence }) => sum + pence, 0) / payments.length;
  return Math.round(price * perMonth);
}

/** Whether the next payment is so late that none will come. */
export function hasEnded(payments: readonly Payment[], today: Day): boolean {
  return addDays(payments[0].day, Math.ceil(usualGap(payments) * 1.5) + 7) < today;
}
