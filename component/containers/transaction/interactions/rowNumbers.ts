import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { LedgerRows } from '../engine/ledgerRows';
import { OpenRows } from './openRows';

const ownNumber = ':scope > .mainTransactionRow > .merchantsContainer > .idList';

function write(place: Element | null, number: number): void {
  const text = String(number);
  if (place && place.textContent !== text) place.textContent = text;
}

/** Numbers the rows in the page, counting on from those above; the rows of an open group have numbers of their own. */
export function syncTransactionVisibleIndexes(): void {
  const rows = VirtualListRegistry.ROW.TRANSACTION;
  const content = document.getElementById('transactionContent');
  if (!content || !(rows instanceof LedgerRows)) return;
  let number = rows.numberAt(VirtualListRegistry.ID.TRANSACTION?.getFirstShownIndex() ?? 0);
  let added = OpenRows.numbersBefore(number);
  for (const row of content.querySelectorAll<HTMLElement>(':scope > .rowContainer')) {
    if (row instanceof HTMLDetailsElement) added += syncGroup(row, number, number + added);
    else write(row.querySelector(ownNumber), number + added);
    number++;
  }
}

/** Gives how many numbers more than a closed group it takes. */
function syncGroup(group: HTMLDetailsElement, place: number, number: number): number {
  write(group.querySelector('.transactionGroupIndexCollapsed'), number);
  if (!group.open) return 0;
  OpenRows.noteGroup(group, place);
  const children = group.querySelectorAll(':scope > .transactionGroupRows > .transactionGroupRowsInner > .rowContainer');
  children.forEach((child, index) => write(child.querySelector(ownNumber), number + index));
  return children.length - 1;
}
