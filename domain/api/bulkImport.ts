import type {
  AliasResolution,
  AliasRow,
  FilePayment,
  FoundPayment,
  ImportedRow,
  ImportResult,
  KnownPayee,
  ReviewedPayment,
} from '../bulkImport';
import type { AccountNames } from '../ledger/cardMovements';
import type { MappingContent, SavedMapping } from '../savedMapping';
import { form, type RouteTable } from './route';

/** A bank's file that becomes the ledger, and how its columns were read. */
export const bulkImport = {
  'GET /api/bulk-import/mappings': {
    answers: form<{ mappings: SavedMapping[] }>(),
    signedBy: ['bulkImportMap'],
    keptAs: 'bootstrap.bulkImportMap',
  },
  /**
   * With an id it takes the place of that one, as it was saved at `savedAt`. A new one has a key, by which it is known when
   * it is sent again.
   */
  'POST /api/bulk-import/mappings': {
    body: form<{ id?: string; savedAt?: string; key?: string; title: string; mapping: MappingContent }>(),
    answers: form<{ mappings: SavedMapping[]; mapping: SavedMapping }>(),
  },
  'POST /delete/bulk-import/mapping': { body: form<{ id: string }>(), answers: form<{ mappings: SavedMapping[] }>() },
  'POST /api/bulk-import/transactions': {
    /**
     * Each of `recognised` stays out, for a row of the ledger stands for it. `comparedTo` is the version of the ledger that all
     * were compared with. Those of `leftOut` the user wants in no file. With `keepsBalance` those that the opening balance holds already leave the main account as it is.
     * `owed` is what the file's credit card owes today, if the person has said so.
     */
    body: form<{
      csvFileName: string;
      transactions: ImportedRow[];
      recognised?: (FilePayment & { entryId: number; paid?: number })[];
      leftOut?: FilePayment[];
      comparedTo?: number;
      keepsBalance?: boolean;
      owed?: { card: string; amount: number; date: string };
    }>(),
    answers: form<ImportResult>(),
  },
  /** Which payments of a file are counted already, or look like one that the ledger has. Answers for each, in their order. */
  'POST /api/bulk-import/known': {
    isQuery: true,
    body: form<{ payments: ReviewedPayment[] }>(),
    answers: form<{ found: (FoundPayment | null)[] }>(),
  },
  /** Who the merchants of a file are, what the user has called them before, and by what names it may call the user's cards. */
  'POST /api/merchant-icons/resolve-aliases': {
    isQuery: true,
    body: form<{ region: string; rows: AliasRow[] }>(),
    answers: form<{ resolutions: AliasResolution[]; known: KnownPayee[]; names: AccountNames }>(),
  },
} satisfies RouteTable;
