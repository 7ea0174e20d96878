import { addMonths, dateOf, daysBetween, monthIndexOfDay, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { instalment, lastAgreedMonth, type Loan } from './agreement';
import { dueMonth, isRegular, LAST_LATE_DATE } from './dueMonth';
import type { LoanPaymentRecord } from './schedule';

/** Lenders wait two weeks at the least, then up to a month for the date on which they are paid, and over a weekend. */
const MOST_DAYS = 49;
/** Some let three months pass. Of a loan that was entered later, the ledger may just not know the instalments in between. */
const MOST_DAYS_IF_NEW = 100;

/** Of the agreed instalment: many first pay the interest of some days, or a little more than they have to. */
const [LEAST_PART, MOST_PARTS] = [0.9, 2];

export interface Beginning {
  /** With what its first payment says of the others. */
  loan: Loan;
  /** In which the first instalment is due. */
  firstMonth: number;
  /** The days whose interest that one bears; null for a month's. */
  firstDays: number | null;
  /** The first month whose instalment wasn't due yet when the user entered the loan. Those before count as paid. */
  followedFrom: number;
  /** From when on a month without a payment was not paid; Infinity while there is none at all. */
  recordedFrom: number;
  /** When a month's instalment is due. */
  dueOn: (month: number) => Day;
  /** When the last one is. */
  lastDay: Day;
}

/**
 * The lender says when the first instalment comes: in the month in which the loan began, as with many who enter today's
 * balance, in the next one, or later; all others follow it. Any other payment in the loan's first month lowers the debt and
 * nothing else.
 */
export function beginningOf(loan: Loan, payments: readonly LoanPaymentRecord[]): Beginning {
  const [{ startDay, periods, months }] = loan.phases;
  const start = monthIndexOfDay(startDay);
  const agreed = instalment(loan.pence, periods[0].rate, months);
  const regular = payments.filter(isRegular);
  const atOnce = regular.filter(({ day }) => dueMonth(loan, payments, day) === start);
  const paidAtOnce = sumOf(atOnce.map(regularPart));
  const isPaidAtOnce = paidAtOnce >= LEAST_PART * agreed && paidAtOnce < MOST_PARTS * agreed;
  const first = regular[isPaidAtOnce ? 0 : atOnce.length];
  // Its payment may have been deleted since.
  const isDueAtOnce = isPaidAtOnce || (regular.length > 0 && Boolean(loan.enteredDay) && loan.recordedFrom === start);
  const month = isDueAtOnce ? start : first ? dueMonth(loan, payments, first.day) : start + 1;
  const since = atOnce.length > 0 ? Math.min(month, start + 1) : month;
  const recordedFrom = regular.length > 0 ? Math.min(since, loan.recordedFrom ?? Infinity) : Infinity;
  const isKnown = first && (isDueAtOnce || isFirstInstalment(loan, first, agreed));
  const known = isKnown ? { ...loan, monthsLater: month - start - 1 } : loan;
  const [aDay, itsMonth] = first ? [first.day, dueMonth(loan, payments, first.day)] : [startDay, start];
  const dueOn = (each: number): Day => addMonths(aDay, each - itsMonth);
  const entered = loan.enteredDay ? dueMonth(loan, payments, loan.enteredDay) : start;
  const wasDue = entered > start && dueOn(entered) <= loan.enteredDay!;
  return {
    loan: known,
    firstMonth: isKnown ? month : start + 1,
    firstDays: isPaidAtOnce ? daysBetween(startDay, first.day) : null,
    followedFrom: wasDue ? entered + 1 : start,
    recordedFrom,
    dueOn,
    lastDay: dueOn(lastAgreedMonth(known)),
  };
}

function isFirstInstalment({ phases: [{ startDay }], enteredDay }: Loan, payment: LoanPaymentRecord, agreed: Pence): boolean {
  // A running loan is entered after its last instalment, and paid on that date again: the ledger may know only a later one.
  const daysLate = dateOf(payment.day) - dateOf(startDay);
  const isRunning = enteredDay !== startDay && daysLate >= 0 && daysLate < LAST_LATE_DATE;
  const isNew = !isRunning && enteredDay && enteredDay < addMonths(startDay, 1) && regularPart(payment) < MOST_PARTS * agreed;
  return daysBetween(startDay, payment.day) <= (isNew ? MOST_DAYS_IF_NEW : MOST_DAYS);
}

const regularPart = ({ pence, overpaidPence = 0 }: LoanPaymentRecord): Pence => pence - overpaidPence;
