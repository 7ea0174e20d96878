/*
 * Makes example answers for some of the service's reads and lays them over the real ones. Three
 * functions each build a partial set, and `swapReads` writes such a set onto the shared `reads`
 * object and returns the function that undoes it.
 */
import { LumetoService } from '#core/service/lumetoService';
import type { TourSnapshot } from '#domain/productTour';
import { exampleAccounts, exampleBanks, exampleRecords } from './bankExample';
import type { Reads } from './householdReads';
import { exampleMapping } from './mappingExample';

export function bankReads({ state }: TourSnapshot): Partial<Reads> {
  return {
    // Built afresh on each call, so the times in it count from the moment of asking.
    getBanks: async () => ({ success: true, ...exampleBanks() }),
    getBankSyncStatus: async () => ({ success: true, accounts: exampleAccounts() }),
    getBankSyncReview: async ({ importState = '' } = {}) => {
      // Several states arrive as one text: 'new, needs_review' becomes two trimmed names.
      const wanted = importState.split(',').map((part) => part.trim());
      const records = exampleRecords(state.transactions);
      const transactions = records.filter(({ lumetoBankTransaction }) => wanted.includes(lumetoBankTransaction.importState));
      return { success: true, transactions, nextCursor: '' };
    },
    // The household's brokerage has nothing to ask.
    getBrokerageActivity: async () => ({ success: true, activities: [], total: 0, reviewKey: '', nextCursor: null }),
  };
}

export function mappingReads(): Partial<Reads> {
  return { getBulkImportMappings: async () => ({ success: true, mappings: [exampleMapping()] }) };
}

/** The household's last month, which its server has looked through like anybody's. */
export function reportReads({ initial }: TourSnapshot): Partial<Reads> {
  const { months, latest } = initial.reports;
  return {
    getMonthlyReportMonths: async () => structuredClone(months),
    getMonthlyReport: async (year, month) => {
      // Only the latest report is at hand, so any other month is answered with `success: false`.
      // `Number` lets year and month come as text too.
      const { period } = latest.report;
      return Number(year) === period.year && Number(month) === period.month ? structuredClone(latest) : { success: false };
    },
  };
}

/** Every instance of the service answers with these, until what this returns is called. */
export function swapReads(examples: Partial<Reads>): () => void {
  const { reads } = LumetoService;
  // Noted before the assignment overwrites them. A name that `reads` merely inherits has no
  // descriptor here, which tells the undo to delete it instead. Sets laid over one another must be
  // undone last first.
  const own = Object.keys(examples).map((name) => [name, Object.getOwnPropertyDescriptor(reads, name)] as const);
  Object.assign(reads, examples);
  return () => {
    for (const [name, operation] of own) {
      if (operation) Object.defineProperty(reads, name, operation);
      // It shows through from the class below.
      else Reflect.deleteProperty(reads, name);
    }
  };
}
