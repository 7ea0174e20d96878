import { UiElement } from '../elements/element';
import { VirtualList } from './virtualList';
import type { VirtualRows } from './virtualRows';

type VirtualListId =
  | 'REST_EASY'
  | 'TRANSACTION'
  | 'LOANS'
  | 'LINKED_BANK'
  | 'BULK_EDIT_SELECTION'
  | 'BULK_IMPORT_PREVIEW'
  | 'BULK_IMPORT_REVIEW';

/** The lists that show many rows; `ROW` holds each one's rows, `ID` its list once it has been shown. */
export const VirtualListRegistry = {
  ID: {} as Partial<Record<VirtualListId, VirtualList>>,
  ROW: {
    REST_EASY: [],
    TRANSACTION: [],
    LOANS: [],
    LINKED_BANK: [],
    BULK_EDIT_SELECTION: [],
  } as Partial<Record<VirtualListId, VirtualRows>>,
};

/** Shows the rows that the registry holds for a list; the first call creates it. */
export function renderVirtualList(id: VirtualListId, scrollId: string, contentId: string): void {
  const rows = VirtualListRegistry.ROW[id];
  if (!rows) throw new Error(`No data found for clusterId "${id}"`);
  const list = VirtualListRegistry.ID[id];
  if (list?.isInPage) list.update(rows);
  else VirtualListRegistry.ID[id] = new VirtualList({ rows, scrollId, contentId, tag: 'div' });
}

/** Brings a list up to date if it was ever shown. */
export function refreshVirtualList(id: VirtualListId): void {
  VirtualListRegistry.ID[id]?.update(VirtualListRegistry.ROW[id]);
}

export function matchElementHeight(sourceId: string, targetId: string, extraHeight = 0): void {
  const height = UiElement.getId(sourceId).getBoundingClientRect()?.height;
  if (height !== undefined) UiElement.getId(targetId).style({ height: `${height + extraHeight}px` });
}
