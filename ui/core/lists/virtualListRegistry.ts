import type { VirtualList } from './virtualList';
import type { VirtualRows } from './virtualRows';

export type VirtualListId =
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
