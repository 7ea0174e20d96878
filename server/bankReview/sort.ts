import type { BrokerageCandidate } from '#domain/bankRecords';
import { toPence, type Pence } from '#domain/money';

import { selectRecords, type KeptRecords, type StoredRecord } from '#server/banks/records';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { findEntry } from '#server/ledger/entries';
import { findBrokerages } from './brokerages';
import { suggest, type Suggestion } from './classify';
import { daysFrom, ledgerDate } from './days';
import { canStandIn, judge, SETTLES_WITHIN_DAYS, type Verdict } from './engine';
import { Household } from './household';
import {
  adoptAmount,
  adoptRefund,
  asksAboutTyped,
  findRecord,
  followsBank,
  importRecord,
  isTaken,
  joinSides,
  link,
  note,
  readQuestions,
  refund,
  settle,
} from './links';
import { noteMatch } from './mappings/storedMappings';
import { openDesk, type Desk, type RowChoices } from './rows';
import { lookAround } from './surroundings';

/** A purchase is rarely booked so long after the day for which it counts: the user says which of the two holds. */
const DOUBTFUL_DAYS = 12;

/** What a sync has brought becomes rows of the ledger where it is clear, and questions where it isn't. */
export function sortNews(context: ServerContext, userId: number, accountId: string, kept: KeptRecords, at: string, raise: Raise): void {
  const desk = openDesk(context, userId, raise);
  const read = (ids: readonly string[]) => ids.flatMap((id) => findRecord(context.store, userId, id) ?? []);
  const touched = [...read(kept.changed), ...read(kept.added)];
  for (const record of touched) {
    if (record.entryId !== null) followChange(desk, record);
    else if (isBackAgain(record)) note(desk, record, { state: 'needs_review', isManual: 1 });
  }
  const open = touched.filter(isOpen);
  // Whoever says exactly what was there before takes its place first, so that nobody else is taken for it.
  const rest = kept.gone.length === 0 ? open : open.filter((record) => !settleExactly(desk, record, at));
  for (const record of rest) sortRecord(desk, record, at);
  // What was bought on a credit card may come back before the purchase is booked.
  if (desk.household.accounts.get(accountId)?.isCredit)
    for (const record of selectRecords(context.store, UNEXPLAINED, userId, accountId)) sortRecord(desk, record, at);
  for (const record of readQuestions(context.store, userId)) if (namesTaken(desk, record)) sortRecord(desk, record, at);
  missLost(desk, selectRecords(context.store, LOST, userId, accountId, at, kept.since), at);
}

/** What a question asks about has been answered by another payment: the rest may be clear by now. */
function namesTaken({ context: { store }, userId }: Desk, record: StoredRecord): boolean {
  const rows = record.question!.entries.flatMap((id) => findEntry(store, userId, id) ?? []);
  return rows.some((row) => isTaken(store, record, row));
}

/** The user has taken it out of the ledger because the bank had withdrawn it. */
function isBackAgain({ state, dismissed, goneAt }: StoredRecord): boolean {
  return state === 'ignored' && dismissed !== null && goneAt === null;
}

const UNEXPLAINED = `INDEXED BY bank_records_by_account
  WHERE user_id = ? AND account_id = ? AND import_state = 'needs_review' AND entry_id IS NULL AND question IS NULL AND amount > 0
    AND is_manual = 0 AND gone_at IS NULL`;

/**
 * Imported payments that the bank didn't show at its last two readings: one alone may be a bad day. Among those from
 * days without access, for which the user has yet to decide, there may be their bookings.
 */
const LOST = `INDEXED BY bank_records_gone
  WHERE user_id = ? AND account_id = ? AND gone_at < ? AND booked_on > ? AND import_state = 'imported' AND role IS NOT 'mirror' AND dismissed IS NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records AS held
                    WHERE held.user_id = bank_records.user_id AND held.account_id = bank_records.account_id AND held.import_state = 'held')`;

/** A payment that was shown twice has one record left; what another question names is asked about there. */
function missLost(desk: Desk, lost: readonly StoredRecord[], at: string): void {
  if (lost.length === 0) return;
  const { context, userId } = desk;
  const named = new Set(readQuestions(context.store, userId, at).flatMap(({ question }) => question!.records));
  for (const record of lost) {
    const other = selectRecords(context.store, SETTLED, userId, record.amount, record.accountId).find((each) =>
      canStandIn(each, record, at),
    );
    if (other) settle(desk, other, record, 'automatic');
    else if (!named.has(record.importId)) note(desk, record, { state: 'needs_review' });
  }
}

