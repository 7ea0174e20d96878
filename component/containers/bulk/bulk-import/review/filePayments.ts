import type { FilePayment } from '#domain/bulkImport';
import { formatDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import type { MappedRows } from '../rows/mappedRows';
import type { LedgerMode } from '../session/attributes';

export const ledgers: Record<LedgerMode, FilePayment['ledger']> = {
  spending: 'Spending',
  income: 'Income',
  creditRepayment: 'CreditRepay',
};

/** A payment and those that read alike to the letter. */
export interface EqualPayments {
  text: string;
  payment: FilePayment;
  count: number;
}

export interface PaymentInFile {
  equals: EqualPayments;
  /** Which of them it is, from 0, whether or not the others are imported. */
  number: number;
}

/** For each row, what the bank said before anybody changed it. */
export function findFilePayments(rows: MappedRows, rowCount: number): PaymentInFile[] {
  const byText = new Map<string, EqualPayments>();
  return Array.from({ length: rowCount }, (_, row) => {
    const payment = readFilePayment(rows, row);
    const text = Object.values(payment).join('\n');
    const equals = byText.get(text) ?? { text, payment, count: 0 };
    byText.set(text, equals);
    equals.count += 1;
    return { equals, number: equals.count - 1 };
  });
}

function readFilePayment(rows: MappedRows, row: number): FilePayment {
  const day = rows.getDay(row);
  const { pence, foreign, currency } = rows.getAmount(row);
  const read = currency ? foreign! : pence;
  return {
    originalMerchant: rows.merchantHeader?.rowValues[row] || rows.getMerchantValue(row)?.label || '',
    date: day === null ? rows.getText('date', row) : formatDay(day),
    amount: read === null ? rows.getText('amount', row) : fromPence(Math.abs(read)).toFixed(2),
    card: rows.getLineCard(row),
    ledger: ledgers[rows.getLineMode(row) ?? 'spending'],
  };
}
