import { addDays, parseDay, type Day } from '../dates';
import type { Pence } from '../money';
import type { LedgerEntry } from './entry';
import { kindRules, newDebtOf } from './kinds';

/** A card's bill that was paid before the opening balance was counted. */
export function isOldBill({ ledger, inOpening }: LedgerEntry): boolean {
  return inOpening === 'holds' && kindRules[ledger].account === 'borrowed';
}

/**
 * What was owed on a card before the first of its rows. Last year's files have its bills, but not all that these paid for. As
 * nobody pays more than is owed, whatever an old bill paid beyond the card's rows had been owed before them.
 */
export function owedBeforeRows(rowsOfCard: readonly LedgerEntry[]): Pence {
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
