import { dateOf, daysBetween, daysInMonth, formatDay, makeDay, monthIndexOfDay, yearOfMonth, type Day } from '#domain/dates';
import type { LoanRecord } from '#domain/loans';
import { fromPence, sumOf } from '#domain/money';
import { overpaymentModeOf, type Loan } from './agreement';
import { beginningOf } from './beginning';
import { loanSchedule, outstandingOn, type LoanMonth, type LoanPaymentRecord } from './schedule';

/** Easter, or Christmas and a weekend, keep an instalment so long. */
const LATEST_DAYS = 5;

/** Where a loan stands today. Finished always means archived, with a date and nothing owed. */
export function loanState(
  loan: Loan,
  payments: readonly LoanPaymentRecord[],
  today: Day,
  schedule = loanSchedule(loan, payments, today),
): LoanRecord {
  const owed = outstandingOn(loan, payments, schedule, today);
  const [first, ...refinances] = loan.phases;
  const hasBegun = first.startDay <= today;
  const isFinished = hasBegun && owed === 0;
  const isOverdue = owed > 0 && daysBetween(beginningOf(loan, payments).lastDay, today) > LATEST_DAYS;
  return {
    id: loan.id,
    name: loan.name,
    amount: fromPence(loan.pence),
    duration: first.months,
    startDate: formatDay(first.startDay),
    periods: first.periods,
    phases: refinances.map(({ id, months, startDay, periods }) => ({ id, duration: months, startDate: formatDay(startDay), periods })),
    overpaymentMode: overpaymentModeOf(loan),
    status: !hasBegun ? 'upcoming' : isFinished ? 'archived' : isOverdue ? 'overdue' : 'active',
    isArchived: isFinished,
    completedDate: isFinished ? formatDay(completedOn(first.startDay, payments, schedule)) : null,
    currentOutstandingBalance: fromPence(owed),
    repaymentCount: payments.length,
    repaidAmount: fromPence(sumOf(payments.map(({ pence }) => pence))),
  };
}

/** The day of the payment that cleared the loan, or the one on which it was due. */
function completedOn(startDay: Day, payments: readonly LoanPaymentRecord[], schedule: readonly LoanMonth[]): Day {
  const { month } = schedule.find(({ owed }) => owed === 0) ?? schedule[schedule.length - 1];
  const lastPayments = payments.filter(({ day }) => monthIndexOfDay(day) >= month).map(({ day }) => day);
  if (lastPayments.length > 0) return Math.max(...lastPayments);
  const [year, monthOfYear] = [yearOfMonth(month), (month % 12) + 1];
  return makeDay(year, monthOfYear, Math.min(dateOf(startDay), daysInMonth(year, monthOfYear)));
}
