/*
 * Supplies the zeroed loan results that `FinancialState.LOANS` starts with: empty schedules, no
 * interest, and an active summary without dates. Both objects are made once, when the module
 * loads, and `emptyLoans` hands out those same references, so a change made in place would show
 * wherever they are held.
 */
import type { LoanComputation, LoanEquityRatio, LoanSummary } from '#domain/loans';

interface LoanMetrics {
  /** In months. */
  REMAINING: number;
  PROJECTED_INTEREST: number;
  LE_RATIO: LoanEquityRatio;
  SUMMARY: LoanSummary;
}

const computed: LoanComputation = {
  schedule: [],
  baselineSchedule: [],
  repaySchedule: [],
  interestRates: [],
  accum: { metrics: { totalOverpayment: 0, totalInterestBaseline: 0, totalInterestActual: 0, interestSaved: 0 } },
  negAmortAlert: {},
  monthsFromStart: 0,
};

const metrics: LoanMetrics = {
  REMAINING: 0,
  PROJECTED_INTEREST: 0,
  LE_RATIO: { balance: 0, principal: 0, loanToValue: 0, loanToEquity: 0 },
  SUMMARY: {
    status: 'active',
    isArchived: false,
    completedDate: null,
    currentOutstandingBalance: 0,
    totalInterestRemaining: 0,
    projectedTotalCost: 0,
    projectedPayoffDate: null,
    contractualEndDate: null,
    currentMonthlyPayment: 0,
    recordedRepaymentTotal: 0,
    interestPaid: 0,
    interestAccruedToDate: 0,
  },
};

/** What the page knows of loans before it has read any. */
export const emptyLoans = { computed, metrics };
