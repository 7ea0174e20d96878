import type { BankReviewReason } from '#domain/bankRecords';
import { daysBetween, type Day } from '#domain/dates';
import { mentions } from '#domain/ledger/bankPayments';
import { isBillReceived } from '#domain/ledger/cardMovements';
import type { CreditAction, LedgerKind } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { payeeKey } from '#server/banks/payees';
import { SETTLES_WITHIN_DAYS, USUAL_CHANGE } from '#server/banks/recognition';
import type { BankQuestion, StoredRecord } from '#server/banks/records';
import type { Suggestion } from './suggestion';
import { dayOfIso, daysFrom, ledgerDate } from './days';
import type { HouseholdAccount } from './household';

const LONGEST_PENDING_DAYS = 30;
/** Money that leaves one account reaches the other within so many days. */
const TRAVELS_DAYS = 5;
/** A row that was typed for a payment has its day, or one close to it. */
const CERTAIN_WITHIN_DAYS = 3;
/** Some banks show a payment neither as pending nor as booked for a day or two. */
const OUT_OF_SIGHT_DAYS = 3;

/** A ledger row that no bank record belongs to. */
export interface TypedRow {
  id: number;
  ledger: LedgerKind;
  day: Day;
  pence: Pence;
  name: string;
  card: string;
  action?: CreditAction | null;
  /** One month's part of a purchase that is paid off over months. */
  isInstalment: boolean;
  /** Another payment of its day and payee is missing just as much in its row: somebody has split that in two. */
  isRest: boolean;
}

/** A row of which money may have come back, and what was paid at first. */
export interface Purchase {
  id: number;
  paid: Pence;
}

/** A booked payment that stands in no ledger row, and what there is around it that may be about the same money. */
export interface Look {
  record: StoredRecord;
  suggestion: Suggestion;
  account?: HouseholdAccount;
  accounts: ReadonlyMap<string, HouseholdAccount>;
  records: readonly StoredRecord[];
  /** Those that the user has called other payments. */
  apart: readonly StoredRecord[];
  /** Rows of its kind; an equal one that the user has called another payment isn't among them. */
  typed: readonly TypedRow[];
  /** Spending that looks like the other side of a card's bill. */
  spentBills: readonly TypedRow[];
  /** Purchases of the same payee that the money may be a refund of. */
  purchases: readonly Purchase[];
  /** The user's other account with which the payee's last payment was one. */
  usualPartner: string | null;
  /** In another currency only the user knows what it cost. */
  isForeign: boolean;
  /** The time of this reading. */
  at: string;
}

/** A row or a record that may be about the same money. */
export interface Found {
  row?: number;
  record?: StoredRecord;
  distance: number;
}

/** What a payment becomes where nothing speaks against it. */
export type Becoming = 'row' | 'side' | 'refund';

/** One thing that a payment may turn out to be. */
interface Witness {
  find(look: Look): readonly Found[];
  /** Without it the user is asked. */
  becomes?: Becoming;
  reason: BankReviewReason;
}

/**
 * The strongest first: the first that finds something has the word. Those that are sure give each payment a partner of its
 * own, of all that are told together.
 */
export const witnesses: readonly Witness[] = [
  { find: findOwnRows, becomes: 'row', reason: 'possible_duplicate' },
  { find: findPending, reason: 'pending_match_ambiguous' },
  {
    find: (look) => (findEvidentSides(look).length > findDoubles(look).length ? [] : findDoubles(look)),
    reason: 'transaction_identity_ambiguous',
  },
  { find: (look) => [...findFreeRows(look), ...look.spentBills].map(atRow), reason: 'possible_duplicate' },
  { find: findEvidentSides, becomes: 'side', reason: 'possible_duplicate' },
  { find: findDoubtfulSides, reason: 'possible_duplicate' },
];

/** Money back is heard after all purchases that are told with it: it may be for one of them. */
export const refundWitnesses: readonly Witness[] = [
  { find: (look) => findPurchases(look).filter((_, __, all) => all.length === 1), becomes: 'refund', reason: 'possible_duplicate' },
  { find: findPurchases, reason: 'repayment_ambiguity' },
];

/** What is to be asked before a payment can stand for itself. */
export function findQuestion(look: Look): BankQuestion | null {
  for (const { find, reason } of [...witnesses, ...refundWitnesses]) {
    const found = find(look);
    if (found.length > 0) return questionAbout(found, reason, look.record);
  }
  return null;
}

export function questionAbout(all: readonly Found[], reason: BankReviewReason, { bookedOn }: StoredRecord): BankQuestion {
  const found = all.toSorted((one, other) => one.distance - other.distance);
  const records = found.flatMap(({ record }) => record ?? []);
  const isLate = records.some((other) => daysFrom(ledgerDate(other), bookedOn) > SETTLES_WITHIN_DAYS);
  return {
    records: records.map(({ importId }) => importId),
    entries: found.flatMap(({ row }) => row ?? []),
    reasons: isLate && reason === 'pending_match_ambiguous' ? [reason, 'settlement_outside_automatic_window'] : [reason],
  };
}

