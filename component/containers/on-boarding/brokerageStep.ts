import { UiElement } from '#core/element';
import { openExternalLink } from '#core/hostBridge';
import { isApprovedPortal, type SnapTradeService } from '#core/snapTradeService';

type Tone = 'neutral' | 'pending' | 'success' | 'error';

function showStatus(tone: Tone, text: string): void {
  UiElement.getId('OB_snapTradeStatus').text(text).dataset('tone', tone);
}

/** The last page: a brokerage can be linked there, or later. */
export class BrokerageStep {
  constructor(private readonly snapTradeService: SnapTradeService) {}

  async connectSnapTrade(): Promise<void> {
    try {
      const { success, portalUrl } = await this.snapTradeService.createPortal();
      if (success !== true || !isApprovedPortal(portalUrl)) throw new Error('The reply leads to no portal.');
      await openExternalLink(portalUrl);
      showStatus('pending', 'Connection pending. Complete the read-only portal in your browser, then check status.');
    } catch {
      showStatus('error', 'The read-only brokerage portal could not be opened.');
    }
  }

  async refreshSnapTradeConnections(): Promise<void> {
    const reply = await this.snapTradeService.getConnections().catch(() => null);
    if (reply?.success !== true || !Array.isArray(reply.connections))
      return showStatus('error', 'Connection status is temporarily unavailable.');
    if (reply.connections.some(({ state }) => state === 'connected'))
      return showStatus('success', 'Brokerage connected with read-only access.');
    if (Number(reply.reserved) > 0) return showStatus('pending', 'The brokerage connection is still pending.');
    showStatus('neutral', 'No brokerage is connected. You can safely skip this step.');
  }
}
