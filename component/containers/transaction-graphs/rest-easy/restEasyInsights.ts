/*
 * Turns the figures of a series into insight cards, each with formatted text, a hint and a tone.
 * They carry no action, dataset, month or year, so there is nothing for a click to lead to.
 */
import { formatMoney } from '#core/amounts';
import type { CashFlowInsight } from '#domain/ledger/replies';
import type { RestEasySeries } from './restEasySeries';

/**
 * Adds only the plus; the minus comes from formatMoney, and zero gets no sign.
 */
const signed = (amount: number) => `${amount > 0 ? '+' : ''}${formatMoney(amount)}`;

/** The five cards over the reserve's chart. They only tell. */
export function restEasyInsights(series: RestEasySeries): CashFlowInsight[] {
  const { currentBalance, periodDelta, averageChange, balancePeak, largestDip } = series;
  return [
    card('Current', currentBalance, formatMoney(currentBalance), 'Balance at the end of the selected period'),
    card('Net Period', periodDelta, signed(periodDelta), 'Change from the opening balance'),
    card('Average Move', averageChange, signed(averageChange), 'Average change between plotted points'),
    card('Peak', balancePeak, formatMoney(balancePeak), 'Highest balance in the selected period'),
    card('Largest Dip', largestDip, signed(largestDip), largestDip < 0 ? 'Largest decrease' : 'No decrease'),
  ];
}

function card(label: string, amount: number, value: string, hint: string): CashFlowInsight {
  // The tone follows the sign of the raw amount, not the text: -30 is negative, 0 neutral.
  const tone = amount > 0 ? 'positive' : amount < 0 ? 'negative' : 'neutral';
  return { label, value, hint, tone, action: null, datasets: [], month: null, year: null };
}
