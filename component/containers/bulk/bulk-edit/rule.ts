import type { BulkLedger, BulkUpdates } from '#domain/ledger/bulk';

export type BulkScope = 'currentView' | 'allTransactions' | 'dateRange';

/** Which rows are meant. An empty text doesn't narrow. */
export interface BulkRule {
  ledger: BulkLedger;
  scope: BulkScope;
  start: string;
  end: string;
  /** One of the two dates holds a text that is none. */
  hasFaultyDate: boolean;
  name: string;
  category: string;
  card: string;
  region: string;
}

/** What is to become of them. */
export interface BulkChange {
  operation: 'update' | 'delete';
  /** None of them for a deletion. */
  updates: BulkUpdates;
}

interface Choice<Value extends string> {
  value: Value;
  text: string;
}

export const ledgerOptions: Choice<BulkLedger>[] = [
  { value: 'Spending', text: 'Spending' },
  { value: 'Income', text: 'Income' },
  { value: 'CreditRepay', text: 'Credit Repayments' },
];

export const scopeOptions: Choice<BulkScope>[] = [
  { value: 'currentView', text: 'Current View' },
  { value: 'allTransactions', text: 'All Transactions' },
  { value: 'dateRange', text: 'Date Range' },
];

export const actionOptions: Choice<BulkChange['operation']>[] = [
  { value: 'update', text: 'Update Selected' },
  { value: 'delete', text: 'Delete Selected' },
];
