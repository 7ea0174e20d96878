import type { FilePayment } from '#domain/bulkImport';
import { addDays, addMonths, daysBetween, parseDay, type Day } from '#domain/dates';
import { toPence } from '#domain/money';
import { pairUp, type Pair } from '#domain/pairing';
import { statementOf } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { SETTLES_WITHIN_DAYS } from './compareRecords';
import { fateOf, isOpen } from './fate';
import type { Household } from './household';
import { areSides } from './matchers';
import { payeeKey } from './payees';
import { daysApart, isNamedAlike, readSurroundings, type Surroundings, type TypedRow } from './surroundings';

/** A file may date a payment by its booking, or by the day for which it counts. */
const DAYS_APART = [0, -1, 1, -2, 2, -3, 3, -4, 4];
/** Some pay their card the same sum every week. */
const WEEK = 7;

/** A payment of a file as the review has it, and the card of the account that tells of it. */
export interface ReviewedPayment extends FilePayment {
  account: string;
}

/** A ledger row that no bank has told of, as far as it decides whether a file does. */
interface RowOfFile {
  id: number;
  isCardBill: boolean;
  /** The file has payments from before and after. */
  isOfItsDays: boolean;
}

type Told = Pair & { one: BankRecord; isKnown?: boolean };

/**
 * Which payments of a file the ledger has already, by their places. A file is one more reading of its account: what the feed
 * has told of is known by its words, and the rest is compared as the feed's payments are, with what was typed or came from
 * other files (`mayTellOf`), and with what other accounts tell.
 */
export function findInLedger(
  household: Household,
  payments: readonly ReviewedPayment[],
  mayTellOf: (row: RowOfFile) => boolean,
): ReadonlySet<number> {
  const left = new Map(payments.flatMap((payment, place) => readAs(household, payment, place)));
  const dates = [...left.keys()].map(({ bookedOn }) => bookedOn).toSorted();
  if (dates.length === 0) return new Set();
  const [first, last] = [dates[0], dates.at(-1)!];
  const found = new Set<number>();
  const taken = new Set<unknown>();
  const take = (pairs: readonly Told[], staysNearest = false) => {
    const open = pairs.filter((pair) => left.has(pair.one) && !taken.has(pair.other));
    for (const { one, other, isKnown = true } of pairUp(open, staysNearest)) {
      taken.add(other);
      if (!isKnown) continue;
      found.add(left.get(one)!.place);
      left.delete(one);
    }
  };

  const told = readTold(household, first, last);
  take(findTold([...left.keys()], told, ({ accountId, amount, payeeKey: payee }) => [accountId, amount, payee]));
  // An account without a card may be behind any file of income.
  const ofNoCard = told.filter(({ accountId, amount }) => amount > 0 && !household.accounts.get(accountId)?.card);
  take(findTold([...left.keys()], ofNoCard, ({ amount, payeeKey: payee }) => [amount, payee]));
  // A bank's file often calls a shop otherwise than its feed does.
  take(findTold([...left.keys()], told, ({ accountId, amount }) => [accountId, amount]));

  const isSumThere = readSums(household, first, last);
  const looks = [...left.keys()].filter(isSumThere).map((one) => readSurroundings(household, one));
  const rows = looks.flatMap((around) =>
    around.typed.flatMap((row) => {
      const distance = daysApart(row, around.record);
      const isCardBill = row.ledger === 'CreditRepay' && distance < WEEK;
      const isOfItsDays = row.day >= first && row.day <= last;
      const isAlike = tellsOf(row, around, left.get(around.record)!.payment);
      if (isAlike === null || !mayTellOf({ id: row.id, isCardBill, isOfItsDays })) return [];
      const isInOrder = isCardBill && reachesCardLater(row, around.record);
      return [{ one: around.record, other: row.id, distance, isAlike, isCardBill, isInOrder }];
    }),
  );
  take(rows.filter(({ isInOrder }) => isInOrder));
  // Some banks date a bill later than the card’s. Then only the nearest counts: a card may get one before the file begins or after it ends.
  take(
    rows.filter(({ isCardBill }) => isCardBill),
    true,
  );
  take(rows.filter(({ isAlike }) => isAlike));
  take(rows);
  take(looks.flatMap(findOtherSides));
  return found;
}

