import type { ReviewedPayment } from '#domain/bulkImport';
import { addDays, daysBetween, isWeekend } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { saysDay } from '#domain/merchantText';
import type { FileRecord } from './fileRecords';
import type { Household } from './household';
import { isWhole, mayBeMeant, readSurroundings, type Surroundings, type TypedRow } from './surroundings';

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
export function lookAround(household: Household, payments: readonly FileRecord[], isTold: (row: TypedRow) => boolean): Look[] {
  const equals = groupBy(payments, ({ amount }) => amount);
  const looks = payments.map((one) => {
    const around = nameAsReviewed(readSurroundings(household, one), one.payment);
    return { one, around, only: equals.get(one.amount)!.length === 1 ? findOnlyRow(one, around) : null };
  });
  const delays = looks.flatMap(({ one, around, only }) =>
    only && isPurchase(only) && mayBeMeant(only, around) && !isTold(only) ? delayOf(only, one) : [],
  );
  const delay = delays.length > 0 ? Math.max(...delays) : guessDelay(payments);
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
  const [row, ...others] = around.typed;
  if (!row || others.length > 0 || delayOf(row, one) >= WORKING_WEEK) return null;
  return !isWhole(row) || mayBeMeant(row, around) ? row : null;
}

/** On weekends hardly anything is booked. */
function guessDelay(payments: readonly FileRecord[]): number {
  return payments.filter(({ bookedOn }) => isWeekend(bookedOn)).length >= payments.length / 10 ? 0 : USUAL_DELAY;
}

/** People type a shop's name, and the review knows that as well. */
function nameAsReviewed(around: Surroundings, { ledger, merchant }: ReviewedPayment): Surroundings {
  if (ledger === 'CreditRepay' || !merchant) return around;
  const { suggestion } = around;
  return { ...around, suggestion: { ...suggestion, classification: { ...suggestion.classification, merchant } } };
}
