import { randomUUID } from 'node:crypto';
import type { BankImportState, BankReviewReason } from '#domain/bankRecords';
import type { Pence } from '#domain/money';
import { statementOf, type Store } from '#server/core/database';
import { shiftDate, type BankTransaction, type IsoDate } from './aggregator';
import { payeeKey } from './payees';
import { compareRecords } from './recognition';

/** A payment that waits longer to be booked is another for the bank. */
const LONGEST_PENDING_DAYS = 30;

/** `held` waits until the user has said what becomes of days without access; clients never see it. */
export type StoredImportState = BankImportState | 'held';

/** A payment as the bank reports it, and what became of it. */
export interface StoredRecord extends Omit<BankTransaction, 'id' | 'cardScheme'> {
  importId: string;
  accountId: string;
  bankId: string | null;
  currency: string;
  cardScheme: string | null;
  pendingAmount: Pence | null;
  pendingOn: IsoDate | null;
  goneAt: string | null;
  state: StoredImportState;
  /** The ledger row that records it; what the row remembers of the import stands beside the row. */
  entryId: number | null;
  supersededBy: string | null;
  confirmedOn: IsoDate | null;
  keptApart: string[];
  dismissed: string | null;
  payeeKey: string;
  role: 'mirror' | 'refund' | null;
  mateId: string | null;
  agreedAmount: Pence | null;
  question: BankQuestion | null;
  isManual: number;
}

/** What may be the same payment, and what else is doubtful. */
export interface BankQuestion {
  records: string[];
  entries: number[];
  reasons: (BankReviewReason | 'settlement_outside_automatic_window')[];
}

/** Names the records that a sync has brought, changed or missed. */
export interface KeptRecords {
  added: string[];
  changed: string[];
  gone: string[];
  /** Of what was booked up to then the bank may say nothing. */
  since: IsoDate;
}

/** `clauses` are what follows the columns and the table of a SELECT. */
export function selectRecords(store: Store, clauses: string, ...values: unknown[]): StoredRecord[] {
  return statementOf(store, `${SELECT} ${clauses}`)
    .all(...values)
    .map(toRecord);
}

/** What a bank may mean with the payments it shows since a day: a sync takes no longer for an account of many years. */
function readRecent(store: Store, userId: number, accountId: string, { since, transactions }: Shown): StoredRecord[] {
  const from = shiftDate(since, -LONGEST_PENDING_DAYS);
  return store
    .prepare(
      `${SELECT} WHERE user_id = @userId AND account_id = @accountId AND booked_on >= @from
       UNION ${SELECT} WHERE user_id = @userId AND account_id = @accountId AND bank_id IN (SELECT value FROM json_each(@ids))`,
    )
    .all({ userId, accountId, from, ids: JSON.stringify(transactions.map(({ id }) => id ?? null)) })
    .map(toRecord);
}

interface Shown {
  since: IsoDate;
  at: string;
  transactions: readonly BankTransaction[];
}

/**
 * Takes over everything that the bank shows of an account since a day. A payment keeps its `importId` for ever,
 * also under another id of the bank's; one that the bank shows no more is marked and stays.
 */
