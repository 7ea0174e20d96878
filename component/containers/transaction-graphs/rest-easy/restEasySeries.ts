import { getDatePart } from '#core/dates';
import { ALL_YEARS } from '#domain/ledger/query';
import { fromPence, sumOf, toPence } from '#domain/money';

/** The reserve's balance after every day on which it moved, oldest first. */
export interface BalanceHistory {
  labels: string[];
  values: number[];
  /** Points that only carry a balance over from before; nothing moved there. */
  openings?: ReadonlySet<number>;
}

/** Lists have one entry for each point. */
export interface RestEasySeries {
  labels: string[];
  /** Points that were no move: the first, and those after years that were left out. */
  openings: ReadonlySet<number>;
  balance: number[];
  changes: number[];
  /** In per cent of the balance before. */
  changeRates: number[];
  trend: (number | null)[];
  trendLabel: string;
  currentBalance: number;
  openingBalance: number;
  periodDelta: number;
  averageChange: number;
  balancePeak: number;
  lowBalance: number;
  largestRise: number;
  largestDip: number;
}

const TREND_WINDOW = 3;

/** The history of the chosen years; each stretch of them begins with the balance that it found. */
export function scopeGraph({ labels, values }: BalanceHistory, years: readonly number[]): BalanceHistory {
  const chosen = [...new Set(years.filter(Number.isFinite))].sort((first, second) => first - second);
  if (chosen.length === 0 || chosen.includes(ALL_YEARS)) return { labels: [...labels], values: [...values] };
  const yearOf = labels.map((label) => getDatePart(label, 2));
  const scoped = { labels: [] as string[], values: [] as number[], openings: new Set<number>() };
  for (const year of chosen) {
    if (!chosen.includes(year - 1)) {
      const firstDay = `01/01/${year}`;
      scoped.openings.add(scoped.labels.length);
      // What moved on the first day, as interest often does, would stand under the same date.
      scoped.labels.push(labels.includes(firstDay) ? `31/12/${year - 1}` : firstDay);
      scoped.values.push(values[yearOf.findLastIndex((one) => one < year)] ?? 0);
    }
    for (const [index, label] of labels.entries()) {
      if (yearOf[index] !== year) continue;
      scoped.labels.push(label);
      scoped.values.push(values[index]);
    }
  }
  return scoped;
}

export function buildSeries({ labels, values: balance, openings = new Set([0]) }: BalanceHistory): RestEasySeries {
  const pence = balance.map(toPence);
  const isMove = (index: number) => !openings.has(index);
  const moves = pence.map((value, index) => (isMove(index) ? value - pence[index - 1] : 0));
  const count = moves.filter((_move, index) => isMove(index)).length;
  const window = Math.max(1, Math.min(TREND_WINDOW, balance.length));
  return {
    labels,
    openings,
    balance,
    changes: moves.map(fromPence),
    changeRates: moves.map((move, index) => changeRate(move, pence[index - 1] ?? 0)),
    trend: movingAverage(balance, window),
    trendLabel: `${window}-point trend`,
    currentBalance: balance.at(-1) ?? 0,
    openingBalance: balance[0] ?? 0,
    periodDelta: fromPence(sumOf(moves)),
    averageChange: count > 0 ? fromPence(Math.round(sumOf(moves) / count)) : 0,
    balancePeak: largest(balance),
    lowBalance: smallest(balance),
    largestRise: fromPence(largest(moves)),
    largestDip: fromPence(smallest(moves)),
  };
}

/** Of next to nothing, everything would be thousands of per cent. */
function changeRate(move: number, before: number): number {
  if (Math.abs(before) < 100) return Math.sign(move) * 100;
  return Math.round((move / Math.abs(before)) * 10_000) / 100;
}

/** Null until the window is full. */
export function movingAverage(values: readonly number[], window = TREND_WINDOW): (number | null)[] {
  return values.map((_value, index) =>
    index < window - 1 ? null : values.slice(index - window + 1, index + 1).reduce((sum, value) => sum + value, 0) / window,
  );
}

export function largest(values: readonly number[]): number {
  return values.length > 0 ? values.reduce((most, value) => Math.max(most, value)) : 0;
}

export function smallest(values: readonly number[]): number {
  return values.length > 0 ? values.reduce((least, value) => Math.min(least, value)) : 0;
}