const atRow = ({ id }: { id: number }): Found => ({ row: id, distance: 0 });

/**
 * Rows that were typed for the payment, with its name and of its day or one close to it. Without a card nobody knows whether a
 * purchase was paid from this account.
 */
function findOwnRows(look: Look): Found[] {
  const { record, account } = look;
  const typed = findFreeRows(look);
  // What the bank may only be showing twice takes no row of another day: that one's own record is yet to come.
  const within = findDoubles(look).length > 0 ? 0 : CERTAIN_WITHIN_DAYS;
  return typed
    .filter((row) => !row.isRest && isNamedAlike(row, look) && (account?.card || row.ledger !== 'Spending'))
    .map((row) => ({ row: row.id, distance: row.isInstalment ? 0 : daysApart(row, record) }))
    .filter(({ distance }) => distance <= within);
}

/** What was paid before the account was linked, or was left out, has its row too: the nearest to its day. */
function findFreeRows({ record, records, typed }: Look): readonly TypedRow[] {
  const others = records.filter(
    (other) =>
      isSameAccount(record, other) &&
      other.amount === record.amount &&
      other.payeeKey === record.payeeKey &&
      other.entryId === null &&
      other.mateId === null &&
      other.goneAt === null &&
      (other.state === 'baseline' || other.state === 'ignored'),
  );
  if (others.length === 0) return typed;
  const pairs = [...others, record].flatMap((one) => typed.map((other) => ({ one, other, distance: daysApart(other, one) })));
  const theirs = pairUp(pairs.filter(({ distance }) => distance <= CERTAIN_WITHIN_DAYS)).filter(({ one }) => one !== record);
  return typed.filter((row) => !theirs.some(({ other }) => other === row));
}

export function daysApart({ day }: TypedRow, record: StoredRecord): number {
  const dates = [record.valuedOn, record.bookedOn, ledgerDate(record)];
  return Math.min(...dates.map((date) => Math.abs(daysBetween(day, dayOfIso(date)))));
}

export function isNamedAlike(row: TypedRow, { record, suggestion: { classification } }: Pick<Look, 'record' | 'suggestion'>): boolean {
  if (row.ledger !== 'Spending' && row.ledger !== 'Income')
    return row.ledger === classification.ledger && row.name === classification.merchant;
  const name = payeeKey(row.name);
  return name !== '' && [record.payeeKey, payeeKey(classification.merchant)].includes(name);
}

/** What stands in the ledger and was pending, or is shown no more, may be this payment where a sync can't tell. */
function findPending({ record, records }: Look): Found[] {
  const found = records
    .filter((other) => other.entryId !== null && isSameAccount(record, other) && mayBeBookedAs(other, record))
    .map((other) => ({ record: other, distance: Math.abs(other.amount - record.amount) }));
  const same = found.filter(({ distance }) => distance === 0);
  return same.length > 0 ? same.slice(0, 1) : found;
}

function mayBeBookedAs(other: StoredRecord, record: StoredRecord): boolean {
  const [isOfPayee, isOfDay] = (['payeeKey', 'valuedOn'] as const).map((field) => record[field] !== '' && other[field] === record[field]);
  const days = daysFrom(ledgerDate(other), record.bookedOn);
  if (days < -1 || days > LONGEST_PENDING_DAYS) return false;
  const isLikely = Math.abs(record.amount / other.amount - 1) <= USUAL_CHANGE;
  if (other.goneAt === null) return isOfPayee && isOfDay && isLikely && other.status === 'pending';
  // Some shops are booked under the name of whoever takes the money for them, and for the day of the booking.
  if (!isOfPayee && other.amount !== record.amount && !(isOfDay && isLikely)) return false;
  // A booked purchase may be put right. What was kept although the bank had taken it back may yet be booked, for as much.
  if (other.status === 'booked') return isOfDay;
  return other.dismissed === null || isLikely;
}

function isSameAccount(one: StoredRecord, other: StoredRecord): boolean {
  return one.accountId === other.accountId && one.currency === other.currency && one.amount > 0 === other.amount > 0;
}

/**
 * Two coffees look just like one that is shown twice. Where all of them were pending on their day they are two: a copy of what is
 * booked never was, though it may have taken another one's place.
 */
function findDoubles({ record, records, apart }: Look): Found[] {
  const isShown = (other: StoredRecord) => other.goneAt === null && (other.state !== 'ignored' || other.mateId !== null);
  const isAlike = (other: StoredRecord) => isShown(other) && isSameAccount(record, other) && wordsOf(other) === wordsOf(record);
  const doubles = records.filter(isAlike);
  const werePending = [record, ...doubles, ...apart.filter(isAlike)].every(({ pendingOn, valuedOn }) => pendingOn === valuedOn);
  return werePending ? [] : doubles.map((other) => ({ record: other, distance: 0 }));
}

