import { formatMoney } from '#core/amounts';
import { NO_GAP, type LoanGraphModel, type LoanGraphPoint } from '../analytics/graphModel';

/** The magnitude of an amount under one of two names. */
const named = (amount: number, above: string, below: string): string => `${amount >= 0 ? above : below}: ${formatMoney(Math.abs(amount))}`;

function standing({ balanceGap }: LoanGraphPoint): string {
  if (Math.abs(balanceGap) < NO_GAP) return 'Status: on scheduled path';
  return named(balanceGap, 'Ahead of schedule', 'Behind schedule');
}

function payment({ actualPayment, scheduledPayment }: LoanGraphPoint): string {
  const extra = actualPayment - scheduledPayment;
  if (Math.abs(extra) < NO_GAP) return `Payment vs plan: ${formatMoney(actualPayment)} on schedule`;
  return named(extra, 'Extra paid', 'Underpaid');
}

/** What a month's figures mean. */
export function describeMonth(model: LoanGraphModel, index: number): string[] {
  const point = model.timeline[index];
  if (!point) return [];
  const { interestSavedToDate: saved, isNegAmort, capitalisedInterest } = point;
  return [
    standing(point),
    payment(point),
    Math.abs(saved) >= NO_GAP && named(saved, 'Interest saved to date', 'Extra interest to date'),
    isNegAmort && capitalisedInterest > 0 && `Negative amortisation: ${formatMoney(capitalisedInterest)} added to balance`,
    index === model.currentMonthIndex && 'Marker: current month',
    index === model.actualPayoffIndex && 'Marker: projected actual payoff',
    index === model.baselinePayoffIndex && 'Marker: scheduled payoff benchmark',
  ].filter((line) => line !== false);
}
