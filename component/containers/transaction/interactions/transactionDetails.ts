import { html } from '#core/markup';
import { UiElement } from '#core/element';
import { isShutting, openHeight, releaseHeight, shutHeight } from './heightAnimation';
import { OpenRows } from './openRows';
import { refreshLedgerHeights } from './transactionGroups';

/** Clicks on these mean something of their own. */
const controls =
  '.transactionDropdown, .rowDropDownMenu, .rowDropDownMenuIcon, button, a, input, select, textarea, [role="listbox"], custom-select, custom-date, [contenteditable]';

/** Row keys may hold slashes and quotes, so they are compared, never put into a selector. */
export function elementsWithKey(attribute: string, key: string | undefined): HTMLElement[] {
  return Array.from(document.querySelectorAll<HTMLElement>(`[${attribute}]`)).filter((element) => element.getAttribute(attribute) === key);
}

/** Opens and closes the lines below a ledger row. */
export class TransactionDetails {
  constructor(private readonly hideOverlay: () => void) {}

  handleTransactionRowClick({ target }: Event): void {
    if (!(target instanceof Element) || target.closest(controls)) return;
    const holder = target.closest('.rowContainer')?.querySelector<HTMLElement>(':scope > .transactionDropdown');
    if (holder) this.toggleTransactionDetails(holder.dataset.transaction_dropdown);
  }

  toggleTransactionDetails(key: string | undefined): void {
    this.hideOverlay();
    const [holder] = elementsWithKey('data-transaction_dropdown', key);
    if (!key || !holder || holder.closest('.rowContainer.editingContainer')) return;
    const isOpening = !isTransactionDetailsOpen(holder);
    if (isOpening) openTransactionDetails(holder);
    else closeTransactionDetails(holder);
    OpenRows.noteDetails(key, isOpening);
    labelViewButtons(key, isOpening);
  }
}

function isTransactionDetailsOpen(holder: HTMLElement): boolean {
  return getComputedStyle(holder).display !== 'none' && !isShutting(holder);
}

function openTransactionDetails(holder: HTMLElement): void {
  holder.style.display = 'block';
  openHeight(holder, refreshLedgerHeights);
}

function closeTransactionDetails(holder: HTMLElement): void {
  shutHeight(holder, () => {
    holder.style.display = 'none';
    refreshLedgerHeights();
  });
}

/** For rows that were written anew while their details were open. */
export function restoreOpenDetails(content: HTMLElement): void {
  for (const holder of content.querySelectorAll<HTMLElement>('.transactionDropdown')) {
    const key = holder.dataset.transaction_dropdown!;
    if (holder.style.display || !OpenRows.areDetailsOpen(key)) continue;
    holder.style.display = 'block';
    labelViewButtons(key, true);
  }
}

/** What the details hold has changed its height. */
export function refreshTransactionDetailsHeight(holder: HTMLElement | null | undefined): void {
  requestAnimationFrame(() => {
    if (!holder?.isConnected) return;
    releaseHeight(holder);
    refreshLedgerHeights();
  });
}

function labelViewButtons(key: string, isOpen: boolean): void {
  const label = html`<i class="icon-bar-graph"></i><span>${isOpen ? 'Close Details' : 'View Details'}</span>`;
  for (const button of elementsWithKey('data-transaction_id', key)) new UiElement(button).html(label);
}
