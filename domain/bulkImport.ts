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

/** What the ledger knows of a merchant of a file. */
export interface KnownPayee {
  /** Of its row. */
  id: string;
  /** What it is called there. */
  merchant?: string;
  /** What purchases from it are filed under. */
  category?: string;
  /** The credit card whose bills are paid there. */
  billedCard?: string;
}

/** A payment as the bank's file has it. By this it is known again in the next file, whatever became of it in the ledger. */
export interface FilePayment {
  originalMerchant: string;
  date: string;
  /** Two decimals, without a sign: the ledger says where the money went. */
  amount: string;
  card: string;
  ledger: Exclude<LedgerKind, 'LoanRepay'>;
  /** Which one it is of those that read alike to the letter, from 0. The first may go without. */
  number?: number;
}

/** Tells a payment from all others of its file. */
export function nameOfPayment(payment: FilePayment, number = payment.number ?? 0): string {
  const { originalMerchant, date, amount, card, ledger } = payment;
  return `${number}${JSON.stringify([originalMerchant, date, amount, card, ledger])}`;
}

/** Numbers payments that read alike, in their order. */
export function numberEquals(payments: readonly FilePayment[]): FilePayment[] {
  const counts = new Map<string, number>();
  return payments.map((payment) => {
    const first = nameOfPayment(payment, 0);
    const count = counts.get(first) ?? 0;
    counts.set(first, count + 1);
    return count && payment.number === undefined ? { ...payment, number: count } : payment;
  });
}

/** The same payment as the review has it. */
export interface ReviewedPayment extends FilePayment {
  /** What it will be called in the ledger. */
  merchant: string;
  /** What the file says where the review changed it. */
  inFile?: Partial<FilePayment>;
  /** The card of the account that tells of it, where that is another one: a card's bill is mostly told by whoever pays it. */
  account?: string;
}

/** What the ledger has, or may have, of a file's payment. */
export interface FoundPayment {
  /**
   * An earlier file brought it, the user has left it out or deleted it since, or it looks like one that the brokerage or the ledger has.
   * What may pay a loan is in none of them.
   */
  why: 'file' | 'leftOut' | 'brokerage' | 'ledger' | 'loan';
  /** Then it stays out. */
  isSure: boolean;
  /** The row that it looks like; null if a linked bank has told of that. */
  entryId?: number | null;
  /** Its number if the person adds it all the same. Neither the file nor the ledger has that, so that it comes in once. */
  numberAsAnother?: number;
}

/** A payment on its way from the review to the ledger. */
export interface ImportedRow extends ReviewedPayment {
  category: string;
  description: string;
  /** In the review, from 1. */
  index: number;
  /** In the file, from 0. */
  rowIndex: number;
  region: string;
}

export interface ImportResult {
  insertedCount: number;
  /** Rows of the same file that an earlier upload had brought. */
  knownCount: number;
  totalAmount: number;
}
