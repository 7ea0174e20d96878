import type { MappingOutcome } from '#domain/bankReview';
import { findRecord, selectRecords, type BankRecord } from '#server/bankPayments/bankRecord';
import { keepFromBrokerages } from '#server/bankPayments/brokerages';
import { confirmRow, isIgnored, setFate, updateRecord } from '#server/bankPayments/fate';
import { askAboutLeft, followTransfers } from '#server/bankPayments/followTransfers';
import { changeAmount, removeRow, rowOf } from '#server/bankPayments/ledgerRows';
import { matchPayee, reconsider } from '#server/bankPayments/matchAgain';
import { matchRecords } from '#server/bankPayments/matchRecords';
import { findRule, forgetBrokerage, nothingToRemember, saveRule } from '#server/bankPayments/payeeRules';
import type { Work } from '#server/bankPayments/work';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { matcherToken } from './describe';

export function takeRecord({ context, userId, touched }: Work, id: string): BankRecord {
  const record = findRecord(context.store, userId, id.toLowerCase());
  if (!record) throw new Refusal('This bank transaction is no longer there. Refresh Bank Activity.');
  touched.add(record.importId);
  return record;
}

/** A decision counts only for what the user has seen. */
export function checkSeen(record: BankRecord, token: unknown): void {
  if (token !== matcherToken(record)) throw new Refusal('The bank details changed. Check your choices and try again.');
}

/** A decision may come again, after a lost answer or from a second device: then nothing is left to do. */
export function isDecidedSo(record: BankRecord, decision: 'ignore' | 'keep' | 'remove' | 'restore'): boolean {
  if (decision === 'keep') return record.state === 'imported';
  return isIgnored(record) === (decision !== 'restore');
}

export function ignoreRecord(work: Work, record: BankRecord): void {
  if (record.entryId !== null) throw new Refusal('This transaction is in your ledger. Remove it from the ledger instead.');
  setFate(work, record, { is: 'leftOut' });
  updateRecord(work, record, { asksUser: 1 });
  reconsider(work, record);
}

/**
 * Money moved between own accounts comes back as the two payments that the banks tell of. Where it was left to a brokerage, the
 * payee isn't that one.
 */
export function restoreRecord(work: Work, record: BankRecord): void {
  const { store } = work.context;
  const rule = findRule(store, work.userId, record);
  if (rule?.brokerageAccountId !== undefined) {
    forgetBrokerage(store, rule);
    askAboutLeft(work, record);
  }
  const mate = record.mateId === null ? undefined : findRecord(store, work.userId, record.mateId);
  for (const each of mate ? [record, mate] : [record]) {
    setFate(work, each, { is: 'open' });
    updateRecord(work, each, { asksUser: 1, keptApart: mate && each === mate ? [...mate.keptApart, record.importId] : each.keptApart });
  }
}

export function keepRecord(work: Work, record: BankRecord): void {
  if (record.entryId === null) throw new Refusal('This transaction has no ledger entry to keep.');
  updateRecord(work, record, { keptApart: keepFromBrokerages(work.household, record) });
  confirmRow(work, record);
  reconsider(work, record);
}

/** Takes the payment out of the ledger; of a refund only what it took off its purchase. What came back stays to be explained. */
export function removeRecord(work: Work, record: BankRecord): void {
  if (record.state === 'imported') throw new Refusal('This transaction has been kept meanwhile. Delete it in your ledger if it is wrong.');
  const { store } = work.context;
  const row = rowOf(work.household, record);
  const refunds = row && record.role === null ? selectRecords(store, "WHERE entry_id = ? AND role = 'refund'", row.id) : [];
  if (row && record.role === 'refund') changeAmount(work, row.id, row.pence + record.amount);
  else if (row) removeRow(work, row.id);
  setFate(work, record, { is: 'leftOut' });
  for (const refund of refunds) {
    setFate(work, refund, { is: 'open' });
    matchRecords(work, [refund]);
  }
  reconsider(work, record);
}

/** The brokerage account records the payment already: the ledger leaves it alone. */
export function leaveToBrokerage(
  work: Work,
  record: BankRecord,
  request: Incoming<'POST /api/bank-sync/review/{id}/brokerage-transfer'>['body'],
): { mapping: MappingOutcome; left: number } {
  const { context, userId, household } = work;
  const brokerageAccountId = textOf(request.brokerageAccountId);
  if (!household.brokerages.some(({ accountId }) => accountId === brokerageAccountId))
    throw new Refusal('This brokerage account is not linked any more. Choose another one.');
  checkSeen(record, request.expectedMatcherToken);
  if (!isDecidedSo(record, 'remove')) removeRecord(work, record);
  const isRemembered = request.rememberMapping === true && record.payeeKey !== '';
  if (isRemembered) saveRule(context.store, userId, record, 'brokerage_transfer', { brokerageAccountId });
  const { left } = followTransfers(work, { ofPayee: record.payeeKey });
  if (!isRemembered) return { mapping: request.rememberMapping === true ? nothingToRemember : { saved: false, message: '' }, left };
  matchPayee(work, record, request.inHand);
  return { mapping: { saved: true, message: '' }, left };
}
