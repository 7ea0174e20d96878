import type { BrokerageCandidate } from '#domain/bankRecords';
import { toPence, type Pence } from '#domain/money';
import { pairUp, type Pair } from '#domain/pairing';
import { shiftDate } from '#server/banks/aggregator';
import { SETTLES_WITHIN_DAYS } from '#server/banks/recognition';
import { selectRecords, type KeptRecords, type StoredRecord } from '#server/banks/records';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { isTextList } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { findBrokerages } from './brokerages';
import { suggest } from './classify';
import { dayOfIso, daysFrom, ledgerDate } from './days';
import { questionAbout, refundWitnesses, witnesses, type Becoming, type Found, type Look } from './engine';
import { Household } from './household';
import {
  adoptAmount,
  adoptRefund,
  agree,
  askAbout,
  asksAboutTyped,
  become,
  findRecord,
  followsBank,
  importRecord,
  joinSides,
  link,
  note,
  readQuestions,
  refund,
} from './links';
import { noteMatch } from './mappings/storedMappings';
import { openDesk, type Desk, type RowChoices } from './rows';
import { lookAround } from './surroundings';
import type { Suggestion } from './suggestion';

/** A purchase is rarely booked so long after the day for which it counts: the user says which of the two holds. */
const DOUBTFUL_DAYS = 12;
const FRESH_DAYS = 30;

/**
 * What a sync has brought becomes rows of the ledger where it is clear, and questions where it isn't. What else has been open
 * for some weeks at most is looked at anew where the news may concern it.
 */
export function sortNews(context: ServerContext, userId: number, accountId: string, kept: KeptRecords, at: string, raise: Raise): void {
  const desk = openDesk(context, userId, raise);
  for (const id of kept.changed) {
    const record = findRecord(context.store, userId, id);
    if (record && record.entryId !== null) followChange(desk, record);
    else if (record && isBackAgain(record)) {
      become(desk, record, { is: 'open' });
      note(desk, record, { isManual: 1 });
    }
  }
  const since = shiftDate(at.slice(0, 10), -FRESH_DAYS);
  const told = JSON.stringify([...kept.changed, ...kept.added]);
  sortRecords(desk, selectRecords(context.store, CONCERNED, { userId, told, since, sinceDay: dayOfIso(since) }));
  missLost(desk, selectRecords(context.store, LOST, userId, accountId, at, kept.since), at);
}

/** What is told, and what is open with a question, of such a payee or sum, or of the sum of a row that was typed since. */
const CONCERNED = `
  WHERE import_id IN (
    WITH told AS (SELECT payee_key, amount FROM bank_records WHERE import_id IN (SELECT value FROM json_each(@told))),
         sums AS (SELECT abs(amount) FROM told
                  UNION SELECT pence FROM ledger_spreads WHERE user_id = @userId
                  UNION SELECT pence FROM ledger_entries
                  WHERE user_id = @userId AND day > @sinceDay AND NOT EXISTS (SELECT 1 FROM ledger_imports WHERE entry_id = ledger_entries.id))
    SELECT import_id FROM bank_records INDEXED BY bank_records_waiting
    WHERE user_id = @userId AND import_state IN ('new', 'needs_review') AND booked_on > @since
      AND (question IS NOT NULL OR amount > 0 OR payee_key IN (SELECT payee_key FROM told) OR -amount IN sums)
    UNION SELECT value FROM json_each(@told))
  ORDER BY booked_on, rowid`;

/** The user has taken it out of the ledger because the bank had withdrawn it. */
function isBackAgain({ state, dismissed, goneAt }: StoredRecord): boolean {
  return state === 'ignored' && dismissed !== null && goneAt === null;
}

/**
 * Imported payments that the bank didn't show at its last two readings: one alone may be a bad day. Among those from
 * days without access, for which the user has yet to decide, there may be their bookings.
 */
const LOST = `INDEXED BY bank_records_gone
  WHERE user_id = ? AND account_id = ? AND gone_at < ? AND booked_on > ? AND import_state = 'imported' AND role IS NOT 'mirror' AND dismissed IS NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records AS held
                    WHERE held.user_id = bank_records.user_id AND held.account_id = bank_records.account_id AND held.import_state = 'held')`;

