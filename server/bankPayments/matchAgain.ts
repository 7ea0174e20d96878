import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { isTextList } from '#server/core/input';
import { MINUTE } from '#server/core/time';
import { readQuestions, selectRecords, type BankRecord } from './bankRecord';
import { isTold } from './brokerages';
import { askAboutRow, updateRecord } from './fate';
import { followTransfers } from './followTransfers';
import { Household } from './household';
import { matchRecords } from './matchRecords';
import { daysApart, mayBeMeant, readSurroundings } from './surroundings';
import { startWork, type Work } from './work';

/** With every decision more is known: what is asked may be clear by now, or rest on something else. */
export function reconsider(work: Work, record: BankRecord): void {
  matchRecords(
    work,
    readQuestions(work.context.store, work.userId).filter((other) => other.importId !== record.importId),
  );
  // A deposit of that sum may be another payment, and so may earlier ones.
  if (isTold(work.household, record)) followTransfers(work);
}

/** Records for which the user has begun to choose details (`inHand`) aren't added by themselves, however clear they are. */
function leaveToUser(work: Work, records: readonly BankRecord[], inHand: unknown): void {
  const chosen = records.filter(({ importId }) => isTextList(inHand) && inHand.includes(importId));
  for (const record of chosen) updateRecord(work, record, { asksUser: 1 });
}

/** What the user wants for a payee holds for all that waits of it, at whichever bank. */
export function matchPayee(work: Work, { payeeKey, amount }: BankRecord, inHand: unknown): void {
  const waiting = selectRecords(work.context.store, OF_PAYEE, work.userId, payeeKey, Math.sign(amount));
  leaveToUser(work, waiting, inHand);
  matchRecords(work, waiting);
}

const OF_PAYEE = `INDEXED BY bank_records_by_payee
  WHERE user_id = ? AND payee_key = ? AND sign(amount) = ? AND import_state IN ('new', 'needs_review') ORDER BY booked_on`;

/** Once an account imports by itself, what was ready before is imported too. */
export function matchWaiting(context: ServerContext, userId: number, accountId: string, inHand: unknown, raise: Raise): void {
  const work = startWork(context, userId, raise);
  const waiting = selectRecords(context.store, OF_ACCOUNT, userId, accountId);
  leaveToUser(work, waiting, inHand);
  matchRecords(work, waiting);
}

const OF_ACCOUNT = `
  WHERE user_id = ? AND account_id = ? AND import_state IN ('new', 'needs_review') AND entry_id IS NULL ORDER BY booked_on`;

/**
 * An entry that is late comes after what the banks have told since. Whether one of that is the same payment, the user is asked, as
 * if the entry had been there in time.
 */
export function askAboutLateEntry(context: ServerContext, userId: number, rowId: number | undefined, lateMs: number, raise: Raise): void {
  if (!rowId || lateMs < MINUTE * 1000) return;
  const typedAt = new Date(Math.max(0, context.now().getTime() - lateMs)).toISOString();
  const work = startWork(context, userId, raise);
  const told = selectRecords(context.store, ADDED_SINCE, { userId, rowId, typedAt, currency: work.household.currency });
  const alike = told.flatMap((record) => {
    const around = readSurroundings(work.household, record);
    const row = around.typed.find(({ id }) => id === rowId);
    return row ? [{ record, isMeant: mayBeMeant(row, around), distance: daysApart(row, record) }] : [];
  });
  const [same] = alike.toSorted((one, other) => Number(other.isMeant) - Number(one.isMeant) || one.distance - other.distance);
  if (!same) return;
  askAboutRow(work, same.record, { records: [], entries: [rowId], reasons: ['possible_duplicate'] });
  raise('bankSync');
}

/** Rows of that sum that the banks have brought. One that was typed has its payment, and an equal entry is another. */
const ADDED_SINCE = `
  WHERE user_id = @userId AND import_state = 'imported' AND role IS NULL
    AND entry_id IN (SELECT entry_id FROM ledger_imports JOIN ledger_entries ON ledger_entries.id = entry_id
                     WHERE ledger_imports.user_id = @userId AND imported_at > @typedAt AND entry_key IS NULL)
    AND EXISTS (SELECT 1 FROM ledger_entries
                WHERE id = @rowId AND (pence IN (abs(amount), abs(pending_amount)) OR spread_id IS NOT NULL OR currency != @currency))`;

/** Payments from days without access. The user's word to import them holds whatever the accounts' settings say. */
export function matchRecovered(context: ServerContext, userId: number, ids: readonly string[], isWanted: boolean, raise: Raise): void {
  const work = { ...startWork(context, userId, raise), household: new Household(context.store, userId, isWanted) };
  matchRecords(
    work,
    ids.map((importId) => ({ importId })),
  );
}
