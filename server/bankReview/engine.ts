import { daysBetween, type Day } from '#domain/dates';
import { isBillReceived, mentions } from '#domain/ledger/bankPayments';
import type { LedgerKind } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import { payeeKey } from '#server/banks/payees';
import type { BankQuestion, StoredRecord } from '#server/banks/records';
import type { Suggestion } from './classify';
import { dayOfIso, daysFrom, ledgerDate } from './days';
import type { HouseholdAccount } from './household';

/** A payment that waits longer to be booked is settled by the user alone. */
export const SETTLES_WITHIN_DAYS = 12;
const LONGEST_PENDING_DAYS = 30;
/** Money that leaves one account reaches the other within so many days. */
const TRAVELS_DAYS = 5;
/** A row that was typed for a payment has its day, or one close to it. */
const CERTAIN_WITHIN_DAYS = 3;
/** By so much the final amount may differ from the pending one, for a tip or a night more. */
const USUAL_CHANGE = 0.25;

/** A ledger row that no bank record belongs to. */
export interface TypedRow {
  id: number;
  ledger: LedgerKind;
  day: Day;
  pence: Pence;
  name: string;
  card: string;
  /** One month's part of a purchase that is paid off over months. */
  isInstalment: boolean;
}

/** What there is around a record that may be about the same money. */
export interface Surroundings {
  accounts: ReadonlyMap<string, HouseholdAccount>;
  records: readonly StoredRecord[];
  typed: readonly TypedRow[];
  /** Purchases of the same payee that the money may be a refund of. */
  purchases: readonly { id: number; pence: Pence }[];
  /** The user's other account with which the payee's last payment was one. */
  usualPartner: string | null;
  /** In another currency only the user knows what it cost. */
  isForeign: boolean;
  /** The time of this reading: what is gone since then has just made room for something else. */
  at: string;
}

export type Verdict =
  /** The payment is a record that was there before. */
  | { is: 'settlement'; record: StoredRecord }
  /** The other account's view of the same money. */
  | { is: 'sides'; record: StoredRecord }
  | { is: 'typed'; entryId: number }
  | { is: 'refund'; entryId: number }
  | { is: 'doubtful'; question: BankQuestion }
  | { is: 'new' };

/** Finds out what a record that stands in no ledger row is, among everything that is there already. */
export function judge(record: StoredRecord, around: Surroundings, suggestion: Suggestion): Verdict {
  const settlement = judgeSettlement(record, around);
  if (settlement || record.status === 'pending') return settlement ?? { is: 'new' };

  const typed = findTyped(record, around, suggestion);
  const sameName = typed.filter((row) => row.id <= record.newestRow && isNamedAlike(row, record, suggestion));
  // Without a card nobody knows whether a purchase was paid from this account: the user says so.
  const isCardKnown = Boolean(around.accounts.get(record.accountId)?.card);
  const doubles = around.records.filter((other) => isDouble(record, other));
  // What the bank may only be showing twice takes no row of another day: that one's own record is yet to come.
  const isOfItsDay = (row: TypedRow) => (doubles.length > 0 ? row.day === dayOfIso(record.valuedOn) : isOfThoseDays(row, record));
  const certain = sameName.filter((row) => (isCardKnown || row.ledger !== 'Spending') && isOfItsDay(row));
  if (certain.length > 0) return { is: 'typed', entryId: nearest(certain, record).id };

  if (doubles.length > 0) return ask('transaction_identity_ambiguous', doubles, typed);
  if (typed.length > 0) return ask('possible_duplicate', [], typed);

  // A refund may be as high as a bill that was paid in these days.
  const isMoneyBack =
    record.amount > 0 && around.accounts.get(record.accountId)?.isCredit === true && suggestion.classification.ledger === 'Income';
  const sides = isMoneyBack
    ? []
    : around.records.filter((other) => areSides(record, other, around.accounts) && isCostKnown(record, other, around));
  const evident = sides.filter((other) => isEvident(record, other, around));
  if (evident.length > 0) return { is: 'sides', record: closest(evident, record) };
  const refund = judgeRefund(record, around);
  if (refund) return refund;
  // A card's bill was paid from somewhere, whatever the other bank calls it, and however that stands in the ledger.
  const isBill = ({ accountId, amount, counterparty, reference }: StoredRecord) =>
    amount > 0 && around.accounts.get(accountId)?.isCredit === true && isBillReceived(`${counterparty} ${reference}`);
  const isDoubtful = !suggestion.isSure || isBill(record) || sides.some(isBill);
  return sides.length > 0 && isDoubtful ? ask('possible_duplicate', sides) : { is: 'new' };
}

