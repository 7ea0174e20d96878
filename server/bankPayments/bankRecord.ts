import type { BankImportState, BankReviewReason } from '#domain/bankRecords';
import { daysBetween, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import { statementOf, type Store } from '#server/core/database';

/** A payment as a bank shows it. */
export interface BankTransaction {
  /** The bank's own id, if it gives one; a payment may get another when it is booked. */
  id?: string;
  status: 'pending' | 'booked';
  bookedOn: Day;
  valuedOn: Day;
  /** Negative for money going out. */
  amount: Pence;
  counterparty: string;
  reference: string;
  /** "VISA", where the bank tells. */
  cardScheme?: string;
}

/** `held` waits until the user has said what becomes of days without access; clients never see it. */
export type StoredImportState = BankImportState | 'held';

/** A payment that a bank has shown, and what became of it. */
export interface BankRecord extends Omit<BankTransaction, 'id' | 'cardScheme'> {
  importId: string;
  accountId: string;
  bankId: string | null;
  currency: string;
  cardScheme: string | null;
  payeeKey: string;
  /** What the bank said while it was pending. */
  pendingAmount: Pence | null;
  pendingOn: Day | null;
  /** Since when the bank shows it no more. */
  goneAt: string | null;

  /** What has become of it: `setFate` writes these five, and `fateOf` says what they mean. */
  state: StoredImportState;
  /** The ledger row that records it; what the row remembers of the import stands beside the row. */
  entryId: number | null;
  role: 'mirror' | 'refund' | null;
  mateId: string | null;
  supersededBy: string | null;

  /** What the bank said of its amount when its row last agreed with that. */
  agreedAmount: Pence | null;
  question: BankQuestion | null;
  /** The user decides about it, however clear it is. */
  asksUser: number;
  /** The day on which it was made, by the user's word. */
  confirmedOn: Day | null;
  /** Records and rows that are other payments, and brokerage accounts that it didn't go to, by the user's word. */
  keptApart: string[];
  decidedWhileGone: 'gone' | null;
  /**
   * The opening balance `holds` what was paid before its account was linked. Of what was on its way then only the user knows
   * (`unsure`).
   */
  opening: 'holds' | 'unsure' | null;
}

/** What may be the same payment, and what else is doubtful. */
export interface BankQuestion {
  records: string[];
  entries: number[];
  reasons: (BankReviewReason | 'settlement_outside_automatic_window')[];
}

/** The day under which a payment stands in the ledger. */
export function ledgerDay({ confirmedOn, pendingOn, bookedOn }: BankRecord): Day {
  return confirmedOn ?? pendingOn ?? bookedOn;
}

/** A purchase is rarely booked so long after the day for which it counts: the user says which of the two holds. */
const DOUBTFUL_DAYS = 12;

export function hasDoubtfulDate({ valuedOn, bookedOn, pendingOn, confirmedOn, status }: BankRecord): boolean {
  return status === 'booked' && confirmedOn === null && pendingOn === null && Math.abs(daysBetween(valuedOn, bookedOn)) > DOUBTFUL_DAYS;
}

/** `clauses` are what follows the columns and the table of a SELECT. */
export function selectRecords(store: Store, clauses: string, ...values: unknown[]): BankRecord[] {
  return statementOf(store, `${SELECT} ${clauses}`)
    .all(...values)
    .map(toRecord);
}

export function findRecord(store: Store, userId: number, importId: string): BankRecord | undefined {
  return selectRecords(store, "WHERE import_id = ? AND user_id = ? AND import_state != 'held'", importId, userId)[0];
}

/**
 * Records that can't become rows before the user has said whether something else is the same payment. What the bank has
 * withdrawn meanwhile is asked no more, unless it was missing at the reading `at` for the first time.
 */
export function readQuestions(store: Store, userId: number, at = ''): BankRecord[] {
  return selectRecords(
    store,
    `INDEXED BY bank_records_by_question
     WHERE user_id = ? AND question IS NOT NULL AND import_state = 'needs_review' AND entry_id IS NULL AND (gone_at IS NULL OR gone_at = ?)`,
    userId,
    at,
  );
}

const SELECT = `SELECT import_id AS importId, account_id AS accountId, bank_id AS bankId, status, booked_on AS bookedOn,
                       valued_on AS valuedOn, amount, currency, counterparty, reference, card_scheme AS cardScheme,
                       pending_amount AS pendingAmount, pending_on AS pendingOn, gone_at AS goneAt, import_state AS state,
                       entry_id AS entryId, superseded_by AS supersededBy, confirmed_on AS confirmedOn, kept_apart AS keptApart,
                       dismissed AS decidedWhileGone, opening,
                       payee_key AS payeeKey, role, mate_id AS mateId, question, agreed_amount AS agreedAmount, is_manual AS asksUser
                FROM bank_records`;

function toRecord(row: unknown): BankRecord {
  const record = row as Omit<BankRecord, 'question' | 'keptApart'> & { question: string | null; keptApart: string };
  return { ...record, question: JSON.parse(record.question ?? 'null'), keptApart: JSON.parse(record.keptApart) };
}
