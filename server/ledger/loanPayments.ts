import { dayOf, formatDay, type Day } from '#domain/dates';
import { moneyText } from '#domain/money';
import { readCurrencySign } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import type { Loan } from '#server/planning/loans/agreement';
import { beginningOf } from '#server/planning/loans/beginning';
import { dueMonth, isRegular } from '#server/planning/loans/dueMonth';
import { loanSchedule, surplusOf, type LoanPaymentRecord } from '#server/planning/loans/schedule';
import { loanState } from '#server/planning/loans/state';
import { readLoanPayments, readLoans, storeRecordedFrom, type LoanPayment } from '#server/planning/loans/storedLoans';
import type { StoredEntry } from './storedEntry';

type Payment = Pick<StoredEntry, 'loanId' | 'day' | 'pence' | 'overpaidPence'>;

/**
 * Gives the loan, if it takes this payment, and notes from when its months count. One that was paid off keeps the
 * payments that it has.
 */
export function admitLoanPayment(context: ServerContext, userId: number, payment: Payment, before?: Payment & { id: number }): Loan {
  const { store, now } = context;
  const loan = readLoans(store, userId).find(({ id }) => id === payment.loanId);
  if (!loan) throw new Refusal('This loan no longer exists.');
  const today = dayOf(now());
  const payments = readLoanPayments(store, userId).get(loan.id) ?? [];
  const { status } = loanState(loan, payments, today);
  if (status === 'archived' && before?.loanId !== loan.id) throw new Refusal(`${loan.name} is paid off.`);
  const { startDay } = loan.phases[0];
  if (status === 'upcoming' || payment.day < startDay) throw new Refusal(`${loan.name} takes payments from ${formatDay(startDay)} on.`);
  if ((payment.overpaidPence ?? 0) > payment.pence) throw new Refusal('The overpayment is higher than the whole payment.');

  const surplus = (records: readonly LoanPaymentRecord[]) => surplusOf(loanSchedule(loan, records, today));
  const others = payments.filter(({ id }) => id !== before?.id);
  const record = { day: payment.day, pence: payment.pence, overpaidPence: payment.overpaidPence ?? 0 };
  const lost = surplus([...others, record].sort((one, other) => one.day - other.day)) - surplus(payments);
  if (lost >= payment.pence) throw new Refusal(`${loan.name} is paid off by then.`);
  if (lost > 0) {
    const needed = moneyText(payment.pence - lost, readCurrencySign(store, userId));
    throw new Refusal(`This is more than is owed: ${needed} clears ${loan.name}.`);
  }
  storeRecordedFrom(store, loan.id, recordedFrom(loan, payments, { ...record, id: before?.id }, today));
  return loan;
}

/** What a payment said that has gone, or now stands in another month, is forgotten once no other one bears it out. */
function recordedFrom(
  loan: Loan,
  payments: readonly LoanPayment[],
  record: LoanPaymentRecord & { id?: number },
  today: Day,
): number | null {
  const month = dueMonth(loan, payments, record.day);
  const standing = payments.filter(({ id, day }) => id !== record.id || dueMonth(loan, payments, day) === month);
  const known = standing.some(isRegular) ? (loan.recordedFrom ?? null) : null;
  if (known !== null || !isRegular(record) || month !== dueMonth(loan, payments, today)) return known;
  return beginningOf({ ...loan, recordedFrom: null }, [record]).recordedFrom;
}
