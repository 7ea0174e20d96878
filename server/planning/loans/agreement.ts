import { monthIndexOfDay, type Day } from '#domain/dates';
import type { InterestPeriod, OverpaymentMode } from '#domain/loans';
import type { Pence } from '#domain/money';

export interface Loan {
  id: number;
  name: string;
  pence: Pence;
  depositPence: Pence;
  overpaymentMode: OverpaymentMode;
  /** Oldest first; never empty. The first is the original agreement, the others are refinances. */
  phases: LoanPhase[];
  /**
   * The first month whose payment was entered while it ran: from then on a month without payments was not paid, also
   * once that payment is deleted. It counts as long as there is a regular payment at all.
   */
  recordedFrom?: number | null;
  /** When the user entered it; unknown of old ones. */
  enteredDay?: Day | null;
  /** By how much its instalments come later than from the month after the start on, as its first payment tells. */
  monthsLater?: number;
}

export interface LoanPhase {
  id: number;
  startDay: Day;
  /** Months from the start of the phase to the end of the loan. */
  months: number;
  periods: InterestPeriod[];
  /** Agreed on instead of worked out from the term. */
  paymentPence?: Pence | null;
  /** Since this refinance; without one the loan's own stays. */
  overpaymentMode?: OverpaymentMode | null;
}

export interface Terms {
  /** Changes with every stage and refinance. */
  key: string;
  rate: number;
  /** Counts this month, and is 0 after the agreed end. */
  monthsLeft: number;
  /** Agreed on in a refinance. */
  payment: Pence | null;
  overpaymentMode: OverpaymentMode;
}

/** What holds in a month. A refinance is settled in its own month, so its first instalment is due in the next one. */
export function termsOf(loan: Loan, month: number): Terms {
  const phase = Math.max(
    0,
    loan.phases.findLastIndex(({ startDay }) => monthIndexOfDay(startDay) < month),
  );
  const { startDay, months, periods, paymentPence } = loan.phases[phase];
  const passed = month - monthIndexOfDay(startDay) - 1;
  let end = 0;
  const stage = periods.findIndex(({ length }) => (end += length ?? Number.POSITIVE_INFINITY) > passed);
  const current = stage < 0 ? periods.length - 1 : stage;
  return {
    key: `${phase}/${current}`,
    rate: periods[current].rate,
    monthsLeft: Math.max(0, months + (phase === 0 ? (loan.monthsLater ?? 0) : 0) - passed),
    payment: paymentPence ?? null,
    overpaymentMode: overpaymentModeOf(loan, phase),
  };
}

export function overpaymentModeOf({ overpaymentMode, phases }: Loan, phase = phases.length - 1): OverpaymentMode {
  return phases.slice(0, phase + 1).findLast((each) => each.overpaymentMode)?.overpaymentMode ?? overpaymentMode;
}

/** The month of the last agreed instalment. */
export function lastAgreedMonth({ phases, monthsLater = 0 }: Loan): number {
  const { startDay, months } = phases[phases.length - 1];
  return monthIndexOfDay(startDay) + months + (phases.length === 1 ? monthsLater : 0);
}

/** The level payment that clears a balance in so many months. */
export function instalment(balance: Pence, rate: number, months: number): Pence {
  const monthly = rate / 12;
  const left = Math.max(1, months);
  return monthly === 0 ? Math.ceil(balance / left) : Math.ceil((balance * monthly) / (1 - (1 + monthly) ** -left));
}

export const interestOn = (balance: Pence, rate: number): Pence => Math.round((balance * rate) / 12);

export const interestOfDays = (balance: Pence, rate: number, days: number): Pence => Math.round((balance * rate * Math.max(0, days)) / 365);