/** Money onto a credit card is a bill or money back, and no row of one is taken for the other. */
function rowsOfKind(record: StoredRecord, { typed, accounts }: Surroundings, suggestion: Suggestion): readonly TypedRow[] {
  if (record.amount < 0 || !accounts.get(record.accountId)?.isCredit) return typed;
  const { ledger, card } = suggestion.classification;
  const isMoneyBack = ledger === 'Income';
  return typed.filter((row) =>
    row.ledger === 'Income' ? isNamedAlike(row, record, suggestion) || (isMoneyBack && row.card === card) : !isMoneyBack,
  );
}

/** An equal purchase of the week before may be another one; each month has one instalment. */
function isOfThoseDays({ day, isInstalment }: TypedRow, record: StoredRecord): boolean {
  if (isInstalment) return true;
  return [record.valuedOn, record.bookedOn, ledgerDate(record)].some(
    (date) => Math.abs(daysBetween(day, dayOfIso(date))) <= CERTAIN_WITHIN_DAYS,
  );
}

/** Rows that may stand for a record: typed, or uploaded with the bank's file. */
export function findTyped(record: StoredRecord, around: Surroundings, suggestion: Suggestion): TypedRow[] {
  return rowsOfKind(record, around, suggestion).filter((row) => !record.keptApart.includes(String(row.id)));
}

/** A finding as a question, for where the user has the last word. */
export function questionOf(verdict: Verdict): BankQuestion | null {
  if (verdict.is === 'new') return null;
  if (verdict.is === 'doubtful') return verdict.question;
  const [records, entries] = 'entryId' in verdict ? [[], [verdict.entryId]] : [[verdict.record.importId], []];
  return { records, entries, reasons: ['possible_duplicate'] };
}

function ask(reason: BankQuestion['reasons'][number], records: readonly StoredRecord[], rows: readonly { id: number }[] = []): Verdict {
  return {
    is: 'doubtful',
    question: { records: records.map(({ importId }) => importId), entries: rows.map(({ id }) => id), reasons: [reason] },
  };
}

/** A payment comes back under another id, with its final amount or another date, once it is booked. */
function judgeSettlement(record: StoredRecord, { records, at }: Surroundings): Verdict | null {
  const earlier = records.filter((other) => canBeSettledBy(other, record));
  const isFresh = ({ goneAt }: StoredRecord) => goneAt === at;
  const isOld = (other: StoredRecord) => other.entryId !== null && daysFrom(ledgerDate(other), record.bookedOn) > SETTLES_WITHIN_DAYS;
  // What the user has ignored, or what was paid before the account was linked, says nothing about the next payment.
  const open = earlier.filter((other) => (other.state !== 'ignored' && other.state !== 'baseline') || isFresh(other));
  const same = open.filter(({ amount }) => amount === record.amount);
  if (same.length > 0) {
    const first = closest(same, record);
    // Two coffees look just like one that is shown twice.
    if (first.goneAt === null) return ask('pending_match_ambiguous', [first]);
    return isOld(first) ? askAboutOld(first) : { is: 'settlement', record: first };
  }
  const change = (other: StoredRecord) => Math.abs(record.amount / other.amount - 1);
  const mayStillChange = (other: StoredRecord) => other.entryId !== null && (other.dismissed === null || change(other) <= USUAL_CHANGE);
  // What was ignored takes its own booking along, and not just the next payment to the same shop.
  const isAnother = (other: StoredRecord) => other.state === 'ignored' && change(other) > USUAL_CHANGE;
  const likely = open.filter((other) => (isFresh(other) && !isAnother(other)) || mayStillChange(other));
  // What is pending may still change: its booking tells.
  if (likely.length === 0 || record.status === 'pending') return null;
  const linked = likely.filter(({ entryId }) => entryId !== null);
  if (linked.length === 0) return { is: 'settlement', record: closest(likely, record) };
  const [only] = linked;
  if (likely.length === 1 && isFresh(only) && only.status === 'pending' && change(only) <= USUAL_CHANGE)
    return isOld(only) ? askAboutOld(only) : { is: 'settlement', record: only };
  return ask('pending_match_ambiguous', likely);
}

