import { parseDay, type Day } from '../dates';
import { isBaselineIncome, type LedgerEntry } from './entry';

/** The day on which the opening balance was counted. It holds what was paid before: that money would count twice. */
export function findOpeningDay(ledger: readonly LedgerEntry[]): Day | null {
  const days = ledger.filter(isBaselineIncome).flatMap(({ date }) => parseDay(date) ?? []);
  return days.length ? Math.min(...days) : null;
}

/** What a bank tells of that day was mostly paid before, too: salaries and standing orders come early. */
export function isInOpening(date: string, opening: Day | null): boolean {
  const day = parseDay(date);
  return day !== null && opening !== null && day <= opening;
}
