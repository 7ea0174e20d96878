import { addDays, parseDay, type Day } from '../dates';
import { sumOf, toPence, type Pence } from '../money';
import { isAmountOwed, type LedgerEntry } from './entry';
import { kindRules, newDebtOf } from './kinds';

/**
 * What is owed on a credit card, below zero in the user's favour: what its last row "Owed on this day" says, and what has come
 * since. Where nobody has told any, it is what all of its rows add up to, and what old bills had paid beyond them.
 */
export function owedOnCard(rowsOfCard: readonly LedgerEntry[]): Pence {
  const told = rowsOfCard.filter(isAmountOwed);
  const last = told.find((row) => !told.some(cameAfter(row)));
  if (!last) return sumOf(rowsOfCard.map(newDebtOf)) + owedBeforeRows(rowsOfCard);
  return toPence(last.amount) + sumOf(rowsOfCard.filter(cameAfter(last)).map(newDebtOf));
}

/**
 * Whether a row comes on top of what was owed on a day. Of that day itself it does if it was typed later. What a bank or its file tells
 * of was mostly bought before the amount was read off.
 */
export function cameAfter(told: Pick<LedgerEntry, 'id' | 'date'>): (row: LedgerEntry) => boolean {
  const day = parseDay(told.date)!;
  const wasShown = ({ inOpening }: LedgerEntry) => inOpening === 'holds' || inOpening === 'would';
  return (row) => (row.date === told.date ? !wasShown(row) && (row.id ?? Infinity) > (told.id ?? Infinity) : parseDay(row.date)! > day);
}

/**
 * Last year's files have a card's bills, but not all that these paid for. As nobody pays more than is owed, whatever a bill paid
 * beyond the card's rows had been owed before them.
 */
function owedBeforeRows(rowsOfCard: readonly LedgerEntry[]): Pence {
  if (!rowsOfCard.some(isOldBill)) return 0;
  const steps = rowsOfCard.map((row) => ({ day: payableFrom(row), isBill: isOldBill(row), debt: newDebtOf(row) }));
  let [owed, before] = [0, 0];
  // What else is of the day of a bill was no part of it.
  for (const { isBill, debt } of steps.sort((one, other) => one.day - other.day || Number(other.isBill) - Number(one.isBill))) {
    owed += debt;
    if (isBill) before = Math.max(before, -owed);
  }
  return before;
}

/** A bill that was paid before the opening balance was counted. */
export function isOldBill({ ledger, inOpening }: LedgerEntry): boolean {
  return inOpening === 'holds' && kindRules[ledger].account === 'borrowed';
}

/** Banks book a purchase within so many days, and its bill may have been paid by then. */
const BOOKED_WITHIN_DAYS = 3;

/** The first day on which a bill may have paid for it. */
function payableFrom(row: LedgerEntry): Day {
  const day = parseDay(row.date)!;
  return row.inOpening === 'holds' && newDebtOf(row) > 0 ? addDays(day, -BOOKED_WITHIN_DAYS) : day;
}
