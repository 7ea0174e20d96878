import { addDays, dayOf, daysBetween } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { openingBalance } from '#server/ledger/opening';
import { readReserve } from '#server/ledger/reserve';
import {
  findRecord,
  ledgerDay,
  readQuestions,
  selectRecords,
  type BankRecord,
  type BankTransaction,
  type StoredImportState,
} from './bankRecord';
import { SETTLES_WITHIN_DAYS } from './compareRecords';
import { askAboutRow, confirmRow, fateOf, setFate, updateRecord } from './fate';
import { askAboutUntold } from './followTransfers';
import { holdMissed } from './holdMissed';
import { holdUntyped } from './holdUntyped';
import { keepRecords, type Reading } from './keepRecords';
import { adoptAmount, adoptRefund, askWhetherTyped, rowCosts } from './ledgerLinks';
import { matchRecords } from './matchRecords';
import { bringSavings } from './savings';
import { keepWord } from './usersWord';
import { attempt, startWork, type Work } from './work';

/** For so long what is open is looked at again with each reading. */
const FRESH_DAYS = 30;

/**
 * The way of a bank's payments into the ledger, each time that an account has been read. What the ledger has already follows
 * its bank. The rest becomes a row where it is clear, and a question where it isn't. Belongs into a transaction that raises
 * `bankSync`.
 */
export function takeReading(
  context: ServerContext,
  userId: number,
  account: { id: string; currency: string },
  reading: Reading,
  stateOf: (transaction: BankTransaction) => StoredImportState,
  raise: Raise,
): void {
  const { added, changed } = keepRecords(context.store, userId, account, reading, stateOf);
  if (reading.isFirst) {
    holdMissed(context.store, userId, account.id, raise);
    holdUntyped(context, userId, account.id, raise);
  }
  const work = startWork(context, userId, raise);
  keepWord(work.household, account.id, added);
  for (const id of changed) followChange(work, id);
  matchRecords(work, readConcerned(work, [...countPending(work, account.id), ...changed, ...added]));
  if (reading.isFirst) bringSavings(work, account.id);
  askAboutLost(work, account.id, reading);
  askAboutUntold(work, account.id);
}

/**
 * What was pending when an account was linked counts as a part of the opening balance. But if that was only what the bank had booked, it isn't
 * in there. The bank's balance tells once the payment is booked: it has moved by this payment, too, since the opening balance was counted.
 */
function countPending({ context: { store }, userId }: Work, accountId: string): string[] {
  const pending = store.prepare(PENDING_AT_FIRST).pluck().all(userId, accountId) as string[];
  if (pending.length === 0) return [];
  const saved = readReserve(store, userId).filter(({ isOpening }) => isOpening);
  const opening = (openingBalance(store, userId) ?? 0) - sumOf(saved.map(({ pence }) => pence));
  const { moved, booked, later } = store.prepare(MOVED).get({ userId, accountId, opening }) as Record<'moved' | 'booked' | 'later', Pence>;
  if (moved !== booked || moved === later) return [];
  store.prepare(COUNT).run(JSON.stringify(pending));
  return pending;
}

const PENDING_AT_FIRST = `
  SELECT import_id FROM bank_records
  WHERE user_id = ? AND account_id = ? AND import_state = 'baseline' AND status = 'booked' AND pending_on IS NOT NULL`;

/** It has moved by what is `booked` if both balances lack what was pending on their day, and by all that came `later` if both have that. */
const MOVED = `
  SELECT balance - @opening AS moved, total(amount) FILTER (WHERE opening IS NULL) AS later,
         total(amount) FILTER (WHERE status = 'booked' AND (opening IS NULL OR pending_on IS NOT NULL)) AS booked
  FROM bank_accounts JOIN bank_records ON bank_records.user_id = @userId AND account_id = bank_accounts.id AND gone_at IS NULL
  WHERE bank_accounts.user_id = @userId AND bank_accounts.id = @accountId`;

const COUNT = "UPDATE bank_records SET import_state = 'new', opening = NULL WHERE import_id IN (SELECT value FROM json_each(?))";

