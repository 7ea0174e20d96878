import { addDays, parseDay, type Day } from '../dates';
import { sumOf, toPence, type Pence } from '../money';
import { isAmountOwed, type LedgerEntry } from './entry';
import { kindRules, newDebtOf } from './kinds';

/**
 * A credit card owes what its rows add up to, and what it owed before the first of them. This gives the latter. It follows from the
 * last row "Owed on this day", which holds all that is older. Where nobody has told any, old bills tell the least that was owed.
 */
export function owedBeforeRows(rowsOfCard: readonly LedgerEntry[]): Pence {
  const told = rowsOfCard.filter(isAmountOwed);
  if (told.length === 0) return paidByOldBills(rowsOfCard);
  const last = told.reduce((one, other) => (isHeldBy(one, other) ? one : other));
  return toPence(last.amount) - sumOf(rowsOfCard.filter((row) => isHeldBy(last, row)).map(newDebtOf));
}

/** Of the same day it holds what was in the ledger by then. Files come later, but tell of what was mostly bought before. */
function isHeldBy(owed: LedgerEntry, row: LedgerEntry): boolean {
  if (row.date !== owed.date) return parseDay(row.date)! < parseDay(owed.date)!;
  return (row.id ?? Infinity) < owed.id! || (row.inOpening !== undefined && !isAmountOwed(row));
}

/** A card's bill that was paid before the opening balance was counted. */
export function isOldBill(row: LedgerEntry): boolean {
  return row.inOpening === 'holds' && kindRules[row.ledger].account === 'borrowed' && !isAmountOwed(row);
}

/**
 * Last year's files have a card's bills, but not all that these paid for. As nobody pays more than is owed, whatever a bill paid
 * beyond the card's rows had been owed before them.
 */
function paidByOldBills(rowsOfCard: readonly LedgerEntry[]): Pence {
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

/** Banks book a purchase within so many days, and its bill may have been paid by then. */
const BOOKED_WITHIN_DAYS = 3;

/** The first day on which a bill may have paid for it. */
function payableFrom(row: LedgerEntry): Day {
  const day = parseDay(row.date)!;
  return row.inOpening === 'holds' && newDebtOf(row) > 0 ? addDays(day, -BOOKED_WITHIN_DAYS) : day;
}
