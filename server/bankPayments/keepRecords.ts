import { randomUUID } from 'node:crypto';
import { addDays, type Day } from '#domain/dates';
import type { Store } from '#server/core/database';
import { selectRecords, type BankRecord, type BankTransaction, type StoredImportState } from './bankRecord';
import { compareRecords, LONGEST_PENDING_DAYS } from './compareRecords';
import { payeeKey } from './payees';

/** The kept records that a reading may show again. Older ones aren't read, so that an account of many years is as quick as a new one. */
function readRecent(store: Store, userId: number, accountId: string, { since, transactions }: Reading): BankRecord[] {
  const from = addDays(since, -LONGEST_PENDING_DAYS);
  const ids = JSON.stringify(transactions.map(({ id }) => id ?? null));
  return selectRecords(store, RECENT, { userId, accountId, from, ids });
}

const RECENT = `
  WHERE import_id IN (
    SELECT import_id FROM bank_records WHERE user_id = @userId AND account_id = @accountId AND booked_on >= @from
    UNION SELECT import_id FROM bank_records
    WHERE user_id = @userId AND account_id = @accountId AND bank_id IN (SELECT value FROM json_each(@ids)))`;

/** What a bank shows of an account at a moment. */
export interface Reading {
  at: string;
  /** The bank may leave out what was booked on this day or before. */
  since: Day;
  transactions: readonly BankTransaction[];
  /** Of the account since it was linked. */
  isFirst: boolean;
}

/**
 * Takes over everything that the bank shows of an account since a day, and names the records that are new or say something new.
 * A payment keeps its `importId` for ever, also under another id of the bank's; one that the bank shows no more is marked and
 * stays.
 */
export function keepRecords(
  store: Store,
  userId: number,
  account: { id: string; currency: string },
  shown: Reading,
  stateOf: (transaction: BankTransaction) => StoredImportState,
): { added: string[]; changed: string[] } {
  const { again, added, gone } = compareRecords(readRecent(store, userId, account.id, shown), shown.transactions, shown.since);
  const insert = store.prepare(
    `INSERT INTO bank_records (import_id, user_id, account_id, bank_id, status, booked_on, valued_on, amount, currency, counterparty, reference,
                               card_scheme, import_state, payee_key, is_untold, is_manual, opening)
     VALUES (@importId, @userId, @accountId, @bankId, @status, @bookedOn, @valuedOn, @amount, @currency, @counterparty, @reference,
             @cardScheme, @state, @payeeKey, @state = 'new', @state = 'needs_review',
             CASE @state WHEN 'baseline' THEN 'holds' WHEN 'needs_review' THEN 'unsure' END)`,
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
  return { added: ids, changed: changed.map(([{ importId }]) => importId) };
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
export function exchangeWords(store: Store, one: BankRecord, other: BankRecord): void {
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

function isSame(record: BankRecord, transaction: BankTransaction): boolean {
  return Object.entries(columnsOf(transaction)).every(([name, value]) => record[name as keyof BankRecord] === value);
}
