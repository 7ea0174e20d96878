import { dateOf, daysBetween, monthIndexOfDay, type Day } from '#domain/dates';
import { remembered } from '#domain/remembered';
import type { Loan } from './agreement';
import type { LoanPaymentRecord } from './schedule';

/** An instalment due from here on may be booked in the next month, where a weekend or holidays follow. */
const MONTHS_END = 27;

/** Easter, or Christmas and a weekend, take four days. */
export const LAST_LATE_DATE = 5;

/**
 * The month for which a payment counts. Instalments are due on the date on which the loan began, unless they are paid on
 * another one; where that lies at a month's end, what is booked in the first days of a month was due in the one before. A
 * refinance in the middle of a month leaves that as it was.
 */
export function dueMonth({ phases }: Loan, payments: readonly LoanPaymentRecord[], day: Day): number {
  const month = monthIndexOfDay(day);
  if (dateOf(day) > LAST_LATE_DATE || month <= monthIndexOfDay(phases[0].startDay)) return month;
  const agreed = phases.findLast(
    ({ startDay }) => monthIndexOfDay(startDay) < month && (dateOf(startDay) >= MONTHS_END || dateOf(startDay) <= LAST_LATE_DATE),
  );
  const isAgreed = agreed !== undefined && dateOf(agreed.startDay) >= MONTHS_END && !isPaidLater(agreed.startDay, payments);
  const wasDueBefore = isAgreed ? monthIndexOfDay(agreed.startDay) < month - 1 : paidAtMonthsEnd(payments) > 0;
  return wasDueBefore ? month - 1 : month;
}

/** Whether what was paid since an agreement speaks against its date. No lender asks for an instalment within days. */
function isPaidLater(agreed: Day, payments: readonly LoanPaymentRecord[]): boolean {
  const known = answersOn(payments);
  if (!known.has(agreed)) {
    const since = payments.filter((payment) => payment.day > agreed && isRegular(payment));
    known.set(agreed, since.some(({ day }) => daysBetween(agreed, day) <= 2 * LAST_LATE_DATE) || paidAtMonthsEnd(since) < 0);
  }
  return known.get(agreed)!;
}

const answersOn = remembered((_payments: readonly LoanPaymentRecord[]) => new Map<Day, boolean>());

/** How many more were paid at a month's end than in its middle. What is booked in the first days may have been due on either side. */
const paidAtMonthsEnd = remembered((payments: readonly LoanPaymentRecord[]): number => {
  const dates = payments.filter(isRegular).map(({ day }) => dateOf(day));
  const [atEnd, later] = [dates.filter((date) => date >= MONTHS_END), dates.filter((date) => date > LAST_LATE_DATE)];
  return 2 * atEnd.length - later.length;
});

/** Whether something of it was due. */
export const isRegular = ({ pence, overpaidPence = 0 }: LoanPaymentRecord): boolean => pence > overpaidPence;
