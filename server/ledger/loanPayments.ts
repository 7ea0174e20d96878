import { dayOf, formatDay } from '#domain/dates';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import type { Loan } from '#server/planning/loans/schedule';
import { loanState } from '#server/planning/loans/state';
import { readLoanPayments, readLoans } from '#server/planning/loans/storedLoans';
import type { StoredEntry } from './storedEntry';

type Payment = Pick<StoredEntry, 'loan_id' | 'day' | 'pence' | 'overpaid_pence'>;

/** Gives the loan, if it takes this payment. One that was paid off keeps the payments that it has. */
export function checkLoanPayment({ store, now }: ServerContext, userId: number, payment: Payment, before?: Payment): Loan {
  const loan = readLoans(store, userId).find(({ id }) => id === payment.loan_id);
  if (!loan) throw new Refusal('This loan no longer exists.');
  const { status } = loanState(loan, readLoanPayments(store, userId).get(loan.id) ?? [], dayOf(now()));
  if (status === 'archived' && before?.loan_id !== loan.id) throw new Refusal(`${loan.name} is paid off.`);
  const { startDay } = loan.phases[0];
  if (status === 'upcoming' || payment.day < startDay) throw new Refusal(`${loan.name} takes payments from ${formatDay(startDay)} on.`);
  if ((payment.overpaid_pence ?? 0) > payment.pence) throw new Refusal('The overpayment is higher than the whole payment.');
  return loan;
}
