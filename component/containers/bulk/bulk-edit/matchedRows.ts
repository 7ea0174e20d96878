import { creditCardIcon, merchantIcons } from '#containers/transaction/rows/icons';
import { formatCount, formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { refreshVirtualList, renderVirtualList, VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { html, type Markup } from '#core/markup';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import { cardOf } from './selection';

const listId = 'BULK_EDIT_SELECTION';

/** The rows that a rule means, one by one for whoever wants to see them. */
export class MatchedRows {
  #entries: readonly LedgerEntry[] = [];
  #isOpen = false;

  show(entries: readonly LedgerEntry[]): void {
    this.#entries = entries;
    if (entries.length === 0) this.#isOpen = false;
    this.#render();
  }

  toggle(isOpen = !this.#isOpen): void {
    this.#isOpen = isOpen && this.#entries.length > 0;
    this.#render();
  }

  #render(): void {
    const { length } = this.#entries;
    const toggle = document.getElementById('bulkEditSelectionListToggle') as HTMLButtonElement;
    toggle.disabled = length === 0;
    toggle.ariaExpanded = String(this.#isOpen);
    const verb = this.#isOpen ? 'Hide' : 'View';
    toggle.querySelector('span')!.textContent = length > 0 ? `${verb} matched rows (${formatCount(length)})` : 'View matched rows';
    UiElement.getId('bulkEditSelectionListSummary').text(summaryOf(length));

    const panel = document.getElementById('bulkEditSelectionListPanel')!;
    panel.hidden = !this.#isOpen;
    panel.ariaHidden = String(!this.#isOpen);
    const entries = this.#entries;
    VirtualListRegistry.ROW[listId] = { length, markup: (index) => selectionListRow(entries[index]).text };
    if (this.#isOpen) renderVirtualList(listId, 'bulkEditSelectionListScroll', 'bulkEditSelectionListContent');
    else refreshVirtualList(listId);
  }
}

function summaryOf(count: number): string {
  if (count === 0) return 'Review the transactions currently selected by this rule.';
  return `Review the ${formatCount(count)} ${count === 1 ? 'transaction' : 'transactions'} currently selected by this rule.`;
}

export function selectionListRow(entry: LedgerEntry): Markup {
  const name = entry.name.trim() || 'Unknown transaction';
  const details = [
    ['Category', entry.category.trim() || 'Uncategorised'],
    ['Card', cardOf(entry) || 'No card'],
  ];
  const region = entry.region?.trim() || 'No region';
  const date = entry.dpa ? `${entry.date} · ${entry.dpa.installments} instalments` : entry.date || 'Unknown date';
  const sign = kindRules[entry.ledger].sign(entry) > 0 ? '+' : '-';
  return html`<div class="bulkEditRow bulkEditGrid">
    <div class="bulkEditRowName">${entry.ledger === 'CreditRepay' ? creditCardIcon(cardOf(entry)) : merchantIcons(name, '', entry.region)}<div class="truncate"><p class="truncate" title="${name}">${name}</p><p class="caption truncate">${date}</p></div></div>
    ${details.map(([label, value]) => html`<p class="bulkEditRow${label} muted truncate" title="${value}">${value}</p>`)}
    <div class="bulkEditRowEnd"><p class="bulkEditRowRegion muted truncate" title="${region}">${region}</p><p>${sign} ${formatMoney(Number(entry.amount) || 0)}</p></div>
  </div>`;
}
