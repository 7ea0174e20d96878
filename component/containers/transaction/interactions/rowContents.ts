import { UiElement } from '#core/elements/element';
import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { LedgerRows } from '../engine/ledgerRows';
import type { RowContents } from '../rows/rowParts';

const holders: Record<keyof RowContents, string> = {
  menu: ':scope > .mainTransactionRow .rowDropDownMenu',
  details: ':scope > .transactionDropdown > .transactionDetails',
  rows: ':scope > .transactionGroupRows > .transactionGroupRowsInner',
};

const written = new WeakMap<Element, string>();

/**
 * Writes what is about to open from a row of the ledger, or brings it up to date. Rows of other lists hold theirs
 * already, and nothing is written over an editor.
 */
export function writeContents(row: HTMLElement, part: keyof RowContents): void {
  const rows = VirtualListRegistry.ROW.TRANSACTION;
  const holder = row.querySelector(holders[part]);
  if (!holder || !(rows instanceof LedgerRows) || !row.closest('#transactionContent')) return;
  if (holder.closest('.editingContainer') || holder.querySelector('.editingContainer')) return;
  const [key, date] = [row.dataset.index, row.dataset.date].map((value = '') => value.replace(/^row_/, ''));
  const markup = rows.contentsOf(key, date)?.[part]?.();
  if (!markup || written.get(holder) === markup.text) return;
  new UiElement(holder as HTMLElement).html(markup);
  written.set(holder, markup.text);
}
