import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { openExternalLink } from '#core/hostBridge';
import { isApprovedPortal, SnapTradeService } from '#core/service/snapTradeService';
import { isTourActive } from '#core/service/tourGate';
import type { BrokerageConnectionsReply, BrokerageOption } from '#domain/brokerages';
import type { SettingsPanel } from '../../settingsTab';
import { showSettingsWarning } from '../../settingsWarning';
import { CardList } from '../cardList';
import { FoldOuts } from '../foldOuts';
import { brokerageConnection } from './brokerageTemplates';
import { BrokerageChoice } from './brokerageChoice';
import { Disconnection } from './disconnection';

type Reply = Partial<BrokerageConnectionsReply> & { success?: boolean };
type PortalRequest = () => Promise<{ success?: boolean; portalUrl?: string; message?: string }>;

const buttonOf = (id: string) => document.getElementById(id) as HTMLButtonElement;

/** The user's brokerages, and one more to connect through the aggregator's portal. */
export class BrokerageSection {
  private readonly service = new SnapTradeService();
  private readonly cards = new CardList('settingsSnapTradeConnections');
  private readonly foldOuts = new FoldOuts('data-snaptrade_settings', 'data-snaptrade_manage_button');
  private readonly disconnection = new Disconnection(this.service, (id) => this.forget(id));
  private readonly choice = new BrokerageChoice(() => {
    const { connections = [], reserved = 0, limit, success } = this.shown;
    return { isLoading: this.loading, isFull: connections.length + reserved >= (limit || 5), isUnavailable: success === false };
  });
  private reply: Reply = { success: false, connections: [] };
  private loading = false;
  private refreshQueued = false;
  private isPortalOpen = false;
  /** Why no brokerage could be chosen. */
  private toldReason = '';

  constructor(private readonly panel: SettingsPanel) {}

  onInit(): void {
    this.disconnection.onInit();
    UiEvents.onClick('#settingsSnapTradeConnect', () => keepFocus(() => this.connect()));
    UiEvents.onClick('#settingsSnapTradeRefresh', () => this.refresh());
    UiEvents.onClick('.snaptradeReconnect', (_event, { dataset }) => this.openPortal(() => this.service.reconnect(dataset.connectionId!)));
    UiEvents.onClick('.snaptradeConnectionManage', (_event, { dataset }) => this.foldOuts.toggle(dataset.connectionId!));
    UiEvents.onClick('.snaptradeDisconnect', (_event, { dataset }) => {
      const connection = this.shown.connections?.find(({ id }) => id === dataset.connectionId);
      if (connection && !this.loading) this.disconnection.ask(connection);
    });
    UiEvents.onClick('.settingsCapitalEdit', (_event, { dataset }) =>
      EventBus.emit('BrokerageCapital:Review', { accountId: dataset.accountId }),
    );
    UiEvents.onClick('.settingsActivityReview', async () => {
      if (await this.panel.leave()) EventBus.emit('BankSync:OpenReview', { activity: 'brokerage' });
    });
    this.choice.onInit();
    EventBus.subscribe('BrokerageCapital:Accounts', () => this.render());
    EventBus.subscribe('ProductTour:Connections', () => {
      this.render();
      this.choice.renderBrokerages();
    });
    EventBus.subscribe('Portfolio:Invalidated', (news) => {
      if (news?.source === 'snaptrade') void keepFocus(() => this.refresh(), 'settingsSnapTradeBrokerage');
    });
  }

  /** One at a time; the last one that was asked for meanwhile comes next. */
  async refresh(): Promise<void> {
    if (isTourActive()) return;
    if (this.loading) {
      this.refreshQueued = true;
      return;
    }
    this.setLoading(true);
    const [connections, brokerages] = await Promise.all([
      this.service.getConnections().catch(() => null),
      this.service.getBrokerages().catch(() => null),
    ]);
    if (!isTourActive()) this.take(connections, brokerages);
    this.setLoading(false);
    if (this.refreshQueued) await this.refresh();
  }

