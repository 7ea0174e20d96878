import { twoDigits, yearOfMonth } from '#domain/dates';
import type { LoanScheduleEntry } from '#domain/loans';
import { fromPence, type Pence } from '#domain/money';
import type { LoanMonth } from './schedule';

/** A month of one loan or of several together. */
interface MonthsMoney {
  month: number;
  balance: Pence;
  interest: Pence;
  paid: Pence;
  principal: Pence;
  capitalised: Pence;
  isNegAmort: boolean;
}

/** "YYYY-MM" of a month that is counted as year × 12 + month − 1. */
export function monthKey(month: number): string {
  return `${String(yearOfMonth(month)).padStart(4, '0')}-${twoDigits((month % 12) + 1)}`;
}

export const isNegAmort = ({ interest, paid }: LoanMonth): boolean => paid < interest;

/** Adds loans up month by month. One that can't be followed to its end goes on with what it owes. */
export function addUpMonths(schedules: readonly (readonly LoanMonth[])[]): LoanScheduleEntry[] {
  const sums: MonthsMoney[] = [];
  const first = Math.min(...schedules.map(([opening]) => opening.month));
  const last = Math.max(...schedules.map((months) => months[months.length - 1].month));
  for (let month = first; month <= last; month += 1)
    sums.push({ month, balance: 0, interest: 0, paid: 0, principal: 0, capitalised: 0, isNegAmort: false });
  for (const months of schedules) {
    for (const entry of months) {
      const sum = sums[entry.month - first];
      sum.balance += entry.balance;
      sum.interest += entry.interest;
      sum.paid += entry.paid;
      sum.principal += Math.max(0, entry.paid - entry.interest);
      sum.capitalised += Math.max(0, entry.interest - entry.paid);
      sum.isNegAmort ||= isNegAmort(entry);
    }
    const end = months[months.length - 1];
    if (end.balance > 0) for (const sum of sums.slice(end.month - first + 1)) sum.balance += end.balance;
  }
  return sums.map((sum) => ({
    date: monthKey(sum.month),
    remainingBalance: fromPence(sum.balance),
    totalPrincipal: fromPence(sum.principal),
    totalInterest: fromPence(sum.interest),
    totalCapitalisedInterest: fromPence(sum.capitalised),
    totalPayment: fromPence(sum.paid),
    isNegAmort: sum.isNegAmort,
  }));
}
