import { addDays, dayOf } from '#domain/dates';
import type { Store } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { findCapital, findCapitalOf, REPEATS_WITHIN_DAYS } from './brokerages';
import { askAboutRow, isOpen, setFate, updateRecord } from './fate';
import type { Household } from './household';
import { removeRow } from './ledgerRows';
import { matchRecords } from './matchRecords';
import { findNamedAccounts, readPayments, type OwnPayment } from './ownPayments';
import { findRule } from './payeeRules';
import { payeeKey } from './payees';
import type { Work } from './work';

/** Afterwards no brokerage says anything else of a payment. */
const REVIEWED_DAYS = 60;

/** The newest thing that any brokerage has told of. */
export function newestActivity(store: Store): number {
  return store.prepare('SELECT ifnull(max(rowid), 0) FROM brokerage_activities').pluck().get() as number;
}

/**
 * What a linked bank has brought leaves the ledger once a brokerage tells of it, too, if the user has called its payee the
 * brokerage. Of other payees the latest payment is asked about. What somebody typed or uploaded is for the user to delete.
 * Looks at all that brokerages have told, or only at what came `after` an activity of theirs.
 */
export function followTransfers(
  work: Work,
  { after = 0, ofPayee }: { after?: number; ofPayee?: string } = {},
): { left: number; asked: number; typed: OwnPayment[] } {
  const { household, context } = work;
  const days = household.transfers.flatMap(({ number, day }) => (number > after ? day : []));
  if (days.length === 0) return { left: 0, asked: 0, typed: [] };
  const payments = readPayments(household, addDays(Math.min(...days), -REPEATS_WITHIN_DAYS), dayOf(context.now()));
  const capital = findCapital(household, payments);
  const asked = new Set<string>();
  let left = 0;
  const isMeant = (payment: OwnPayment) =>
    (capital.get(payment)?.transfer?.number ?? 0) > after && [undefined, payeeKey(payment.payee)].includes(ofPayee);
  const twice = payments.filter(isMeant).toSorted((one, other) => other.day - one.day);
  for (const payment of twice) {
    const { record, payee } = payment;
    if (!record) continue;
    if (isOpen(record)) matchRecords(work, [record]);
    if (record.entryId === null) continue;
    if (capital.get(payment)!.is === 'counted') {
      removeRow(work, record.entryId);
      setFate(work, record, { is: 'leftOut' });
      // Unlike what the user has deleted, it may come back.
      updateRecord(work, record, { agreedAmount: null });
      left += 1;
    } else if (!asked.has(payeeKey(payee))) {
      askAboutRow(work, record);
      asked.add(payeeKey(payee));
    }
  }
  return { left, asked: asked.size, typed: twice.filter(({ record }) => !record) };
}

/**
 * What was left to a brokerage comes back into the review when that doesn't tell of it in time, or only of about as much, or says
 * no more of it: for each payee one payment after the other.
 */
export function askAboutUntold(work: Work, accountId: string): void {
  const { household, userId, context } = work;
  const { store, now } = context;
  const asked = new Set<string>();
  for (const record of selectRecords(store, LEFT_BY_ITSELF, { userId, accountId, since: addDays(dayOf(now()), -REVIEWED_DAYS) })) {
    const { payeeKey: payee, counterparty, reference } = record;
    if (findNamedAccounts(household, counterparty, reference).length === 0 || isExplained(household, record)) continue;
    if (isKnownOtherwise(work, record)) {
      setFate(work, record, { is: 'open' });
      matchRecords(work, [record]);
      continue;
    }
    if (asked.has(payee)) continue;
    asked.add(payee);
    // Some brokerages book a payment with others, or with what the state adds to it. Whoever was asked about that has said so.
    const isKnown = selectRecords(store, LEFT_BY_HAND, { userId, accountId, payee }).some((each) => !isExplained(household, each));
    if (isKnown) continue;
    setFate(work, record, { is: 'open' });
    updateRecord(work, record, { asksUser: 1 });
  }
}

function isExplained(household: Household, record: BankRecord): boolean {
  return ['counted', 'awaited'].includes(findCapitalOf(household, record) ?? '');
}

/** The user has called its payee the brokerage, and has said since what else it gets just that sum for. */
function isKnownOtherwise({ context: { store }, userId }: Work, record: BankRecord): boolean {
  return findRule(store, userId, record)?.choices !== undefined && selectRecords(store, ADDED, { userId, ...record }).length > 0;
}

const ADDED = `INDEXED BY bank_records_by_payee
  WHERE user_id = @userId AND account_id = @accountId AND payee_key = @payeeKey AND amount = @amount AND entry_id IS NOT NULL LIMIT 1`;

/** The payee isn't the brokerage after all, or not always: all that was left to it is asked about anew, and one answer holds for it. */
export function askAboutLeft(work: Work, { accountId, payeeKey: payee }: BankRecord): void {
  const { userId, context } = work;
  for (const record of selectRecords(context.store, LEFT_FOR_PAYEE, { userId, accountId, payee })) setFate(work, record, { is: 'open' });
}

const LEFT_OUT = "user_id = @userId AND account_id = @accountId AND import_state = 'ignored' AND mate_id IS NULL AND gone_at IS NULL";
const LEFT_BY_HAND = `INDEXED BY bank_records_by_payee WHERE ${LEFT_OUT} AND payee_key = @payee AND is_manual = 1`;
const LEFT_FOR_PAYEE = `INDEXED BY bank_records_by_payee
  WHERE ${LEFT_OUT} AND payee_key = @payee AND is_manual = 0 AND agreed_amount IS NULL ORDER BY booked_on`;
/** What the user has ignored, or deleted from the ledger, stays out. */
const LEFT_BY_ITSELF = `
  WHERE ${LEFT_OUT} AND booked_on > @since AND is_manual = 0 AND agreed_amount IS NULL
    AND payee_key NOT IN (SELECT payee_key FROM bank_records WHERE user_id = @userId AND import_state IN ('new', 'needs_review'))
  ORDER BY booked_on DESC`;