function wordsOf({ amount, valuedOn, payeeKey: payee, reference, status }: StoredRecord): string {
  return JSON.stringify([amount, valuedOn, payee, reference, status]);
}

/** Payments of another account with the same sum in the other direction. */
function findSides({ record, records, account, accounts, suggestion, isForeign }: Look): (Found & { record: StoredRecord })[] {
  // A refund may be as high as a bill that was paid in these days.
  if (record.amount > 0 && account?.isCredit && suggestion.classification.ledger === 'Income') return [];
  // A card's bill in another currency is joined once the user has added either side of it.
  const isCostKnown = (other: StoredRecord) =>
    !isForeign || other.entryId !== null || ![account, accounts.get(other.accountId)].some((each) => each?.isCredit);
  // The row that a payment was asked about may have found its own since.
  const taken = new Set(records.map(({ entryId }) => entryId));
  const isAsked = ({ question }: StoredRecord) => question?.entries.some((row) => !taken.has(row)) === true;
  return records
    .filter((other) => areSides(record, isAsked(other) ? other : { ...other, question: null }, accounts) && isCostKnown(other))
    .map((other) => ({ record: other, distance: Math.abs(daysFrom(ledgerDate(other), record.valuedOn)) }));
}

/** The same sum has left one account and reached another. */
export function areSides(record: StoredRecord, other: StoredRecord, accounts: Look['accounts']): boolean {
  const [one, two] = [accounts.get(record.accountId), accounts.get(other.accountId)];
  const isOpen = other.status === 'booked' && other.goneAt === null && other.mateId === null && !other.question?.entries.length;
  return (
    one !== undefined &&
    two !== undefined &&
    one !== two &&
    !(one.isCredit && two.isCredit) &&
    record.amount === -other.amount &&
    record.currency === other.currency &&
    other.role === null &&
    (other.entryId !== null || isOpen) &&
    Math.abs(daysFrom(record.bookedOn, other.bookedOn)) <= TRAVELS_DAYS
  );
}

/**
 * Those where more than the sum says that it is the same money. Of equal ones the oldest come first, then the nearest: the other
 * side of the latest may be yet to come.
 */
export function findEvidentSides(look: Look): (Found & { record: StoredRecord })[] {
  const { record: mine, account, accounts, usualPartner } = look;
  const tells = ({ counterparty, reference }: StoredRecord, named: HouseholdAccount | undefined) =>
    [named?.institutionName, named?.name, named?.card].some((name) => mentions(`${counterparty} ${reference}`, name ?? null));
  const isEvident = (record: StoredRecord) => {
    const other = accounts.get(record.accountId);
    if (usualPartner === `${record.accountId} ${record.payeeKey}`) return true;
    if (account?.isCredit || other?.isCredit) return tells(record, account) || tells(mine, other);
    // What came before one's own money left may be a partner's, though that is on its way to the same account.
    const [out, back] = mine.amount < 0 ? [mine, record] : [record, mine];
    if (back.valuedOn < out.valuedOn) return tells(back, accounts.get(out.accountId));
    return tells(record, account) || (tells(mine, other) && record.entryId === null);
  };
  return findSides(look)
    .filter(({ record }) => isEvident(record))
    .map(({ record, distance }) => {
      const arrived = Math.max(dayOfIso(mine.valuedOn), dayOfIso(ledgerDate(record)));
      return { record, distance: arrived + distance / 100 };
    })
    .toSorted((one, other) => one.distance - other.distance);
}

/** A card's bill was paid from somewhere, whatever the other bank calls it, and however that stands in the ledger. */
function findDoubtfulSides(look: Look): Found[] {
  const isBill = ({ accountId, amount, counterparty, reference }: StoredRecord) =>
    amount > 0 && look.accounts.get(accountId)?.isCredit === true && isBillReceived(`${counterparty} ${reference}`);
  const sides = findSides(look);
  return look.suggestion.isSure && ![look.record, ...sides.map(({ record }) => record)].some(isBill) ? [] : sides;
}

/** Money from a shop onto a credit card takes something off its purchase: one that cost as much, or the only one. */
function findPurchases({ record, records, account, purchases, at }: Look): Found[] {
  // The purchase itself may be on its way still.
  const isOnItsWay = ({ amount, status, entryId, state, goneAt }: StoredRecord) =>
    (status === 'pending' ? amount < 0 : -amount >= record.amount) &&
    entryId === null &&
    (state === 'new' || state === 'needs_review') &&
    (goneAt === null || daysFrom(goneAt.slice(0, 10), at.slice(0, 10)) <= OUT_OF_SIGHT_DAYS);
  const isOfPayee = (other: StoredRecord) => other.accountId === record.accountId && other.payeeKey === record.payeeKey;
  if (!account?.isCredit || records.some((other) => isOfPayee(other) && isOnItsWay(other))) return [];
  const whole = purchases.filter(({ paid }) => paid === record.amount);
  return (whole.length === 1 ? whole : purchases).map(atRow);
}
