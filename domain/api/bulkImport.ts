import type { AliasResolution, AliasRow, ImportedRow, ImportResult } from '../bulkImport';
import { form, type RouteTable } from './route';

/** A bank's file that becomes the ledger, and how its columns were read. */
export const bulkImport = {
  'GET /api/bulk-import/mappings': { isComing: true, signedBy: ['bulkImportMap'], keptAs: 'bootstrap.bulkImportMap' },
  'POST /api/bulk-import/mappings': { isComing: true },
  'POST /delete/bulk-import/mapping': { isComing: true },
  'POST /api/bulk-import/transactions': {
    body: form<{ csvFileName: string; transactions: ImportedRow[] }>(),
    answers: form<ImportResult>(),
  },
  'POST /api/merchant-icons/resolve-aliases': {
    isQuery: true,
    body: form<{ region: string; rows: AliasRow[] }>(),
    answers: form<{ resolutions: AliasResolution[] }>(),
  },
} satisfies RouteTable;
