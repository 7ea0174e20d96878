import type { CapitalConfirmationRequest } from '#domain/brokerages';
import { settings } from '#settings';
import { ContractClient } from './contractClient';

/** The second one's portal is for practice. */
const portalHosts: readonly string[] = [settings.snapTradePortalHost, settings.apiHost];

/** Whether an address leads to a connection portal, and nowhere else. */
export function isApprovedPortal(address: unknown): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  const { protocol, host, username, password } = new URL(address);
  return protocol === 'https:' && portalHosts.includes(host) && !username && !password;
}

/** Requests about linked brokerages, which the server reads through an aggregator. */
export class SnapTradeService extends ContractClient {
  getSyncEstimate() {
    return this.ask('GET /api/snaptrade/sync', { query: { view: 'estimate' } });
  }

  getCapital() {
    return this.ask('GET /api/snaptrade/capital');
  }

  confirmCapital(request: CapitalConfirmationRequest) {
    return this.ask('POST /api/snaptrade/capital', { body: request });
  }

  getBrokerages() {
    return this.ask('GET /api/snaptrade/brokerages');
  }

  getConnections() {
    return this.ask('GET /api/snaptrade/connections');
  }

  /** Without a brokerage the user chooses one in the portal. */
  createPortal(slug?: string) {
    return this.ask('POST /api/snaptrade/connections/portal', { body: slug ? { broker: slug } : {} });
  }

  reconnect(connectionId: string) {
    return this.ask('POST /api/snaptrade/connections/{id}/reconnect', { params: { id: connectionId }, body: {} });
  }

  disconnect(connectionId: string) {
    return this.ask('DELETE /api/snaptrade/connections/{id}', { params: { id: connectionId } });
  }
}
