import type { SpendingBuckets } from '#domain/config';
import { formatDay, monthIndexOfDay, parseDay, yearOfMonth, type Day } from '#domain/dates';
import type { DistributionReply } from '#domain/ledger/graphs';
import { kindRules } from '#domain/ledger/kinds';
import { ALL_MONTHS } from '#domain/ledger/query';
import { fromPence, type Pence } from '#domain/money';
import { firstWholeMonth, monthsOf, type LedgerBook } from '../book';
import { flowOf } from './cashFlow';

/** A month's daily spending, in pence. */
interface Spread {
  month: number;
  year: number;
  mean: number;
  deviation: number;
}

const STEPS = 40;
const REACH = 3;
/** A smaller change of the spread is none worth a word. */
const FLAT = 0.05;

/**
 * How the days of each month differ in spending. Rent, bills and loans are left
 * out: they come on their own dates whatever the user does on a day.
 */
export function spendingDistribution(
  book: LedgerBook,
  buckets: SpendingBuckets,
  years: readonly number[],
  today: Day,
  byInstalment: boolean,
): DistributionReply {
  const months = monthsOf(book, [ALL_MONTHS], years).toReversed();
  const days = new Map<Day, Pence>();
  const fixed = new Set(buckets.fixed);
  let hasDpaAllocations = false;
  for (const row of months.flatMap((month) => book.get(month)!)) {
    if (row.dpa) hasDpaAllocations = true;
    const day = parseDay(row.date)!;
    const pence = kindRules[row.ledger].account === 'purchase' && !fixed.has(row.category) && day <= today ? flowOf(row, byInstalment) : 0;
    if (pence > 0) days.set(day, (days.get(day) ?? 0) + pence);
  }
  const spreads = spreadsOf(days);
  const [firstWhole, thisMonth] = [firstWholeMonth(book), monthIndexOfDay(today)];
  const isWhole = ({ year, month }: Spread) => year * 12 + month - 1 >= firstWhole && year * 12 + month - 1 < thisMonth;
  return { datasets: spreads.map(curveOf), summary: summarise(days, spreads.filter(isWhole)), hasDpaAllocations };
}

/** Months with a single day of spending, or the same every day, have no spread to draw. */
function spreadsOf(days: ReadonlyMap<Day, Pence>): Spread[] {
  const months = new Map<number, Pence[]>();
  for (const [day, pence] of [...days].sort(([first], [second]) => first - second)) {
    const month = monthIndexOfDay(day);
    months.set(month, [...(months.get(month) ?? []), pence]);
  }
  return [...months]
    .map(([month, amounts]) => ({ year: yearOfMonth(month), month: (month % 12) + 1, ...meanAndDeviation(amounts) }))
    .filter(({ deviation }) => deviation > 0);
}

function meanAndDeviation(amounts: readonly Pence[]): { mean: number; deviation: number } {
  const mean = average(amounts);
  return { mean, deviation: Math.sqrt(average(amounts.map((amount) => (amount - mean) ** 2))) };
}

/** The normal curve of a month, around its own usual day. */
function curveOf({ month, year, deviation }: Spread): DistributionReply['datasets'][number] {
  const pounds = deviation / 100;
  const data = Array.from({ length: STEPS + 1 }, (_step, index): [number, number] => {
    const distance = -REACH + (2 * REACH * index) / STEPS;
    return [round(distance * pounds, 2), round(Math.exp(-(distance ** 2) / 2) / (pounds * Math.sqrt(2 * Math.PI)), 6)];
  });
  return { month, year, data };
}

/** Only months that the ledger knows whole are compared: the running one may have had two days of spending. */
function summarise(days: ReadonlyMap<Day, Pence>, spreads: readonly Spread[]): DistributionReply['summary'] {
  const amounts = [...days.values()];
  const { mean, deviation } = meanAndDeviation(amounts);
  const byUnrest = [...spreads].sort((first, second) => first.deviation / first.mean - second.deviation / second.mean);
  const largest = [...days].reduce<[Day, Pence] | null>((most, day) => (most && most[1] >= day[1] ? most : day), null);
  // A month alone is neither: there is nothing to compare it with.
  const [steady, volatile] = spreads.length > 1 ? [byUnrest[0], byUnrest.at(-1)] : [];
  return {
    observationCount: amounts.length,
    periodCount: new Set([...days.keys()].map(monthIndexOfDay)).size,
    averageDailySpend: fromPence(Math.round(mean)),
    mostStable: steady
      ? { month: steady.month, year: steady.year, stabilityScore: Math.round(100 / (1 + steady.deviation / steady.mean)) }
      : null,
    mostVolatile: volatile ? { month: volatile.month, year: volatile.year, stdDev: fromPence(Math.round(volatile.deviation)) } : null,
    highestOutlier: largest && { date: formatDay(largest[0]), amount: fromPence(largest[1]), isOutlier: largest[1] > mean + 2 * deviation },
    spreadTrend: trendOf(spreads.map((spread) => spread.deviation)),
  };
}

/** The later half of the months against the earlier one. */
function trendOf(deviations: readonly number[]): DistributionReply['summary']['spreadTrend'] {
  const half = Math.floor(deviations.length / 2);
  if (half === 0) return null;
  const change = round(average(deviations.slice(-half)) / average(deviations.slice(0, half)) - 1, 4);
  return { direction: Math.abs(change) < FLAT ? 'flat' : change > 0 ? 'widening' : 'tightening', change };
}

function average(values: readonly number[]): number {
  return values.length === 0 ? 0 : values.reduce((sum, value) => sum + value, 0) / values.length;
}

function round(value: number, places: number): number {
  return Number(value.toFixed(places));
}