/** What another question names is asked about there. */
function missLost(desk: Desk, lost: readonly StoredRecord[], at: string): void {
  if (lost.length === 0) return;
  const named = new Set(readQuestions(desk.context.store, desk.userId, at).flatMap(({ question }) => question!.records));
  for (const record of lost) if (!named.has(record.importId)) askAbout(desk, record, null);
}

/** What the user wants for a payee holds for all that waits of it, but for those of which they want something else (`inHand`). */
export function sortPayee(desk: Desk, { accountId, payeeKey, amount }: StoredRecord, inHand: unknown): void {
  const waiting = selectRecords(desk.context.store, OF_PAYEE, desk.userId, payeeKey, accountId, Math.sign(amount));
  const chosen = waiting.filter(({ importId }) => isTextList(inHand) && inHand.includes(importId));
  for (const record of chosen) note(desk, record, { isManual: 1 });
  sortRecords(desk, waiting);
}

const OF_PAYEE = `INDEXED BY bank_records_by_payee
  WHERE user_id = ? AND payee_key = ? AND account_id = ? AND sign(amount) = ? AND import_state IN ('new', 'needs_review') ORDER BY booked_on`;

/** Once an account imports by itself, what was ready before is imported too. */
export function sortWaiting(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const waiting = "user_id = ? AND account_id = ? AND import_state IN ('new', 'needs_review') AND entry_id IS NULL";
  const ids = context.store
    .prepare(`SELECT import_id AS importId FROM bank_records WHERE ${waiting} ORDER BY booked_on`)
    .all(userId, accountId) as Pick<StoredRecord, 'importId'>[];
  const desk = openDesk(context, userId, raise);
  sortRecords(desk, [...reopenMoves(desk, accountId), ...ids]);
}

/** While nobody had said that the account is a credit card's, its bills were money between own accounts. */
function reopenMoves(desk: Desk, accountId: string): StoredRecord[] {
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
    for (const each of both) become(desk, each, { is: 'open', isReady: true });
    return both;
  });
}

/** Payments from days without access. The user's word to import them holds whatever the accounts' settings say. */
export function sortRecovered(context: ServerContext, userId: number, ids: readonly string[], isWanted: boolean, raise: Raise): void {
  const desk = { ...openDesk(context, userId, raise), household: new Household(context.store, userId, isWanted) };
  sortRecords(
    desk,
    ids.map((importId) => ({ importId })),
  );
}

/** Decides about records that are told together, and writes down what isn't clear. */
export function sortRecords(desk: Desk, records: readonly Pick<StoredRecord, 'importId'>[]): void {
  const rest = hear(desk, records, witnesses);
  // What was bought stands in the ledger before something comes off it.
  for (const record of rest) if (record.amount < 0) sortAlone(desk, record);
  const received = rest.filter(({ amount }) => amount >= 0);
  for (const record of hear(desk, received, refundWitnesses)) sortAlone(desk, record);
}

/**
 * Those of whom no witness knows anything. Where one is sure, each payment gets a partner of its own, as many as possible,
 * before any is taken for something else.
 */
function hear(desk: Desk, records: readonly Pick<StoredRecord, 'importId'>[], heard: typeof witnesses): StoredRecord[] {
  const { context, userId, household } = desk;
  const readOpen = (known: typeof records) =>
    known.flatMap(({ importId }) => findRecord(context.store, userId, importId) ?? []).filter(isOpen);
  const at = context.now().toISOString();
  let open = readOpen(records);
  let looks = new Map<StoredRecord, Look>();
  const findFor = (record: StoredRecord, find: (look: Look) => readonly Found[]) => {
    if (record.status === 'pending') return [];
    if (!looks.has(record)) looks.set(record, lookAround(household, record, at));
    return find(looks.get(record)!);
  };
  for (const { find, becomes, reason } of heard) {
    const found = open.map((record) => ({ record, all: findFor(record, find) })).filter(({ all }) => all.length > 0);
    if (!becomes) {
      for (const { record, all } of found) become(desk, record, { is: 'open', question: questionAbout(all, reason, record) });
      const asked = new Set(found.map(({ record }) => record));
      open = open.filter((record) => !asked.has(record));
      continue;
    }
    const sure = found.filter(({ record }) => !record.isManual);
    const pairs = sure.flatMap(({ record, all }) => all.map((each) => ({ record, found: each, ...partnersOf(record, each, becomes) })));
    if (pairs.length === 0) continue;
    for (const pair of pairUp(pairs)) join(desk, pair.record, pair.found, becomes);
    // By now more is known.
    [open, looks] = [readOpen(open), new Map()];
  }
  return open;
}

