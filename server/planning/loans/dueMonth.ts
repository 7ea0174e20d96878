import { addMonths, dateOf, daysBetween, monthIndexOfDay, type Day } from '#domain/dates';
import { sumOf } from '#domain/money';
import { remembered } from '#domain/remembered';
import { instalment, type Loan } from './agreement';
import type { LoanPaymentRecord } from './schedule';

/** An instalment due from here on may be booked in the next month, where a weekend or holidays follow. */
const MONTHS_END = 27;

/** Easter, or Christmas and a weekend, take four days. */
const LAST_LATE_DATE = 5;

/** Lenders wait two weeks at the least, then up to a month for the date on which they are paid, and over a weekend. */
const LATEST_FIRST_DAYS = 49;

/** Of the agreed instalment: many first pay the interest of some days, or a little more than they have to. */
const LEAST_PART = 0.9;

/**
 * The month for which a payment counts. Instalments are due on the date on which the loan began, unless they are paid on
 * another one; where that lies at a month's end, what is booked in the first days of a month was due in the one before. A
 * refinance in the middle of a month leaves that as it was.
 */
export function dueMonth({ phases }: Loan, payments: readonly LoanPaymentRecord[], day: Day): number {
  const month = monthIndexOfDay(day);
  if (dateOf(day) > LAST_LATE_DATE) return month;
  const agreed = phases.findLast(
    ({ startDay }) => monthIndexOfDay(startDay) < month && (dateOf(startDay) >= MONTHS_END || dateOf(startDay) <= LAST_LATE_DATE),
  );
  const isAgreed = agreed !== undefined && dateOf(agreed.startDay) >= MONTHS_END;
  const { startDay } = isAgreed ? agreed : phases[0];
  return (isAgreed || arePaidAtMonthsEnd(payments)) && monthIndexOfDay(startDay) < month - 1 ? month - 1 : month;
}

/**
 * The loan with its months counted from the one before, where the first instalment is paid in the month in which the loan
 * began: so it is with many who enter today's balance. Any other payment in that month lowers the debt and nothing else.
 */
export function countedFrom(loan: Loan, payments: readonly LoanPaymentRecord[]): Loan {
  const [first, ...refinances] = loan.phases;
  const start = monthIndexOfDay(first.startDay);
  const paid = sumOf(
    payments.filter(({ day }) => monthIndexOfDay(day) === start).map(({ pence, overpaidPence = 0 }) => pence - overpaidPence),
  );
  const agreed = instalment(loan.pence, first.periods[0].rate, first.months);
  const isInstalment = paid >= LEAST_PART * agreed && paid < 2 * agreed;
  return isInstalment ? { ...loan, phases: [{ ...first, startDay: addMonths(first.startDay, -1) }, ...refinances] } : loan;
}

/** From when on months count as recorded, by the first payment: if that was the first instalment, all of them do. */
export function recordedSince(loan: Loan, payments: readonly LoanPaymentRecord[], day: Day): number {
  const [{ startDay }] = loan.phases;
  return daysBetween(startDay, day) <= LATEST_FIRST_DAYS ? monthIndexOfDay(startDay) : dueMonth(loan, payments, day);
}

/** Most months don't end with a weekend. */
const arePaidAtMonthsEnd = remembered((payments: readonly LoanPaymentRecord[]): boolean => {
  const regular = payments.filter(isRegular);
  return regular.filter(({ day }) => dateOf(day) >= MONTHS_END).length > regular.length / 2;
});

/** Whether something of it was due. */
export const isRegular = ({ pence, overpaidPence = 0 }: LoanPaymentRecord): boolean => pence > overpaidPence;
