import type { ReviewedPayment } from '#domain/bulkImport';
import { daysBetween, type Day } from '#domain/dates';
import { pairUp, type Pair } from '#domain/pairing';
import { daysFrom, findTold, readAs, readTold, type Days, type FileRecord } from './fileRecords';
import type { Household } from './household';
import { rowOf } from './ledgerRows';
import { isInTime, isOfSaidDay, lookAround, type Look } from './lookAround';
import { areSides } from './matchers';
import { suggest } from './suggest';
import { daysApart, distanceFrom, isNamedAlike, isWhole, mayBeMeant, mayBeRounded, type TypedRow } from './surroundings';

/** Some pay their card the same sum every week. */
const WEEK = 7;

/** A payment of a file for which a row stands: the file has brought that, or it was there before. */
interface ToldPayment {
  /** What the file calls the card of its account. */
  cardInFile: string;
  day: Day;
  isOfThisFile: boolean;
}

type ToldOf = (row: number) => readonly ToldPayment[];

/** What may be the same payment: a record of the feed, or a row. */
interface Candidate extends Pair {
  one: FileRecord;
  /** By its words, too: nobody needs to be asked. */
  isSure?: boolean;
  /** The row has only about its sum. */
  isRounded?: boolean;
  /** The bank's text says the row's day. */
  isOfSaidDay?: boolean;
  /** It is the same one, but not in the ledger: the file is to bring it. */
  comesIn?: boolean;
}

interface InLedger {
  /** Null if a feed tells of it. */
  entryId: number | null;
  isSure: boolean;
}

/**
 * Which payments of a file the ledger has already. A file is one more reading of its account: what the feed has told of is known
 * by its words, and the rest is compared as the feed's payments are, with what was typed or came from other files, and with what
 * other accounts tell.
 */
export function findInLedger(
  household: Household,
  payments: readonly ReviewedPayment[],
  toldOf: ToldOf,
): ReadonlyMap<ReviewedPayment, InLedger> {
  const file = new FilePayments(payments.flatMap((payment) => readAs(household, payment)));
  const dates = file.left.map(({ bookedOn }) => bookedOn).toSorted();
  if (dates.length === 0) return file.found;
  const days: Days = { first: dates[0], last: dates.at(-1)! };
  matchFeed(file, household, days);
  const looks = lookAround(household, file.left, days, (row) => toldOf(row.id).length > 0);
  const rows = looks.flatMap((look) => findRows(look, days, toldOf));
  const rounded = looks.flatMap((look) => findRounded(look, days));
  // The surest first: what one round has found is no other's. Name, sum and day.
  file.match(rows.filter(({ isInTurn }) => isInTurn));
  // Name and sum. People type the wrong day.
  file.match(rows.filter(({ isMeant }) => isMeant));
  // The name, and about the sum. People leave out the pence.
  file.match(rounded.filter(({ isMeant }) => isMeant));
  // The sum. People type what they bought, and not where.
  file.match(rows);
  // A card's bill that the other account's feed has brought.
  file.match(looks.flatMap((look) => findOtherSides(household, look)));
  // About the sum.
  file.match(rounded);
  return file.found;
}

/** Whether the feed of its account would offer it as a loan's instalment. */
export function paysLoan(household: Household, payment: ReviewedPayment): boolean {
  const records = household.loans.length > 0 ? [readAs(household, payment)].flat() : [];
  return records.some((record) => suggest(household, record).classification.ledger === 'LoanRepay');
}

/** The payments of a file, of which the ledger may have some. */
class FilePayments {
  /** Those that it has. */
  readonly found = new Map<ReviewedPayment, InLedger>();
  /** Records and rows that are one of them. */
  private readonly taken = new Set<unknown>();
  private readonly open: Set<FileRecord>;

  constructor(all: readonly FileRecord[]) {
    this.open = new Set(all);
  }

  /** Those that haven't been found yet. */
  get left(): FileRecord[] {
    return [...this.open];
  }

  /** Gives each a record or a row of its own, as far as there are any left. */
  match(candidates: readonly Candidate[]): void {
    // Of a month's equal coffees the one that nobody typed is to come in, and no other day's row is to stand for it.
    this.pair(candidates.filter(({ isOfSaidDay }) => isOfSaidDay));
    this.pair(candidates);
  }

  private pair(candidates: readonly Candidate[]): void {
    const free = candidates.filter(({ one, other }) => this.open.has(one) && !this.taken.has(other));
    for (const { one, other, comesIn, isSure = false, isRounded = false } of pairUp(free)) {
      this.taken.add(other);
      if (comesIn) continue;
      // A card's bill is told by both accounts, and by the card's own bank.
      const isBill = one.payment.ledger === 'CreditRepay';
      this.found.set(one.payment, { entryId: typeof other === 'number' ? other : null, isSure: isSure || (isBill && !isRounded) });
      this.open.delete(one);
    }
  }
}

