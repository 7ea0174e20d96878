import { addMonths, formatDay, formatIsoDay, monthIndexOfDay, parseDay, type Day } from '#domain/dates';
import type { LoanEquityRatio, LoanFigures, LoanRecord, RateStructure } from '#domain/loans';
import { fromPence, sumOf, toPence, type Pence } from '#domain/money';
import { lastAgreedMonth, type Loan } from './agreement';
import { beginningOf } from './beginning';
import { addUpMonths, isNegAmort, monthKey } from './months';
import { loanPlan, loanSchedule, runningMonth, type LoanMonth, type LoanPaymentRecord } from './schedule';
import { loanState } from './state';

/** A loan with all that is known of it. */
interface KnownLoan {
  loan: Loan;
  state: LoanRecord;
  schedule: readonly LoanMonth[];
  plan: readonly LoanMonth[];
  /** Of the last agreed instalment. */
  lastMonth: number;
  /** Whose instalment comes next, or has come. */
  now: number;
}

export function knowLoan(loan: Loan, payments: readonly LoanPaymentRecord[], today: Day): KnownLoan {
  const schedule = loanSchedule(loan, payments, today);
  const state = loanState(loan, payments, today, schedule);
  const beginning = beginningOf(loan, payments);
  const [lastMonth, now] = [lastAgreedMonth(beginning.loan), runningMonth(beginning, payments, today)];
  return { loan, state, schedule, plan: loanPlan(loan, payments), lastMonth, now };
}

/** The loans that count together: upcoming and finished ones have analytics of their own. */
export const isRunning = ({ state: { status } }: KnownLoan): boolean => status === 'active' || status === 'overdue';

export function loanFigures(loans: readonly KnownLoan[], today: Day): LoanFigures {
  const now = monthIndexOfDay(today);
  const start = Math.min(now, ...loans.map(({ schedule }) => schedule[0].month));
  const total = (amountOf: (month: LoanMonth) => Pence, isMeant = (_month: LoanMonth): boolean => true): Pence =>
    sumOf(loans.flatMap(({ schedule }) => schedule.filter(isMeant).map(amountOf)));
  const hasCome = (month: LoanMonth): boolean => month.hasCome;
  const accrued = total(({ interest }) => interest, hasCome);
  const remaining = total(({ interest }) => interest) - accrued;
  const planned = sumOf(loans.map(({ plan }) => interestOf(plan)));
  const isArchived = loans.length === 1 && loans[0].state.isArchived;
  const completedDay = parseDay(loans.length === 1 && loans[0].state.completedDate);
  return {
    computed: {
      schedule: loans.length === 0 ? [] : addUpMonths(loans.map(({ schedule }) => schedule)),
      baselineSchedule: loans.length === 0 ? [] : addUpMonths(loans.map(({ plan }) => plan)),
      repaySchedule: loans.flatMap(({ loan, schedule }) =>
        schedule
          .filter(({ recorded }) => recorded > 0)
          .map((month) => ({
            date: monthKey(month.month),
            name: loan.name,
            totalPayment: fromPence(month.recorded),
            totalInterest: fromPence(month.interest),
            isNegAmort: isNegAmort(month),
          })),
      ),
      interestRates: loans.length === 1 ? rateStructures(loans[0].loan) : [],
      accum: {
        metrics: {
          totalOverpayment: fromPence(total(({ overpaid }) => overpaid)),
          totalInterestBaseline: fromPence(planned),
          totalInterestActual: fromPence(accrued + remaining),
          interestSaved: fromPence(sumOf(loans.map(interestSavedBy))),
        },
      },
      negAmortAlert: alertFor(loans),
      monthsFromStart: now - start,
    },
    LE_ratio: equityRatio(loans),
    remainingMonths: Math.max(0, ...loans.map(({ schedule, now: current }) => schedule.filter((month) => isToPay(month, current)).length)),
    projectedInterest: fromPence(remaining),
    summary: {
      status: loans.length === 1 ? loans[0].state.status : 'active',
      isArchived,
      completedDate: completedDay === null ? null : formatIsoDay(completedDay),
      currentOutstandingBalance: fromPence(sumOf(loans.map(owedOf))),
      totalInterestRemaining: fromPence(remaining),
      projectedTotalCost: fromPence(total(({ paid }) => paid)),
      projectedPayoffDate: payoffOf(loans),
      contractualEndDate: loans.length === 0 ? null : monthKey(Math.max(...loans.map(({ lastMonth }) => lastMonth))),
      currentMonthlyPayment: fromPence(sumOf(loans.map((loan) => instalmentOf(loan, today)))),
      recordedRepaymentTotal: fromPence(sumOf(loans.map(({ state }) => toPence(state.repaidAmount)))),
      interestPaid: fromPence(isArchived ? accrued : accrued - total(capitalisedOf, hasCome)),
      interestAccruedToDate: fromPence(accrued),
    },
  };
}

