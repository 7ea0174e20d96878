import type { ReviewedPayment } from '#domain/bulkImport';
import { addDays, addMonths, daysBetween, isWeekend, parseDay, type Day } from '#domain/dates';
import { saysDay } from '#domain/merchantText';
import { toPence, type Pence } from '#domain/money';
import { pairUp, type Pair } from '#domain/pairing';
import { statementOf } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { SETTLES_WITHIN_DAYS } from './compareRecords';
import { fateOf, isOpen } from './fate';
import type { Household } from './household';
import { rowOf } from './ledgerRows';
import { areSides, findTypedRows } from './matchers';
import { payeeKey } from './payees';
import { suggest } from './suggest';
import {
  daysApart,
  distanceFrom,
  isAbout,
  isWhole,
  mayBeMeant,
  mayBeRounded,
  readSurroundings,
  type Surroundings,
  type TypedRow,
} from './surroundings';

/** A file may date a payment by its booking, or by the day for which it counts. */
const DAYS_APART = [0, -1, 1, -2, 2, -3, 3, -4, 4];
/** Some pay their card the same sum every week. */
const WEEK = 7;
/** Two working days and a weekend later. */
const BOOKED_WITHIN = 4;
/** More days than a file has. */
const BEYOND_FILE = 100_000;

/** A payment of a file for which a row stands: the file has brought that, or it was there before. */
interface ToldPayment {
  /** What the file calls the card of its account. */
  cardInFile: string;
  day: Day;
  isOfThisFile: boolean;
}

/** A payment of the file, as the feed of its account would tell of it. */
interface FileRecord extends BankRecord {
  payment: ReviewedPayment;
}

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
  toldOf: (row: number) => readonly ToldPayment[],
): ReadonlyMap<ReviewedPayment, InLedger> {
  const file = new FilePayments(payments.flatMap((payment) => readAs(household, payment)));
  const dates = file.left.map(({ bookedOn }) => bookedOn).toSorted();
  if (dates.length === 0) return file.found;
  const isByPurchase = dates.filter(isWeekend).length >= dates.length / 10;
  const days: Days = { first: dates[0], last: dates.at(-1)!, bookedWithin: isByPurchase ? 0 : BOOKED_WITHIN };
  matchFeed(file, household, days);
  const looks = lookAround(file, household, days);
  const rows = looks.flatMap((look) => findRows(look, days, toldOf));
  file.match(rows.filter(({ isSure }) => isSure));
  file.match(rows.filter(({ isLikely }) => isLikely));
  const rounded = looks.flatMap((look) => findRounded(look, days));
  file.match(rounded.filter(({ isLikely }) => isLikely));
  file.match(rows);
  file.match(looks.flatMap((look) => findOtherSides(household, look)));
  file.match(rounded);
  return file.found;
}

/** Whether the feed of its account would offer it as a loan's instalment. */
export function paysLoan(household: Household, payment: ReviewedPayment): boolean {
  const records = household.loans.length > 0 ? [readAs(household, payment)].flat() : [];
  return records.some((record) => suggest(household, record).classification.ledger === 'LoanRepay');
}

interface Days {
  first: Day;
  last: Day;
  /** How many days after a purchase it is dated. Banks that date by their booking hardly ever do so on a weekend. */
  bookedWithin: number;
}

/** A payment, and what there is around it. */
interface Look {
  one: FileRecord;
  around: Surroundings;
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
  isLikely: boolean;
}

function findRows({ one, around }: Look, days: Days, toldOf: (row: number) => readonly ToldPayment[]): RowCandidate[] {
  // A bill stays out by its sum alone.
  const typedForIt = new Set(one.payment.ledger === 'CreditRepay' ? [] : findTypedRows(around).map(({ row }) => row));
  return around.typed.flatMap((row) => {
    const told = toldOf(row.id);
    if (!mayStandFor(row, one, told, days)) return [];
    // One of another day may be the next file's. What came in with another card has got this one since.
    const isOfThisAccount = told.some((each) => !isOfOtherAccount(each, one));
    const isSure = typedForIt.has(row.id) && !isOfThisAccount && row.day >= days.first && row.day <= days.last;
    const otherSide = told.find((each) => isOtherSide(each, row, one));
    const isInOrder = !otherSide || daysBetween(otherSide.day, one.bookedOn) * Math.sign(one.amount) >= 0;
    const isLikely = one.payment.ledger === 'CreditRepay' ? isInOrder : mayBeMeant(row, around);
    const isOfSaidDay = saysDay(one.payment.originalMerchant, row.day);
    return [{ one, other: row.id, distance: placeInFile(row, days) + daysApart(row, one) / 100, isLikely, isSure, isOfSaidDay }];
  });
}

