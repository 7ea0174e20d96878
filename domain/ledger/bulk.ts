import type { Day } from '../dates';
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

/** Whether a change of this kind may mean the row. Money back onto a credit card goes to another one with the card's own movements. */
export function isOfKind(
  { ledger, card }: Pick<LedgerEntry, 'ledger' | 'card'>,
  change: Pick<BulkRequest, 'ledger' | 'operation'>,
): boolean {
  return (
    ledger === change.ledger || (change.ledger === 'CreditRepay' && change.operation === 'update' && ledger === 'Income' && Boolean(card))
  );
}

/** Where a change takes rows that had another card. */
export interface NewCard {
  isCredit: boolean;
  /** The first day of which somebody has told what is owed there: an amount of that day or later would take its place. */
  toldOn: Day | null;
}

/** Why a row stays as it is; null when it can take the change. */
export function bulkObstacle(
  row: Pick<LedgerEntry, 'ledger' | 'category' | 'sinkingFund'> & { brokerage?: unknown; day: Day | null },
  newCard: NewCard | null,
): BulkObstacle | null {
  if (row.ledger === 'Income' && row.category.trim().toLowerCase() === BASELINE) return 'opening';
  if (isAmountOwed(row)) return newCard && (row.day ?? Infinity) < (newCard.toldOn ?? Infinity) ? null : 'owed';
  if (row.brokerage) return 'brokerage';
  return row.sinkingFund && newCard?.isCredit ? 'fund' : null;
}
