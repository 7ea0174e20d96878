import type { LoansReply, StoredRows } from '../ledger/replies';
import type { InterestPeriod, OverpaymentMode, RefinanceTermMode } from '../loans';
import type { NewRow } from './ledgerChanges';
import { form, type RouteTable } from './route';

/** Amounts are numbers, rates fractions, and days "DD/MM/YYYY" or "YYYY-MM-DD". */
interface NewLoan {
  name: string;
  amount: number;
  /** In months. */
  duration: number;
  deposit: number;
  startDate: string;
  periods: InterestPeriod[];
  overpaymentMode: OverpaymentMode;
}

interface Refinance {
  id: number;
  rate?: number;
  refinanceDate?: string;
  termMode?: RefinanceTermMode;
  duration?: number;
  monthlyPayment?: number;
  overpaymentMode?: OverpaymentMode;
  /** The newest refinance that the user saw; null for the original agreement. */
  seenPhaseId?: number | null;
}

interface RemovedStage {
  /** Counted from 0. */
  periodIndex?: number;
  /** The stage as the user saw it. */
  period?: InterestPeriod;
}

export const loans = {
  /** Null asks for all loans together. */
  'POST /loans/engine': {
    isQuery: true,
    body: form<{ loanId: string | number | null }>(),
    answers: form<LoansReply>(),
    signedBy: ['loans'],
    keptAs: 'computedLoans',
  },
  'POST /insert/loan/new': { body: form<NewLoan>(), answers: form<{ loan: { id: number } }>() },
  /** A refinance, or the removal of a stage of the original agreement. */
  'POST /insert/loan/refinance': { body: form<Refinance & RemovedStage>() },
  /** `amount` is all that was paid. */
  'POST /insert/loan/repayments': {
    body: form<NewRow & { loanId: number; overpaymentAmount: number }>(),
    answers: form<StoredRows>(),
  },
  /** With its payments; `repaidAmount` is what the user was told that returns. */
  'POST /delete/loan': { body: form<{ loanId: number; repaidAmount?: number }>() },
  'POST /delete/loan/refinance': { body: form<{ id: number; phaseId: number }>() },
  'POST /delete/loan/repayments': { body: form<{ repaymentId: number | null }>() },
} satisfies RouteTable;
