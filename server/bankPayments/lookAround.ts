import type { ReviewedPayment } from '#domain/bulkImport';
import { addDays, addMonths, daysBetween, isWeekend } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { saysDay } from '#domain/merchantText';
import type { Pence } from '#domain/money';
import { statementOf } from '#server/core/database';
import type { Days, FileRecord } from './fileRecords';
import type { Household } from './household';
import { isAbout, isWhole, mayBeMeant, readSurroundings, type Surroundings, type TypedRow } from './surroundings';

/** Working days from a purchase to its booking, for most banks that date by that. */
const USUAL_DELAY = 2;
/** No bank takes as long: what costs the same then is the next week's class. */
const WORKING_WEEK = 5;

/** A payment of a file, and what there is around it. */
export interface Look {
  one: FileRecord;
  around: Surroundings;
  /** How many working days after its purchase the bank may have dated it. */
  bookedWithin: number;
}

/**
 * Looks around each payment, and finds out how late the bank dates a purchase: what is there once in the file and once in the ledger is the
 * same one, however late it is dated, and no other takes longer. `isTold` says whether a file has told of a row.
 */
export function lookAround(household: Household, payments: readonly FileRecord[], days: Days, isTold: (row: TypedRow) => boolean): Look[] {
  const inFile = groupBy(payments, ({ amount }) => amount);
  const inLedger = countSums(household, days);
  const sums = [...inLedger.keys()];
  const isSingle = ({ amount }: FileRecord) => inFile.get(amount)!.length === 1 && inLedger.get(Math.abs(amount)) === 1;
  // Of a long file most has nothing about as high in the ledger, and needs no look.
  const looks = payments
    .filter(({ amount }) => hasAbout(sums, Math.abs(amount)))
    .map((one) => {
      const around = nameAsReviewed(readSurroundings(household, one), one.payment);
      return { one, around, only: isSingle(one) ? findOnlyRow(one, around) : null };
    });
  const delays = looks.flatMap(({ one, only }) => (only && isPurchase(only) && !isTold(only) ? delayOf(only, one) : []));
  // A direct debit is dated on its own day by every bank, and says nothing of purchases.
  const delay = Math.max(0, ...delays) || guessDelay(payments);
  return looks.map(({ one, around, only }) => ({ one, around, bookedWithin: only ? Infinity : delay }));
}

export function isInTime(row: TypedRow, { one, bookedWithin }: Look): boolean {
  return !isPurchase(row) || delayOf(row, one) <= bookedWithin || isOfSaidDay(row, one);
}

/** Many banks date a purchase by its booking, and write into its text when it was made. */
export const isOfSaidDay = ({ day }: TypedRow, { payment }: FileRecord): boolean => saysDay(payment.originalMerchant, day);

/** One part of a purchase that is paid off over months may be taken on any day. */
const isPurchase = ({ ledger, isInstalment }: TypedRow): boolean => (ledger === 'Spending' || ledger === 'Income') && !isInstalment;

/** How many working days after its purchase a payment is dated. */
function delayOf({ day }: TypedRow, { bookedOn }: FileRecord): number {
  const days = Array.from({ length: daysBetween(day, bookedOn) }, (_, index) => addDays(day, index + 1));
  return days.filter((each) => each === bookedOn || !isWeekend(each)).length;
}

/** The only row of its sum. Hardly anything else costs 42.17, but much costs 10.00. */
function findOnlyRow(one: FileRecord, around: Surroundings): TypedRow | null {
  const [row] = around.typed;
  if (!row || delayOf(row, one) >= WORKING_WEEK) return null;
  return !isWhole(row) || mayBeMeant(row, around) ? row : null;
}

/** On weekends hardly anything is booked. */
function guessDelay(payments: readonly FileRecord[]): number {
  return payments.filter(({ bookedOn }) => isWeekend(bookedOn)).length >= payments.length / 10 ? 0 : USUAL_DELAY;
}

/** How often the ledger has each sum, in their order. An instalment may be booked on another day of its month. */
function countSums({ store, userId }: Household, { first, last }: Days): ReadonlyMap<Pence, number> {
  const span = { userId, from: addMonths(first, -1), to: addMonths(last, 1) };
  return new Map(statementOf(store, SUMS).raw().all(span) as [Pence, number][]);
}

const SUMS = `
  SELECT pence, count(*)
  FROM (SELECT pence FROM ledger_entries WHERE user_id = @userId AND day BETWEEN @from AND @to
        UNION ALL SELECT pence FROM ledger_spreads WHERE user_id = @userId)
  GROUP BY pence ORDER BY pence`;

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
