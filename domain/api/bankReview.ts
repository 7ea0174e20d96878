import type { BankReviewRow } from '../bankRecords';
import type {
  BankBrokerageTransferRequest,
  BankDecision,
  BankImportRequest,
  BankImportResult,
  BankMappingsReply,
  BankReconcileRequest,
  BankReconcileResult,
  MappingOutcome,
  ReviewUpdate,
} from '../bankReview';
import { form, type RouteTable } from './route';

interface ReviewFilters {
  accountId?: string;
  bookingStatus?: string;
  cursor?: string;
  history?: true;
  groupSettlements?: true;
  importState?: string;
  /** Up to 500. */
  limit: number;
}

interface Outcome {
  reviewUpdate: ReviewUpdate;
}

/** What banks report, and how it becomes the ledger. */
export const bankReview = {
  /** Newest booking first; `nextCursor` is empty at the end. */
  'GET /api/bank-sync/review': {
    query: form<ReviewFilters>(),
    answers: form<{ transactions: BankReviewRow[]; nextCursor: string }>(),
  },
  'POST /api/bank-sync/review/{id}/import': { body: form<BankImportRequest>(), answers: form<BankImportResult & Outcome>() },
  'POST /api/bank-sync/review/{id}/reconcile': { body: form<BankReconcileRequest>(), answers: form<BankReconcileResult>() },
  'POST /api/bank-sync/review/{id}/ignore': { body: form<BankDecision>(), answers: form<Outcome>() },
  'POST /api/bank-sync/review/{id}/keep': { body: form<BankDecision>(), answers: form<Outcome>() },
  'POST /api/bank-sync/review/{id}/remove': { body: form<BankDecision>(), answers: form<Outcome>() },
  'POST /api/bank-sync/review/{id}/restore': { body: form<BankDecision>(), answers: form<Outcome>() },
  'POST /api/bank-sync/review/{id}/brokerage-transfer': {
    body: form<BankBrokerageTransferRequest>(),
    /** `left` is how many other payments of that payee have left the ledger. */
    answers: form<{ mapping: MappingOutcome; left: number } & Outcome>(),
  },
  'POST /api/bank-sync/imports/seen': { body: form<{ bankImportIds: string[] }>() },

  'GET /api/bank-sync/mappings': { query: form<{ accountId: string }>(), answers: form<BankMappingsReply>() },
  'POST /api/bank-sync/mappings/{id}/status': {
    body: form<{ status: 'active' | 'paused' }>(),
    answers: form<BankMappingsReply>(),
  },
  'POST /api/bank-sync/mappings/{id}/delete': { body: form<object>(), answers: form<BankMappingsReply>() },
} satisfies RouteTable;
