import { addDays, parseDay, type Day } from '../dates';
import type { Pence } from '../money';
import type { LedgerEntry } from './entry';
import { kindRules, newDebtOf } from './kinds';

/** What was bought before a bill was paid may be booked some days after it. */
const BOOKED_WITHIN_DAYS = 3;

/** A card's bill that was paid before the opening balance was counted. */
export function isOldBill({ ledger, isInOpening }: LedgerEntry): boolean {
  return isInOpening === true && kindRules[ledger].account === 'borrowed';
}

/** Whether a row of this day may be what an old bill paid for. */
export function isBeforeOldBills(date: string, opening: Day | null): boolean {
  return opening !== null && parseDay(date)! <= addDays(opening, BOOKED_WITHIN_DAYS);
}

/**
 * What was owed on a card before the first of its rows. Last year's files have its bills, but not all that these paid for. As
 * nobody pays more than is owed, whatever an old bill paid beyond the card's rows had been owed before them.
 */
export function owedBeforeRows(rowsOfCard: readonly LedgerEntry[]): Pence {
  if (!rowsOfCard.some(isOldBill)) return 0;
  const steps = rowsOfCard.map((row) => {
    const [day, isBill] = [parseDay(row.date)!, isOldBill(row)];
    return { day: isBill ? addDays(day, BOOKED_WITHIN_DAYS) : day, isBill, debt: newDebtOf(row) };
  });
  let [owed, before] = [0, 0];
  for (const { isBill, debt } of steps.sort((one, other) => one.day - other.day || Number(one.isBill) - Number(other.isBill))) {
    owed += debt;
    if (isBill) before = Math.max(before, -owed);
  }
  return before;
}