/** The bank says something new of a payment, or shows it again. */
function followChange(work: Work, importId: string): void {
  const record = findRecord(work.context.store, work.userId, importId);
  if (!record) return;
  if (record.entryId !== null) return followInLedger(work, record);
  if (!isBackAgain(record)) return;
  setFate(work, record, { is: 'open' });
  updateRecord(work, record, { asksUser: 1 });
}

/** It was left out while its bank had withdrawn it, and is shown now. */
function isBackAgain(record: BankRecord): boolean {
  return fateOf(record) === 'leftOut' && record.decidedWhileGone !== null && record.goneAt === null;
}

/** Where its row can't just take over what the bank says, the user is asked. */
function followInLedger(work: Work, record: BankRecord): void {
  // The row follows the other account.
  if (record.role === 'mirror') return;
  // The bank had shown it no more, or with another amount for a while.
  if (record.amount === record.agreedAmount) return confirmRow(work, record);
  if (record.role === 'refund') return void attempt(work, () => adoptRefund(work, record));
  if (askWhetherTyped(work, record)) return;
  const isSettlement = record.status === 'booked' && record.pendingAmount === record.agreedAmount;
  const isRecent = daysBetween(ledgerDay(record), record.bookedOn) <= SETTLES_WITHIN_DAYS;
  if (isSettlement && isRecent && rowCosts(work, record, record.agreedAmount) && attempt(work, () => adoptAmount(work, record))) return;
  const reasons = isSettlement && !isRecent ? (['settlement_outside_automatic_window'] as const) : [];
  askAboutRow(work, record, { records: [], entries: [], reasons: [...reasons] });
}

/** What a reading has brought or changed, and what else is open for some weeks at most and may be about the same money. */
function readConcerned({ context, userId }: Work, told: readonly string[]): BankRecord[] {
  const since = addDays(dayOf(context.now()), -FRESH_DAYS);
  return selectRecords(context.store, CONCERNED, { userId, told: JSON.stringify(told), since });
}

/**
 * What was told, and what else is open that may rest on it: all questions, all money that came in, and payments of a payee or sum
 * that was told, or of the sum of a typed row.
 */
const CONCERNED = `
  WHERE import_id IN (
    WITH told AS (SELECT payee_key, amount FROM bank_records WHERE import_id IN (SELECT value FROM json_each(@told))),
         sums AS (SELECT abs(amount) FROM told
                  UNION SELECT pence FROM ledger_spreads WHERE user_id = @userId
                  UNION SELECT pence FROM ledger_entries
                  WHERE user_id = @userId AND day > @since AND NOT EXISTS (SELECT 1 FROM ledger_imports WHERE entry_id = ledger_entries.id))
    SELECT import_id FROM bank_records INDEXED BY bank_records_waiting
    WHERE user_id = @userId AND import_state IN ('new', 'needs_review') AND booked_on > @since
      AND (question IS NOT NULL OR amount > 0 OR payee_key IN (SELECT payee_key FROM told) OR -amount IN sums)
    UNION SELECT value FROM json_each(@told))
  ORDER BY booked_on, rowid`;

/** Asks about rows whose payment the bank has shown no more, unless a question about another payment names it already. */
function askAboutLost(work: Work, accountId: string, { at, since }: Reading): void {
  const { context, userId } = work;
  const lost = selectRecords(context.store, LOST, userId, accountId, at, since);
  if (lost.length === 0) return;
  const named = new Set(readQuestions(context.store, userId, at).flatMap(({ question }) => question!.records));
  for (const record of lost) if (!named.has(record.importId)) askAboutRow(work, record);
}

/**
 * Imported payments that the bank didn't show at its last two readings: one alone may be a bad day. Among those from
 * days without access, for which the user has yet to decide, there may be their bookings.
 */
const LOST = `INDEXED BY bank_records_gone
  WHERE user_id = ? AND account_id = ? AND gone_at < ? AND booked_on > ? AND import_state = 'imported' AND role IS NOT 'mirror' AND dismissed IS NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records AS held
                    WHERE held.user_id = bank_records.user_id AND held.account_id = bank_records.account_id AND held.import_state = 'held')`;
