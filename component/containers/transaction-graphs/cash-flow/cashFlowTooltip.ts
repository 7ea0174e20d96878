import { isBelowZero } from '#core/amounts';
import { UserState } from '#core/state/userState';
import { fromPence, toPence } from '#domain/money';
import type { CashFlowSeries } from './cashFlowSeries';

function amountText(amount: number): string {
  return `${isBelowZero(amount) ? '-' : ''}${UserState.CURRENCY}${Math.abs(amount).toFixed(2)}`;
}

export function lineText(label: string, amount: number): string {
  return `${label}: ${amountText(amount)}`;
}

/** What follows from a month's figures. */
export function monthNotes(series: CashFlowSeries, month: number | undefined): string[] {
  if (month === undefined) return [];
  const [income, spending] = [series.income[month], series.spending[month]];
  const notes = [`Running net: ${amountText(series.cumulativeNet[month])}`];
  if (spending > 0) notes.push(`Coverage: ${((income / spending) * 100).toFixed(0)}%`);
  else if (income > 0) notes.push('Coverage: no spending');
  if (series.isWhole(month - 1) && series.isWhole(month)) {
    const change = fromPence(toPence(series.net[month]) - toPence(series.net[month - 1]));
    notes.push(`Vs previous month: ${change > 0 ? '+' : ''}${amountText(change)}`);
  }
  if (series.spendingAnomalyIndexes.has(month)) notes.push('Anomaly: spending spike versus your typical month');
  if (series.incomeAnomalyIndexes.has(month)) notes.push('Anomaly: income spike versus your typical month');
  return notes;
}