  render(): void {
    const { connections = [], reserved = 0, limit } = this.shown;
    const accounts = EventBus.get('ProductTour:Connections')?.capitalAccounts ?? EventBus.get('BrokerageCapital:Accounts') ?? [];
    this.cards.render(
      connections.map((connection) =>
        brokerageConnection(
          connection,
          accounts.filter(({ connectionId }) => connectionId !== '' && connectionId === connection.id),
          this.foldOuts.isOpen(connection.id),
        ),
      ),
    );
    if (this.shown.success !== false)
      write('settingsSnapTradeSummary', `${connections.length + reserved} of ${limit || 5} connection slots used`);
    this.choice.syncConnectState();
  }

  /** False while a brokerage is being disconnected. */
  close(): boolean {
    this.disconnection.close();
    return !this.disconnection.isBusy;
  }

  private get shown(): Reply {
    return EventBus.get('ProductTour:Connections')?.brokerage ?? this.reply;
  }

  private take(
    connections: Reply | null,
    offer: { success?: boolean; message?: string; brokerages?: readonly BrokerageOption[] } | null,
  ): void {
    const isRead = connections?.success === true && Array.isArray(connections.connections);
    const isOffered = offer?.success === true && Array.isArray(offer.brokerages);
    if (isRead) {
      const status = connections.reserved ? 'A read-only brokerage connection is pending.' : this.describeEnd(connections);
      // Otherwise the button would offer to connect the same one again.
      if (this.isPortalOpen && !status) this.choice.clear();
      this.reply = connections;
      this.isPortalOpen = Boolean(connections.reserved);
      EventBus.set('SnapTrade:Connections', connections.connections!);
      this.showStatus(status, 'pending');
    } else {
      this.reply = { ...this.reply, success: false };
      if (!Array.isArray(EventBus.get('SnapTrade:Connections'))) EventBus.set('SnapTrade:Connections', null);
      this.showStatus('Brokerage connections are temporarily unavailable.', 'error');
    }
    if (isRead && !isOffered) this.showStatus('Brokerage selection is temporarily unavailable.', 'error');
    const reason = (!isOffered && offer?.message) || '';
    if (reason && reason !== this.toldReason) showSettingsWarning('Brokerages Temporarily Unavailable', reason);
    this.toldReason = reason;
    this.choice.offer(isOffered ? offer.brokerages! : []);
    this.render();
  }

  /** What came of a portal that was open until now: a brokerage that was connected speaks for itself. */
  private describeEnd({ connections = [] }: Reply): string {
    const known = new Set(this.reply.connections?.map(({ id }) => id));
    return this.isPortalOpen && connections.every(({ id }) => known.has(id)) ? 'No brokerage was connected.' : '';
  }

  private async connect(): Promise<void> {
    const { slug } = this.choice;
    if (!slug) return this.showStatus('Select a brokerage before connecting.', 'error');
    await this.openPortal(() => this.service.createPortal(slug));
  }

  private async openPortal(request: PortalRequest): Promise<void> {
    if (this.loading) return;
    this.setLoading(true);
    const reply = await request().catch(() => null);
    const isOpen =
      reply?.success === true &&
      isApprovedPortal(reply.portalUrl) &&
      (await openExternalLink(reply.portalUrl).then(
        () => true,
        () => false,
      ));
    this.setLoading(false);
    this.isPortalOpen ||= isOpen;
    if (isOpen) this.showStatus('Connection pending. Return here after completing the read-only portal.', 'pending');
    else this.showStatus((reply?.success === false && reply.message) || 'The read-only connection portal could not be opened.', 'error');
    if (this.refreshQueued) await this.refresh();
  }

  private forget(id: string): void {
    const connections = this.reply.connections?.filter((connection) => connection.id !== id) ?? [];
    this.reply = { ...this.reply, connections };
    EventBus.set('SnapTrade:Connections', connections);
    this.render();
    EventBus.emit('Portfolio:Invalidated', { source: 'snaptrade-disconnect', refreshFinancialSummary: true });
    buttonOf('settingsSnapTradeRefresh').focus();
    void this.refresh();
  }

  private setLoading(isLoading: boolean): void {
    this.loading = isLoading;
    if (isLoading) this.refreshQueued = false;
    buttonOf('settingsSnapTradeRefresh').ariaBusy = String(isLoading);
    this.choice.syncConnectState();
  }

  private showStatus(text: string, tone: 'error' | 'pending'): void {
    write('settingsSnapTradeStatus', text);
    UiElement.getId('settingsSnapTradeStatus').dataset('tone', tone);
  }
}
