import '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { html, optionMarkup } from '#core/markup';
import type { BrokerageOption } from '#domain/brokerages';

const selectId = 'settingsSnapTradeBrokerage';
const selectOf = () => UiElement.getId<HTMLElementTagNameMap['custom-select']>(selectId);

/** What keeps a brokerage from being connected right now. */
interface Obstacles {
  isLoading: boolean;
  isFull: boolean;
  isUnavailable: boolean;
}

/** The brokerage to connect next. */
export class BrokerageChoice {
  private brokerages: readonly BrokerageOption[] = [];

  constructor(private readonly findObstacles: () => Obstacles) {}

  get slug(): string {
    return String(selectOf().value() ?? '');
  }

  onInit(): void {
    document.getElementById(selectId)?.addEventListener('change', () => this.syncConnectState());
  }

  clear(): void {
    selectOf().value('');
  }

  offer(brokerages: readonly BrokerageOption[]): void {
    this.brokerages = brokerages;
    this.renderBrokerages();
  }

  renderBrokerages(): void {
    const offered = (EventBus.get('ProductTour:Connections')?.brokerages ?? this.brokerages)
      .map(({ name, slug }) => ({ label: String(name ?? '').trim(), value: String(slug ?? '').trim() }))
      .filter(({ label, value }) => label && value);
    const select = selectOf();
    const chosen = offered.find(({ value }) => value === select.value())?.value;
    const placeholder = offered.length > 0 ? 'Select a Brokerage' : 'No Brokerages Available';
    select.value('').html(html`<option disabled selected data-remove="true">${placeholder}</option>${offered.map(optionMarkup)}`);
    select.el?.parseOptions();
    if (chosen) select.value(chosen);
    this.syncConnectState();
  }

  syncConnectState(): void {
    const { isLoading, isFull, isUnavailable } = this.findObstacles();
    const select = selectOf().el;
    const button = document.getElementById('settingsSnapTradeConnect') as HTMLButtonElement | null;
    if (!select || !button) return;
    select.disabled = isLoading || isFull || select.visibleOptionCount === 0;
    button.disabled = select.disabled || isUnavailable || !select.value;
    button.textContent = isFull ? 'Limit Reached' : 'Connect Brokerage';
  }
}