/** What the feeds have told of: first in the same words, then with the same sum. */
function matchFeed(file: FilePayments, household: Household, days: Days): void {
  const told = readTold(household, days);
  file.match(findTold(file.left, told, ({ accountId, amount, payeeKey: payee }) => [accountId, amount, payee]));
  // An account without a card may be behind any file of income.
  const ofNoCard = told.filter(({ accountId, amount }) => amount > 0 && !household.accounts.get(accountId)?.card);
  file.match(findTold(file.left, ofNoCard, ({ amount, payeeKey: payee }) => [amount, payee]));
  // A bank's file often calls a shop otherwise than its feed does.
  file.match(findTold(file.left, told, ({ accountId, amount }) => [accountId, amount]));
}

/** A row that no feed has told of. */
interface RowCandidate extends Candidate {
  /** By its name, or because a bill leaves one account before it reaches the card. Some banks date it the other way round. */
  isMeant: boolean;
  /** It was bought as many days before as this bank takes. Of equal lunches each would take the next one's row otherwise. */
  isInTurn?: boolean;
}

/** The oldest first, as banks book in the order in which one pays: what was paid last may be booked in the next file only. */
function findRows(look: Look, days: Days, toldOf: ToldOf): RowCandidate[] {
  const { one, around } = look;
  const isBill = one.payment.ledger === 'CreditRepay';
  return around.typed.flatMap((row) => {
    const told = toldOf(row.id);
    if (!mayStandFor(row, look, told, days)) return [];
    const otherSide = told.find((each) => isOfOtherAccount(each, one));
    const isInOrder = !otherSide || daysBetween(otherSide.day, one.bookedOn) * Math.sign(one.amount) >= 0;
    const isMeant = isBill ? isInOrder : mayBeMeant(row, around);
    // A file may have brought it with another card, which somebody has put right since.
    const isExpected = !isBill && isInTime(row, look) && told.every((each) => isOfOtherAccount(each, one));
    // What has a day beyond the file's may be the next file's.
    const isSure = isExpected && isNamedAlike(row, around) && !row.isRest && row.day >= days.first && row.day <= days.last;
    return {
      one,
      other: row.id,
      distance: daysBetween(days.first, row.day) + daysApart(row, one) / 100,
      isMeant,
      isInTurn: isExpected && isMeant && row.day <= one.bookedOn,
      isSure,
      isOfSaidDay: isOfSaidDay(row, one),
    };
  });
}

/**
 * Rows with about its sum, the nearest first. What was typed to the penny before the file begins is none of them: its payment mostly
 * stands in the file before, which may never be read.
 */
function findRounded(look: Look, days: Days): RowCandidate[] {
  const { one, around } = look;
  return around.rounded
    .filter((row) => mayStandFor(row, look, [], days) && mayBeRounded(row, around) && (row.day >= days.first || isWhole(row)))
    .map((row) => ({
      one,
      other: row.id,
      distance: distanceFrom(row, one),
      isMeant: mayBeMeant(row, around),
      isOfSaidDay: isOfSaidDay(row, one),
      isRounded: true,
    }));
}

/** A row stands for one payment of an account. A card's bill is one of two accounts. */
function mayStandFor(row: TypedRow, look: Look, told: readonly ToldPayment[], { first, last }: Days): boolean {
  const { one } = look;
  const { ledger, card } = one.payment;
  const isBillRow = row.ledger === 'CreditRepay';
  // What was bought longer before the file begins stands in the file before, which may never be read.
  if (row.day < first && !isInTime(row, look)) return false;
  // A bill only lowers what is owed as a repayment.
  if (ledger === 'CreditRepay' && !(isBillRow && row.card === card)) return false;
  // On a day that this file has, too, the bank may only have written it otherwise.
  const isOfOtherDays = ({ day }: ToldPayment) => day < first || day > last;
  const isOtherSide = (each: ToldPayment) => isBillRow && isOfOtherAccount(each, one);
  if (told.some((each) => each.isOfThisFile || (isOfOtherDays(each) && !isOtherSide(each)))) return false;
  // People type any day of a bill's way. What a file has said of it is surer.
  const { day } = told.find(isOtherSide) ?? row;
  return !isBillRow || Math.abs(daysBetween(day, one.bookedOn)) < WEEK;
}

function isOfOtherAccount({ cardInFile }: ToldPayment, { payment: { card, inFile } }: FileRecord): boolean {
  return cardInFile !== (inFile?.card ?? card);
}

/** A card's bill that the other account has told of. Whatever else is as high there is another payment. */
function findOtherSides(household: Household, { one, around: { records, accounts } }: Look): Candidate[] {
  return records
    .filter((other) => areSides(one, other, accounts) && rowOf(household, other)?.ledger === 'CreditRepay')
    .map((other) => ({ one, other: other.importId, distance: daysFrom(one, other) }));
}
