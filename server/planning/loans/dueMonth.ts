import { dateOf, monthIndexOfDay, type Day } from '#domain/dates';
import type { Loan } from './agreement';

/** An instalment due from here on may be booked in the next month, where a weekend or holidays follow. */
const MONTHS_END = 27;

/** Easter, or Christmas and a weekend, take four days. */
const LAST_LATE_DATE = 5;

/**
 * The month for which a payment counts. Instalments are due on the date on which the loan began; where that lies at a
 * month's end, what is booked in the first days of a month was due in the one before. A refinance in the middle of a
 * month leaves that as it was.
 */
export function dueMonth({ phases }: Loan, day: Day): number {
  const month = monthIndexOfDay(day);
  if (dateOf(day) > LAST_LATE_DATE) return month;
  const agreed = phases.findLast(
    ({ startDay }) => monthIndexOfDay(startDay) < month && (dateOf(startDay) >= MONTHS_END || dateOf(startDay) <= LAST_LATE_DATE),
  );
  const isLate = agreed && dateOf(agreed.startDay) >= MONTHS_END && monthIndexOfDay(agreed.startDay) < month - 1;
  return isLate ? month - 1 : month;
}
