import { UiElement } from '#core/elements/element';
import { openExternalLink } from '#core/hostBridge';
import { addressOf } from '#core/service/address';
import { isApprovedPortal, type SnapTradeService } from '#core/service/snapTradeService';
import type { BrokerageConnectionsReply } from '#domain/brokerages';
import { leaveEndedSession } from './endedSession';

interface Status {
  tone: 'neutral' | 'pending' | 'success' | 'error';
  text: string;
}

const pending = 'Connection pending. Complete the read-only portal in your browser, then check status.';

function showStatus({ tone, text }: Status): void {
  UiElement.getId('OB_snapTradeStatus').text(text).dataset('tone', tone);
}

function describeConnections(reply: BrokerageConnectionsReply | null): Status {
  if (!reply) return { tone: 'error', text: 'Connection status is temporarily unavailable.' };
  if (reply.connections.some(({ state }) => state === 'connected'))
    return { tone: 'success', text: 'Brokerage connected with read-only access.' };
  if (reply.reserved > 0) return { tone: 'pending', text: 'The brokerage connection is still pending.' };
  return { tone: 'neutral', text: 'No brokerage is connected. You can safely skip this step.' };
}

/** The last page: a brokerage can be linked there, or later. */
export class BrokerageStep {
  private changes: EventSource | null = null;

  constructor(private readonly snapTradeService: SnapTradeService) {}

  async connectSnapTrade(): Promise<void> {
    const reply = await this.snapTradeService.createPortal().catch(() => null);
    if (leaveEndedSession(reply)) return;
    try {
      if (reply?.success !== true || !isApprovedPortal(reply.portalUrl)) throw new Error('The reply leads to no portal.');
      this.watchPortal();
      await openExternalLink(reply.portalUrl);
      showStatus({ tone: 'pending', text: pending });
    } catch {
      const reason = reply?.success === false && reply.message;
      showStatus({ tone: 'error', text: reason || 'The read-only brokerage portal could not be opened.' });
    }
  }

  async refreshSnapTradeConnections(): Promise<void> {
    const connections = await this.readConnections();
    if (!UiElement.hasId('OB_snapTradeStatus')) return;
    showStatus(describeConnections(connections));
    // The portal may have been opened before the wizard was last closed.
    if (connections && connections.reserved > 0) this.watchPortal();
  }

  stopWatching(): void {
    this.changes?.close();
    this.changes = null;
  }

  private async readConnections(): Promise<BrokerageConnectionsReply | null> {
    const reply = await this.snapTradeService.getConnections().catch(() => null);
    return reply?.success === true && Array.isArray(reply.connections) ? (reply as typeof reply & BrokerageConnectionsReply) : null;
  }

  /** What the user decides in the portal shows here by itself. */
  private watchPortal(): void {
    this.stopWatching();
    const changes = new EventSource(addressOf('GET /api/events'), { withCredentials: true });
    this.changes = changes;
    let known = '';
    const look = async () => {
      const reply = await this.readConnections();
      if (this.changes !== changes || !reply) return;
      // A portal that was closed unanswered holds its place for a while: one answer says nothing about the others.
      const standing = `${reply.connections.length} made, ${reply.reserved} open`;
      if (reply.reserved === 0) this.stopWatching();
      if (reply.reserved === 0 || (known && standing !== known)) showStatus(describeConnections(reply));
      known = standing;
    };
    // The stream begins with a snapshot, also when it was lost for a while.
    for (const type of ['resources-snapshot', 'resources-changed']) changes.addEventListener(type, look);
  }
}
