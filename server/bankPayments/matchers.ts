import type { BankReviewReason } from '#domain/bankRecords';
import { dayOf, daysBetween } from '#domain/dates';
import { mentions } from '#domain/ledger/bankPayments';
import { isBillReceived } from '#domain/ledger/cardMovements';
import { pairUp } from '#domain/pairing';
import { ledgerDay, type BankQuestion, type BankRecord } from './bankRecord';
import { LONGEST_PENDING_DAYS, SETTLES_WITHIN_DAYS, USUAL_CHANGE } from './compareRecords';
import { fateOf } from './fate';
import type { HouseholdAccount } from './household';
import { daysApart, distanceFrom, isAbout, isNamedAlike, mayBeMeant, mayBeRounded, type Surroundings, type TypedRow } from './surroundings';

/** Money that leaves one account reaches the other within so many days. */
const TRAVELS_DAYS = 5;
/** A row that was typed for a payment has its day, or one close to it. */
const CERTAIN_WITHIN_DAYS = 3;
/** Some banks show a payment neither as pending nor as booked for a day or two. */
const OUT_OF_SIGHT_DAYS = 3;

/** A row or a record that may be about the same money. */
export interface Match {
  row?: number;
  record?: BankRecord;
  distance: number;
  /** The row has about its sum, and another name. */
  isVague?: boolean;
}

/** One thing that a payment may turn out to be. */
export interface Matcher {
  find(around: Surroundings): readonly Match[];
  /** What a match is for sure: a typed row, the other account's side of a payment, money back. Without it the user is asked. */
  becomes?: 'row' | 'side' | 'refund';
  reason: BankReviewReason;
}

/** The strongest first: the first that finds something decides. */
export const matchers: readonly Matcher[] = [
  // Somebody typed it.
  { find: findTypedRows, becomes: 'row', reason: 'possible_duplicate' },
  // It may be the booking of one that was pending, or that the bank shows no more.
  { find: findPending, reason: 'pending_match_ambiguous' },
  // The bank may show it twice.
  { find: findShownTwice, reason: 'transaction_identity_ambiguous' },
  // A row has its sum, but another name or day.
  { find: (around) => [...findFreeRows(around), ...around.spentBills].map(atRow), reason: 'possible_duplicate' },
  // Somebody typed about as much.
  {
    find: (around) => findRounded(around).map((row) => ({ ...atRow(row), isVague: !mayBeMeant(row, around) })),
    reason: 'possible_duplicate',
  },
  // Another account tells of the same money: one names the other, or it was so the last time.
  { find: (around) => findEvidentSides(around).filter(mayBeOneWith(around)), becomes: 'side', reason: 'possible_duplicate' },
  // Another account tells of the same sum.
  { find: findDoubtfulSides, reason: 'possible_duplicate' },
];

/** For money back, after all purchases that are told with it: it may be for one of them. */
export const refundMatchers: readonly Matcher[] = [
  { find: findOnlyPurchase, becomes: 'refund', reason: 'possible_duplicate' },
  { find: findPurchases, reason: 'repayment_ambiguity' },
];

/** What is to be asked before a payment can stand for itself. */
export function findQuestion(around: Surroundings): BankQuestion | null {
  for (const { find, reason } of [...matchers, ...refundMatchers]) {
    const found = find(around);
    if (found.length > 0) return questionAbout(found, reason, around.record);
  }
  return null;
}

export function questionAbout(all: readonly Match[], reason: BankReviewReason, { bookedOn }: BankRecord): BankQuestion {
  const found = all.toSorted((one, other) => one.distance - other.distance);
  const records = found.flatMap(({ record }) => record ?? []);
  const isLate = records.some((other) => daysBetween(ledgerDay(other), bookedOn) > SETTLES_WITHIN_DAYS);
  return {
    records: records.map(({ importId }) => importId),
    entries: found.flatMap(({ row }) => row ?? []),
    reasons: isLate && reason === 'pending_match_ambiguous' ? [reason, 'settlement_outside_automatic_window'] : [reason],
  };
}

const atRow = ({ id }: { id: number }): Match => ({ row: id, distance: 0 });

/**
 * Rows that were typed for the payment, with its name and of its day or one close to it. Without a card nobody knows whether a
 * purchase was paid from this account.
 */
function findTypedRows(around: Surroundings): Match[] {
  const { record, records, account } = around;
  // The user is being asked whether another payment, which has a row too, is the typed one.
  const isAskedAbout = ({ id }: TypedRow) =>
    records.some((other) => other.entryId !== null && isSameAccount(record, other) && other.question?.entries.includes(id));
  // If the bank may only be showing a payment twice, a row of another day belongs to one that is yet to come.
  const within = findDoubles(around).length > 0 ? 0 : CERTAIN_WITHIN_DAYS;
  return findFreeRows(around)
    .filter((row) => !row.isRest && !isAskedAbout(row) && isNamedAlike(row, around) && (account?.card || row.ledger !== 'Spending'))
    .map((row) => ({ row: row.id, distance: row.isInstalment ? 0 : daysApart(row, record) }))
    .filter(({ distance }) => distance <= within);
}

