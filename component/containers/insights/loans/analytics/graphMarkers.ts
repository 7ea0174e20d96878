import { Palette } from '#core/appearance/palette';
import { toLocalMidnight } from '#core/dates';
import type { RateStructure } from '#domain/loans';
import type { LoanGraphModel } from './graphModel';

/** Stands on the graph's axis of months. */
export interface LoanGraphMarker {
  month: number;
  label: string;
  /** Without one it is drawn in the primary colour. */
  color?: string;
}

const PLAN = 'rgba(241, 238, 243, 0.72)';

const monthOf = (date: Date): number => date.getFullYear() * 12 + date.getMonth();

/** Where a rate begins to hold, counted from the start of the loan. */
export function buildInterestRateMarkers(structures: readonly RateStructure[]): LoanGraphMarker[] {
  const dated = structures.flatMap(({ startDate, endDate, periods }) => {
    const [start, end] = [toLocalMidnight(startDate), toLocalMidnight(endDate)];
    return start ? [{ start: monthOf(start), end: end && end > start ? monthOf(end) : Infinity, periods }] : [];
  });
  const origin = Math.min(...dated.map(({ start }) => start));
  const changes = new Map<number, number>();
  const change = (month: number, by: number) => changes.set(month, (changes.get(month) ?? 0) + by);
  for (const { start, end, periods } of dated) {
    let cursor = start;
    for (const { rate, length = Infinity } of periods) {
      const until = Math.min(cursor + length, end);
      if (cursor >= end) break;
      change(cursor - origin, rate);
      if (until === Infinity) break;
      change(until - origin, -rate);
      cursor = until;
    }
  }
  let rate = 0;
  return [...changes]
    .sort(([one], [other]) => one - other)
    .flatMap(([month, by]) => {
      rate += by;
      return rate > 1e-9 ? [{ month, label: `${(rate * 100).toFixed(2)}%` }] : [];
    });
}

export function buildLoanGraphMarkers(model: LoanGraphModel, structures: readonly RateStructure[]): LoanGraphMarker[] {
  const { currentMonthIndex, actualPayoffIndex, baselinePayoffIndex, payoffDeltaMonths, labels } = model;
  const { WHITE, POSITIVE, NEGATIVE } = Palette.CONSTANT;
  const markers: { month: number | null; label: string; color?: string }[] = [
    ...buildInterestRateMarkers(structures),
    { month: currentMonthIndex, label: 'Now', color: WHITE },
  ];
  if (actualPayoffIndex === baselinePayoffIndex) markers.push({ month: actualPayoffIndex, label: 'Payoff', color: WHITE });
  else {
    markers.push({ month: baselinePayoffIndex, label: 'Plan', color: PLAN });
    markers.push({ month: actualPayoffIndex, label: 'Paid', color: (payoffDeltaMonths ?? 0) >= 0 ? POSITIVE : NEGATIVE });
  }
  return markers.filter((marker): marker is LoanGraphMarker => marker.month !== null && marker.month >= 0 && marker.month < labels.length);
}
