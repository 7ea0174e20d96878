import type { LoansReply, StoredRows } from '../ledger/replies';
import type { NewRow } from './ledgerChanges';
import { form, type RouteTable } from './route';

export const loans = {
  /** Null asks for all loans together. */
  'POST /loans/engine': {
    isQuery: true,
    body: form<{ loanId: string | number | null }>(),
    answers: form<LoansReply>(),
    signedBy: ['loans'],
    keptAs: 'computedLoans',
  },
  'POST /insert/loan/new': { isComing: true },
  'POST /insert/loan/refinance': { isComing: true },
  /** `amount` is all that was paid. */
  'POST /insert/loan/repayments': {
    body: form<NewRow & { loanId: number; overpaymentAmount: number }>(),
    answers: form<StoredRows>(),
  },
  'POST /delete/loan': { isComing: true },
  'POST /delete/loan/refinance': { isComing: true },
  'POST /delete/loan/repayments': { body: form<{ repaymentId: number | null }>() },
} satisfies RouteTable;
