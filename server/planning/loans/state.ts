import { dateOf, daysInMonth, formatDay, makeDay, monthIndexOfDay, yearOfMonth, type Day } from '#domain/dates';
import type { LoanRecord } from '#domain/loans';
import { fromPence, sumOf } from '#domain/money';
import { lastAgreedMonth, overpaymentModeOf, type Loan } from './agreement';
import { dueMonth } from './dueMonth';
import { loanSchedule, outstandingOn, type LoanMonth, type LoanPaymentRecord } from './schedule';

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
  // Where the first instalment came a month later, so does the last.
  const lastMonth = lastAgreedMonth(loan) + (schedule[1]?.paid === 0 ? 1 : 0);
  const isOverdue = owed > 0 && dueMonth(loan, payments, today) > lastMonth;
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
