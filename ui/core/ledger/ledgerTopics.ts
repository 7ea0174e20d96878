import type { LedgerEntry } from '#domain/ledger/entry';
import type { CashFlowPayload } from '#domain/ledger/replies';

/** Asks for the ledger to be shown anew. */
export interface SpendingListRequest {
  /** Only from the stores: the sender changed them ahead of the server. */
  localOnly?: boolean;
  /** For other listeners; the ledger itself stays as it is. */
  skipTransactionRefresh?: boolean;
  /** Somebody is at work where the ledger usually stands: all figures follow, and its rows once it shows again. */
  rowsWait?: boolean;
  animateList?: boolean;
  /** The graphs. */
  animate?: boolean;
  refreshRestEasy?: boolean;
  productTourRestore?: boolean;
  source?: string;
}

export interface ScopeChange {
  skipTransactionRefresh?: boolean;
  animate?: boolean;
}

/** What the ledger's last answer says about the chosen years as a whole. */
export interface CashFlowNews {
  /** What was asked for: years, search, filters and how purchases paid off over months count. */
  view: string;
  /** Null when the server refused or couldn't be reached. */
  cashFlow: CashFlowPayload | null;
}

declare module '../eventBus' {
  interface Topics {
    'Financial:SpendingList': SpendingListRequest | undefined;
    'Financial:TotalsUpdated': { localOnly?: boolean } | undefined;
    'RestEasy:Change': { localOnly?: boolean } | undefined;
    /** A row made on the page has learnt its id; the very object that is listed. */
    'Transaction:OrderIdentityConfirmed': LedgerEntry;
    /** One for each confirmed change of money. */
    'RecentChanges:Record': { title: string; meta: string; amount: number };
    'Spending:Search': ScopeChange | undefined;
    'Spending:Filter': ScopeChange | undefined;
    'FinancialMonth:Change': ScopeChange | undefined;
    /** The month that a shortcut has chosen, or 0 for all. */
    'Shortcut:SpendingMonth': string;
    'Transaction:CashFlow': CashFlowNews;
    /** The cash flow is to count purchases paid off over months the other way. */
    'TransactionGraphs:DpaChanged': void;
    'Transaction:GroupContentChanged': { group?: HTMLElement };
    'Transaction:DetailsContentChanged': { dropdown?: HTMLElement };
    'Transaction:RefreshCreditBalances': void;
    'Transaction:RenderCreditOutstandingCards': void;
    'Transaction:SyncCreditPage': void;
  }
}