/** Nobody has decided about it yet, and the bank says nothing else of it. */
const untold = {
  ...{ bankId: null, status: 'booked', reference: '', cardScheme: null, pendingAmount: null, pendingOn: null, goneAt: null },
  ...{ state: 'new', entryId: null, role: null, mateId: null, supersededBy: null, question: null, asksUser: 0, agreedAmount: null },
  ...{ confirmedOn: null, dismissed: null, opening: null, keptApart: [] },
} satisfies Partial<BankRecord>;

/** A payment of a bank's file as the feed of its account would tell of it. */
function readAs(
  household: Household,
  payment: ReviewedPayment,
  place: number,
): [BankRecord, { payment: ReviewedPayment; place: number }][] {
  const { account: card, ledger, date, amount, originalMerchant: counterparty } = payment;
  const day = parseDay(date);
  if (day === null) return [];
  const account = household.accountOf(card);
  const isOut = ledger === 'Spending' || (ledger === 'CreditRepay' && !account.isCredit);
  const record: BankRecord = {
    ...untold,
    importId: `${place}`,
    accountId: account.id,
    bookedOn: day,
    valuedOn: day,
    amount: toPence(Number(amount)) * (isOut ? -1 : 1),
    currency: household.currency,
    counterparty,
    payeeKey: payeeKey(counterparty),
  };
  return [[record, { payment, place }]];
}

/** What the feed has told of in the same words. What still waits comes in with the file and is asked about in the review. */
function findTold(payments: readonly BankRecord[], told: readonly BankRecord[], wordsOf: (record: BankRecord) => unknown[]): Told[] {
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
      (byDay!.get(addDays(one.bookedOn, days)) ?? []).map((other) => ({ one, other, distance: Math.abs(days), isKnown: isSettled(other) })),
    );
  });
}

/** What the user has left out may be just what the file is to bring. */
function isSettled(record: BankRecord): boolean {
  if (isOpen(record)) return record.question !== null;
  return fateOf(record) !== 'leftOut';
}

function daysBetweenRecords({ bookedOn }: BankRecord, other: BankRecord): number {
  return Math.min(...[other.bookedOn, other.valuedOn].map((date) => Math.abs(daysBetween(date, bookedOn))));
}

/** A bill leaves one account, and reaches the card's on that day or later. */
function reachesCardLater({ day }: TypedRow, { amount, bookedOn }: BankRecord): boolean {
  return amount > 0 ? day <= bookedOn : day >= bookedOn;
}

/** Whether a row bears the payment's name; null if it can't stand for it. A bill only lowers what is owed as a repayment. */
function tellsOf(row: TypedRow, around: Surroundings, { ledger, card }: ReviewedPayment): boolean | null {
  if (ledger !== 'CreditRepay') return isNamedAlike(row, around);
  return row.ledger === 'CreditRepay' && row.card === card ? true : null;
}

/** A card's bill that the other account has told of. */
function findOtherSides({ record: one, records, accounts }: Surroundings): Told[] {
  return records
    .filter((other) => other.entryId !== null && areSides(one, other, accounts))
    .map((other) => ({ one, other: other.importId, distance: daysBetweenRecords(one, other) }));
}

/** Of a long file most has nothing of its sum in the ledger. */
function readSums({ store, userId }: Household, first: Day, last: Day): (payment: BankRecord) => boolean {
  const days = { userId, from: addMonths(first, -1), to: addMonths(last, 1) };
  const sums = new Set(statementOf(store, SUMS).pluck().all(days));
  return ({ amount }) => [-1, 0, 1].some((penny) => sums.has(Math.abs(amount) + penny));
}

/** A month more on either side, as an instalment may be booked on another day of its month. */
const SUMS = `
  SELECT ledger_entries.pence FROM ledger_entries WHERE user_id = @userId AND day BETWEEN @from AND @to
  UNION SELECT pence FROM ledger_spreads WHERE user_id = @userId`;

/** What the feeds have told of these days. An account that is linked no more goes by the card of its purchases. */
function readTold(household: Household, first: Day, last: Day): BankRecord[] {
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
