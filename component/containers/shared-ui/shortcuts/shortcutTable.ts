import type { ShortcutGuideRow } from './shortcutGuide';

/** Keys that do something while the platform's modifier is held. */
export interface ShortcutEntry {
  /** How the settings tell of it; its keys follow from the entry where they aren't given. */
  guide: Omit<ShortcutGuideRow, 'keys'> & Partial<Pick<ShortcutGuideRow, 'keys'>>;
  /** What is typed, in lower case and without a break: "b", "barrowdown", "10". */
  key: readonly string[];
  /** The keys follow from the years that the ledger has. */
  keyType?: 'year';
  shift?: boolean;
  /** Without it the entry always counts. */
  condition?: () => boolean;
  action: (keys: string) => unknown;
  preventDefault?: boolean;
}

/** The first that matches holds. */
export const ShortcutTable: readonly ShortcutEntry[] = [];
