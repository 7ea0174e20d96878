import type { BankAccount } from '#domain/banks';
import { fitsPayment } from '#domain/ledger/bankPayments';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { isTextList } from '#server/core/input';
import { DAY_MS, MINUTE } from '#server/core/time';
import { editEntry } from '#server/ledger/edit';
import { updateEntry } from '#server/ledger/entries';
import { findRecord, readQuestions, selectRecords, type BankRecord } from './bankRecord';
import { askAboutRow, setFate, updateRecord } from './fate';
import { Household, sideOf } from './household';
import { removeRow, rowOf } from './ledgerRows';
import { matchRecords } from './matchRecords';
import { daysApart, mayBeMeant, readSurroundings } from './surroundings';
import { attempt, startWork, type Work } from './work';

/** With every decision more is known: what is asked may be clear by now, or rest on something else. */
export function reconsider(work: Work, { importId }: BankRecord): void {
  matchRecords(
    work,
    readQuestions(work.context.store, work.userId).filter((other) => other.importId !== importId),
  );
}

/** Records for which the user has begun to choose details (`inHand`) aren't added by themselves, however clear they are. */
function leaveToUser(work: Work, records: readonly BankRecord[], inHand: unknown): void {
  const chosen = records.filter(({ importId }) => isTextList(inHand) && inHand.includes(importId));
  for (const record of chosen) updateRecord(work, record, { asksUser: 1 });
}

/** What the user wants for a payee holds for all that waits of it. */
export function matchPayee(work: Work, { accountId, payeeKey, amount }: BankRecord, inHand: unknown): void {
  const waiting = selectRecords(work.context.store, OF_PAYEE, work.userId, payeeKey, accountId, Math.sign(amount));
  leaveToUser(work, waiting, inHand);
  matchRecords(work, waiting);
}

const OF_PAYEE = `INDEXED BY bank_records_by_payee
  WHERE user_id = ? AND payee_key = ? AND account_id = ? AND sign(amount) = ? AND import_state IN ('new', 'needs_review') ORDER BY booked_on`;

/** Once an account imports by itself, what was ready before is imported too. */
export function matchWaiting(context: ServerContext, userId: number, accountId: string, inHand: unknown, raise: Raise): void {
  const work = startWork(context, userId, raise);
  const waiting = selectRecords(context.store, OF_ACCOUNT, userId, accountId);
  leaveToUser(work, waiting, inHand);
  matchRecords(work, waiting);
}

const OF_ACCOUNT = `
  WHERE user_id = ? AND account_id = ? AND import_state IN ('new', 'needs_review') AND entry_id IS NULL ORDER BY booked_on`;

/** Most accounts tell of nothing new on the day on which they are linked, so that a wrong card is noticed later. */
const NOTICED_WITHIN_MS = 7 * DAY_MS;

/**
 * Whoever has chosen a wrong card finds on the right one what has come since. One that the account has paid with for longer was
 * no mistake, and nothing changes what it has paid.
 */
export function correctCard(
  context: ServerContext,
  userId: number,
  { accountId, configuredCard }: Pick<BankAccount, 'accountId' | 'configuredCard'>,
  raise: Raise,
): void {
  const work = startWork(context, userId, raise);
  const since = new Date(context.now().getTime() - NOTICED_WITHIN_MS).toISOString();
  const cards = context.store.prepare(PAID_WITH).all(userId, accountId) as { card: string; since: string }[];
  // It may have had none for a moment.
  const former = configuredCard ?? cards[0]?.card;
  if (former !== work.household.accounts.get(accountId)!.card && cards.some((each) => each.card === former && each.since <= since)) return;
  const open = new Map(reopenMoves(work, accountId).map((record) => [record.importId, record]));
  for (const record of selectRecords(context.store, JUST_ADDED, userId, accountId, since))
    attempt(work, () => {
      for (const each of correctRow(work, record, former)) open.set(each.importId, each);
    });
  matchRecords(work, [...open.values()]);
}

/** The last one first. */
const PAID_WITH = `
  SELECT card, min(imported_at) AS since
  FROM bank_records JOIN ledger_entries ON ledger_entries.id = bank_records.entry_id JOIN ledger_imports USING (entry_id)
  WHERE bank_records.user_id = ? AND account_id = ? AND role IS NULL AND ledger = 'Spending'
  GROUP BY card ORDER BY max(booked_on) DESC`;

