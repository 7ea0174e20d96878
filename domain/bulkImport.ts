import type { LedgerKind } from './ledger/entry';

/** A merchant as a bank's file writes it. */
export interface AliasRow {
  id: string;
  merchant: string;
  region: string;
}

/** Who a merchant of a file most likely is. */
export interface AliasResolution {
  id: string;
  resolution: { name: string; confidence: number; region: string; category: string; merchant_icon_hash: string };
}

/** What a merchant of a file is called in the ledger. */
export interface NamedMerchant {
  /** As the file writes it. */
  text: string;
  name: string;
}

/** A payment from a file, as the person left it in the review. */
export interface ImportedRow {
  /** Two decimals, without a sign: the ledger says where the money went. */
  amount: string;
  card: string;
  category: string;
  date: string;
  description: string;
  /** In the review, from 1. */
  index: number;
  ledger: Exclude<LedgerKind, 'LoanRepay'>;
  merchant: string;
  /** As the file writes it. */
  originalMerchant: string;
  /** In the file, from 0. */
  rowIndex: number;
  region: string;
  /** What the file says where the review changed it. */
  inFile?: Partial<FilePayment>;
  /** Which of its equals it is, from 0, when they aren't all sent along. */
  number?: number;
  /** The person adds it all the same, though it looks as if it were counted already. */
  isAnother?: true;
}

/** A payment as the bank's file has it. By this it is known again in the next file, whatever became of it in the ledger. */
export type FilePayment = Pick<ImportedRow, 'originalMerchant' | 'date' | 'amount' | 'card' | 'ledger'>;

/** A payment that is counted already: earlier files have brought some like it, or a linked brokerage tells of it. */
export interface KnownPayment {
  /** Its place in the question. */
  index: number;
  /** Which of its equals the ledger has, from 0. */
  numbers: number[];
  /** The first number that neither the file nor the ledger has. */
  next: number;
  /** It went to a linked brokerage or came back from there, which counts it. */
  isCapital?: true;
}

/** Payments that look like some in the ledger. */
export interface PaymentsInLedger extends Pick<KnownPayment, 'index' | 'numbers'> {
  /** The row of each, unless a linked bank has told of it. */
  entries: (number | null)[];
}

/** A payment that stays out because the ledger has it: from then on its row is known by it, too. */
export interface RecognisedPayment extends FilePayment {
  /** Which of its equals it is, from 0. */
  number: number;
  entryId: number;
}

/** What the review says of a payment, where that differs from the file. */
export interface ReviewedRow extends Partial<Omit<FilePayment, 'originalMerchant'>> {
  /** Which of its equals it is, from 0. */
  number: number;
  /** The card of the account that tells of it: a bill is mostly told by another one than its card's. */
  account?: string;
}

/** A payment of a file, of which the ledger may have some. */
export interface AskedPayment extends FilePayment {
  /** How many equal ones the file has. */
  count: number;
  /** Those that are to come in, unless it is all of them as the file has them. */
  rows?: ReviewedRow[];
}

export interface ImportResult {
  insertedCount: number;
  /** Rows of the same file that an earlier upload had brought. */
  knownCount: number;
  totalAmount: number;
  /** Rows from before the opening balance, which holds their money already. */
  olderCount: number;
}
