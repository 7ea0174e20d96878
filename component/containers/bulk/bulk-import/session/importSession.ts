import type { AccountNames } from '#domain/ledger/cardMovements';
import type { Pence } from '#domain/money';
import type { ConditionBlock, LabelBlock, Position, LeftOutValues, SavedMapping } from '#domain/savedMapping';
import type { LedgerMode } from './attributes';
import type { HistoryEntry } from './history';
import type { MerchantChoice } from './merchantChoices';

export type { BlockCondition, ConditionBlock, LabelBlock, Position } from '#domain/savedMapping';

export type ImportStep = 'headers' | 'categories' | 'review';

/** One distinct value of a column. */
export interface CsvValue {
  id: string;
  label: string;
  /** The cell as first seen. */
  rawValue: string;
  /** By which cells are compared. */
  key: string;
}

/** A column of the file. */
export interface CsvHeader {
  id: string;
  label: string;
  readonly values: readonly CsvValue[];
  /** The cell of each row. */
  rowValues: readonly string[];
  /** For each row, which of `values` its cell is: nothing needs to be looked up row by row. */
  readonly valueIndexes: Uint32Array;
  /** Where the user put its block. */
  position?: Position;
}

/** What the review can change in one row. Other rows that read alike follow a new merchant or category. */
export interface ReviewRowEdits {
  merchant: string;
  merchantHash: string;
  category: string;
  pence: Pence | null;
  date: string;
  region: string;
  card: string;
  mode: LedgerMode;
  description: string;
}

/**
 * Everything about one import, from the file to the upload. Plain data: the rules beside it read and change it.
 * Each file gets another, so whoever waits for an answer compares the two before it changes anything.
 */
export interface ImportSession {
  csvFileName: string;
  /** What the file's own layout leaves open; empty when it reads as it should. */
  doubt: string;
  headers: CsvHeader[];
  rowCount: number;
  step: ImportStep;
  /** By source, in the order in which the lines were drawn. */
  connections: Map<string, string[]>;
  conditionBlocks: ConditionBlock[];
  conditionBlockIndex: number;
  labelBlocks: LabelBlock[];
  labelBlockIndex: number;
  /** Keys of `getDeletedKey`. */
  deletedItems: Set<string>;
  undoStack: HistoryEntry[];
  redoStack: HistoryEntry[];
  /** By the key of the merchant's text in the file, whichever column it stands in. */
  merchants: Map<string, MerchantChoice>;
  /** By what a bank's text may name the user's cards, once the server has said so. */
  accountNames: AccountNames | null;
  /** Cards of accounts that the file names otherwise, mostly by their numbers. */
  accountCards: Map<string, string>;
  /** By row; what wasn't changed there goes on following the lines. */
  reviewEdits: Map<number, Partial<ReviewRowEdits>>;
  /** Rows that read like a payment of an earlier file but are another one, with their numbers among its equals. */
  otherPayments: Map<number, number>;
  upload: 'open' | 'uploading' | 'uploaded';
  /** The one that a save takes the place of. */
  savedMapping: Pick<SavedMapping, 'id' | 'title' | 'savedAt'> | null;
  /** Of the mapping as last saved or applied. */
  savedMappingSignature: string;
  /** Values that the saved mapping leaves out and this file doesn't have. */
  absentValues: LeftOutValues[];
}

export function createImportSession(): ImportSession {
  return {
    csvFileName: '',
    doubt: '',
    headers: [],
    rowCount: 0,
    step: 'headers',
    connections: new Map(),
    conditionBlocks: [],
    conditionBlockIndex: 0,
    labelBlocks: [],
    labelBlockIndex: 0,
    deletedItems: new Set(),
    undoStack: [],
    redoStack: [],
    merchants: new Map(),
    accountNames: null,
    accountCards: new Map(),
    reviewEdits: new Map(),
    otherPayments: new Map(),
    upload: 'open',
    savedMapping: null,
    savedMappingSignature: '',
    absentValues: [],
  };
}
