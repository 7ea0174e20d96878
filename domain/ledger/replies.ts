import type { LedgerEntry, RestEasyMovement, SubscriptionFlag, TrackedSubscription } from './entry';
import type { LoanFigures, LoanRecord } from '../loans';
import type { TransactionFilterOptions } from './query';

/** What an insertion or edit answers beside `success`: the rows as they are stored now, in the order in which they were sent. */
export interface StoredRows {
  rowId?: number;
  stored?: LedgerEntry[];
}

/** GET `/api/transactions/bootstrap`. */
export interface TransactionsReply {
  transaction: LedgerEntry[];
  transactionFilterOptions: TransactionFilterOptions;
  /** The years with rows and always the current one. */
  years: string[];
}

/** POST `/api/transaction/process`. */
export interface ProcessTransactionsReply {
  stale?: boolean;
  /** Missing when the page named the newest version as the one it lists. */
  data?: LedgerEntry[];
  globalTotals: LedgerTotals;
  credit: { entries: LedgerEntry[]; cardBalances: CardBalance[] };
  subscriptionTracking: { transactionFlags: Record<string, SubscriptionFlag> };
  cashFlow: CashFlowPayload;
}

/** Totals of the chosen months and years, whatever search and filter leave out. */
export interface LedgerTotals {
  /** Spending in categories of the fixed bucket. */
  fixed: number;
  /** All other spending. */
  spent: number;
  all: number;
  /** The part of the spending that went on credit cards. */
  credit: number;
  repaid: number;
  income: number;
  baseline: number;
}

export interface CardBalance {
  name: string;
  /** What is owed, at least 0. */
  amount: number;
  /** Below 0 when the card holds the user's money. */
  rawAmount: number;
}

export interface CashFlowPayload {
  state: CashFlowTotals;
  queryState: CashFlowQueryState;
  insights: CashFlowInsight[];
  hasDpaAllocations: boolean;
}

/** Monthly totals from January of `startYear` without gaps: `_i` income, `_s` spending. */
export interface CashFlowTotals {
  totalPerMonth_i: number[];
  totalPerMonth_s: number[];
  startYear: number;
  /** Years in between that nobody asked for: their totals are 0, but tell nothing. */
  yearsLeftOut?: number[];
  /** The first month that the ledger knows from its first day on, as year × 12 + month − 1; null in an empty one. */
  firstWholeMonth?: number | null;
  entries: LedgerEntry[];
}

export interface CashFlowQueryState {
  /** A search or a filter narrows the ledger. */
  queryActive: boolean;
  hasIncome: boolean;
  hasSpending: boolean;
  hiddenDatasetIndexes: number[];
  hiddenLegendIndexes: number[];
  disabledLegendIndexes: number[];
  labels?: Partial<Record<'spending' | 'income' | 'incomeAverage' | 'spendingAverage' | 'net', string>>;
  theme?: 'restEasy';
}

export interface CashFlowInsight {
  label: string;
  value: string | number;
  hint: string;
  tone: 'positive' | 'negative' | 'neutral';
  action: 'datasets' | 'month' | null;
  datasets: number[];
  month: number | null;
  year: number | null;
}

/** GET `/restEasy/engine`. */
export interface RestEasyEngineReply {
  entries: RestEasyMovement[];
  totals: { emergency: number; interest: number; reserve: number };
  principal: number;
  interestByMonth: number[];
  graph: { labels: string[]; values: number[] };
}

/** GET `/api/budgets/subscription-insights` and POST `/api/budgets/subscription-tracking`. */
export interface SubscriptionTrackingReply {
  subscriptionTracking: {
    transactionFlags: Record<string, SubscriptionFlag>;
    items: (TrackedSubscription & { matchedTransactionIds: number[] })[];
  };
}

/** GET `/api/credit/balances`. */
export interface CardBalancesReply {
  cardBalances: CardBalance[];
}

/** POST `/loans/engine`. */
export interface LoansReply extends LoanFigures {
  loans: LoanRecord[];
  repayments: LoanRepayment[];
}

export interface LoanRepayment {
  id: number;
  loanId: number;
  date: string;
  amount: number;
  overpaymentAmount: number;
  scheduledAmount: number;
  paymentRail: string;
}

/** GET `/api/transaction/filter-presets`, and the answer to every change of them. */
export interface PresetsReply {
  presets: FilterPreset[];
}

export interface FilterPreset {
  id: number;
  name: string;
  /** Scope, filters and search of the ledger, as the page sent them. */
  filters: unknown;
}
