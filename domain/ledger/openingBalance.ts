import { parseDay, type Day } from '../dates';
import { isBaselineIncome, type LedgerEntry } from './entry';

/** Payments from before this day are in the opening balance already: their money would count twice. */
export function findOpeningDay(ledger: readonly LedgerEntry[]): Day | null {
  const days = ledger.filter(isBaselineIncome).flatMap(({ date }) => parseDay(date) ?? []);
  return days.length ? Math.min(...days) : null;
}

export function isOlderThanOpening(date: string, opening: Day | null): boolean {
  const day = parseDay(date);
  return day !== null && opening !== null && day < opening;
}

/** `which` is the subject with its verb: "3 transactions are". */
export function describeOlder(which: string): string {
  return `${which} older than your opening balance, which holds that money already. Correct the opening balance in the ledger if it changes.`;
}
