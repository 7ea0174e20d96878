import type { BankAccount } from '#domain/banks';
import { fitsPayment } from '#domain/ledger/bankPayments';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { DAY_MS } from '#server/core/time';
import { editEntry } from '#server/ledger/edit';
import { updateEntry } from '#server/ledger/entries';
import { findRecord, selectRecords, type BankRecord } from './bankRecord';
import { setFate } from './fate';
import { sideOf } from './household';
import { removeRow, rowOf } from './ledgerRows';
import { matchRecords } from './matchRecords';
import { readSurroundings } from './surroundings';
import { attempt, startWork, type Work } from './work';

/** Most accounts tell of nothing new on the day on which they are linked, so that a wrong card is noticed later. */
const NOTICED_WITHIN_MS = 31 * DAY_MS;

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
    // On a credit card it may be a bill.
    if (account.isCredit) return reopenRow(work, row.id);
    updateEntry(context.store, { ...row, card: '' });
    raise('transactions');
    return [];
  }
  // An amount owed on the former card had it; the opening balance hasn't.
  if (household.creditCards.includes(row.card) && !account.isCredit && record.opening !== 'holds')
    updateEntry(context.store, { ...row, inOpening: null });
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