/** Of two accounts' views of a payment either may have been found from the other. Money may come back for a purchase twice. */
function partnersOf({ importId, amount }: StoredRecord, { row, record, distance }: Found, becomes: Becoming): Pair {
  if (becomes === 'refund') return { one: importId, other: importId, distance };
  const [one, other] = record && amount > 0 ? [record.importId, importId] : [importId, record?.importId ?? row];
  return { one, other, distance };
}

function join(desk: Desk, record: StoredRecord, { row, record: other }: Found, becomes: Becoming): void {
  const isJoined = attempt(desk, () => {
    if (becomes === 'side') joinSides(desk, record, other!, 'automatic');
    else if (becomes === 'refund') refund(desk, record, row!, 'automatic');
    else {
      link(desk, record, row!, { source: 'automatic', isTyped: true });
      if (
        record.pendingAmount !== null &&
        record.pendingAmount !== record.amount &&
        followsBank(desk, { ...record, agreedAmount: record.pendingAmount })
      )
        adoptAmount(desk, record);
    }
  });
  if (!isJoined) note(desk, record, { isManual: 1 });
}

/** In no ledger row yet, undecided, and not withdrawn by the bank. */
export function isOpen({ entryId, state, goneAt }: StoredRecord): boolean {
  return entryId === null && goneAt === null && (state === 'new' || state === 'needs_review');
}

/** Nothing else is about the same money. */
function sortAlone(desk: Desk, record: StoredRecord): void {
  const suggestion = suggest(desk.household, record);
  if (record.status === 'pending') {
    const isReady = suggestion.isSure || desk.household.accounts.get(record.accountId)?.importsByItself === true;
    return become(desk, record, { is: 'open', isReady: isReady && !record.isManual });
  }
  if (hasDoubtfulDate(record)) return become(desk, record, { is: 'open', question: { records: [], entries: [], reasons: [] } });
  sortClear(desk, record, suggestion, findBrokerages(desk.household, record, suggestion));
}

function sortClear(desk: Desk, record: StoredRecord, suggestion: Suggestion, brokerages: readonly BrokerageCandidate[]): void {
  const { mapping, isSure, isOwnMove = false } = suggestion;
  // The user wants to decide about it themselves.
  if (record.isManual) return become(desk, record, { is: 'open' });
  const isLeftToBrokerage = brokerages.some(({ accountId }) => accountId === mapping?.brokerageAccountId);
  const isClear = isSure && brokerages.length === 0;
  const isAutomatic = desk.household.accounts.get(record.accountId)?.importsByItself === true;
  // Money on its way to another account of the user's waits for that account's bank to tell of it.
  const isDue = isClear && isAutomatic && !isOwnMove;
  if (isLeftToBrokerage) become(desk, record, { is: 'leftOut' });
  else if (!isDue || !attempt(desk, () => importRecord(desk, record, choicesOf(record, suggestion), 'automatic')))
    return become(desk, record, { is: 'open', isReady: isOwnMove || (isClear && !isAutomatic) });
  if (mapping) noteMatch(desk.context.store, mapping.id, desk.context.now().toISOString());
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
  // It was missing, or another amount was taken back.
  if (record.amount === record.agreedAmount) return agree(desk, record);
  if (record.role === 'refund') return void attempt(desk, () => adoptRefund(desk, record));
  if (asksAboutTyped(desk, record)) return;
  const isSettlement = record.status === 'booked' && record.pendingAmount === record.agreedAmount;
  const isRecent = daysFrom(ledgerDate(record), record.bookedOn) <= SETTLES_WITHIN_DAYS;
  if (isSettlement && isRecent && followsBank(desk, record) && attempt(desk, () => adoptAmount(desk, record))) return;
  const reasons = isSettlement && !isRecent ? (['settlement_outside_automatic_window'] as const) : [];
  askAbout(desk, record, { records: [], entries: [], reasons: [...reasons] });
}
