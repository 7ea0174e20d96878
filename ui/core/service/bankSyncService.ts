import type { BodyOf } from '#domain/api/contract';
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

interface BrokerageTransfer {
  bankImportId: string;
  brokerageAccountId: string;
  expectedMatcherToken: string;
  rememberMapping: boolean;
}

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

  importBankSyncTransaction({ bankImportId: id, ...row }: { bankImportId: string; [field: string]: unknown }) {
    return this.ask('POST /api/bank-sync/review/{id}/import', { params: { id }, body: row });
  }

  reconcileBankSyncTransaction(id: string, request: object) {
    return this.ask('POST /api/bank-sync/review/{id}/reconcile', { params: { id }, body: request });
  }

  ignoreBankSyncTransaction(id: string) {
    return this.ask('POST /api/bank-sync/review/{id}/ignore', { params: { id } });
  }

  keepBankSyncTransaction(id: string) {
    return this.ask('POST /api/bank-sync/review/{id}/keep', { params: { id } });
  }

  removeBankSyncTransaction(id: string) {
    return this.ask('POST /api/bank-sync/review/{id}/remove', { params: { id } });
  }

  restoreBankSyncTransaction(id: string) {
    return this.ask('POST /api/bank-sync/review/{id}/restore', { params: { id }, body: {} });
  }

  confirmBankBrokerageTransfer({ bankImportId: id, ...transfer }: BrokerageTransfer) {
    const { brokerageAccountId, expectedMatcherToken, rememberMapping } = transfer;
    const body = { brokerageAccountId, expectedMatcherToken, rememberMapping };
    return this.ask('POST /api/bank-sync/review/{id}/brokerage-transfer', { params: { id }, body });
  }

  getBankTransactionMappings(accountId: string) {
    return this.ask('GET /api/bank-sync/mappings', { query: { accountId } });
  }

  setBankTransactionMappingStatus(id: string, status: string) {
    return this.ask('POST /api/bank-sync/mappings/{id}/status', { params: { id }, body: { status } });
  }

  deleteBankTransactionMapping(id: string) {
    return this.ask('POST /api/bank-sync/mappings/{id}/delete', { params: { id }, body: {} });
  }

  getBrokerageActivity({ cursor = '', history = false } = {}) {
    return this.ask('GET /api/snaptrade/activity', { query: { cursor: cursor || undefined, history: history || undefined } });
  }

  getBrokerageActivityDetails(id: string) {
    return this.ask('GET /api/snaptrade/activity/{id}/details', { params: { id } });
  }

  reviewBrokerageActivity(id: string, decision: object) {
    return this.ask('POST /api/snaptrade/activity/{id}/review', { params: { id }, body: decision });
  }
}