const interestOf = (months: readonly LoanMonth[]): Pence => sumOf(months.map(({ interest }) => interest));

/** Lenders round an instalment to the nearest penny, the plan rounds it up: who pays as agreed has neither saved nor added anything. */
function interestSavedBy({ plan, schedule }: KnownLoan): Pence {
  const isAsAgreed =
    plan.length === schedule.length && schedule.slice(0, -1).every(({ paid }, index) => Math.abs(paid - plan[index].paid) <= 1);
  return isAsAgreed ? 0 : interestOf(plan) - interestOf(schedule);
}

const owedOf = ({ state }: KnownLoan): Pence => toPence(state.currentOutstandingBalance);

const capitalisedOf = ({ interest, paid }: LoanMonth): Pence => Math.max(0, interest - paid);

/** This month counts while its instalment is still expected. */
const isToPay = ({ month, recorded, paid, due }: LoanMonth, now: number): boolean =>
  due > 0 && (month > now || (month === now && paid > recorded));

/** After a refinance the new one, though it is due from the next month on. The last one is what is left. */
function instalmentOf({ loan, state, schedule, now }: KnownLoan, today: Day): Pence {
  if (state.isArchived) return 0;
  const isRefinanced = loan.phases.slice(1).some(({ startDay }) => monthIndexOfDay(startDay) === now && startDay <= today);
  const from = isRefinanced ? now + 1 : now;
  const current = schedule.find(({ month, instalment }) => month >= from && instalment > 0) ?? schedule[schedule.length - 1];
  return current.balance === 0 ? current.due : current.instalment;
}

/** Null as soon as one of the loans never clears. */
function payoffOf(loans: readonly KnownLoan[]): string | null {
  const ends = loans.map(({ schedule }) => schedule[schedule.length - 1]);
  return ends.length === 0 || ends.some(({ balance }) => balance > 0)
    ? null
    : monthKey(Math.max(...ends.map(({ month, late }) => (late > 0 ? month + 1 : month))));
}

function alertFor(loans: readonly KnownLoan[]): { loan?: string } {
  const sinking = loans.find(({ schedule, now }) =>
    schedule.some((month) => month.month >= now && month.recorded === 0 && isNegAmort(month)),
  );
  return sinking ? { loan: sinking.loan.name } : {};
}

function equityRatio(loans: readonly KnownLoan[]): LoanEquityRatio {
  const balance = sumOf(loans.map(owedOf));
  const principal = sumOf(loans.map(({ loan }) => loan.pence));
  const value = principal + sumOf(loans.map(({ loan }) => loan.depositPence));
  return {
    balance: fromPence(balance),
    principal: fromPence(principal),
    loanToValue: value > 0 ? balance / value : 0,
    loanToEquity: value > balance ? balance / (value - balance) : 0,
  };
}

/** Each refinance ends what was agreed before. */
function rateStructures({ phases }: Loan): RateStructure[] {
  return phases.map(({ startDay, months, periods }, index) => ({
    startDate: formatDay(startDay),
    endDate: formatDay(phases[index + 1]?.startDay ?? addMonths(startDay, months)),
    periods,
  }));
}