/** Rows of its days with about its sum, which somebody may have typed for it in a hurry. */
export function findHurried({ record, rounded, suggestion }: Pick<Surroundings, 'record' | 'rounded' | 'suggestion'>): readonly TypedRow[] {
  const paid = Math.abs(record.amount);
  return rounded.filter(
    (row) => daysApart(row, record) <= CERTAIN_WITHIN_DAYS && isAbout(row.pence, paid) && mayBeRounded(row, { record, suggestion }),
  );
}

/** The one of these that is its own, where several payments of a payee have one each. */
function findRounded({ record, records, rounded, suggestion }: Surroundings): readonly TypedRow[] {
  const others = records.filter((other) => isSameAccount(record, other) && other.payeeKey === record.payeeKey && other.entryId === null);
  const pairs = [...others, record].flatMap((one) =>
    findHurried({ record: one, rounded, suggestion }).map((other) => ({ one, other, distance: distanceFrom(other, one) })),
  );
  return pairUp(pairs).flatMap(({ one, other }) => (one === record ? other : []));
}

/** What was paid before the account was linked, or was left out, has its row too: the nearest to its day. */
function findFreeRows({ record, records, typed }: Surroundings): readonly TypedRow[] {
  const others = records.filter(
    (other) =>
      isSameAccount(record, other) &&
      other.amount === record.amount &&
      other.payeeKey === record.payeeKey &&
      other.goneAt === null &&
      ['earlier', 'leftOut'].includes(fateOf(other)),
  );
  if (others.length === 0) return typed;
  const pairs = [record, ...others].flatMap((one) => typed.map((other) => ({ one, other, distance: daysApart(other, one) })));
  const theirs = pairUp(pairs.filter(({ distance }) => distance <= CERTAIN_WITHIN_DAYS)).filter(({ one }) => one !== record);
  return typed.filter((row) => !theirs.some(({ other }) => other === row));
}

/** What stands in the ledger and was pending, or is shown no more, may be this payment where a sync can't tell. */
function findPending({ record, records }: Surroundings): Match[] {
  const found = records
    .filter((other) => other.entryId !== null && isSameAccount(record, other) && mayBeBookedAs(other, record))
    .map((other) => ({ record: other, distance: Math.abs(other.amount - record.amount) }));
  const same = found.filter(({ distance }) => distance === 0);
  return same.length > 0 ? same.slice(0, 1) : found;
}

function mayBeBookedAs(other: BankRecord, record: BankRecord): boolean {
  const [isOfPayee, isOfDay] = (['payeeKey', 'valuedOn'] as const).map((field) => record[field] !== '' && other[field] === record[field]);
  const days = daysBetween(ledgerDay(other), record.bookedOn);
  if (days < -1 || days > LONGEST_PENDING_DAYS) return false;
  const isLikely = Math.abs(record.amount / other.amount - 1) <= USUAL_CHANGE;
  if (other.goneAt === null) return isOfPayee && isOfDay && isLikely && other.status === 'pending';
  // Some shops are booked under the name of whoever takes the money for them, and for the day of the booking.
  if (!isOfPayee && other.amount !== record.amount && !(isOfDay && isLikely)) return false;
  // A booked purchase may be put right. What was kept although the bank had taken it back may yet be booked, for as much.
  if (other.status === 'booked') return isOfDay;
  return other.decidedWhileGone === null || isLikely;
}

function isSameAccount(one: BankRecord, other: BankRecord): boolean {
  return one.accountId === other.accountId && one.currency === other.currency && one.amount > 0 === other.amount > 0;
}

/**
 * Two coffees look just like one that is shown twice. Where all of them were pending on their day they are two: a copy of what is
 * booked never was, though it may have taken another one's place.
 */
function findDoubles({ record, records, apart }: Surroundings): Match[] {
  const isShown = (other: BankRecord) => other.goneAt === null && fateOf(other) !== 'leftOut';
  const isAlike = (other: BankRecord) => isShown(other) && isSameAccount(record, other) && wordsOf(other) === wordsOf(record);
  const doubles = records.filter(isAlike);
  const werePending = [record, ...doubles, ...apart.filter(isAlike)].every(({ pendingOn, valuedOn }) => pendingOn === valuedOn);
  return werePending ? [] : doubles.map((other) => ({ record: other, distance: 0 }));
}

/** Where another account tells of each of them, they are payments of their own. */
function findShownTwice(around: Surroundings): Match[] {
  const doubles = findDoubles(around);
  return findEvidentSides(around).length > doubles.length ? [] : doubles;
}

function wordsOf({ amount, valuedOn, payeeKey: payee, reference, status }: BankRecord): string {
  return JSON.stringify([amount, valuedOn, payee, reference, status]);
}