function askAboutOld({ importId }: StoredRecord): Verdict {
  return {
    is: 'doubtful',
    question: { records: [importId], entries: [], reasons: ['pending_match_ambiguous', 'settlement_outside_automatic_window'] },
  };
}

function canBeSettledBy(other: StoredRecord, record: StoredRecord): boolean {
  if (!isSameAccount(record, other) || other.payeeKey !== record.payeeKey || record.payeeKey === '') return false;
  // Kept although the bank has taken it back, it was paid: the next payment is another. What was pending may yet be booked.
  if (other.dismissed !== null && other.entryId !== null && other.status === 'booked') return false;
  // A booked purchase may be put right, but another day's is another one, though the bank leaves the first out for a while.
  if (other.status === 'booked' && other.valuedOn !== record.valuedOn) return false;
  // Some banks go on showing a pending payment for a while beside the booked one.
  const isShownTwice = other.status === 'pending' && other.entryId !== null && other.amount === record.amount;
  if (other.goneAt === null && !(isShownTwice && record.status === 'booked')) return false;
  const days = daysFrom(ledgerDate(other), record.bookedOn);
  return days >= -1 && days <= (other.entryId === null ? SETTLES_WITHIN_DAYS : LONGEST_PENDING_DAYS);
}

function isSameAccount(one: StoredRecord, other: StoredRecord): boolean {
  return (
    one.accountId === other.accountId && one.currency === other.currency && one.amount > 0 === other.amount > 0 && !areApart(one, other)
  );
}

function areApart(one: StoredRecord, other: StoredRecord): boolean {
  return one.importId === other.importId || one.keptApart.includes(other.importId) || other.keptApart.includes(one.importId);
}

function isDouble(record: StoredRecord, other: StoredRecord): boolean {
  return (
    saysTheSame(record, other) && other.goneAt === null && other.status === 'booked' && (other.state !== 'ignored' || other.mateId !== null)
  );
}

function saysTheSame(record: StoredRecord, other: StoredRecord): boolean {
  return (
    isSameAccount(record, other) &&
    (['amount', 'valuedOn', 'payeeKey', 'reference'] as const).every((field) => record[field] === other[field])
  );
}

/** Whether a record that the user has settled with another is the same payment, now that the bank shows the other no more. */
export function canStandIn(record: StoredRecord, gone: StoredRecord, at: string): boolean {
  // Missing for the first time, it may have a bad day.
  const isShown = record.goneAt === null || record.goneAt === at;
  if (!isShown || record.entryId !== null || record.mateId !== null || record.amount !== gone.amount) return false;
  return saysTheSame(record, gone) || (gone.status === 'pending' && canBeSettledBy(gone, record));
}

