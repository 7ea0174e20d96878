import { addMonths, formatDay, monthIndexOfDay, type Day } from '#domain/dates';
import type { LedgerLoan } from '#domain/ledger/replies';
import { fromPence } from '#domain/money';
import { loanSchedule, outstandingOn, type Loan, type LoanMonth, type LoanPaymentRecord } from './schedule';

/** Where a loan stands today. Finished always means archived, with a date and nothing owed. */
export function loanState(loan: Loan, payments: readonly LoanPaymentRecord[], today: Day): LedgerLoan {
  const schedule = loanSchedule(loan, payments);
  const owed = outstandingOn(loan, payments, schedule, today);
  const [first, newest] = [loan.phases[0], loan.phases[loan.phases.length - 1]];
  const hasBegun = first.startDay <= today;
  const isFinished = hasBegun && owed === 0;
  const isOverdue = owed > 0 && addMonths(newest.startDay, newest.months) < today;
  return {
    id: loan.id,
    name: loan.name,
    startDate: formatDay(first.startDay),
    status: !hasBegun ? 'upcoming' : isFinished ? 'archived' : isOverdue ? 'overdue' : 'active',
    isArchived: isFinished,
    completedDate: isFinished ? formatDay(completedOn(first.startDay, payments, schedule)) : null,
    currentOutstandingBalance: fromPence(owed),
  };
}

function completedOn(startDay: Day, payments: readonly LoanPaymentRecord[], schedule: readonly LoanMonth[]): Day {
  const lastMonth = schedule[schedule.length - 1].month;
  const lastPayments = payments.filter(({ day }) => monthIndexOfDay(day) === lastMonth).map(({ day }) => day);
  return lastPayments.length > 0 ? Math.max(...lastPayments) : addMonths(startDay, schedule.length - 1);
}
