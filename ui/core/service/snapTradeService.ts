import type {
  BrokerageConnectionsReply,
  BrokerageOption,
  CapitalAccount,
  CapitalConfirmationRequest,
  SyncEstimate,
} from '#domain/brokerages';
import { settings } from '#settings';
import { ApiClient, type Answer } from './apiClient';
import { Endpoints } from './endpoints';
import { getRequest, postRequest } from './serviceRequest';

const { LUMETO } = Endpoints;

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
  createPortal(slug?: string): Promise<Answer<{ portalUrl: string }>> {
    return this.write(LUMETO.SNAPTRADE_PORTAL, slug ? { broker: slug } : {});
  }

  reconnect(connectionId: string): Promise<Answer<{ portalUrl: string }>> {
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
