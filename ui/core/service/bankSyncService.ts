import type { BodyOf } from '#domain/api/contract';
import type { BankBrokerageTransferRequest, BankDecision, BankImportRequest, BankReconcileRequest } from '#domain/bankReview';
import type { BrokerageActivityReviewRequest } from '#domain/brokerages';
import { ContractClient } from './contractClient';

interface BankSyncReviewFilters {
  accountId?: string;
  bookingStatus?: string;
  cursor?: string;
  history?: boolean;
  groupSettlements?: boolean;
  importState?: string;
  limit?: number;
}

type OfRecord<Request> = Request & { bankImportId: string };

/** Requests about linked banks, their synced activity and the brokerage's. The data service builds on it. */
export class BankSyncService extends ContractClient {
  /** The region counts until the user has one on the server, during the first set-up. */
  getBankInstitutions(region?: string | null) {
    return this.ask('GET /goCardless/institutions', { query: { region: region ?? undefined } });
  }

  bankConnect(requisition: BodyOf<'POST /goCardless/createRequisition'>) {
    return this.ask('POST /goCardless/createRequisition', { body: requisition });
  }

  cancelRequisition(requisition: BodyOf<'POST /goCardless/cancel'>) {
    return this.ask('POST /goCardless/cancel', { body: requisition });
  }

  revokeConnect(connection: BodyOf<'POST /goCardless/revoke'>) {
    return this.ask('POST /goCardless/revoke', { body: connection });
  }

  getBankSyncStatus({ groupSettlements = false } = {}) {
    return this.send('GET /api/bank-sync/status', { query: { groupSettlements: groupSettlements || undefined }, retryOnRateLimit: true });
  }

  getBankSyncReview(filters: BankSyncReviewFilters = {}) {
    const { accountId, bookingStatus, cursor, history, groupSettlements, importState, limit = 100 } = filters;
    const query = {
      accountId: accountId || undefined,
      bookingStatus: bookingStatus || undefined,
      cursor: cursor || undefined,
      history: history || undefined,
      groupSettlements: groupSettlements || undefined,
      importState: importState || undefined,
      limit,
    };
    return this.send('GET /api/bank-sync/review', { query, retryOnRateLimit: true });
  }

  updateBankSyncAccount(accountId: string, settings: BodyOf<'POST /api/bank-sync/accounts/{accountId}'>) {
    return this.ask('POST /api/bank-sync/accounts/{accountId}', { params: { accountId }, body: settings });
  }

  markBankSyncTransactionsSeen(bankImportIds: string[] = []) {
    return this.ask('POST /api/bank-sync/imports/seen', { body: { bankImportIds } });
  }

  importBankSyncTransaction({ bankImportId: id, ...row }: OfRecord<BankImportRequest>) {
    return this.ask('POST /api/bank-sync/review/{id}/import', { params: { id }, body: row });
  }

  reconcileBankSyncTransaction(id: string, request: BankReconcileRequest) {
    return this.ask('POST /api/bank-sync/review/{id}/reconcile', { params: { id }, body: request });
  }

  ignoreBankSyncTransaction({ bankImportId: id, expectedMatcherToken }: OfRecord<BankDecision>) {
    return this.ask('POST /api/bank-sync/review/{id}/ignore', { params: { id }, body: { expectedMatcherToken } });
  }

  keepBankSyncTransaction({ bankImportId: id, expectedMatcherToken }: OfRecord<BankDecision>) {
    return this.ask('POST /api/bank-sync/review/{id}/keep', { params: { id }, body: { expectedMatcherToken } });
  }

  removeBankSyncTransaction({ bankImportId: id, expectedMatcherToken }: OfRecord<BankDecision>) {
    return this.ask('POST /api/bank-sync/review/{id}/remove', { params: { id }, body: { expectedMatcherToken } });
  }

  restoreBankSyncTransaction({ bankImportId: id, expectedMatcherToken }: OfRecord<BankDecision>) {
    return this.ask('POST /api/bank-sync/review/{id}/restore', { params: { id }, body: { expectedMatcherToken } });
  }

  confirmBankBrokerageTransfer({ bankImportId: id, ...transfer }: OfRecord<BankBrokerageTransferRequest>) {
    const { brokerageAccountId, expectedMatcherToken, rememberMapping, inHand } = transfer;
    const body = { brokerageAccountId, expectedMatcherToken, rememberMapping, inHand };
    return this.ask('POST /api/bank-sync/review/{id}/brokerage-transfer', { params: { id }, body });
  }

  getBankTransactionMappings(accountId: string) {
    return this.ask('GET /api/bank-sync/mappings', { query: { accountId } });
  }

  setBankTransactionMappingStatus(id: string, status: 'active' | 'paused') {
    return this.ask('POST /api/bank-sync/mappings/{id}/status', { params: { id }, body: { status } });
  }

  deleteBankTransactionMapping(id: string) {
    return this.ask('POST /api/bank-sync/mappings/{id}/delete', { params: { id }, body: {} });
  }

  getBrokerageActivity({ cursor = '', history = false } = {}) {
    return this.send('GET /api/snaptrade/activity', { query: { cursor: cursor || undefined, history: history || undefined } });
  }

  getBrokerageActivityDetails(id: string) {
    return this.ask('GET /api/snaptrade/activity/{id}/details', { params: { id } });
  }

  reviewBrokerageActivity(id: string, decision: BrokerageActivityReviewRequest) {
    return this.ask('POST /api/snaptrade/activity/{id}/review', { params: { id }, body: decision });
  }
}
