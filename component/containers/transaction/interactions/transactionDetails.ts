import { isShutting, openHeight, releaseHeight, shutHeight } from './heightAnimation';
import { OpenRows } from './openRows';
import { writeContents } from './rowContents';
import { isSelectingText } from './textSelection';
import { refreshLedgerHeights } from './transactionGroups';

/** Clicks on these mean something of their own. */
const controls =
  '.transactionDropdown, .subscriptionIndicator[role="button"], .rowDropDownMenu, .rowDropDownMenuIcon, button, a, input, select, textarea, [role="listbox"], custom-select, custom-date, [contenteditable]';

/** Opens and closes the lines below a ledger row. */
export class TransactionDetails {
  private clickedRow: Element | null = null;

  constructor(private readonly hideOverlay: () => void) {}

  handleTransactionRowClick({ detail, target }: MouseEvent): void {
    if (!(target instanceof Element) || target.closest(controls)) return;
    const row = target.closest('.rowContainer');
    if (isSelectingText(row)) return;
    // The second of two clicks on a menu that closes at the first was never meant for the row below it.
    if (detail > 1 && row !== this.clickedRow) return;
    this.clickedRow = row;
    const holder = row?.querySelector<HTMLElement>(':scope > .transactionDropdown');
    if (holder) this.toggleTransactionDetails(holder.dataset.transaction_dropdown);
  }

  toggleTransactionDetails(key: string | undefined): void {
    this.hideOverlay();
    const holder = findDetails(key);
    if (!key || !holder || holder.closest('.rowContainer.editingContainer')) return;
    const isOpening = !isTransactionDetailsOpen(holder);
    if (isOpening) openTransactionDetails(holder);
    else closeTransactionDetails(holder);
    OpenRows.noteDetails(key, isOpening);
  }
}

/** Row keys may hold slashes and quotes, so they are compared, never put into a selector. */
function findDetails(key: string | undefined): HTMLElement | undefined {
  return Array.from(document.querySelectorAll<HTMLElement>('.transactionDropdown')).find(
    ({ dataset }) => dataset.transaction_dropdown === key,
  );
}

export function isTransactionDetailsOpen(holder: HTMLElement): boolean {
  return getComputedStyle(holder).display !== 'none' && !isShutting(holder);
}

function openTransactionDetails(holder: HTMLElement): void {
  writeDetails(holder);
  holder.style.display = 'block';
  openHeight(holder, refreshLedgerHeights);
}

function closeTransactionDetails(holder: HTMLElement): void {
  shutHeight(holder, () => {
    holder.style.display = 'none';
    refreshLedgerHeights();
  });
}

function writeDetails(holder: HTMLElement): void {
  writeContents(holder.closest<HTMLElement>('.rowContainer')!, 'details');
}

/** For rows that came back into the page, or changed, while their details were open. */
export function restoreOpenDetails(content: HTMLElement): void {
  for (const holder of content.querySelectorAll<HTMLElement>('.transactionDropdown')) {
    if (!OpenRows.areDetailsOpen(holder.dataset.transaction_dropdown!)) continue;
    writeDetails(holder);
    holder.style.display = 'block';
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
