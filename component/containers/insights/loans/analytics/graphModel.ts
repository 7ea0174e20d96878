import type { LoanScheduleEntry } from '#domain/loans';
import { buildMonthRange, formatLoanGraphMonth } from './months';

/** One month of the graph. */
export interface LoanGraphPoint {
  date: string;
  label: string;
  actualBalance: number;
  scheduledBalance: number;
  principalPaid: number;
  interestCharged: number;
  capitalisedInterest: number;
  actualPayment: number;
  scheduledPayment: number;
  /** Above zero when the loan is ahead of its plan. */
  balanceGap: number;
  interestSavedToDate: number;
  isNegAmort: boolean;
}

export interface LoanGraphModel {
  labels: string[];
  monthKeys: string[];
  timeline: LoanGraphPoint[];
  currentMonthIndex: number | null;
  currentPoint: LoanGraphPoint | null;
  actualPayoffIndex: number | null;
  baselinePayoffIndex: number | null;
  /** Above zero when the loan clears before its plan does. */
  payoffDeltaMonths: number | null;
  showScheduledComparison: boolean;
  totalCapitalisedInterest: number;
}

/** What counts as no difference, in the currency's own units. */
export const NO_GAP = 0.5;
const CLEARED = 0.01;

export function findPayoffIndex(schedule: readonly LoanScheduleEntry[], monthKeys: readonly string[]): number | null {
  const payoff = schedule.find(({ remainingBalance }) => Math.abs(remainingBalance) < CLEARED);
  const index = payoff ? monthKeys.indexOf(payoff.date) : -1;
  return index < 0 ? null : index;
}

/** Sets what was paid and is to be paid beside what was agreed, month by month. */
export function buildLoanGraphModel(
  schedule: readonly LoanScheduleEntry[],
  baseline: readonly LoanScheduleEntry[],
  monthsFromStart: number,
): LoanGraphModel {
  const dates = [...schedule, ...baseline].map(({ date }) => date).sort();
  const monthKeys = dates.length > 0 ? buildMonthRange(dates[0], dates[dates.length - 1]) : [];
  const [actual, planned] = [schedule, baseline].map((entries) => new Map(entries.map((entry) => [entry.date, entry])));
  let interestSavedToDate = 0;
  const timeline = monthKeys.map((date): LoanGraphPoint => {
    const [entry, plan] = [actual.get(date), planned.get(date)];
    interestSavedToDate += (plan?.totalInterest ?? 0) - (entry?.totalInterest ?? 0);
    const [actualBalance, scheduledBalance] = [entry?.remainingBalance ?? 0, plan?.remainingBalance ?? 0];
    return {
      date,
      label: formatLoanGraphMonth(date),
      actualBalance,
      scheduledBalance,
      principalPaid: entry?.totalPrincipal ?? 0,
      interestCharged: entry?.totalInterest ?? 0,
      capitalisedInterest: entry?.totalCapitalisedInterest ?? 0,
      actualPayment: entry?.totalPayment ?? 0,
      scheduledPayment: plan?.totalPayment ?? 0,
      balanceGap: scheduledBalance - actualBalance,
      interestSavedToDate,
      isNegAmort: entry?.isNegAmort === true,
    };
  });
  const currentMonthIndex = timeline.length > 0 ? Math.max(0, Math.min(monthsFromStart, timeline.length - 1)) : null;
  const [actualPayoffIndex, baselinePayoffIndex] = [findPayoffIndex(schedule, monthKeys), findPayoffIndex(baseline, monthKeys)];
  const payoffDeltaMonths = actualPayoffIndex === null || baselinePayoffIndex === null ? null : baselinePayoffIndex - actualPayoffIndex;
  return {
    labels: timeline.map(({ label }) => label),
    monthKeys,
    timeline,
    currentMonthIndex,
    currentPoint: currentMonthIndex === null ? null : timeline[currentMonthIndex],
    actualPayoffIndex,
    baselinePayoffIndex,
    payoffDeltaMonths,
    showScheduledComparison: Boolean(payoffDeltaMonths) || timeline.some(({ balanceGap }) => Math.abs(balanceGap) >= NO_GAP),
    totalCapitalisedInterest: timeline.reduce((sum, { capitalisedInterest }) => sum + capitalisedInterest, 0),
  };
}
