import { dayOf, type Day } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import { movesCash } from '#domain/ledger/kinds';
import type { Pence } from '#domain/money';
import { settleAtOpening } from '#server/brokerage/capital';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import { readCards } from './cards';
import { addEntry, findEntry } from './entries';
import { addReserveMovement, OPENING_DAY } from './reserve';
import type { StoredEntry } from './storedEntry';

/** What a new user starts with. The part put aside comes out of the whole. */
export function addOpeningBalance({ store, now }: ServerContext, userId: number, opening: { baseline: Pence; reserve: Pence }): void {
  const day = dayOf(now());
  addEntry(store, userId, { ledger: 'Income', day, pence: opening.baseline, name: BASELINE, category: BASELINE });
  if (opening.reserve > 0) addReserveMovement(store, userId, { day, pence: opening.reserve, name: 'Emergency Fund' });
}

export function openingBalance(store: Store, userId: number): Pence | undefined {
  return store
    .prepare(`SELECT pence FROM ledger_entries WHERE user_id = ? AND ledger = 'Income' AND name = '${BASELINE}' ORDER BY id LIMIT 1`)
    .pluck()
    .get(userId) as Pence | undefined;
}

/** Of a purchase that is spread over months the first row's id and day count. */
const PAID_ON = `ifnull((SELECT first_day FROM ledger_spreads WHERE id = spread_id), day)`;
/** With the plus the rows are found by their ids, not among all of the user's. */
const OF_IDS = `+user_id = @userId AND NOT (ledger = 'CreditRepay' AND category = '${BASELINE}') AND id IN (SELECT value FROM json_each(@ids) UNION
  SELECT id FROM ledger_entries WHERE spread_id IN (SELECT value FROM json_each(@ids)))`;

/**
 * By the user's word the opening balance holds these payments already, so they leave the main account as it is; but not for as
 * long as one has a later day.
 */
export function leaveToOpening(store: Store, userId: number, ids: readonly number[]): void {
  store
    .prepare(`UPDATE ledger_entries SET in_opening = iif(${PAID_ON} <= ${OPENING_DAY}, 'holds', 'would') WHERE ${OF_IDS}`)
    .run({ userId, ids: JSON.stringify(ids) });
}

/**
 * Marks a typed row if the opening balance holds its money already: somebody new types this month's rent, and counted the balance
 * after that. It moves the main account all the same, until the user says otherwise.
 */
export function noteCountedTwice(store: Store, userId: number, id: number): void {
  const row = findEntry(store, userId, id)!;
  if (isOwedAlready(store, userId, row)) return leaveToOpening(store, userId, [id]);
  const isTwice = findOlderCash(store, userId)(row);
  store
    .prepare(`UPDATE ledger_entries SET in_opening = @inOpening WHERE ${OF_IDS}`)
    .run({ userId, ids: JSON.stringify([id]), inOpening: isTwice ? 'twice' : null });
}

/** The bank of a credit card had shown the purchase when it told what was owed there. */
function isOwedAlready(store: Store, userId: number, row: StoredEntry): boolean {
  if (row.ledger !== 'Spending' || !readCards(store, userId).CREDIT.includes(row.card)) return false;
  return store.prepare(HELD_BY_CARD).get({ userId, ...row }) !== undefined;
}

/** Whether a payment left the main account before the opening balance was counted. What a fund pays never leaves it. */
function findOlderCash(store: Store, userId: number): (row: StoredEntry) => boolean {
  const [opening, { CREDIT }] = [readOpeningDay(store, userId) ?? 0, readCards(store, userId)];
  const isHeld = store.prepare(HELD_BY_BANK).pluck();
  const isOlder = ({ day, pence }: StoredEntry) => day < opening || (day === opening && isHeld.get({ userId, day, pence }) !== undefined);
  return (row) => isOlder(row) && row.sinkingFund === null && movesCash({ ledger: row.ledger }, CREDIT.includes(row.card));
}

/** Of the day itself only a bank can tell: it had shown the payment when it was linked. */
const HELD_BY_BANK = `
  SELECT 1 FROM bank_records WHERE user_id = @userId AND amount IN (@pence, -@pence) AND valued_on = @day AND opening = 'holds'`;

const HELD_BY_CARD = `
  ${HELD_BY_BANK} AND account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND configured_card = @card)`;

export function findCountedTwice(store: Store, userId: number): number[] {
  return store.prepare("SELECT id FROM ledger_entries WHERE user_id = ? AND in_opening = 'twice'").pluck().all(userId) as number[];
}

export function readOpeningDay(store: Store, userId: number): Day | null {
  return store.prepare(`SELECT ${OPENING_DAY}`).pluck().get({ userId }) as Day | null;
}

/**
 * Up to this day the opening balance holds whatever the ledger doesn't have: it was counted then, or the user has changed it since so that
 * the main account was right.
 */
export function readCountedDay(store: Store, userId: number): Day | null {
  return (readDocument(store, userId, 'openingCorrectedOn') as Day | undefined) ?? readOpeningDay(store, userId);
}

/** Marks an edited row anew. A typed one may count twice only now: it has got its right day, or turns out to be no credit card's. */
export function checkInOpening({ store }: ServerContext, userId: number, before: StoredEntry, now: StoredEntry): void {
  if (now.inOpening) return keepInOpening(store, userId, now.id, now.inOpening);
  const isOlderCash = findOlderCash(store, userId);
  const isTyped = store.prepare('SELECT entry_key IS NOT NULL FROM ledger_entries WHERE id = ?').pluck();
  if (isOlderCash(now) && !isOlderCash(before) && isTyped.get(now.id)) noteCountedTwice(store, userId, now.id);
}

/** Marks a row as it was marked before its day changed, or as the one was marked whose place it has taken. */
export function keepInOpening(store: Store, userId: number, id: number, inOpening: StoredEntry['inOpening']): void {
  if (inOpening === 'twice') noteCountedTwice(store, userId, id);
  else if (inOpening) leaveToOpening(store, userId, [id]);
}

/** Whoever changes the opening balance has put right what counted twice, and what the ledger didn't have by that day. */
export function correctOpening({ store, now }: ServerContext, userId: number, added: Pence): void {
  store.prepare("UPDATE ledger_entries SET in_opening = NULL WHERE user_id = ? AND in_opening = 'twice'").run(userId);
  if (!settleAtOpening(store, userId, added)) writeDocument(store, userId, 'openingCorrectedOn', dayOf(now()));
}
