import { UiElement } from '#core/elements/element';
import type { LumetoService } from '#core/service/lumetoService';
import type { BrokerageRecord } from '#domain/ledger/entry';
import { brokerageDetailRows, brokeragePurchaseHistory } from '../rows/brokerageDetails';
import { refreshTransactionDetailsHeight } from './transactionDetails';
import { refreshTransactionGroupHeight } from './transactionGroups';

type LoadState = 'loading' | 'loaded';

/** The trade behind a brokerage's row: asked for once, when it is first looked at. */
export class BrokerageTrades {
  readonly #states = new WeakMap<Element, LoadState>();

  constructor(private readonly lumetoService: LumetoService) {}

  toggleBrokerageTradeDetails(toggle: HTMLElement): void {
    const trade = toggle.closest<HTMLElement>('.brokerageTradeDetails');
    const body = trade?.querySelector<HTMLElement>('.brokerageTradeBody');
    if (!trade || !body) return;
    const isOpening = toggle.getAttribute('aria-expanded') !== 'true';
    toggle.setAttribute('aria-expanded', String(isOpening));
    body.setAttribute('aria-hidden', String(!isOpening));
    body.toggleAttribute('inert', !isOpening);
    if (isOpening) void this.loadBrokerageDetails(trade);
    refreshHeights(trade);
  }

  async loadBrokerageDetails(trade: HTMLElement): Promise<void> {
    const holder = trade.querySelector<HTMLElement>('[data-brokerage-details]');
    const id = holder?.dataset.brokerageDetails;
    if (!holder || !id || this.#states.has(holder)) return;
    const status = holder.querySelector('.brokerageDetailStatus');
    this.#states.set(holder, 'loading');
    if (status) status.textContent = 'Loading trade details…';
    const rows = await this.#readTrade(id);
    if (!holder.isConnected) return;
    if (rows) {
      this.#states.set(holder, 'loaded');
      new UiElement(holder).html(brokerageDetailRows(rows));
      showPurchases(trade, rows);
    } else {
      // The next look asks again.
      this.#states.delete(holder);
      if (status) status.textContent = '';
    }
    refreshHeights(trade);
  }

  async #readTrade(id: string): Promise<BrokerageRecord['rows'] | null> {
    try {
      const reply = await this.lumetoService.getBrokerageActivityDetails(id);
      const { success, brokerage } = reply as { success: boolean; brokerage?: Partial<BrokerageRecord> };
      return success && brokerage?.id === id && Array.isArray(brokerage.rows) ? brokerage.rows : null;
    } catch {
      return null;
    }
  }
}

function showPurchases(trade: HTMLElement, rows: BrokerageRecord['rows']): void {
  const holder = trade.querySelector<HTMLElement>('[data-brokerage-purchases]');
  const panel = brokeragePurchaseHistory(rows);
  if (!holder) return;
  new UiElement(holder).html(panel);
  holder.hidden = panel.text === '';
}

/** Turns to the purchase before or after the one shown. */
export function changeBrokeragePurchase(arrow: HTMLElement): void {
  const holder = arrow.closest('[data-brokerage-purchases]');
  const step = Number(arrow.dataset.purchaseStep);
  if (!holder || arrow.getAttribute('aria-disabled') === 'true' || Math.abs(step) !== 1) return;
  const pages = Array.from(holder.querySelectorAll<HTMLElement>('.brokeragePurchasePage'));
  const current = pages.findIndex((page) => !page.hidden);
  const next = current + step;
  if (current < 0 || !pages[next]) return;
  pages[current].hidden = true;
  pages[next].hidden = false;
  const count = holder.querySelector('.brokeragePurchaseCount');
  if (count) count.textContent = `${next + 1} of ${pages.length}`;
  for (const one of holder.querySelectorAll<HTMLElement>('.brokeragePurchaseArrow'))
    one.setAttribute('aria-disabled', String(!pages[next + Number(one.dataset.purchaseStep)]));
  refreshHeights(arrow);
}

function refreshHeights(part: HTMLElement): void {
  refreshTransactionDetailsHeight(part.closest<HTMLElement>('.transactionDropdown'));
  refreshTransactionGroupHeight(part.closest<HTMLElement>('.transactionGroupRow'));
}
