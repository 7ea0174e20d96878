import type { MappingOutcome } from '#domain/bankReview';
import { selectRecords, type StoredRecord } from '#server/banks/records';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { findEntry } from '#server/ledger/entries';
import { matcherToken } from './describe';
import { agree, become, findRecord, note, readQuestions } from './links';
import { nothingToRemember, saveMapping } from './mappings/storedMappings';
import { changeAmount, removeRow, type Desk } from './rows';
import { sortPayee, sortRecords } from './sort';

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
  become(desk, record, { is: 'leftOut' });
  reconsider(desk, record);
}

/** Money moved between own accounts comes back as the two payments that the banks tell of. */
export function restoreRecord(desk: Desk, record: StoredRecord): void {
  const { store } = desk.context;
  const mate = record.mateId === null ? undefined : findRecord(store, desk.userId, record.mateId);
  for (const each of mate ? [record, mate] : [record]) {
    become(desk, each, { is: 'open' });
    note(desk, each, { isManual: 1, keptApart: mate && each === mate ? [...mate.keptApart, record.importId] : each.keptApart });
  }
}

export function keepRecord(desk: Desk, record: StoredRecord): void {
  if (record.entryId === null) throw new Refusal('This transaction has no ledger entry to keep.');
  agree(desk, record);
}

/** Takes the payment out of the ledger; of a refund only what it took off its purchase. What came back stays to be explained. */
export function removeRecord(desk: Desk, record: StoredRecord): void {
  if (record.state === 'imported') throw new Refusal('This transaction has been kept meanwhile. Delete it in your ledger if it is wrong.');
  const { store } = desk.context;
  const row = record.entryId === null ? undefined : findEntry(store, desk.userId, record.entryId);
  const refunds = row && record.role === null ? selectRecords(store, "WHERE entry_id = ? AND role = 'refund'", row.id) : [];
  if (row && record.role === 'refund') changeAmount(desk, row.id, row.pence + record.amount);
  else if (row) removeRow(desk, row.id);
  become(desk, record, { is: 'leftOut' });
  for (const refund of refunds) {
    become(desk, refund, { is: 'open' });
    sortRecords(desk, [refund]);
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
  sortPayee(desk, record, request.inHand);
  return { mapping: { saved: true, message: '' } };
}

/** With every decision more is known: what is asked may be clear by now, or rest on something else. */
export function reconsider(desk: Desk, { importId }: StoredRecord): void {
  sortRecords(
    desk,
    readQuestions(desk.context.store, desk.userId).filter((other) => other.importId !== importId),
  );
}