const SETTLED = `INDEXED BY bank_records_by_amount
  WHERE user_id = ? AND amount = ? AND account_id = ? AND import_state IN ('ignored', 'superseded')`;

/** What the user wants for a payee holds for all that waits of it. */
export function sortPayee(desk: Desk, { accountId, payeeKey, amount }: StoredRecord): void {
  const ids = desk.context.store
    .prepare(
      `SELECT import_id FROM bank_records INDEXED BY bank_records_by_payee
       WHERE user_id = ? AND payee_key = ? AND account_id = ? AND sign(amount) = ? AND import_state IN ('new', 'needs_review')
       ORDER BY booked_on`,
    )
    .pluck()
    .all(desk.userId, payeeKey, accountId, Math.sign(amount));
  sortAgain(desk, ids as string[]);
}

/** Once an account imports by itself, what was ready before is imported too. */
export function sortWaiting(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const waiting = "user_id = ? AND account_id = ? AND import_state IN ('new', 'needs_review') AND entry_id IS NULL";
  const ids = context.store
    .prepare(`SELECT import_id FROM bank_records WHERE ${waiting} ORDER BY booked_on`)
    .pluck()
    .all(userId, accountId);
  const desk = openDesk(context, userId, raise);
  sortAgain(desk, [...reopenMoves(desk, accountId), ...(ids as string[])]);
}

/** While nobody had said that the account is a credit card's, its bills were money between own accounts. */
function reopenMoves(desk: Desk, accountId: string): string[] {
  const { context, userId, household } = desk;
  if (!household.accounts.get(accountId)?.isCredit) return [];
  const moves = selectRecords(
    context.store,
    'WHERE user_id = ? AND account_id = ? AND mate_id IS NOT NULL ORDER BY booked_on',
    userId,
    accountId,
  );
  return moves.flatMap((record) => {
    const mate = findRecord(context.store, userId, record.mateId!);
    const both = mate ? [record, mate] : [record];
    for (const each of both) note(desk, each, { state: 'new', mateId: null });
    return both.map(({ importId }) => importId);
  });
}

/** Payments from days without access. The user's word to import them holds whatever the accounts' settings say. */
export function sortRecovered(context: ServerContext, userId: number, ids: readonly string[], isWanted: boolean, raise: Raise): void {
  sortAgain({ ...openDesk(context, userId, raise), household: new Household(context.store, userId, isWanted) }, ids);
}

/** Each is read when its turn comes: an earlier one may have taken it along. */
function sortAgain(desk: Desk, ids: readonly string[]): void {
  for (const id of ids) {
    const record = findRecord(desk.context.store, desk.userId, id);
    if (record && isOpen(record)) sortRecord(desk, record, '');
  }
}

/** In no ledger row yet, and undecided. */
function isOpen({ entryId, state }: StoredRecord): boolean {
  return entryId === null && (state === 'new' || state === 'needs_review');
}

function settleExactly(desk: Desk, record: StoredRecord, at: string): boolean {
  const { household } = desk;
  const verdict = judge(record, lookAround(household, record, at), suggest(household, record));
  if (verdict.is !== 'settlement' || verdict.record.amount !== record.amount) return false;
  settle(desk, record, verdict.record, 'automatic');
  if (isOpen(record)) sortRecord(desk, record, at);
  return true;
}

/** Decides what is clear about a record that stands in no ledger row, and writes down what isn't. */
export function sortRecord(desk: Desk, record: StoredRecord, at: string): void {
  // What the bank has withdrawn becomes nothing until it is back.
  if (record.goneAt !== null) return;
  const suggestion = suggest(desk.household, record);
  const verdict = judge(record, lookAround(desk.household, record, at), suggestion);
  if (verdict.is === 'doubtful') return note(desk, record, { state: 'needs_review', question: verdict.question });
  if (verdict.is !== 'new' && !(record.isManual && verdict.is !== 'settlement')) {
    if (!apply(desk, record, verdict)) return note(desk, record, { state: 'needs_review', question: null });
    if (verdict.is === 'settlement' && isOpen(record)) sortRecord(desk, record, at);
    return;
  }
  if (record.status === 'pending') {
    const isReady = suggestion.isSure || desk.household.accounts.get(record.accountId)?.importsByItself === true;
    return note(desk, record, { state: isReady && !record.isManual ? 'new' : 'needs_review', question: null });
  }
  if (hasDoubtfulDate(record)) return note(desk, record, { state: 'needs_review', question: { records: [], entries: [], reasons: [] } });
  sortClear(desk, record, suggestion, findBrokerages(desk.household, record, suggestion));
}

