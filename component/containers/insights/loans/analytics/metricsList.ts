import { formatAmount, formatMoney } from '#core/amounts';
import { formatYearsMonths } from '#core/dates';
import { html, titleCase, type Markup } from '#core/markup';
import type { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LoanEquityRatio, LoanSummary, RecordedMonth } from '#domain/loans';
import { metric, metricsDescription } from '../templates/analyticsTemplates';
import { formatMetricDate, parseMonthKey, UNRESOLVED } from './months';

type Loans = (typeof FinancialState)['LOANS'];

/** All that is known of the loan, or of all loans that run, with alerts below. */
export function loanMetrics({ METRICS, COMPUTED }: Loans): Markup {
  const { REMAINING, PROJECTED_INTEREST, LE_RATIO, SUMMARY } = METRICS;
  const { totalOverpayment, interestSaved } = COMPUTED.accum.metrics;
  const { isArchived } = SUMMARY;
  const hasEnd = SUMMARY.projectedPayoffDate !== null || SUMMARY.currentOutstandingBalance === 0;
  const untilEnd = (figure: string): string => (hasEnd ? figure : UNRESOLVED);
  return html`${[
    metric(
      'Current Outstanding Balance',
      html`<span class="currency">${UserState.CURRENCY}</span>${formatAmount(SUMMARY.currentOutstandingBalance)}`,
    ),
    metric('Total Interest Remaining', untilEnd(formatMoney(SUMMARY.totalInterestRemaining || PROJECTED_INTEREST))),
    metric('Principal', formatMoney(LE_RATIO.principal)),
    metric(isArchived ? 'Total Cost' : 'Total Projected Cost', untilEnd(formatMoney(SUMMARY.projectedTotalCost))),
    metric('Projected Payoff Date', formatMetricDate(SUMMARY.projectedPayoffDate)),
    metric('Contractual End Date', formatMetricDate(SUMMARY.contractualEndDate)),
    metric('Current Monthly Payment', formatMoney(SUMMARY.currentMonthlyPayment)),
    metric('Projected Time Remaining', untilEnd(formatYearsMonths(REMAINING / 12))),
    metric('Loan-to-Value', `${(LE_RATIO.loanToValue * 100).toFixed(2)}%`),
    metric('Debt-to-Equity', debtToEquity(LE_RATIO)),
    metric('Total Overpayment', formatMoney(totalOverpayment)),
    metric('Recorded Payments', formatMoney(SUMMARY.recordedRepaymentTotal)),
    metric(
      isArchived ? 'Interest Paid' : 'Interest Accrued',
      formatMoney(isArchived ? SUMMARY.interestPaid : SUMMARY.interestAccruedToDate),
    ),
    hasEnd ? interestOutcome(interestSaved) : metric('Interest Saved', UNRESOLVED),
    COMPUTED.negAmortAlert.loan === undefined ? '' : projectedAlert(COMPUTED.negAmortAlert.loan),
    repaymentAlert(COMPUTED.repaySchedule.filter(({ isNegAmort }) => isNegAmort)),
  ]}`;
}

/** As long as all of it is owed, no number of times fits; "0.00×" would read as no debt. */
function debtToEquity({ balance, loanToEquity }: LoanEquityRatio): string {
  return balance > 0 && loanToEquity === 0 ? 'No equity yet' : `${loanToEquity.toFixed(2)}×`;
}

function interestOutcome(saved: number): Markup {
  const amount = html`<span id="interestSaved" class="${saved < 0 ? 'negative' : 'positive'}">${formatMoney(Math.abs(saved))}</span>`;
  return metric(saved < 0 ? 'Negatively Amortised Interest' : 'Interest Saved', amount);
}

const ALERT = '\u26A0\uFE0F';

function projectedAlert(loan: string): Markup {
  const body = html`Negative amortisation projected in <b>${titleCase(loan)}</b> and will negatively amortise if the scheduled payment path is followed.`;
  return metricsDescription(`${ALERT} Projected Negative Amortisation Spiral.`, body, 'spiral');
}

function repaymentAlert(rows: readonly RecordedMonth[]): Markup | string {
  if (rows.length === 0) return '';
  const month = parseMonthKey(rows[0].date);
  const period =
    rows.length > 1 ? 'multiple payment entries' : `${month?.toLocaleDateString('en-GB', { month: 'long' })}, ${month?.getFullYear()}`;
  const total = (amountOf: (row: RecordedMonth) => number) => formatMoney(rows.reduce((sum, row) => sum + amountOf(row), 0));
  const names = [...new Set(rows.map(({ name }) => titleCase(name) || 'Loan'))].join(', ');
  const body = html`Negative amortisation detected in ${period}. <b>${names}</b> entered payments will negatively amortise.<br />Payment = ${total(
    ({ totalPayment }) => totalPayment,
  )}, Interest = ${total(({ totalInterest }) => totalInterest)}.`;
  return metricsDescription(`${ALERT} Insufficient Payment.`, body, 'insufficient');
}

export function lifecycleMessage({ status, completedDate, currentOutstandingBalance }: LoanSummary): string {
  if (status === 'archived')
    return `Finished and archived · Repaid ${formatMetricDate(completedDate)}. Analytics and payment history are read-only.`;
  if (status === 'overdue')
    return `Overdue · The contractual end date has passed with ${formatMoney(currentOutstandingBalance)} still outstanding.`;
  return status === 'upcoming' ? 'Upcoming · This loan is not included in active portfolio analytics until its start date.' : '';
}
