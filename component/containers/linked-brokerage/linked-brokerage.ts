import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import { SnapTradeService } from '#core/service/snapTradeService';
import { askAboutOpening } from './askAboutOpening';
import { CapitalConfirmation } from './capitalConfirmation';

/** Looks after what is deducted from the main account for linked brokerages. The settings page lists them. */
export class LinkedBrokerage extends Container {
  static override readonly containerId = 'LinkedBrokerage';

  private readonly capital = new CapitalConfirmation(new SnapTradeService());
  private readonly subscriptions: Remover[];

  constructor(host: HTMLElement) {
    super(host);
    this.subscriptions = [
      EventBus.batchSubscribe(['Portfolio:Change', 'Financial:ServerSummaryUpdated'], () => this.capital.check()),
      // What the brokerages report moves the amounts as well, and savings may have come to a bank.
      EventBus.batchSubscribe(['SnapTrade:Connections', 'Realtime:BanksChanged'], () => this.capital.load()),
      EventBus.subscribe('BrokerageCapital:AtOpening', () => void askAboutOpening()),
      EventBus.subscribe('BrokerageCapital:Read', () => this.capital.load()),
      EventBus.subscribe('BrokerageCapital:Review', ({ accountId }) => this.capital.load({ interactive: true, accountId })),
    ];
  }

  override onInit(): void {
    this.capital.init();
    if (EventBus.get('SnapTrade:Connections') !== undefined) void this.capital.load();
  }

  override onDestroy(): void {
    for (const unsubscribe of this.subscriptions) unsubscribe();
  }
}
