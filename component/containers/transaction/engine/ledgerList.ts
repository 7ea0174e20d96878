import { VirtualList } from '#core/lists/virtualList';
import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { areExamplesShown } from '#core/service/tourGate';
import { EditedRow } from '../editing/editedRow';
import { OpenRows } from '../interactions/openRows';
import { keepRowFocus } from '../interactions/rowFocus';
import { syncTransactionVisibleIndexes } from '../interactions/rowNumbers';
import { restoreOpenDetails } from '../interactions/transactionDetails';
import { restoreOpenGroups } from '../interactions/transactionGroups';
import type { LedgerRows } from './ledgerRows';

const scrollId = 'transactionListScroll';
const contentId = 'transactionContent';

export function hasLedgerList(): boolean {
  return document.getElementById(scrollId) !== null && document.getElementById(contentId) !== null;
}

/** Puts rows into the page. A new view starts at its top, perhaps with its first rows alone; the same one stays where the reader is. */
export function showLedgerRows(rows: LedgerRows, isNewView: boolean, moreFollow = false): void {
  if (isNewView) OpenRows.forgetAll();
  const list = VirtualListRegistry.ID.TRANSACTION;
  // Among a tour's examples another row may bear its key.
  if (list && !areExamplesShown()) holdRowUnderEdit(rows, list);
  VirtualListRegistry.ROW.TRANSACTION = rows;
  if (!list?.isInPage) {
    VirtualListRegistry.ID.TRANSACTION = new VirtualList({
      rows,
      scrollId,
      contentId,
      tag: 'div',
      callbacks: { clusterChanged: finishRows },
    });
    return;
  }
  keepRowFocus(document.getElementById(contentId)!, () => {
    if (isNewView) return list.begin(rows, { moreFollow });
    list.update(rows);
    // Rows that stayed have new neighbours, and what is open in them may say something else now.
    finishRows();
    list.refresh();
  });
}

function holdRowUnderEdit(rows: LedgerRows, list: VirtualList): void {
  const row = document.querySelector(`#${contentId} .editingContainer`)?.closest<HTMLElement>(`#${contentId} > *`);
  const markup = row && list.getShownMarkup(row);
  if (markup) rows.holdRow(row.dataset.index!.replace(/^row_/, ''), markup);
}

function finishRows(): void {
  const content = document.getElementById(contentId)!;
  restoreOpenGroups(content);
  restoreOpenDetails(content);
  EditedRow.restore();
  syncTransactionVisibleIndexes();
}
