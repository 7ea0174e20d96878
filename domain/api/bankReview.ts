import { form, type RouteTable } from './route';

interface ReviewFilters {
  accountId?: string;
  bookingStatus?: string;
  cursor?: string;
  history?: true;
  groupSettlements?: true;
  importState?: string;
  limit: number;
}

/** What banks report, and how it becomes the ledger. */
export const bankReview = {
  'GET /api/bank-sync/review': { isComing: true, query: form<ReviewFilters>() },
  'POST /api/bank-sync/review/{id}/import': { isComing: true },
  'POST /api/bank-sync/review/{id}/reconcile': { isComing: true },
  'POST /api/bank-sync/review/{id}/ignore': { isComing: true },
  'POST /api/bank-sync/review/{id}/keep': { isComing: true },
  'POST /api/bank-sync/review/{id}/remove': { isComing: true },
  'POST /api/bank-sync/review/{id}/restore': { isComing: true },
  'POST /api/bank-sync/review/{id}/brokerage-transfer': { isComing: true },
  'POST /api/bank-sync/imports/seen': { body: form<{ bankImportIds: string[] }>() },

  'GET /api/bank-sync/mappings': { isComing: true, query: form<{ accountId: string }>() },
  'POST /api/bank-sync/mappings/{id}/status': { isComing: true },
  'POST /api/bank-sync/mappings/{id}/delete': { isComing: true },
} satisfies RouteTable;
