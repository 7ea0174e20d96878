import { monthIndexOfDay, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';

export interface Loan {
  id: number;
  name: string;
  pence: Pence;
  depositPence: Pence;
  overpaymentMode: 'REDUCE_TERM' | 'REDUCE_MONTHLY_PAYMENT';
  /** Oldest first; never empty. */
  phases: LoanPhase[];
}

export interface LoanPhase {
  id: number;
  startDay: Day;
  /** Months from the start of the phase to the end of the loan. */
  months: number;
  periods: RatePeriod[];
}

export interface RatePeriod {
  /** Yearly, as a fraction. */
  rate: number;
  /** In months; without one the rate stays to the end. */
  length?: number;
}

export interface LoanPaymentRecord {
  day: Day;
  pence: Pence;
}

/** One month of a loan's life; months count as year × 12 + month − 1. */
export interface LoanMonth {
  month: number;
  paid: Pence;
  interest: Pence;
  balance: Pence;
}

/** No agreement runs longer; a payment below the interest would never end. */
const LONGEST_MONTHS = 1200;

/** Lenders count interest by the day: so small a part of an instalment, left after the last one, is no debt. */
const NO_DEBT = 0.05;

/**
 * The loan from its opening balance to its end. Months take the payments that
 * were recorded; a month without any counts as paid as agreed, since a loan may
 * be entered years after it began. Only after its agreed end nothing is assumed.
 */
export function loanSchedule(loan: Loan, payments: readonly LoanPaymentRecord[]): LoanMonth[] {
  const recorded = new Map<number, Pence>();
  for (const { day, pence } of payments) recorded.set(monthIndexOfDay(day), (recorded.get(monthIndexOfDay(day)) ?? 0) + pence);

  const start = monthIndexOfDay(loan.phases[0].startDay);
  const paidAtOnce = recorded.get(start) ?? 0;
  let balance = Math.max(0, loan.pence - paidAtOnce);
  let agreed = 0;
  let lastTerms = '';
  const months: LoanMonth[] = [{ month: start, paid: paidAtOnce, interest: 0, balance }];

  for (let month = start + 1; balance > 0 && months.length <= LONGEST_MONTHS; month += 1) {
    const { terms, rate, monthsLeft } = termsOf(loan, month);
    if (terms !== lastTerms) agreed = instalment(balance, rate, monthsLeft);
    lastTerms = terms;

    const interest = Math.round((balance * rate) / 12);
    const due = monthsLeft > 1 ? Math.min(agreed, balance + interest) : balance + interest;
    const paid = recorded.get(month) ?? (monthsLeft > 0 ? due : 0);
    balance = Math.max(0, balance + interest - paid);
    if (monthsLeft <= 1 && recorded.has(month) && balance <= agreed * NO_DEBT) balance = 0;
    months.push({ month, paid, interest, balance });
    if (paid > due && loan.overpaymentMode === 'REDUCE_MONTHLY_PAYMENT') agreed = instalment(balance, rate, monthsLeft - 1);
  }
  return months;
}

/** What is owed on a day: this month's instalment counts once it is recorded. */
export function outstandingOn(loan: Loan, payments: readonly LoanPaymentRecord[], schedule: readonly LoanMonth[], day: Day): Pence {
  const [start, month] = [monthIndexOfDay(loan.phases[0].startDay), monthIndexOfDay(day)];
  if (day < loan.phases[0].startDay) return 0;
  const hasPaid = payments.some((payment) => monthIndexOfDay(payment.day) === month && payment.day <= day);
  const settled = hasPaid ? month : Math.max(start, month - 1);
  return schedule.findLast((entry) => entry.month <= settled)?.balance ?? 0;
}

/** What holds in a month; `monthsLeft` counts it and is 0 after the agreed end. */
function termsOf(loan: Loan, month: number): { terms: string; rate: number; monthsLeft: number } {
  const phase = Math.max(
    0,
    loan.phases.findLastIndex(({ startDay }) => monthIndexOfDay(startDay) < month),
  );
  const { startDay, months, periods } = loan.phases[phase];
  const passed = month - monthIndexOfDay(startDay) - 1;
  let end = 0;
  const stage = periods.findIndex(({ length }) => (end += length ?? Number.POSITIVE_INFINITY) > passed);
  const current = stage < 0 ? periods.length - 1 : stage;
  return { terms: `${phase}/${current}`, rate: periods[current].rate, monthsLeft: Math.max(0, months - passed) };
}

/** The level payment that clears a balance in so many months. */
function instalment(balance: Pence, rate: number, months: number): Pence {
  const monthly = rate / 12;
  const left = Math.max(1, months);
  return monthly === 0 ? Math.ceil(balance / left) : Math.ceil((balance * monthly) / (1 - (1 + monthly) ** -left));
}
