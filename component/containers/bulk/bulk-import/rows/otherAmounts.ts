import { formatMoney } from '#core/amounts';
import { FinancialState } from '#core/state/financialState';
import { parseDay, type Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { quoteValues } from '../reading/valueKey';
import { getAmountReadings } from '../session/columnReadings';
import type { CsvHeader, ImportSession } from '../session/importSession';
import { getVisibleHeaders } from '../session/items';
import type { MappedRows } from './mappedRows';

/**
 * Many banks write what went out in one column and what came in in another. Amount takes one of them; the rows of the
 * other must neither come in without an amount nor be forgotten.
 */
export function findOtherAmounts(session: ImportSession, rows: MappedRows): string {
  const amounts = rows.getColumn('amount');
  if (!amounts) return '';
  const isEmpty = emptyRows(amounts);
  // Totals below the payments fill both columns.
  const hasDays = rows.getColumn('date') !== undefined;
  const payments = Array.from({ length: session.rowCount }, (_, row) => row).filter((row) => !hasDays || rows.getDay(row) !== null);
  const feeOf = readFees(session);
  const empty = payments.filter((row) => isEmpty(row) && !feeOf(row));
  if (!empty.length) return '';
  const other = findOtherColumn(session, amounts, payments, empty);
  const coming = rows.visible.filter(isEmpty);
  const texts = new Set(coming.map((row) => amounts.values[amounts.valueIndexes[row]].label));
  const advice = coming.length ? `Delete ${quoteValues([...texts])} under View of "${amounts.label}".` : '';
  const left = other ? countMissing(rows, other, empty) : 0;
  if (!other || !left) return advice && `${advice} ${coming.length === 1 ? '1 row has' : `${coming.length} rows have`} no amount.`;
  const where = left === 1 ? `1 row has its amount` : `${left} rows have their amounts`;
  return `${advice} ${where} in "${other.label}". Import this file once more for ${left === 1 ? 'it, unless you have left it out' : 'them, unless you have left them out'}.`.trim();
}

/** What a bank took for a payment stands in a column of its own, and mostly isn't part of the amount beside it. */
export function findFees(session: ImportSession, rows: MappedRows): string {
  const fees = findFeeColumn(session);
  const amounts = rows.getColumn('amount');
  if (!fees || !amounts || fees === amounts) return '';
  const feeOf = readFees(session);
  // A fee alone may stand beside an amount of nothing, or none, which no condition asks for.
  const read = [...rows.visible, ...rows.unasked.map(({ row }) => row).filter((row) => !rows.getAmount(row).pence)];
  const charged = read.filter((row) => feeOf(row) && session.reviewEdits.get(row)?.pence === undefined);
  if (!charged.length) return '';
  const money = formatMoney(fromPence(charged.reduce((sum, row) => sum + feeOf(row), 0)));
  const names = quoteValues([...new Set(charged.map((row) => rows.getText('merchant', row)))]);
  return `"${fees.label}" has ${money} that "${amounts.label}" may leave out, for ${names}. Add it in the review, or type it in afterwards.`;
}

const findFeeColumn = ({ headers }: ImportSession) => headers.find(({ label }) => /^fees?$/i.test(label));

function readFees(session: ImportSession): (row: number) => Pence {
  const fees = findFeeColumn(session);
  if (!fees) return () => 0;
  const readings = getAmountReadings(fees);
  return (row) => Math.abs(readings[fees.valueIndexes[row]].pence ?? 0);
}

/** Whether a row has nothing, or 0.00, in a column of amounts. */
function emptyRows(header: CsvHeader): (row: number) => boolean {
  const readings = getAmountReadings(header);
  return (row) => header.rowValues[row] === '' || readings[header.valueIndexes[row]].pence === 0;
}

/** The column that is filled where the amounts are empty, and only there. */
function findOtherColumn(
  session: ImportSession,
  amounts: CsvHeader,
  payments: readonly number[],
  empty: readonly number[],
): CsvHeader | undefined {
  const isNeeded = new Set(empty);
  return getVisibleHeaders(session).find((header) => {
    if (header === amounts) return false;
    const isEmpty = emptyRows(header);
    const readings = getAmountReadings(header);
    let filled = 0;
    for (const row of payments) {
      if (isEmpty(row)) continue;
      if (!isNeeded.has(row) || readings[header.valueIndexes[row]].pence === null) return false;
      filled += 1;
    }
    return filled * 2 > empty.length;
  });
}

/** Once the file came in for the other column, its payments stand in the ledger. */
function countMissing(rows: MappedRows, other: CsvHeader, empty: readonly number[]): number {
  const known = paymentsIn(FinancialState.TRANSACTION.LIST);
  const readings = getAmountReadings(other);
  const filled = empty.filter((row) => readings[other.valueIndexes[row]].pence);
  return filled.filter((row) => !known.has(nameOf(rows.getDay(row), Math.abs(readings[other.valueIndexes[row]].pence!)))).length;
}

const nameOf = (day: Day | null, pence: Pence | null) => `${day} ${pence}`;

/** The ledger may be long, and the preview asks after every line that is drawn. */
const paymentsIn = remembered(
  (entries: readonly LedgerEntry[]): ReadonlySet<string> =>
    new Set(entries.map(({ date, amount }) => nameOf(parseDay(date), toPence(amount)))),
);
