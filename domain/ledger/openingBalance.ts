import { parseDay, type Day } from '../dates';
import { moneyText, sumOf, toPence } from '../money';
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
export function describeOlder(which: string, ledger: readonly LedgerEntry[], currency: string): string {
  const balance = sumOf(ledger.filter(isBaselineIncome).map(({ amount }) => toPence(amount)));
  return `${which} older than your opening balance of ${moneyText(balance, currency)}, which holds that money already. Correct the opening balance in the ledger if it changes.`;
}