/**
 * Rows with about its sum, the nearest first. What was typed to the penny before the file begins is none of them: its payment mostly
 * stands in the file before, which may never be read.
 */
function findRounded({ one, around }: Look, days: Days): RowCandidate[] {
  return around.rounded
    .filter((row) => mayStandFor(row, one, [], days) && mayBeRounded(row, around) && (row.day >= days.first || isWhole(row)))
    .map((row) => ({ one, other: row.id, distance: distanceFrom(row, one), isLikely: mayBeMeant(row, around), isRounded: true }));
}

/**
 * Banks book in the order in which one pays: what was paid last may be booked in the next file only. What was paid before
 * the file begins comes behind all others, for it mostly stands in the file before, which may be read later.
 */
function placeInFile({ day }: TypedRow, { first }: Days): number {
  const days = daysBetween(first, day);
  return days < 0 ? BEYOND_FILE - days : days;
}

/** A row stands for one payment of an account. A card's bill is one of two accounts. */
function mayStandFor(row: TypedRow, one: FileRecord, told: readonly ToldPayment[], { first, last, bookedWithin }: Days): boolean {
  const { ledger, card } = one.payment;
  const isBill = row.ledger === 'CreditRepay';
  // What was bought longer before the file begins stands in the file before, which may never be read.
  const isPurchase = (row.ledger === 'Spending' || row.ledger === 'Income') && !row.isInstalment;
  if (isPurchase && row.day < first && daysBetween(row.day, one.bookedOn) > bookedWithin) return false;
  // A bill only lowers what is owed as a repayment.
  if (ledger === 'CreditRepay' && !(isBill && row.card === card)) return false;
  // On a day that this file has, too, the bank may only have written it otherwise.
  const isOfOtherDays = ({ day }: ToldPayment) => day < first || day > last;
  if (told.some((each) => each.isOfThisFile || (isOfOtherDays(each) && !isOtherSide(each, row, one)))) return false;
  // People type any day of a bill's way. What a file has said of it is surer.
  const { day } = told.find((each) => isOtherSide(each, row, one)) ?? row;
  return !isBill || Math.abs(daysBetween(day, one.bookedOn)) < WEEK;
}

/** A card's bill, as the file of the other account has told of it. */
function isOtherSide(told: ToldPayment, row: TypedRow, one: FileRecord): boolean {
  return row.ledger === 'CreditRepay' && isOfOtherAccount(told, one);
}

function isOfOtherAccount({ cardInFile }: ToldPayment, { payment: { card, inFile } }: FileRecord): boolean {
  return cardInFile !== (inFile?.card ?? card);
}

/** Nobody has decided about it yet, and the bank says nothing else of it. */
const undecided = {
  importId: '',
  bankId: null,
  status: 'booked',
  reference: '',
  cardScheme: null,
  pendingAmount: null,
  pendingOn: null,
  goneAt: null,
  state: 'new',
  entryId: null,
  role: null,
  mateId: null,
  supersededBy: null,
  agreedAmount: null,
  question: null,
  asksUser: 0,
  confirmedOn: null,
  keptApart: [],
  decidedWhileGone: null,
  opening: null,
} satisfies Partial<BankRecord>;

function readAs(household: Household, payment: ReviewedPayment): FileRecord | [] {
  const { card, ledger, date, amount, originalMerchant: counterparty } = payment;
  const day = parseDay(date);
  if (day === null) return [];
  const account = household.accountOf(payment.account ?? card);
  const isOut = ledger === 'Spending' || (ledger === 'CreditRepay' && !account.isCredit);
  return {
    ...undecided,
    accountId: account.id,
    bookedOn: day,
    valuedOn: day,
    amount: toPence(Number(amount)) * (isOut ? -1 : 1),
    currency: household.currency,
    counterparty,
    payeeKey: payeeKey(counterparty),
    payment,
  };
}

