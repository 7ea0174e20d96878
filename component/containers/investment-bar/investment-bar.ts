import { connectBrokerage, getBrokerageState } from '#containers/financial-overview/portfolio/brokerageConnections';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { html } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { holdingRows } from './holdingRow';
import { InvestmentTemplates } from './investmentTemplates';
import { restWhileUnattended } from './restingLights';
import { WindowControls } from './windowControls';
import { WindowDragging } from './windowDragging';

/** The window's title bar, which carries the ticker of the user's holdings. */
export class InvestmentBar extends Container {
  static override readonly containerId = 'InvestmentBar';

  private dragging: WindowDragging | null = null;
  private controls: WindowControls | null = null;
  private readonly endings: (() => void)[] = [];

  override async onInit(): Promise<void> {
    this.dragging = new WindowDragging(document.getElementById('topBar')!);
    this.controls = new WindowControls(this.dragging);
    UiElement.redirectScroll('investments');
    UiEvents.onClick('#openDocs', () => EventBus.emit('Docs:Open', { docsKey: 'documentationIntro' }));
    UiEvents.onClick('[data-brokerage-state="disconnected"]', connectBrokerage);
    this.endings.push(
      restWhileUnattended(document.getElementById('investmentHoldings')!),
      EventBus.batchSubscribe(
        ['Interface:Changed', 'Portfolio:Change', 'Portfolio:SessionChange', 'SnapTrade:Connections', 'ProductTour:Connections'],
        () => this.extractDataUpdateUi(),
      ),
    );
    await this.controls.show();
  }

  override afterInit(): void {
    this.controls?.watch();
    this.extractDataUpdateUi();
  }

  override onDestroy(): void {
    for (const end of this.endings) end();
    this.controls?.destroy();
    this.dragging?.destroy();
  }

  extractDataUpdateUi(): void {
    const list = document.getElementById('investmentHoldings');
    if (!list) return;
    // The bar stands before the first set-up has switched the ticker on.
    document.getElementById('investments')!.hidden = !UserState.INTERFACE.INVESTMENT_HEAD;
    if (!UserState.INTERFACE.INVESTMENT_HEAD) return;
    const holdings = FinancialState.INVESTMENT.PORTFOLIO;
    if (holdings.length > 0) {
      try {
        write(list, html`${holdingRows(holdings).map(InvestmentTemplates.equities)}`);
      } catch (error) {
        console.warn('Rate Limited.', error);
      }
      return;
    }
    write(list, InvestmentTemplates.noEquities(getBrokerageState()));
  }
}
