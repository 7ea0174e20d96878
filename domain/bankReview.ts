import type { BankReviewRow } from './bankRecords';
import type { CreditAction, LedgerKind } from './ledger/entry';
import type { ResourceName } from './resources';

/**
 * Goes with every decision about a record: its `expectedMatcherToken` as the user saw it. It covers account, payee, amount,
 * dates and booking, and the server refuses a decision about anything else.
 */
export interface BankDecision {
  expectedMatcherToken: string | null;
}

/** How later payments of a payee are treated, and those that wait by now. */
interface Remembered {
  rememberMapping: boolean;
  /** Records for which somebody has chosen details of their own: they go on waiting. */
  inHand?: string[];
}

export interface BankImportRequest extends BankDecision, Remembered {
  ledger: LedgerKind;

  /** Loan payments. */
  loanId?: number;
  overpaymentAmount?: number;

  /** Everything else. The amount is unsigned: the record's, or the user's own where the record `asksAmount`. */
  amount?: string;
  /** "DD/MM/YYYY". */
  date?: string;
  name?: string;
  category?: string;
  card?: string;
  region?: string;
  sinkingFund?: string | null;
  action?: CreditAction;
}

/** Whether later payments will be treated alike, and why not. */
export interface MappingOutcome {
  saved: boolean;
  message: string;
}

/** Every record that a decision touched, as it stands now. */
export interface ReviewUpdate {
  affectedBankImportIds: string[];
  transactions: BankReviewRow[];
}

export interface BankImportResult {
  rowId?: number;
  alreadyImported?: boolean;
  updatedExisting?: boolean;
  reclassifiedExisting?: boolean;
  previousLedger?: { type: LedgerKind };
  mapping?: MappingOutcome;
  /** With `code` "BANK_IMPORT_RECONCILIATION_REQUIRED": the record has a question now that comes first. */
  reviewRequired?: boolean;
  code?: string;
}

export interface BankBrokerageTransferRequest extends BankDecision, Remembered {
  brokerageAccountId: string;
}

export type ReconcileAction = 'settle' | 'link' | 'separate' | 'dismiss' | 'date';

export interface BankReconcileRequest {
  action: ReconcileAction;
  expectedReviewToken: string;
  /** For `date` alone: "YYYY-MM-DD". */
  confirmedDate?: string;
  /** The chosen candidate, as the record lists it. */
  candidateBankImportId?: string;
  ledgerType?: LedgerKind;
  ledgerId?: number | null;
}

export interface BankReconcileResult {
  changedResources: ResourceName[];
  reviewUpdate: ReviewUpdate;
  /** In a refusal: "BANK_IMPORT_RECONCILIATION_CONFLICT" when the question has changed meanwhile. */
  code?: string;
}

/** A choice that the user has let Lumeto repeat for later payments of an account. */
export interface BankTransactionMapping {
  id: string;
  outcome: 'import' | 'brokerage_transfer' | 'brokerage_passthrough' | 'loan_repayment';
  mode: 'automatic' | 'review';
  status: 'active' | 'paused';
  /** Empty while active: "user_paused", "bank_consent_expired", "card_missing", "loan_missing", "brokerage_missing". */
  statusReason: string;
  /** Which payments, and what becomes of them, in words. */
  when: string;
  then: string;
  lastMatchedAt: string | null;
  matchCount: number;
}

export interface BankMappingsReply {
  mappings: BankTransactionMapping[];
  counts: { active: number; paused: number };
}
