import { settings } from '#settings';
import { ApiClient, type Answer } from './apiClient';
import { Endpoints } from './endpoints';
import { getRequest, postRequest } from './serviceRequest';

const { LUMETO } = Endpoints;

/** When the brokerage's next figures are due, by the server's clock. Times are date-time texts. */
export interface SyncEstimate {
  status: 'estimated' | 'waiting' | 'unavailable';
  serverTime: string;
  expectedAt?: string | null;
}

/** A brokerage account whose invested money and cash are deducted from the main account. */
export interface CapitalAccount {
  accountId: string;
  connectionId: string;
  label: string;
  currency: string;
  /** Names the state of the account's figures; a confirmation sends it back. */
  fingerprint: string;
  /** False while the server is still checking the account. */
  ready: boolean;
  confirmationRequired: boolean;
  reviewRequired: boolean;
  method: string;
  /** The amount from before a reconnection waits to be restored. */
  reconnectionRequired: boolean;
  source: string;
  amount: string | null;
  appliedAmount: string | null;
  reportedValue: { amount: string; currency: string } | null;
}

export interface CapitalConfirmationRequest {
  accountId: string;
  amount: string;
  currency: string;
  fingerprint: string;
}

export interface BrokerageConnection {
  id: string;
  brokerageName: string;
  brokerageLogoUrl: string;
  connectedAt: string;
  disabled: boolean;
  state: 'connected' | 'attention';
}

export interface BrokerageOption {
  name: string;
  slug: string;
}

export interface BrokerageConnectionsReply {
  connections: BrokerageConnection[];
  /** Places held by connections that are still being made. */
  reserved: number;
  limit: number;
}

export interface PortalReply {
  portalUrl: string;
}

/** Whether an address leads to the aggregator's connection portal, and nowhere else. */
export function isApprovedPortal(address: unknown): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  const { protocol, host, username, password } = new URL(address);
  return protocol === 'https:' && host === settings.snapTradePortalHost && !username && !password;
}

/** Requests about linked brokerages, which the server reads through an aggregator. */
export class SnapTradeService extends ApiClient {
  getSyncEstimate(): Promise<Answer<{ estimate: SyncEstimate }>> {
    return this.read(LUMETO.SNAPTRADE_SYNC, { view: 'estimate' });
  }

  getCapital(): Promise<Answer<{ accounts: CapitalAccount[] }>> {
    return this.read(LUMETO.SNAPTRADE_CAPITAL);
  }

  confirmCapital(request: CapitalConfirmationRequest): Promise<Answer> {
    return this.write(LUMETO.SNAPTRADE_CAPITAL, request);
  }

  getBrokerages(): Promise<Answer<{ brokerages: BrokerageOption[] }>> {
    return this.read(LUMETO.SNAPTRADE_BROKERAGES);
  }

  getConnections(): Promise<Answer<BrokerageConnectionsReply>> {
    return this.read(LUMETO.SNAPTRADE_CONNECTIONS);
  }

  /** Without a brokerage the user chooses one in the portal. */
  createPortal(slug?: string): Promise<Answer<PortalReply>> {
    return this.write(LUMETO.SNAPTRADE_PORTAL, slug ? { broker: slug } : {});
  }

  reconnect(connectionId: string): Promise<Answer<PortalReply>> {
    return this.write(LUMETO.SNAPTRADE_RECONNECT(connectionId));
  }

  disconnect(connectionId: string): Promise<Answer> {
    return this.fetcher(Endpoints.URL(LUMETO.SNAPTRADE_DISCONNECT(connectionId)), { method: 'DELETE' });
  }

  private read<Fields>(path: string, parameters?: Record<string, string>): Promise<Answer<Fields>> {
    const { url, ...options } = getRequest(path, parameters);
    return this.fetcher(url, options);
  }

  private write<Fields>(path: string, body: object = {}): Promise<Answer<Fields>> {
    const { url, ...options } = postRequest(path, body);
    return this.fetcher(url, options);
  }
}
