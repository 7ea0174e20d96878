import { EventBus } from '#core/eventBus';
import type { BrokerageConnection, SnapTradeService } from '#core/snapTradeService';

declare module '#core/eventBus' {
  interface Topics {
    /** Null after a failed load. */
    'SnapTrade:Connections': BrokerageConnection[] | null;
  }
}

/** Why there are no holdings to show. */
export type BrokerageState = 'loading' | 'disconnected' | 'unavailable' | 'importing';

export function getBrokerageState(): BrokerageState {
  const tour = EventBus.get('ProductTour:Connections') as { brokerage?: { connections?: BrokerageConnection[] } } | undefined;
  const connections = tour?.brokerage?.connections ?? EventBus.get('SnapTrade:Connections');
  if (connections === null) return 'unavailable';
  if (!Array.isArray(connections)) return 'loading';
  return connections.length > 0 ? 'importing' : 'disconnected';
}

/** Publishes the user's brokerages; a failure leaves the last known ones standing, and gives false. */
export async function loadBrokerageConnections(service: SnapTradeService): Promise<boolean> {
  const reply = await service.getConnections().catch(() => null);
  const connections = reply?.success ? reply.connections : null;
  if (Array.isArray(connections)) EventBus.set('SnapTrade:Connections', connections);
  else if (!Array.isArray(EventBus.get('SnapTrade:Connections'))) EventBus.set('SnapTrade:Connections', null);
  return Array.isArray(connections);
}

export function openConnectedAccounts(): void {
  EventBus.emit('Settings:OpenTab', { tab: 'connected-accounts' });
}