function sortClear(desk: Desk, record: StoredRecord, suggestion: Suggestion, brokerages: readonly BrokerageCandidate[]): void {
  const { context, household } = desk;
  const { mapping, isSure, isOwnMove } = suggestion;
  const isAutomatic = household.accounts.get(record.accountId)?.importsByItself === true && !record.isManual;
  const at = context.now().toISOString();
  if (mapping?.brokerageAccountId && brokerages.some(({ accountId }) => accountId === mapping.brokerageAccountId) && !record.isManual) {
    noteMatch(context.store, mapping.id, at);
    return note(desk, record, { state: 'ignored', question: null });
  }
  const isClear = isSure && !record.isManual && brokerages.length === 0;
  if (isClear && isAutomatic && !isOwnMove && attempt(desk, () => importRecord(desk, record, choicesOf(record, suggestion), 'automatic'))) {
    if (mapping) noteMatch(context.store, mapping.id, at);
    return;
  }
  // Money on its way to another account of the user's waits for that account's bank to tell of it.
  const isReady = (isClear && !isAutomatic) || (isOwnMove && !record.isManual);
  note(desk, record, { state: isReady ? 'new' : 'needs_review', question: null });
}

export function hasDoubtfulDate({ valuedOn, bookedOn, pendingOn, confirmedOn, status }: StoredRecord): boolean {
  return status === 'booked' && confirmedOn === null && pendingOn === null && Math.abs(daysFrom(valuedOn, bookedOn)) > DOUBTFUL_DAYS;
}

/** The row that the suggestion describes. */
function choicesOf(record: StoredRecord, { classification }: Suggestion): RowChoices {
  const { merchant, loanRepayment, ...said } = classification;
  const pence: Pence = Math.abs(record.amount);
  if (!loanRepayment) return { ...said, name: merchant, pence };
  const { loanId, overpaymentAmount, paymentRail } = loanRepayment;
  return { ...said, name: merchant, pence, loanId, overpaidPence: toPence(overpaymentAmount), paymentRail };
}

function apply(desk: Desk, record: StoredRecord, verdict: Exclude<Verdict, { is: 'new' | 'doubtful' }>): boolean {
  return attempt(desk, () => {
    if (verdict.is === 'settlement') settle(desk, record, verdict.record, 'automatic');
    if (verdict.is === 'sides') joinSides(desk, record, verdict.record, 'automatic');
    if (verdict.is === 'typed') link(desk, record, verdict.entryId, { source: 'automatic', isTyped: true });
    if (verdict.is === 'refund') refund(desk, record, verdict.entryId, 'automatic');
  });
}

/** What the ledger's rules refuse is left to the user, and nothing of it stays. */
function attempt({ context }: Desk, work: () => void): boolean {
  try {
    context.store.transaction(work)();
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/** The bank says something new of a payment that stands in the ledger. */
function followChange(desk: Desk, record: StoredRecord): void {
  if (record.role === 'mirror') return;
  if (record.amount === record.agreedAmount) {
    // It was missing, or another amount was taken back.
    if (record.state === 'needs_review' || record.dismissed !== null)
      note(desk, record, { state: 'imported', question: null, dismissed: null });
    return;
  }
  if (record.role === 'refund') return void attempt(desk, () => adoptRefund(desk, record));
  if (asksAboutTyped(desk, record)) return;
  const isSettlement = record.status === 'booked' && record.pendingAmount === record.agreedAmount;
  const isRecent = daysFrom(ledgerDate(record), record.bookedOn) <= SETTLES_WITHIN_DAYS;
  if (isSettlement && isRecent && followsBank(desk, record) && attempt(desk, () => adoptAmount(desk, record))) return;
  const reasons = isSettlement && !isRecent ? (['settlement_outside_automatic_window'] as const) : [];
  note(desk, record, { state: 'needs_review', question: { records: [], entries: [], reasons: [...reasons] } });
}