/** The same sum has left one account and reached another. */
export function areSides(record: StoredRecord, other: StoredRecord, accounts: Surroundings['accounts']): boolean {
  const [one, two] = [accounts.get(record.accountId), accounts.get(other.accountId)];
  return (
    one !== undefined &&
    two !== undefined &&
    one !== two &&
    !(one.isCredit && two.isCredit) &&
    record.amount === -other.amount &&
    record.currency === other.currency &&
    (other.status === 'booked' || other.entryId !== null) &&
    other.mateId === null &&
    other.role === null &&
    (other.goneAt === null || other.entryId !== null) &&
    !mayBeTyped(other) &&
    !areApart(record, other) &&
    Math.abs(daysFrom(record.bookedOn, other.bookedOn)) <= TRAVELS_DAYS
  );
}

/** The user has yet to say whether it is a row that was typed. */
function mayBeTyped({ entryId, question }: StoredRecord): boolean {
  return entryId === null && question !== null && question.entries.length > 0;
}

/** A card's bill in another currency is joined once the user has added either side of it. */
function isCostKnown(record: StoredRecord, other: StoredRecord, { accounts, isForeign }: Surroundings): boolean {
  const isOfCard = [record, other].some(({ accountId }) => accounts.get(accountId)?.isCredit);
  return !isForeign || !isOfCard || other.entryId !== null;
}

/** Whether more than the sum says that it is the same money. */
function isEvident(record: StoredRecord, other: StoredRecord, { accounts, usualPartner }: Surroundings): boolean {
  const [mine, theirs] = [accounts.get(record.accountId), accounts.get(other.accountId)];
  const tells = ({ counterparty, reference }: StoredRecord, account: HouseholdAccount | undefined) =>
    account !== undefined &&
    [account.institutionName, account.name, account.card].some((name) => mentions(`${counterparty} ${reference}`, name));
  return usualPartner === other.accountId || tells(record, theirs) || tells(other, mine);
}

function isNamedAlike(row: TypedRow, record: StoredRecord, { classification }: Suggestion): boolean {
  if (row.ledger !== 'Spending' && row.ledger !== 'Income')
    return row.ledger === classification.ledger && row.name === classification.merchant;
  const name = payeeKey(row.name);
  return name !== '' && (name === record.payeeKey || name === payeeKey(classification.merchant));
}

/** Money from a shop onto a credit card takes something off its purchase. */
function judgeRefund(record: StoredRecord, { accounts, purchases: all, records, at }: Surroundings): Verdict | null {
  const purchases = all.filter(({ id }) => !record.keptApart.includes(String(id)));
  if (record.amount < 0 || !accounts.get(record.accountId)?.isCredit || purchases.length === 0) return null;
  // The purchase itself may be on its way still.
  const isIncomplete = records.some(
    (other) => isOnItsWay(other, at) && other.accountId === record.accountId && other.payeeKey === record.payeeKey,
  );
  if (isIncomplete) return null;
  const whole = purchases.filter(({ pence }) => pence === record.amount);
  const [only] = whole.length === 1 ? whole : purchases;
  if (whole.length === 1 || purchases.length === 1) return { is: 'refund', entryId: only.id };
  return ask('repayment_ambiguity', [], purchases);
}

/** Some banks show a payment neither as pending nor as booked for a day or two. */
function isOnItsWay({ amount, entryId, state, goneAt }: StoredRecord, at: string): boolean {
  const isOpen = amount < 0 && entryId === null && (state === 'new' || state === 'needs_review');
  return isOpen && (goneAt === null || (at !== '' && daysFrom(goneAt.slice(0, 10), at.slice(0, 10)) <= 3));
}

function closest(records: readonly StoredRecord[], to: StoredRecord): StoredRecord {
  const distance = (other: StoredRecord) =>
    Math.abs(Math.abs(other.amount) - Math.abs(to.amount)) * 1000 + Math.abs(daysFrom(ledgerDate(other), to.valuedOn));
  return records.reduce((best, other) => (distance(other) < distance(best) ? other : best));
}

function nearest(rows: readonly TypedRow[], { valuedOn }: StoredRecord): TypedRow {
  const distance = ({ day }: TypedRow) => Math.abs(day - dayOfIso(valuedOn));
  return rows.reduce((best, row) => (distance(row) < distance(best) ? row : best));
}
