import { addDays, dayOf, parseDay, type Day } from '../dates';
import { isBaselineIncome, type LedgerEntry } from './entry';

/** The day on which the opening balance was counted. It holds what was paid before: that money would count twice. */
export function findOpeningDay(ledger: readonly LedgerEntry[]): Day | null {
  const days = ledger.filter(isBaselineIncome).flatMap(({ date }) => parseDay(date) ?? []);
  return days.length ? Math.min(...days) : null;
}

/** Of that day itself most was paid before the balance was counted: salaries and standing orders come early. */
export function isUpToOpening(date: string, opening: Day | null): boolean {
  const day = parseDay(date);
  return day !== null && opening !== null && day <= opening;
}

const newForDays = 7;

/** In a ledger's first week people still enter what they had and owed before. */
export function isLedgerNew(ledger: readonly LedgerEntry[]): boolean {
  return (findOpeningDay(ledger) ?? 0) >= addDays(dayOf(new Date()), -newForDays);
}
