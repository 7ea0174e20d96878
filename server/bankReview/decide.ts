import type { MappingOutcome } from '#domain/bankReview';
import { selectRecords, type BankQuestion, type StoredRecord } from '#server/banks/records';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { findEntry } from '#server/ledger/entries';
import { matcherToken } from './describe';
import { findRecord, note, readQuestions } from './links';
import { nothingToRemember, saveMapping } from './mappings/storedMappings';
import { changeAmount, removeRow, type Desk } from './rows';
import { sortPayee, sortRecord } from './sort';

export function takeRecord({ context, userId, touched }: Desk, id: string): StoredRecord {
  const record = findRecord(context.store, userId, id.toLowerCase());
  if (!record) throw new Refusal('This bank transaction is no longer there. Refresh Bank Activity.');
  touched.add(record.importId);
  return record;
}

/** A decision counts only for what the user has seen. */
export function checkSeen(record: StoredRecord, token: unknown): void {
  if (token !== matcherToken(record)) throw new Refusal('The bank details changed. Check your choices and try again.');
}

/** A decision that is repeated, after a lost answer or by a second device, has nothing left to do. */
export function hasEffect({ state, entryId }: StoredRecord, decision: 'ignore' | 'keep' | 'remove' | 'restore'): boolean {
  if (decision === 'keep') return state === 'imported';
  if (decision === 'restore') return state !== 'ignored';
  return state === 'ignored' && entryId === null;
}

export function ignoreRecord(desk: Desk, record: StoredRecord): void {
  if (record.entryId !== null) throw new Refusal('This transaction is in your ledger. Remove it from the ledger instead.');
  note(desk, record, { state: 'ignored', question: null, dismissed: null });
  reconsider(desk, record);
}

/** Money moved between own accounts comes back as the two payments that the banks tell of. */
export function restoreRecord(desk: Desk, record: StoredRecord): void {
  const { store } = desk.context;
  const mate = record.mateId === null ? undefined : findRecord(store, desk.userId, record.mateId);
  const back = { state: 'needs_review', isManual: 1, mateId: null } as const;
  if (mate) note(desk, mate, { ...back, keptApart: [...mate.keptApart, record.importId] });
  note(desk, record, back);
}

export function keepRecord(desk: Desk, record: StoredRecord): void {
  if (record.entryId === null) throw new Refusal('This transaction has no ledger entry to keep.');
  note(desk, record, {
    state: 'imported',
    question: null,
    agreedAmount: record.amount,
    dismissed: record.goneAt === null ? null : 'gone',
  });
}

/** Takes the payment out of the ledger; of a refund only what it took off its purchase. What came back stays to be explained. */
export function removeRecord(desk: Desk, record: StoredRecord): void {
  if (record.state === 'imported') throw new Refusal('This transaction has been kept meanwhile. Delete it in your ledger if it is wrong.');
  const { store } = desk.context;
  const row = record.entryId === null ? undefined : findEntry(store, desk.userId, record.entryId);
  const refunds = row && record.role === null ? selectRecords(store, "WHERE entry_id = ? AND role = 'refund'", row.id) : [];
  if (row && record.role === 'refund') changeAmount(desk, row.id, row.pence + record.amount);
  else if (row) removeRow(desk, row.id);
  const dismissed = record.goneAt === null ? null : 'gone';
  note(desk, record, { state: 'ignored', entryId: null, role: null, question: null, dismissed });
  for (const refund of refunds) {
    note(desk, refund, { state: 'needs_review', entryId: null, role: null, dismissed: null });
    sortRecord(desk, refund, '');
  }
  reconsider(desk, record);
}

/** The brokerage account records the payment already: the ledger leaves it alone. */
export function leaveToBrokerage(
  desk: Desk,
  record: StoredRecord,
  request: Incoming<'POST /api/bank-sync/review/{id}/brokerage-transfer'>['body'],
): { mapping: MappingOutcome } {
  const { context, userId, household } = desk;
  const brokerageAccountId = textOf(request.brokerageAccountId);
  if (!household.brokerages.some(({ accountId }) => accountId === brokerageAccountId))
    throw new Refusal('This brokerage account is not linked any more. Choose another one.');
  checkSeen(record, request.expectedMatcherToken);
  if (record.state !== 'ignored' || record.entryId !== null) removeRecord(desk, record);
  if (request.rememberMapping !== true) return { mapping: { saved: false, message: '' } };
  if (record.payeeKey === '') return { mapping: nothingToRemember };
  saveMapping(context.store, userId, record, 'brokerage_transfer', { brokerageAccountId });
  sortPayee(desk, record);
  return { mapping: { saved: true, message: '' } };
}

/** Asks again, or no more, what rested on a record that has just been decided, or on what its question named. */
export function reconsider(desk: Desk, { importId }: StoredRecord, named: readonly string[] = [], entries: readonly number[] = []): void {
  const decided = [importId, ...named];
  const asking = readQuestions(desk.context.store, desk.userId).filter(
    (other) => other.importId !== importId && restsOn(other.question!, decided, entries),
  );
  for (const { importId: id } of asking) {
    // An earlier one may have taken it along.
    const other = findRecord(desk.context.store, desk.userId, id);
    if (other?.entryId === null && other.state === 'needs_review') sortRecord(desk, other, '');
  }
}

function restsOn(question: BankQuestion, records: readonly string[], entries: readonly number[]): boolean {
  return question.records.some((id) => records.includes(id)) || question.entries.some((id) => entries.includes(id));
}
