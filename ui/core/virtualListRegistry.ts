import type { VirtualList } from './virtualList';

/** The lists that show many rows; `ROW` holds each one's row markup, `ID` its list once it has been shown. */
export const VirtualListRegistry = {
  ID: {
    REST_EASY: null as VirtualList | null,
    TRANSACTION: null as VirtualList | null,
    LOANS: null as VirtualList | null,
    LINKED_BANK: null as VirtualList | null,
    BULK_EDIT_SELECTION: null as VirtualList | null,
  },
  ROW: {
    REST_EASY: [] as string[],
    TRANSACTION: [] as string[],
    LOANS: [] as string[],
    LINKED_BANK: [] as string[],
    BULK_EDIT_SELECTION: [] as string[],
  },
};

export type VirtualListId = keyof typeof VirtualListRegistry.ID;