/** What was typed has the card that it was typed with. */
const JUST_ADDED = `
  WHERE user_id = ? AND account_id = ? AND role IS NOT 'refund'
    AND entry_id IN (SELECT entry_id FROM ledger_imports JOIN ledger_entries ON ledger_entries.id = entry_id
                     WHERE imported_at > ? AND entry_key IS NULL)`;

/** Lets a row take its account's card. Answers what is to be matched anew: it is no such payment after all, or may have another row. */
function correctRow(work: Work, record: BankRecord, former: string | undefined): BankRecord[] {
  const { context, userId, household, raise } = work;
  const account = household.accounts.get(record.accountId)!;
  const [row, card] = [rowOf(household, record), account.card!];
  if (!row || row.card === card) return [];
  const isOfOtherCard = row.ledger === 'CreditRepay' && account.isCredit;
  if (isOfOtherCard || !fitsPayment(row, sideOf(account, record))) return reopenRow(work, row.id);
  // Another card was the user's own choice.
  if (row.ledger === 'Spending' ? row.card !== former : row.ledger !== 'Income') return [];
  // On this card it is new: if the former one was right, it can go back.
  context.store.prepare('UPDATE ledger_imports SET imported_at = ? WHERE entry_id = ?').run(context.now().toISOString(), row.id);
  if (row.ledger === 'Income') {
    // Money onto a credit card lowers what is owed there, and all other is cash.
    updateEntry(context.store, { ...row, card: account.isCredit ? card : '' });
    raise('transactions');
    return [];
  }
  editEntry(context, userId, { id: row.id, tag: 'Spending', updates: { card } }, raise);
  // Whoever missed it on this card may have typed it there.
  return readSurroundings(household, record).typed.length > 0 ? reopenRow(work, row.id) : [];
}

function reopenRow(work: Work, rowId: number): BankRecord[] {
  const told = selectRecords(work.context.store, 'WHERE user_id = ? AND entry_id = ?', work.userId, rowId);
  removeRow(work, rowId);
  return reopen(work, told);
}

/** While nobody had said that the account is a credit card's, its bills were money between own accounts. */
function reopenMoves(work: Work, accountId: string): BankRecord[] {
  const { context, userId, household } = work;
  if (!household.accounts.get(accountId)?.isCredit) return [];
  const moves = selectRecords(
    context.store,
    'WHERE user_id = ? AND account_id = ? AND mate_id IS NOT NULL ORDER BY booked_on',
    userId,
    accountId,
  );
  return moves.flatMap((record) => {
    const mate = findRecord(context.store, userId, record.mateId!);
    return reopen(work, mate ? [record, mate] : [record]);
  });
}

function reopen(work: Work, records: BankRecord[]): BankRecord[] {
  for (const record of records) setFate(work, record, record.opening === 'holds' ? { is: 'earlier' } : { is: 'open', isReady: true });
  return records;
}

/**
 * An entry that waited for a connection comes after what the banks have told since. Whether one of that is the same payment, the
 * user is asked, as if the entry had been there in time.
 */
export function askAboutLateEntry(
  context: ServerContext,
  userId: number,
  rowId: number | undefined,
  waitedMs: unknown,
  raise: Raise,
): void {
  if (!rowId || typeof waitedMs !== 'number' || waitedMs < MINUTE * 1000) return;
  const typedAt = new Date(Math.max(0, context.now().getTime() - waitedMs)).toISOString();
  const told = selectRecords(context.store, ADDED_SINCE, userId, userId, typedAt);
  if (told.length === 0) return;
  const work = startWork(context, userId, raise);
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

/** Rows that the banks have brought. One that was typed has its payment, and an equal entry is another. */
const ADDED_SINCE = `
  WHERE user_id = ? AND import_state = 'imported' AND role IS NULL
    AND entry_id IN (SELECT entry_id FROM ledger_imports JOIN ledger_entries ON ledger_entries.id = entry_id
                     WHERE ledger_imports.user_id = ? AND imported_at > ? AND entry_key IS NULL)`;

/** Payments from days without access. The user's word to import them holds whatever the accounts' settings say. */
export function matchRecovered(context: ServerContext, userId: number, ids: readonly string[], isWanted: boolean, raise: Raise): void {
  const work = { ...startWork(context, userId, raise), household: new Household(context.store, userId, isWanted) };
  matchRecords(
    work,
    ids.map((importId) => ({ importId })),
  );
}
