import {
  addDays,
  addMonths,
  dateOf,
  dayInMonth,
  daysBetween,
  firstDayOfMonth,
  isWeekend,
  monthIndexOfDay,
  monthOf,
  weekdayOf,
  yearOf,
  type Day,
} from '#domain/dates';
import { toPence, type Pence } from '#domain/money';
import type { NewEntry } from '#server/ledger/storedEntry';
import {
  ABROAD,
  habits,
  habitsAbroad,
  HOME,
  quietDays,
  standingIncome,
  standingPayments,
  trips,
  type Event,
  type Habit,
  type Standing,
} from './household';
import { randomFor, type Random } from './random';

/** A row to come; with `instalments` a purchase paid off over so many months. */
export type Movement = NewEntry & { instalments?: number };

export interface Span {
  from: Day;
  to: Day;
  seed: string;
}

/** What happens on the same date of every month; income comes early when that is a weekend. */
export function standingMovements({ from, to }: Span): Movement[] {
  const movements: Movement[] = [];
  for (let month = firstDayOfMonth(from); month <= to; month = addMonths(month, 1)) {
    for (const payment of standingPayments) {
      const day = dayInMonth(month, payment.date);
      if (isDue(payment, month, to)) movements.push({ ...entryOf(payment, day, to), ledger: 'Spending', region: HOME });
    }
    for (const income of standingIncome) {
      const day = dayInMonth(month, income.date);
      const weekday = weekdayOf(day);
      const early = weekday === 6 ? 1 : weekday === 0 ? 2 : 0;
      movements.push({ ...entryOf(income, addDays(day, -early), to), ledger: 'Income', region: HOME });
    }
  }
  return movements.filter((movement) => movement.day >= from && movement.day <= to);
}

function isDue(payment: Standing, month: Day, to: Day): boolean {
  if (payment.pauses?.includes(monthOf(month))) return false;
  const monthsAgo = monthIndexOfDay(to) - monthIndexOfDay(month);
  return monthsAgo <= (payment.startedAgo ?? Infinity) && monthsAgo >= (payment.endedAgo ?? 0);
}

/** Today's amount is the one that is known; earlier years cost less. */
function entryOf(standing: Standing, day: Day, to: Day): Omit<Movement, 'ledger'> {
  const amount = typeof standing.amount === 'number' ? standing.amount : standing.amount(monthOf(day));
  const step = Number.isInteger(amount) ? 500 : 1;
  const yearsAgo = priceYear(to) - priceYear(day);
  const pence =
    yearsAgo > 0 && standing.yearlyRise
      ? Math.round(toPence(amount) / (1 + standing.yearlyRise) ** yearsAgo / step) * step
      : toPence(amount);
  return { day, pence, name: standing.name, category: standing.category, card: standing.card };
}

/** Prices change in April. */
function priceYear(day: Day): number {
  return yearOf(day) + (monthOf(day) >= 4 ? 1 : 0);
}

/**
 * Shopping, meals and journeys day by day. `busyness` is the number of visits in
 * proportion to an ordinary household's.
 */
export function everydayMovements({ from, to, seed }: Span, busyness = 1): Movement[] {
  const movements: Movement[] = [];
  for (let day = from; day <= to; day = addDays(day, 1)) {
    const inYear = monthOf(day) * 100 + dateOf(day);
    if (quietDays.includes(inYear)) continue;
    const isAbroad = trips.some(({ from: first, to: last }) => inYear >= first && inYear <= last);
    for (const habit of isAbroad ? habitsAbroad : habits) {
      const random = randomFor(seed, day, habit.name);
      const expected = chanceOn(day, habit) * busyness;
      const visits = Math.floor(expected) + (random() < expected % 1 ? 1 : 0);
      const returns = habit.again && visits > 0 && random() < habit.again ? 1 : 0;
      for (let visit = 0; visit < visits + returns; visit += 1) {
        movements.push(visitOf(habit, day, random, isAbroad ? ABROAD : HOME));
      }
    }
  }
  return [...movements, ...missedVisits(movements, to, seed)];
}

/** Early in a month the ledger already shows what the household is like. */
function missedVisits(movements: readonly Movement[], today: Day, seed: string): Movement[] {
  const thisMonth = new Set(movements.filter(({ day }) => day >= firstDayOfMonth(today)).map(({ name }) => name));
  const missed = habits.filter(({ name, everyMonth }) => everyMonth && !thisMonth.has(name));
  return missed.map((habit) => visitOf(habit, today, randomFor(seed, today, habit.name), HOME));
}

function visitOf(habit: Habit, day: Day, random: Random, region: string): Movement {
  const { name, category, card } = habit;
  return { ledger: 'Spending', day, pence: priceOf(habit, random), name, category, card, region };
}

const VISITS_A_DAY = habits.reduce((visits, habit) => visits + habit.perWeek, 0) / 7;

/** About so many everyday rows: a busier household, and for more than a few thousand a longer memory. */
export function manyMovements(span: Span, count: number): Movement[] {
  const months = Math.min(120, Math.max(26, Math.round(count / 250)));
  const from = addMonths(span.from, 26 - months);
  return everydayMovements({ ...span, from }, count / (daysBetween(from, span.to) * VISITS_A_DAY));
}

function chanceOn(day: Day, { perWeek, when }: Habit): number {
  if (when === 'workdays') return isWeekend(day) ? 0 : perWeek / 5;
  if (when === 'weekends') return isWeekend(day) ? (perWeek * 0.7) / 2 : (perWeek * 0.3) / 5;
  return perWeek / 7;
}

/** Small sums are the usual ones. */
function priceOf({ from, to, step = 1 }: Habit, random: Random): Pence {
  const pence = toPence(from + (to - from) * random() ** 1.9);
  return Math.max(step, Math.round(pence / step) * step);
}

export function eventMovements(events: readonly Event[], ledger: 'Spending' | 'Income', { from, to }: Span): Movement[] {
  return events
    .map(({ daysAgo, amount, region = HOME, ...event }) => ({
      ...event,
      ledger,
      region,
      day: addDays(to, -daysAgo),
      pence: toPence(amount),
    }))
    .filter((movement) => movement.day >= from);
}

/** Every card bill is paid in the following month: one card in full, the other bit by bit. */
export function cardRepayments(movements: readonly Movement[], { from, to }: Span): Movement[] {
  const [paidInFull, paidInParts] = ['American Express', 'Barclaycard'];
  const repayments: Movement[] = [];
  for (let month = firstDayOfMonth(from); month <= to; month = addMonths(month, 1)) {
    const bill = movements
      .filter((movement) => movement.card === paidInFull && movement.day >= month && movement.day < addMonths(month, 1))
      .reduce((sum, movement) => sum + movement.pence, 0);
    if (bill > 0) repayments.push(repayment(paidInFull, addMonths(month, 1) + 4, bill));
    repayments.push(repayment(paidInParts, month + 11, toPence(70)));
  }
  const spent = movements.filter((movement) => movement.card === paidInParts);
  const firstDebt = spent.reduce((first, movement) => Math.min(first, movement.day), to);
  return repayments.filter(({ card, day }) => day >= from && day <= to && (card === paidInFull || day > firstDebt));
}

function repayment(card: string, day: Day, pence: Pence): Movement {
  return { ledger: 'CreditRepay', action: 'repayment', day, pence, name: card, card };
}
