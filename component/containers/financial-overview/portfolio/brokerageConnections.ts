import { EventBus } from '#core/eventBus';
import { openExternalLink } from '#core/hostBridge';
import { isApprovedPortal, SnapTradeService } from '#core/service/snapTradeService';
import type { BankAccount } from '#domain/banks';
import type { BrokerageConnection, BrokerageConnectionsReply, BrokerageOption, CapitalAccount } from '#domain/brokerages';

declare module '#core/eventBus' {
  interface Topics {
    /** Null after a failed load. */
    'SnapTrade:Connections': BrokerageConnection[] | null;
    /** The tour's own connections while it shows them. */
    'ProductTour:Connections': TourConnections | null;
  }
}

export interface TourConnections {
  bankAccounts?: BankAccount[];
  brokerage?: Partial<BrokerageConnectionsReply> & { success?: boolean };
  brokerages?: BrokerageOption[];
  capitalAccounts?: CapitalAccount[];
}

/** Why there are no holdings to show. */
export type BrokerageState = 'loading' | 'disconnected' | 'unavailable' | 'importing';

export function getBrokerageState(): BrokerageState {
  const tour = EventBus.get('ProductTour:Connections');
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

let isPortalOpening = false;

/** Leads straight to the portal, where the user chooses a brokerage. The server tells what came of it. */
export async function connectBrokerage(): Promise<void> {
  if (isPortalOpening) return;
  isPortalOpening = true;
  const reply = await new SnapTradeService().createPortal().catch(() => null);
  const isOpen =
    isApprovedPortal(reply?.portalUrl) &&
    (await openExternalLink(reply.portalUrl).then(
      () => true,
      () => false,
    ));
  isPortalOpening = false;
  if (isOpen) return;
  EventBus.emit('Notification:Show', {
    eyebrow: 'Brokerage',
    title: 'No brokerage was connected',
    message: reply?.message || 'The read-only connection portal could not be opened.',
    tone: 'warning',
  });
}
