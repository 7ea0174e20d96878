import { BASELINE, isAmountOwed, type LedgerEntry } from './entry';

/** The kinds of rows that can be changed many at once. */
export const BULK_LEDGERS = ['Spending', 'Income', 'CreditRepay'] as const;

export type BulkLedger = (typeof BULK_LEDGERS)[number];

/** Only what is to change; of credit movements that is the card alone. */
export interface BulkUpdates {
  name?: string;
  category?: string;
  region?: string;
  card?: string;
}

export interface BulkRequest {
  ledger: BulkLedger;
  operation: 'update' | 'delete';
  /** Any instalment stands for its whole purchase. */
  ids: number[];
  updates?: BulkUpdates;
  /** The version of the ledger that the rows were chosen from. */
  chosenFrom: number;
}

/** The answer's code when the ledger has changed since the rows were chosen. */
export const LEDGER_MOVED_ON = 'ledger_moved_on';

export type BulkObstacle = 'opening' | 'owed' | 'brokerage' | 'fund';

/** Why a row stays as it is; null when it can take the change. */
export function bulkObstacle(
  row: Pick<LedgerEntry, 'ledger' | 'category' | 'sinkingFund'> & { brokerage?: unknown },
  toCreditCard: boolean,
): BulkObstacle | null {
  if (row.ledger === 'Income' && row.category.trim().toLowerCase() === BASELINE) return 'opening';
  if (isAmountOwed(row)) return 'owed';
  if (row.brokerage) return 'brokerage';
  return row.sinkingFund && toCreditCard ? 'fund' : null;
}
