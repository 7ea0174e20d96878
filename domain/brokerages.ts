/** When the brokerage's next figures are due, by the server's clock. Times are date-time texts. */
export interface SyncEstimate {
  status: 'estimated' | 'waiting' | 'unavailable';
  serverTime: string;
  expectedAt?: string | null;
}

/** A brokerage account whose invested money and cash are deducted from the main account. */
export interface CapitalAccount {
  accountId: string;
  connectionId: string;
  label: string;
  currency: string;
  /** Names the state of the account's figures; a confirmation sends it back. */
  fingerprint: string;
  /** False while the server is still checking the account. */
  ready: boolean;
  confirmationRequired: boolean;
  reviewRequired: boolean;
  method: string;
  /** The amount from before a reconnection waits to be restored. */
  reconnectionRequired: boolean;
  source: string;
  amount: string | null;
  appliedAmount: string | null;
  reportedValue: { amount: string; currency: string } | null;
}

/** What a brokerage or savings held when the opening balance was counted, if they were linked after that: it may lack this. */
export interface HeldAtOpening {
  /** The brokerage or bank. */
  place: string;
  amount: number;
  /** With savings, the newest movement that they have brought into the reserve. */
  reserveId?: number;
}

export interface CapitalConfirmationRequest {
  accountId: string;
  amount: string;
  currency: string;
  fingerprint: string;
}

export interface BrokerageConnection {
  id: string;
  brokerageName: string;
  brokerageLogoUrl: string;
  connectedAt: string;
  disabled: boolean;
  state: 'connected' | 'attention';
}

export interface BrokerageOption {
  name: string;
  slug: string;
}

export interface BrokerageConnectionsReply {
  connections: BrokerageConnection[];
  /** Places held by connections that are still being made. */
  reserved: number;
  limit: number;
}

/** Something that happened at a brokerage and that the user may have to classify. */
export interface BrokerageActivityItem {
  id: string;
  /** Names what the user has seen of it; a review sends it back. */
  fingerprint: string;
  /** Recorded already: only its category can change. */
  applied: boolean;
  canResolve: boolean;
  /** A change of "Invested + cash" that no single activity explains. */
  isReconciliation: boolean;
  /** Decimal text, negative for money that went. */
  amount: string | null;
  currency: string;
  /** The brokerage's own sum, where that is in another currency. */
  reportedValue?: { amount: string; currency: string };
  /** "YYYY-MM-DD" */
  date: string;
  symbol: string;
  brokerage: string;
  category: string;
  kind: BrokerageActivityKind;
}

export type BrokerageActivityKind = 'income' | 'expense' | 'transfer';

export interface BrokerageActivityReply {
  activities: BrokerageActivityItem[];
  /** Null at the end. */
  nextCursor: string | null;
  /** Names the whole set of open items. */
  reviewKey: string;
  /** Open items over all pages. */
  total: number;
}

export interface BrokerageActivityReviewRequest {
  fingerprint: string;
  category: string;
  /** Only for what can be resolved and isn't applied. */
  kind?: BrokerageActivityKind;
  amount?: string;
}
