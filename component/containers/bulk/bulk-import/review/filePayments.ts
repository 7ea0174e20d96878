import { numberEquals, type FilePayment, type ReviewedPayment } from '#domain/bulkImport';
import { formatDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import type { MappedRows } from '../rows/mappedRows';
import type { LedgerMode } from '../session/attributes';
import type { ReviewTransaction } from './reviewRows';

export const ledgers: Record<LedgerMode, FilePayment['ledger']> = {
  spending: 'Spending',
  income: 'Income',
  creditRepayment: 'CreditRepay',
};

/** For each row, what the bank said before anybody changed it. */
export function findFilePayments(rows: MappedRows, rowCount: number): FilePayment[] {
  return numberEquals(Array.from({ length: rowCount }, (_, row) => readFilePayment(rows, row)));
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

/** Nearly all payments are as the file has them, and a request holds only so much. */
export function toReviewedPayment({ value, merchant, pence, date, card, mode, accountCard, inFile }: ReviewTransaction): ReviewedPayment {
  // Payer and payee may stand in two columns.
  const originalMerchant = value?.rawValue || inFile.originalMerchant;
  const now = { originalMerchant, amount: fromPence(pence ?? 0).toFixed(2), date, card, ledger: ledgers[mode] };
  const changed = (['originalMerchant', 'amount', 'card', 'date', 'ledger'] as const).filter((field) => inFile[field] !== now[field]);
  return {
    ...inFile,
    ...now,
    merchant: merchant.trim(),
    ...(changed.length > 0 && { inFile: Object.fromEntries(changed.map((field) => [field, inFile[field]])) }),
    ...(mode === 'creditRepayment' && accountCard !== card && { account: accountCard }),
  };
}
