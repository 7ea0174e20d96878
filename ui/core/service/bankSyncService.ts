import type { BankAccount } from '#domain/banks';
import { ApiClient, type Answer } from './apiClient';
import { Endpoints } from './endpoints';
import { type ServiceRequest, getRequest, postRequest } from './serviceRequest';

const { LUMETO } = Endpoints;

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

function whenTrue(value: boolean): string | undefined {
  return value ? 'true' : undefined;
}

/** Requests about linked banks, their synced activity and the brokerage's. The data service builds on it. */
export class BankSyncService extends ApiClient {
  protected send<Fields>({ url, ...options }: ServiceRequest): Promise<Answer<Fields>> {
    return this.fetcher<Fields>(url, options);
  }

  /** The region counts until the user has one on the server, during the first set-up. */
  getBankInstitutions(region?: string | null): Promise<Answer> {
    return this.send(getRequest(LUMETO.BANK_INSTITUTIONS, { region: region ?? undefined }));
  }

  bankConnect(requisition: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK, requisition));
  }

  cancelRequisition(requisition: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.CANCEL, requisition));
  }

  revokeConnect(connection: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.REVOKE, connection));
  }

  getBankSyncStatus({ groupSettlements = false } = {}): Promise<Answer<{ accounts: BankAccount[] }>> {
    const request = getRequest(LUMETO.BANK_SYNC_STATUS, { groupSettlements: whenTrue(groupSettlements) });
    return this.send({ ...request, retryOnRateLimit: true });
  }

  getBankSyncReview(filters: BankSyncReviewFilters = {}): Promise<Answer> {
    const { accountId, bookingStatus, cursor, history = false, groupSettlements = false, importState, limit = 100 } = filters;
    const request = getRequest(LUMETO.BANK_SYNC_REVIEW, {
      accountId: accountId || undefined,
      bookingStatus: bookingStatus || undefined,
      cursor: cursor || undefined,
      history: whenTrue(history),
      groupSettlements: whenTrue(groupSettlements),
      importState: importState || undefined,
      limit: String(limit),
    });
    return this.send({ ...request, retryOnRateLimit: true });
  }

  updateBankSyncAccount(accountId: string, settings: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_ACCOUNT(accountId), settings));
  }

  markBankSyncTransactionsSeen(bankImportIds: string[] = []): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_SEEN, { bankImportIds }));
  }

  importBankSyncTransaction({ bankImportId, ...row }: { bankImportId: string; [field: string]: unknown }): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_IMPORT(bankImportId), row));
  }

  reconcileBankSyncTransaction(bankImportId: string, request: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_RECONCILE(bankImportId), request));
  }

  ignoreBankSyncTransaction(bankImportId: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_IGNORE(bankImportId)));
  }

  keepBankSyncTransaction(bankImportId: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_KEEP(bankImportId)));
  }

  removeBankSyncTransaction(bankImportId: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_REMOVE(bankImportId)));
  }

  restoreBankSyncTransaction(bankImportId: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_RESTORE(bankImportId), {}));
  }

  confirmBankBrokerageTransfer({ bankImportId, ...transfer }: BrokerageTransfer): Promise<Answer> {
    const { brokerageAccountId, expectedMatcherToken, rememberMapping } = transfer;
    const body = { brokerageAccountId, expectedMatcherToken, rememberMapping };
    return this.send(postRequest(LUMETO.BANK_SYNC_BROKERAGE_TRANSFER(bankImportId), body));
  }

  getBankTransactionMappings(accountId: string): Promise<Answer> {
    return this.fetcher(Endpoints.URL(`${LUMETO.BANK_SYNC_MAPPINGS}?accountId=${encodeURIComponent(accountId)}`));
  }

  setBankTransactionMappingStatus(mappingId: string, status: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_MAPPING_STATUS(mappingId), { status }));
  }

  deleteBankTransactionMapping(mappingId: string): Promise<Answer> {
    return this.send(postRequest(LUMETO.BANK_SYNC_MAPPING_DELETE(mappingId), {}));
  }

  getBrokerageActivity({ cursor = '', history = false } = {}): Promise<Answer> {
    const { url } = getRequest(LUMETO.BROKERAGE_ACTIVITY, { cursor: cursor || undefined, history: whenTrue(history) });
    return this.fetcher(url);
  }

  getBrokerageActivityDetails(activityId: string): Promise<Answer> {
    return this.fetcher(Endpoints.URL(LUMETO.BROKERAGE_ACTIVITY_DETAILS(activityId)));
  }

  reviewBrokerageActivity(activityId: string, decision: object): Promise<Answer> {
    return this.send(postRequest(LUMETO.BROKERAGE_ACTIVITY_REVIEW(activityId), decision));
  }
}
