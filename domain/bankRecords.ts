import type { CreditAction, LedgerKind } from './ledger/entry';

/**
 * How far a bank's record has come on its way into the ledger: `baseline` dates from before
 * importing began, `superseded` gave way to another record and is listed nowhere.
 */
export const bankImportStates = ['baseline', 'new', 'pending', 'needs_review', 'imported', 'ignored', 'superseded'] as const;
export type BankImportState = (typeof bankImportStates)[number];

/** One payment as the bank reports it, with what Lumeto makes of it. Dates are "YYYY-MM-DD". */
export interface BankReviewRow {
  bookingDate: string;
  valueDate: string;
  /** Who got the money, or who sent it. */
  creditorName?: string;
  debtorName?: string;
  /** Negative for money going out. */
  transactionAmount: { amount: string; currency: string };
  accountId: string;
  remittanceInformationUnstructured: string;
  additionalDataStructured?: { CardSchemeName: string };
  lumetoBankTransaction: BankTransactionMeta;
}

export interface BankTransactionMeta {
  bankImportId: string;
  accountId: string;
  accountLabel: string;
  bookingStatus: 'pending' | 'booked';
  importState: BankImportState;
  canImport: boolean;
  /** Becomes a ledger row by itself once it is booked: no part of the review, and of no count. */
  waitsForBooking?: true;
  /** The payment is in another currency than the ledger: the import has to bring its amount in the user's. */
  asksAmount?: true;
  /** The ledger row that records the payment. */
  ledgerLink: { id: number; type: LedgerKind } | null;
  importedAt: string | null;
  importSource: 'manual' | 'automatic' | null;
  userSeenAt: string | null;
  /** Records that are shown as a part of this one. */
  representedBankImportIds?: string[];
  reviewMessages?: string[];
  brokerageCandidates: BrokerageCandidate[];
  mapping: BankImportMapping;
  reconciliation?: BankReconciliation;
  classification: BankClassification;
}

/** What the ledger row of a record would say. */
export interface BankClassification {
  ledger: LedgerKind;
  merchant: string;
  merchantIconHash?: string;
  category: string;
  card: string;
  region: string;
  sinkingFund?: string | null;
  action?: CreditAction;
  description?: string;
  /** 0 to 100. */
  confidence: number;
  reviewReasons: BankReviewReason[];
  loanRepayment?: LoanRepaymentProposal;
}

export type BankReviewReason =
  | 'possible_duplicate'
  | 'transaction_identity_ambiguous'
  | 'pending_match_ambiguous'
  | 'repayment_ambiguity'
  | 'shown_again'
  | 'dated_ahead';

export interface LoanRepaymentProposal {
  loanId: number;
  overpaymentAmount: number;
  scheduledAmount: number;
  totalAmount: number;
  expectedScheduledAmount: number;
  expectedTotalAmount: number;
  paymentRail: string;
  rememberable: boolean;
}

/** A brokerage account whose own history may hold the payment already. */
export interface BrokerageCandidate {
  accountId: string;
  label: string;
  brokerageName: string;
  /**
   * Whether it counts the payment: `likely`, where it has told of a deposit that nothing else explains better. `overdue`, where it
   * should have told of one by now.
   */
  counts: 'likely' | 'maybe' | 'overdue';
}

/** The offer to treat later payments alike. */
export interface BankImportMapping {
  eligible: boolean;
  expectedMatcherToken: string | null;
  when: string;
}

/** A question about which payments are one and the same, or when one was made. */
export interface BankReconciliation {
  requiresAction: boolean;
  needsDateConfirmation: boolean;
  canDismiss: boolean;
  /** Names everything the question rests on; an answer sends it back. */
  reviewToken: string;
  candidates: BankReconciliationCandidate[];
  originalAmount: number | null;
  settledAmount: number | null;
  originalPendingDate: string | null;
  settlementDate: string | null;
  confirmedDate: string | null;
  currentLedger?: { amount: number; date: string };
  reasons: string[];
}

export interface BankReconciliationCandidate {
  /** Missing when the candidate is a ledger row. */
  bankImportId?: string;
  ledgerType: LedgerKind;
  ledgerId: number | null;
  canSettle: boolean;
  canLink: boolean;
  amount: number;
  date: string;
  importState?: BankImportState;
}