/** Records of the feed that say the same as a payment, of that day or some days apart. */
function findTold(payments: readonly FileRecord[], told: readonly BankRecord[], wordsOf: (record: BankRecord) => unknown[]): Candidate[] {
  const byWords = new Map<string, Map<number, BankRecord[]>>();
  for (const record of told) {
    const words = wordsOf(record).join('\n');
    const byDay = byWords.get(words) ?? new Map<Day, BankRecord[]>();
    byWords.set(words, byDay);
    for (const day of new Set([record.bookedOn, record.valuedOn])) byDay.set(day, [...(byDay.get(day) ?? []), record]);
  }
  return payments.flatMap((one) => {
    const byDay = byWords.get(wordsOf(one).join('\n'));
    return (byDay ? DAYS_APART : []).flatMap((days) =>
      (byDay!.get(addDays(one.bookedOn, days)) ?? []).map((other) => {
        const isSure = one.payeeKey === other.payeeKey;
        return { one, other, distance: Math.abs(days), comesIn: comesIn(other), isSure };
      }),
    );
  });
}

/** What still waits is asked about once the file has brought it. What was left out may be just what the file is to bring. */
function comesIn(record: BankRecord): boolean {
  return fateOf(record) === 'leftOut' || (isOpen(record) && record.question === null);
}

/** A card's bill that the other account has told of. Whatever else is as high there is another payment. */
function findOtherSides(household: Household, { one, around: { records, accounts } }: Look): Candidate[] {
  const daysFrom = ({ bookedOn, valuedOn }: BankRecord) =>
    Math.min(...[bookedOn, valuedOn].map((date) => Math.abs(daysBetween(date, one.bookedOn))));
  return records
    .filter((other) => areSides(one, other, accounts) && rowOf(household, other)?.ledger === 'CreditRepay')
    .map((other) => ({ one, other: other.importId, distance: daysFrom(other) }));
}

/** Of a long file most has nothing about as high in the ledger, and needs no look. */
function lookAround({ left }: FilePayments, household: Household, { first, last }: Days): Look[] {
  const { store, userId } = household;
  const sums = statementOf(store, SUMS)
    .pluck()
    .all({ userId, from: addMonths(first, -1), to: addMonths(last, 1) }) as Pence[];
  const isSumThere = ({ amount }: BankRecord) => hasAbout(sums, Math.abs(amount));
  return left.filter(isSumThere).map((one) => ({ one, around: nameAsReviewed(readSurroundings(household, one), one.payment) }));
}

/** Of sums in their order. */
function hasAbout(sums: readonly Pence[], paid: Pence): boolean {
  let [first, end] = [0, sums.length];
  while (first < end) {
    const middle = Math.floor((first + end) / 2);
    if (isAbout(sums[middle], paid)) return true;
    if (sums[middle] < paid) first = middle + 1;
    else end = middle;
  }
  return false;
}

/** People type a shop's name, and the review knows that as well. */
function nameAsReviewed(around: Surroundings, { ledger, merchant }: ReviewedPayment): Surroundings {
  if (ledger === 'CreditRepay' || !merchant) return around;
  const { suggestion } = around;
  return { ...around, suggestion: { ...suggestion, classification: { ...suggestion.classification, merchant } } };
}

/** A month more on either side, as an instalment may be booked on another day of its month. */
const SUMS = `
  SELECT pence FROM ledger_entries WHERE user_id = @userId AND day BETWEEN @from AND @to
  UNION SELECT pence FROM ledger_spreads WHERE user_id = @userId ORDER BY pence`;

/** What the feeds have told of these days. An account that is linked no more goes by the card of its purchases. */
function readTold(household: Household, { first, last }: Days): BankRecord[] {
  const { store, userId } = household;
  const cards = new Map(statementOf(store, FORMER_CARDS).raw().all(userId) as [accountId: string, card: string][]);
  return selectRecords(store, TOLD, { userId, first, last, until: addDays(last, SETTLES_WITHIN_DAYS) }).map((record) => {
    const card = cards.get(record.accountId);
    return card === undefined ? record : { ...record, accountId: household.accountOf(card).id };
  });
}

const FORMER_CARDS = `
  SELECT account_id, max(card) FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
  WHERE bank_records.user_id = ? AND entry_id IS NOT NULL AND ledger = 'Spending' AND amount < 0
    AND account_id NOT IN (SELECT id FROM bank_accounts WHERE user_id = bank_records.user_id)
  GROUP BY account_id`;

/** A file may date by the purchase, and end before its last ones are booked. */
const TOLD = `WHERE user_id = @userId AND booked_on BETWEEN @first AND @until AND min(booked_on, valued_on) <= @last AND (status = 'booked' OR entry_id IS NOT NULL)
                AND import_state NOT IN ('baseline', 'held') AND (gone_at IS NULL OR entry_id IS NOT NULL)`;
