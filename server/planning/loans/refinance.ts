import { monthIndexOfDay, type Day } from '#domain/dates';
import { normaliseOverpaymentMode, normaliseTermMode, type InterestPeriod, type OverpaymentMode } from '#domain/loans';
import type { Pence } from '#domain/money';
import { Refusal } from '#server/core/refusal';
import { interestOn, lastAgreedMonth, type Loan, type LoanPhase } from './agreement';
import { readLoanDay, readMonths, readOptionalPence, readRate } from './newLoan';
import type { LoanMonth } from './schedule';

type NewPhase = Omit<LoanPhase, 'id'> & { overpaymentMode: OverpaymentMode };

const MOST_MONTHS = 1200;

/** What the loan is from the day of a refinance on. Fields that the way of refinancing doesn't use are sent all the same. */
export function refinancedPhase(loan: Loan, schedule: readonly LoanMonth[], request: Record<string, unknown>): NewPhase {
  const startDay = readLoanDay(request.refinanceDate);
  const rate = readRate(request.rate);
  const before = monthOfRefinance(loan, schedule, startDay);
  const monthsLeft = lastAgreedMonth(loan) - before.month;
  const phase = { startDay, periods: [{ rate }], overpaymentMode: normaliseOverpaymentMode(request.overpaymentMode) };
  switch (normaliseTermMode(request.termMode)) {
    case 'SAME_MATURITY':
      if (monthsLeft < 1) throw new Refusal('The agreed end has passed. Keep the monthly payment instead.');
      return { ...phase, months: monthsLeft };
    case 'SHORTER_TERM': {
      const months = readMonths(request.duration);
      if (months >= monthsLeft) throw new Refusal(`The new term has to be shorter than the ${monthsLeft} months that are left.`);
      return { ...phase, months };
    }
    case 'KEEP_MONTHLY_PAYMENT': {
      const paymentPence = readOptionalPence(request.monthlyPayment) ?? instalmentFrom(schedule, before.month);
      const months = monthsToClear(before.balance, rate, paymentPence);
      if (months === null) throw new Refusal('This monthly payment would never pay the loan off.');
      if (Number(request.duration) > 0 && months > Number(request.duration))
        throw new Refusal(`With this monthly payment the loan takes ${months} months.`);
      return { ...phase, months, paymentPence };
    }
  }
}

/** The month in which the old terms end. */
function monthOfRefinance({ phases }: Loan, schedule: readonly LoanMonth[], day: Day): LoanMonth {
  if (day <= phases[phases.length - 1].startDay) throw new Refusal('A refinance has to start after the loan and after the last refinance.');
  const month = schedule.find((each) => each.month === monthIndexOfDay(day));
  if (!month || month.balance === 0) throw new Refusal('The loan is paid off by then.');
  return month;
}

/** Nothing is due in the month in which a loan begins. */
function instalmentFrom(schedule: readonly LoanMonth[], from: number): Pence {
  return schedule.find(({ month, instalment }) => month >= from && instalment > 0)?.instalment ?? 0;
}

function monthsToClear(balance: Pence, rate: number, payment: Pence): number | null {
  let left = balance;
  for (let months = 1; months <= MOST_MONTHS; months += 1) {
    const interest = interestOn(left, rate);
    if (payment <= interest) return null;
    left += interest - payment;
    if (left <= 0) return months;
  }
  return null;
}

/** Takes one stage out. Its months go to the one before, or to the next one if it was the first. */
export function withoutStage(periods: readonly InterestPeriod[], index: number): InterestPeriod[] {
  const heir = index === 0 ? 1 : index - 1;
  const length = (periods[heir].length ?? NaN) + (periods[index].length ?? NaN);
  const isOpen = Number.isNaN(length) || Math.max(index, heir) === periods.length - 1;
  const inherited = isOpen ? { rate: periods[heir].rate } : { rate: periods[heir].rate, length };
  return periods.map((period, at) => (at === heir ? inherited : period)).filter((_, at) => at !== index);
}