export function keepRecords(
  store: Store,
  userId: number,
  account: { id: string; currency: string },
  shown: Shown,
  stateOf: (transaction: BankTransaction) => StoredImportState,
): KeptRecords {
  const { again, added, gone } = compareRecords(readRecent(store, userId, account.id, shown), shown.transactions, shown.since);
  const insert = store.prepare(
    `INSERT INTO bank_records (import_id, user_id, account_id, bank_id, status, booked_on, valued_on, amount, currency, counterparty, reference,
                               card_scheme, import_state, payee_key, is_untold, is_manual, dismissed)
     VALUES (@importId, @userId, @accountId, @bankId, @status, @bookedOn, @valuedOn, @amount, @currency, @counterparty, @reference,
             @cardScheme, @state, @payeeKey, @state = 'new', @state = 'needs_review', iif(@state = 'needs_review', 'ahead', NULL))`,
  );
  const free = store.prepare('UPDATE bank_records SET bank_id = NULL WHERE user_id = ? AND account_id = ? AND bank_id = ?');
  const update = store.prepare(TAKE_OVER);
  const miss = store.prepare('UPDATE bank_records SET gone_at = ? WHERE import_id = ?');

  const changed = again.filter(([record, transaction]) => record.goneAt !== null || !isSame(record, transaction));
  // Ids may have changed places among the records, and one that the bank shows no more may have left its own to another.
  const taken = [...changed.filter(([record, { id }]) => record.bankId !== id).map(([, { id }]) => id), ...added.map(({ id }) => id)];
  for (const id of taken) if (id !== undefined) free.run(userId, account.id, id);
  for (const [{ importId }, transaction] of changed) update.run({ ...columnsOf(transaction), goneAt: null, importId });
  const ids = added.map((transaction) => {
    const importId = randomUUID();
    const { id: accountId, currency } = account;
    insert.run({ ...columnsOf(transaction), importId, userId, accountId, currency, state: stateOf(transaction) });
    return importId;
  });
  for (const { importId } of gone) miss.run(shown.at, importId);
  return { added: ids, changed: changed.map(([{ importId }]) => importId), gone: gone.map(({ importId }) => importId), since: shown.since };
}

/** What was said while it was pending stays known. */
const TAKE_OVER = `
  UPDATE bank_records
  SET bank_id = @bankId, status = @status, booked_on = @bookedOn, valued_on = @valuedOn, amount = @amount, counterparty = @counterparty,
      reference = @reference, card_scheme = @cardScheme, payee_key = @payeeKey, gone_at = @goneAt,
      pending_amount = iif(status = 'pending' AND @status = 'booked', amount, pending_amount),
      pending_on = iif(status = 'pending' AND @status = 'booked', valued_on, pending_on)
  WHERE import_id = @importId`;

/** Lets two records change places in what the bank says, as if the sync had known them so. */
export function exchangeWords(store: Store, one: StoredRecord, other: StoredRecord): void {
  store.prepare('UPDATE bank_records SET bank_id = NULL WHERE import_id IN (?, ?)').run(one.importId, other.importId);
  const update = store.prepare(TAKE_OVER);
  for (const [{ importId }, said] of [
    [one, other],
    [other, one],
  ])
    update.run({ ...said, importId });
  for (const record of [one, other]) Object.assign(record, selectRecords(store, 'WHERE import_id = ?', record.importId)[0]);
}

function columnsOf({ id, cardScheme, ...said }: BankTransaction) {
  return { ...said, bankId: id ?? null, cardScheme: cardScheme ?? null, payeeKey: payeeKey(said.counterparty) };
}

function isSame(record: StoredRecord, transaction: BankTransaction): boolean {
  return Object.entries(columnsOf(transaction)).every(([name, value]) => record[name as keyof StoredRecord] === value);
}

const SELECT = `SELECT import_id AS importId, account_id AS accountId, bank_id AS bankId, status, booked_on AS bookedOn, valued_on AS valuedOn,
                       amount, currency, counterparty, reference, card_scheme AS cardScheme, pending_amount AS pendingAmount,
                       pending_on AS pendingOn, gone_at AS goneAt, import_state AS state, entry_id AS entryId, superseded_by AS supersededBy,
                       confirmed_on AS confirmedOn, kept_apart AS keptApart, dismissed, payee_key AS payeeKey, role, mate_id AS mateId,
                       question, agreed_amount AS agreedAmount, is_manual AS isManual
                FROM bank_records`;

function toRecord(row: unknown): StoredRecord {
  const record = row as Omit<StoredRecord, 'question' | 'keptApart'> & { question: string | null; keptApart: string };
  return { ...record, question: JSON.parse(record.question ?? 'null'), keptApart: JSON.parse(record.keptApart) };
}
