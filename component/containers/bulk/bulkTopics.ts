/** Rows that somebody points at: all payments of a merchant, or all movements of a credit card. */
export interface BulkEditSeed {
  flow?: string;
  ledger?: string;
  name?: string;
  card?: string;
}

declare module '#core/eventBus' {
  interface Topics {
    'Bulk:OpenEdit': BulkEditSeed | void;
    'Bulk:OpenImport': void;
    'Bulk:Close': void;
    'Shortcut:ToggleBulk': void;
    'BulkEdit:Open': BulkEditSeed | void;
    'BulkEdit:Toggle': void;
    'BulkImport:Open': void;
    /** A dialog that wants to stay open answers false. */
    'BulkEdit:Close': void;
    'BulkImport:Close': void;
  }
}