/** Payments of another account with the same sum in the other direction. */
function findSides({ record, records, account, accounts, suggestion, isForeign }: Surroundings): (Match & { record: BankRecord })[] {
  // A refund may be as high as a bill that was paid in these days.
  if (record.amount > 0 && account?.isCredit && suggestion.classification.ledger === 'Income') return [];
  // A card's bill in another currency is joined once the user has added either side of it.
  const isCostKnown = (other: BankRecord) =>
    !isForeign || other.entryId !== null || ![account, accounts.get(other.accountId)].some((each) => each?.isCredit);
  // What is asked about rows that have found their payments since is no question any more.
  const taken = new Set(records.map(({ entryId }) => entryId));
  const asItStands = (other: BankRecord) => (other.question?.entries.some((row) => !taken.has(row)) ? other : { ...other, question: null });
  return records
    .filter((other) => areSides(record, asItStands(other), accounts) && isCostKnown(other))
    .map((other) => ({ record: other, distance: Math.abs(daysBetween(ledgerDay(other), record.valuedOn)) }));
}

/** The same sum has left one account and reached another. */
export function areSides(record: BankRecord, other: BankRecord, accounts: Surroundings['accounts']): boolean {
  const [one, two] = [accounts.get(record.accountId), accounts.get(other.accountId)];
  const fate = fateOf(other);
  // What was on its way when its bank was linked may still be.
  const isTold = other.status === 'booked' || other.opening !== null;
  const isFree = isTold && other.goneAt === null && !other.question?.entries.length;
  return (
    one !== undefined &&
    two !== undefined &&
    one !== two &&
    !(one.isCredit && two.isCredit) &&
    record.amount === -other.amount &&
    record.currency === other.currency &&
    (fate === 'row' || (isFree && ['open', 'earlier', 'leftOut'].includes(fate))) &&
    Math.abs(daysBetween(record.bookedOn, other.bookedOn)) <= TRAVELS_DAYS
  );
}

/**
 * Those where more than the sum says that it is the same money. Of equal ones the oldest come first, then the nearest: the other
 * side of the latest may be yet to come.
 */
export function findEvidentSides(around: Surroundings): (Match & { record: BankRecord })[] {
  const { record: mine, account, accounts, usualPartner } = around;
  const names = ({ counterparty, reference }: BankRecord, other: HouseholdAccount | undefined) =>
    [other?.institutionName, other?.name, other?.card].some((name) => mentions(`${counterparty} ${reference}`, name ?? null));
  const isEvident = (record: BankRecord) => {
    const other = accounts.get(record.accountId);
    if (usualPartner === `${record.accountId} ${record.payeeKey}`) return true;
    if (account?.isCredit || other?.isCredit) return names(record, account) || names(mine, other);
    // Nobody else puts money there.
    if (account?.isSavings || other?.isSavings) return true;
    // What came before one's own money left may be a partner's, though that is on its way to the same account.
    const [out, back] = mine.amount < 0 ? [mine, record] : [record, mine];
    if (back.valuedOn < out.valuedOn) return names(back, accounts.get(out.accountId));
    return names(record, account) || (names(mine, other) && record.entryId === null);
  };
  return findSides(around)
    .filter(({ record }) => isEvident(record))
    .map(({ record, distance }) => {
      const arrived = Math.max(mine.valuedOn, ledgerDay(record));
      return { record, distance: arrived - distance / 100 };
    })
    .toSorted((one, other) => one.distance - other.distance);
}

/**
 * A bill that was on its way when its bank was linked may be in the opening balance, which is asked first. Only a side that
 * stands in the ledger answers that.
 */
function mayBeOneWith({ record }: Surroundings): (side: { record: BankRecord }) => boolean {
  return ({ record: { entryId } }) => record.opening !== 'unsure' || entryId !== null;
}

/** A card's bill was paid from somewhere, whatever the other bank calls it, and however that stands in the ledger. */
function findDoubtfulSides(around: Surroundings): Match[] {
  const isBill = ({ accountId, amount, counterparty, reference }: BankRecord) =>
    amount > 0 && around.accounts.get(accountId)?.isCredit === true && isBillReceived(`${counterparty} ${reference}`);
  const sides = findSides(around).filter(mayBeOneWith(around));
  return around.suggestion.isSure && ![around.record, ...sides.map(({ record }) => record)].some(isBill) ? [] : sides;
}

/** Money from a shop onto a credit card takes something off its purchase: one that cost as much, or the only one. */
function findPurchases({ record, records, account, purchases, at }: Surroundings): Match[] {
  // The purchase itself may be on its way still.
  const isOnItsWay = (other: BankRecord) =>
    (other.status === 'pending' ? other.amount < 0 : -other.amount >= record.amount) &&
    fateOf(other) === 'open' &&
    (other.goneAt === null || daysBetween(dayOf(new Date(other.goneAt)), dayOf(new Date(at))) <= OUT_OF_SIGHT_DAYS);
  const isOfPayee = (other: BankRecord) => other.accountId === record.accountId && other.payeeKey === record.payeeKey;
  if (!account?.isCredit || records.some((other) => isOfPayee(other) && isOnItsWay(other))) return [];
  const whole = purchases.filter(({ paid }) => paid === record.amount);
  return (whole.length === 1 ? whole : purchases).map(atRow);
}

function findOnlyPurchase(around: Surroundings): Match[] {
  const found = findPurchases(around);
  return found.length === 1 ? found : [];
}
