import { isBaselineIncome, isAmountOwed, normaliseCreditAction, type LedgerEntry, type RowKind } from '#domain/ledger/entry';
import type { GroupItem } from './groupRow';
import type { RowIdentity } from './rowData';
import { amountOwedRow } from './movementRows';
import type { RowMarkup } from './rowParts';
import { TransactionRowTemplates } from './transactionRowTemplates';

type ListedRow = LedgerEntry & RowIdentity;

interface ListedKind {
  /** Begins the keys of its rows. */
  key: string;
  draw: (row: ListedRow) => RowMarkup;
  /** Null where every row stands alone. */
  grouping: Grouping | null;
}

interface Grouping {
  /** Rows of one day and name make one row where this is the same; null stands alone. */
  by: (entry: LedgerEntry) => string | null;
  toItem: (row: ListedRow) => GroupItem;
}

const { transactRow, creditRow, restEasyRow, loanPaymentRow } = TransactionRowTemplates;

/** How the list names, draws and groups each kind of row. */
export const listedKinds: Record<RowKind, ListedKind> = {
  Spending: {
    key: 'spending',
    draw: (row) => transactRow({ ...row, isSpending: true }),
    grouping: { by: () => 'Spending', toItem: (row) => ({ transaction: { ...row, isSpending: true } }) },
  },
  Income: {
    key: 'income',
    draw: (row) => transactRow({ ...row, isSpending: false }),
    grouping: {
      // The opening balance stands alone, but another income may bear its name.
      by: (entry) => (isBaselineIncome(entry) ? null : 'Income'),
      toItem: (row) => ({ transaction: { ...row, isSpending: false } }),
    },
  },
  CreditRepay: {
    key: 'creditrepay',
    draw(row) {
      const { index, amount, name, date, id, action, bankImport, optimistic } = row;
      return isAmountOwed(row) ? amountOwedRow(row) : creditRow(index, amount, name, date, id, '', action, bankImport, optimistic);
    },
    grouping: { by: (entry) => (isAmountOwed(entry) ? null : normaliseCreditAction(entry.action)), toItem: (row) => ({ credit: row }) },
  },
  LoanRepay: { key: 'loan', draw: loanPaymentRow, grouping: null },
  RestEasy: { key: 'rest', draw: restEasyRow, grouping: null },
};
