import { yearOf, yearOfMonth, type Day } from '#domain/dates';
import { filterOptionsOf } from '#domain/ledger/filterOptions';
import type { TransactionsReply } from '#domain/ledger/replies';
import { monthsOf, rowsOf, type LedgerBook } from '../book';

/** The whole ledger, and what its rows offer to choose from. */
export function ledgerBootstrap(
  book: LedgerBook,
  today: Day,
): Pick<TransactionsReply, 'transaction' | 'transactionFilterOptions' | 'years'> {
  const years = new Set([yearOf(today), ...monthsOf(book).map(yearOfMonth)]);
  const transaction = rowsOf(book);
  return {
    transaction,
    transactionFilterOptions: filterOptionsOf(transaction),
    years: [...years].sort((first, second) => second - first).map(String),
  };
}
