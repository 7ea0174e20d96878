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

const gapsOf = (payments: readonly Payment[]): number[] => payments.slice(1).map(({ day }, index) => daysBetween(day, payments[index].day));

/** Whether payments, newest first, come again and again: each at its time, and for about the same amount. */
export function isRecurring(payments: readonly Payment[]): boolean {
  if (payments.length < fewestPayments) return false;
  const recent = payments.slice(0, looksBack);
  const amounts = recent.map(({ pence }) => pence);
  if (Math.max(...amounts) > Math.min(...amounts) * largestRise) return false;
  const gaps = gapsOf(recent);
  return rhythms.some(({ least, most }) => gaps.every((gap) => gap >= least && gap <= most));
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

/** Whether the next payment is so late that none will come. */
export function hasEnded(payments: readonly Payment[], today: Day): boolean {
  return addDays(payments[0].day, Math.ceil(usualGap(payments) * 1.5) + 7) < today;
}
