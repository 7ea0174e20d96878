import { addMonths, formatDay, parseDay } from '#domain/dates';
import { splitPence } from '#domain/instalments';
import type { LedgerEntry } from '#domain/ledger/entry';
import { fromPence, toPence } from '#domain/money';

/** The rows of a cost that is spread over months, as the server will store them. */
export function spreadRows(entry: LedgerEntry, months: number): LedgerEntry[] {
  const day = parseDay(entry.date);
  if (months < 2 || day === null) return [entry];
  const whole = {
    isDpa: true,
    installments: months,
    start: entry.date,
    end: formatDay(addMonths(day, months - 1)),
    total: entry.amount,
    // The first row's id, which the server gives.
    parentId: 0,
  };
  return splitPence(BigInt(toPence(entry.amount)), months).map((pence, index) => ({
    ...entry,
    amount: fromPence(Number(pence)),
    date: formatDay(addMonths(day, index)),
    isDpa: true,
    dpa: { ...whole, specific: index + 1 },
  }));
}
