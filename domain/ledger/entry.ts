/** The ledger kinds that the server stores; reserve movements live beside them. */
export const LEDGER_KINDS = ['Spending', 'Income', 'CreditRepay', 'LoanRepay'] as const;

export type LedgerKind = (typeof LEDGER_KINDS)[number];

/** `RestEasy` only on rows that the page makes of reserve movements. */
export type RowKind = LedgerKind | 'RestEasy';

export type CreditAction = 'repayment' | 'cash_advance';

/**
 * What the opening balance has to do with a row: it `holds` its money already, so that the row leaves the user's cash as it is.
 * It `would`, if the row had an earlier day. Or it holds that, and the row counts all the same: `twice`, until somebody puts it right.
 */
export type InOpening = 'holds' | 'would' | 'twice';

/** One row of the ledger, as it crosses the API and as the page shows and changes it. */
export interface LedgerEntry {
  /** Missing only while a row made on the page waits for the server. */
  id?: number;
  ledger: RowKind;
  /** "DD/MM/YYYY". */
  date: string;
  /** Positive, but for a reserve movement; a loan payment's total. */
  amount: number;
  /** Merchant or payer; the card of a credit movement; the loan of a loan payment. */
  name: string;
  category: string;
  card?: string;
  region?: string;
  description?: string | null;
  sinkingFund?: string | null;
  dpa?: DpaAllocation;
  isDpa?: boolean;
  inOpening?: InOpening;
  brokerage?: BrokerageRecord;
  isSubscription?: string;
  subscription?: SubscriptionFlag & Partial<TrackedSubscription>;
  lumetoBankTransaction?: BankImportStamp;
  /** Added by the page before drawing, never stored. */
  bankImport?: BankImportBadge;
  bankImportId?: string;
  bank_import_id?: string;
  /** True while a change of the row waits for the server. */
  optimistic?: boolean;

  /** Credit movements. */
  action?: CreditAction;

  /** Loan payments. */
  loanId?: number;
  scheduledAmount?: number;
  overpaymentAmount?: number;
  source?: string;
  paymentRail?: string;
  isArchived?: boolean;
  /** Added by the page while the payment's loan is not loaded. */
  isLoanLifecycleUnavailable?: boolean;

  /** Reserve movements, which may carry this in place of `id`. */
  rowId?: number;
}

/** A spending spread over months: every instalment is a row of its own. */
export interface DpaAllocation {
  isDpa: boolean;
  /** Number of this instalment, from 1. */
  specific: number;
  installments: number;
  start: string;
  end: string;
  total: number;
  /** Names the whole allocation; deleting any instalment deletes them all through it. */
  parentId: number;
}

export interface BrokerageRecord {
  id: string;
  rows: { label: string; value: string }[];
}

/** What money from a brokerage can be filed as. */
export const BROKERAGE_INCOME = ['Dividends', 'Realised gains', 'Interest', 'Investment income'] as const;

/** What a brokerage calls the movement, which is its category where nobody may choose one. */
export function movementOf({ rows }: BrokerageRecord, category: string): string {
  return rows.find(({ label }) => label === 'Movement')?.value || category;
}

/** What a ledger row remembers of the bank transaction it was imported from. */
export interface BankImportStamp {
  bankImportId: string;
  accountLabel: string;
  importedAt: string;
  importSource: string;
  userSeenAt: string | null;
}

export interface BankImportBadge extends BankImportStamp {
  unseen: boolean;
}

/** A movement of the reserve: deposits positive, withdrawals negative. */
export interface RestEasyMovement {
  id?: number;
  rowId?: number;
  /** "Interest" or the name of a reserve, such as "Emergency Fund". */
  name?: string;
  reserveType?: string;
  category?: string;
  amount: number;
  date: string;
  optimistic?: boolean;
}

export type SubscriptionState = 'tracked' | 'cancelled' | 'alert';

export interface SubscriptionFlag {
  isTracked: boolean;
  label: string;
  state: SubscriptionState;
  tone: SubscriptionState;
}

/** One recurring payment that the user watches. */
export interface TrackedSubscription {
  key: string;
  merchant: string;
  region: string;
  category: string;
  card: string;
  state: SubscriptionState;
  isTracked: boolean;
  statusLabel: string;
  warningText: string;
  /** The latest row of the recurring payment. */
  transactionId: number;
  occurrenceCount: number;
  averageAmount: number;
  /** What it comes to in a month, however often it is paid; nothing once it has ended. */
  monthlyAmount: number;
  lastAmount: number;
  firstSeenDate: string;
  lastSeenDate: string;
  lastRenewalDate: string;
  lastCancelledDate: string;
}

export function normaliseCreditAction(value: unknown): CreditAction {
  return String(value ?? '')
    .trim()
    .toLowerCase() === 'cash_advance'
    ? 'cash_advance'
    : 'repayment';
}

export function isInterest({ name }: { name?: string }): boolean {
  return name === 'Interest';
}

/** How a movement of the reserve is told: "Emergency withdrawn". */
export function restEasyMovementLabel(name: string, amount: number): string {
  const isWithdrawal = amount < 0;
  if (isInterest({ name })) return isWithdrawal ? 'Interest removed' : 'Interest added';
  return `${name === 'Emergency Fund' ? 'Emergency' : name} ${isWithdrawal ? 'withdrawn' : 'added'}`;
}

/** Name and category of the starting income alone. */
export const BASELINE = 'baseline';

/** The starting income that onboarding writes: it can be changed in amount only. */
export function isBaselineIncome(entry: Pick<LedgerEntry, 'ledger' | 'name' | 'category'>): boolean {
  return entry.ledger === 'Income' && isBaseline(entry.name) && isBaseline(entry.category);
}

/** The category of money back. Whoever has taken it off their list files refunds as they like. */
export const REFUND = 'Refund';

export const isRefund = ({ category }: Pick<LedgerEntry, 'category'>): boolean => category === REFUND;

/** What a credit card owed on a day, by its bank's word; below zero in the user's favour. It moves no money. */
export function isAmountOwed({ ledger, category }: Pick<LedgerEntry, 'ledger' | 'category'>): boolean {
  return ledger === 'CreditRepay' && isBaseline(category);
}

/** All but the rows that say what there was on a day. */
export function isPayment(row: Pick<LedgerEntry, 'ledger' | 'name' | 'category'>): boolean {
  return !isBaselineIncome(row) && !isAmountOwed(row);
}

/** "cash advance", as the recent changes call it. */
export function titleOfMovement(row: Pick<LedgerEntry, 'ledger' | 'category'> & { action?: CreditAction | null }): string {
  if (isAmountOwed(row)) return 'amount owed';
  return normaliseCreditAction(row.action) === 'cash_advance' ? 'cash advance' : 'credit repayment';
}

function isBaseline(value: string): boolean {
  return value.trim().toLowerCase() === BASELINE;
}
