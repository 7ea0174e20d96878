import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { EditedRow } from '../editing/editedRow';
import { isShutting, openHeight, releaseHeight, shutHeight } from './heightAnimation';
import { OpenRows } from './openRows';
import { writeContents } from './rowContents';
import { syncTransactionVisibleIndexes } from './rowNumbers';
import { isSelectingText } from './textSelection';

const bodyOf = (group: Element): HTMLElement | null => group.querySelector(':scope > .transactionGroupRows');

export function transactionGroupToggle(event: Event, summary: Element): void {
  event.preventDefault();
  const group = summary.closest<HTMLDetailsElement>('.transactionGroupRow');
  const body = group && bodyOf(group);
  if (!group || !body || isSelectingText(summary)) return;
  if (group.open && !isShutting(body)) closeTransactionGroup(group, body);
  else openTransactionGroup(group, body);
}

function openTransactionGroup(group: HTMLDetailsElement, body: HTMLElement): void {
  writeContents(group, 'rows');
  group.open = true;
  EditedRow.restore();
  syncTransactionVisibleIndexes();
  openHeight(body, refreshLedgerHeights);
}

/** Its rows keep their numbers until it has closed. */
function closeTransactionGroup(group: HTMLDetailsElement, body: HTMLElement): void {
  shutHeight(body, () => {
    group.open = false;
    OpenRows.forgetGroup(group);
    syncTransactionVisibleIndexes();
    refreshLedgerHeights();
  });
}

/** For rows that came back into the page, or changed, while their group was open. */
export function restoreOpenGroups(content: HTMLElement): void {
  for (const group of content.querySelectorAll<HTMLDetailsElement>(':scope > .transactionGroupRow')) {
    if (!OpenRows.isGroupOpen(group)) continue;
    writeContents(group, 'rows');
    group.open = true;
  }
}

/** An editor in one of its rows has opened or closed. */
export function refreshTransactionGroupHeight(group: HTMLElement | null | undefined): void {
  requestAnimationFrame(() => {
    if (!group?.isConnected || !group.hasAttribute('open')) return;
    releaseHeight(bodyOf(group)!);
    refreshLedgerHeights();
  });
}

/** The list places its rows by the heights it has measured. */
export function refreshLedgerHeights(): void {
  VirtualListRegistry.ID.TRANSACTION?.refresh();
}
