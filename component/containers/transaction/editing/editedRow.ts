import type { LedgerEntry } from '#domain/ledger/entry';

interface Edited {
  row: Pick<LedgerEntry, 'id' | 'ledger'>;
  /** It has no group around it, and gets none while somebody types in it. */
  isAlone: boolean;
  /** Puts the editor into the row as it stands in the page now. */
  mount: () => void;
}

let edited: Edited | null = null;

/** The ledger row that is being edited. It can scroll out of the page, or be written anew, and keeps its editor. */
export const EditedRow = {
  get current(): Edited | null {
    return edited;
  },

  set(next: Edited | null): void {
    edited = next;
  },

  restore(): void {
    edited?.mount();
  },

  standsAlone({ id, ledger }: LedgerEntry): boolean {
    return edited !== null && edited.isAlone && edited.row.id === id && edited.row.ledger === ledger;
  },
};
