/** Overpayments shorten the loan, or lower what is due each month. */
export type OverpaymentMode = 'REDUCE_TERM' | 'REDUCE_MONTHLY_PAYMENT';

/** What a refinance keeps or changes. */
export type RefinanceTermMode = 'SAME_MATURITY' | 'SHORTER_TERM' | 'KEEP_MONTHLY_PAYMENT';

/** A stage of a loan's interest. */
export interface InterestPeriod {
  /** Yearly, as a fraction. */
  rate: number;
  /** In months; without one the rate stays to the end. */
  length?: number;
}

type LoanStatus = 'active' | 'overdue' | 'upcoming' | 'archived';

/** Days are written "DD/MM/YYYY". */
export interface LoanRecord {
  id: number;
  name: string;
  amount: number;
  /** In months. */
  duration: number;
  startDate: string;
  /** The original agreement. */
  periods: InterestPeriod[];
  /** Oldest first. */
  phases: RefinancePhase[];
  overpaymentMode: OverpaymentMode;
  status: LoanStatus;
  /** A paid-off loan; it has a day of completion and nothing owed. */
  isArchived: boolean;
  completedDate: string | null;
  currentOutstandingBalance: number;
  repaymentCount: number;
  repaidAmount: number;
}

export interface RefinancePhase {
  id: number;
  /** In months. */
  duration: number;
  startDate: string;
  periods: InterestPeriod[];
}

/** POST `/loans/engine`: one loan's figures, or those of all that run. */
export interface LoanFigures {
  computed: LoanComputation;
  LE_ratio: LoanEquityRatio;
  remainingMonths: number;
  projectedInterest: number;
  summary: LoanSummary;
}

export interface LoanComputation {
  /** What was paid, and how it goes on. Without gaps, from the month in which the first loan began. */
  schedule: LoanScheduleEntry[];
  /** As agreed. */
  baselineSchedule: LoanScheduleEntry[];
  /** The months with recorded payments. */
  repaySchedule: RecordedMonth[];
  /** Empty for several loans: their rates don't add up. */
  interestRates: RateStructure[];
  accum: { metrics: LoanAccumMetrics };
  /** Names the loan whose payments won't cover its interest. */
  negAmortAlert: { loan?: string };
  /** From the first month of the schedule to this one. */
  monthsFromStart: number;
}

export interface LoanScheduleEntry {
  /** "YYYY-MM". */
  date: string;
  remainingBalance: number;
  totalPrincipal: number;
  totalInterest: number;
  /** Interest that no payment covered. */
  totalCapitalisedInterest: number;
  totalPayment: number;
  isNegAmort: boolean;
}

export interface RecordedMonth {
  /** "YYYY-MM". */
  date: string;
  name: string;
  totalPayment: number;
  totalInterest: number;
  isNegAmort: boolean;
}

export interface RateStructure {
  startDate: string;
  endDate: string;
  periods: InterestPeriod[];
}

export interface LoanAccumMetrics {
  totalOverpayment: number;
  totalInterestBaseline: number;
  totalInterestActual: number;
  /** Below zero when interest was added. */
  interestSaved: number;
}

export interface LoanEquityRatio {
  balance: number;
  principal: number;
  /** A fraction. */
  loanToValue: number;
  loanToEquity: number;
}

/** Dates begin "YYYY-MM". */
export interface LoanSummary {
  status: LoanStatus;
  isArchived: boolean;
  completedDate: string | null;
  currentOutstandingBalance: number;
  totalInterestRemaining: number;
  projectedTotalCost: number;
  /** Null when the loan doesn't clear on its present path. */
  projectedPayoffDate: string | null;
  contractualEndDate: string | null;
  currentMonthlyPayment: number;
  recordedRepaymentTotal: number;
  interestPaid: number;
  interestAccruedToDate: number;
}

export function normaliseOverpaymentMode(value: unknown): OverpaymentMode {
  return written(value) === 'REDUCE_MONTHLY_PAYMENT' ? 'REDUCE_MONTHLY_PAYMENT' : 'REDUCE_TERM';
}

export function normaliseTermMode(value: unknown): RefinanceTermMode {
  const mode = written(value);
  return mode === 'SHORTER_TERM' || mode === 'KEEP_MONTHLY_PAYMENT' ? mode : 'SAME_MATURITY';
}

const written = (value: unknown): string => (typeof value === 'string' ? value.trim().toUpperCase() : '');

const LENDING =
  /\b(?:loans?|financ\w*|mortgages?|lend\w*|repayments?|kredit\w*|darlehen|hypothe\w+|pr[eé]stamos?|hipotec\w+|prestito|mutuo|lening)\b/i;

/** Whether a payment's text calls it a loan's. */
export const saysLoan = (text: string): boolean => LENDING.test(text);
