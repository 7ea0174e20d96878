import { formatAmount } from '#core/amounts';
import { formatLongDate } from '#core/dates';
import { titleCase } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { BankReviewReason, BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import type { BankAccount } from '#domain/banks';
import { signOfCurrency } from '#domain/currencies';
import { normaliseName } from '#domain/merchants';

interface RecordState {
  label: string;
  /** Colours the badge. */
  tone: 'review' | 'imported' | 'baseline' | 'new' | 'ignored' | 'superseded';
  description: string;
}

const settled: Partial<Record<BankTransactionMeta['importState'], RecordState>> = {
  imported: { label: 'Imported', tone: 'imported', description: 'This transaction has already been added to your Lumeto ledger.' },
  baseline: {
    label: 'History',
    tone: 'baseline',
    description:
      'Fetched from before automatic importing began. It remains available for manual review and will never be imported automatically.',
  },
  new: { label: 'Ready', tone: 'new', description: 'Lumeto has classified this transaction and it is ready to import.' },
  ignored: { label: 'History', tone: 'ignored', description: 'This transaction is excluded and will not be imported automatically.' },
  superseded: { label: 'Replaced', tone: 'superseded', description: 'A newer bank record has replaced this version of the transaction.' },
};

const waiting: RecordState = {
  label: 'Pending',
  tone: 'ignored',
  description: 'Lumeto adds this transaction to your ledger by itself once the bank has booked it.',
};

const doubts: Record<BankReviewReason, string> = {
  possible_duplicate: 'Check whether this payment is in your ledger already.',
  transaction_identity_ambiguous: 'Check whether the bank has reported this payment twice.',
  pending_match_ambiguous: 'Check which pending payment this one settles.',
  repayment_ambiguity: 'Check whether this repays a card, or is money that came back.',
  shown_again: 'The bank had taken this payment back, and shows it again.',
  dated_ahead: 'If your opening balance includes this payment already, leave it out.',
};

/** Another account has the same sum in the other direction. */
const otherSide = 'Was this moved between your own accounts, or paid back? Then match it with the payment below.';

function describeReview({ reconciliation, ledgerLink, brokerageCandidates, classification, asksAmount }: BankTransactionMeta): string {
  if (reconciliation?.requiresAction && reconciliation.candidates.length > 0)
    return reconciliation.candidates.some(({ bankImportId }) => bankImportId)
      ? 'Check whether these bank records belong to the same payment.'
      : doubts.possible_duplicate;
  if (ledgerLink && brokerageCandidates?.length) return 'A connected brokerage account may count this payment as well.';
  if (ledgerLink) return 'The bank changed or removed this transaction after it was imported. Check the linked ledger entry.';
  if (asksAmount) return 'Enter what this payment came to in your own currency before importing it.';
  const [reason] = classification.reviewReasons ?? [];
  return doubts[reason] ?? 'Check the suggested ledger details before importing this transaction.';
}

/** Only the user knows whether the opening balance is without it. */
export function wasOnItsWay({ classification }: BankTransactionMeta): boolean {
  return classification.reviewReasons?.includes('dated_ahead') === true;
}

/** What the user is to find out before answering the question about a record. */
export function describeDoubt({ reconciliation, classification }: BankTransactionMeta): string {
  const reason = (reconciliation?.reasons ?? classification.reviewReasons).find((each) => Object.hasOwn(doubts, each));
  const canMatch = reconciliation?.candidates.some(({ canSettle, importState }) => canSettle && importState !== 'ignored');
  if (reason === 'possible_duplicate' && canMatch) return otherSide;
  return reason ? doubts[reason as BankReviewReason] : '';
}

/** An imported payment that the bank shows no more: about anything else of it there is a question, or a brokerage may count it. */
export function isWithdrawn({ importState, ledgerLink, reconciliation, brokerageCandidates }: BankTransactionMeta): boolean {
  return importState === 'needs_review' && ledgerLink !== null && !reconciliation?.requiresAction && !brokerageCandidates?.length;
}

export function reviewState(meta: BankTransactionMeta): RecordState {
  const isOpen = meta.importState === 'needs_review' || meta.reconciliation?.requiresAction;
  if (meta.waitsForBooking && !isOpen) return waiting;
  const known = isOpen ? undefined : settled[meta.importState];
  return known ?? { label: 'Needs review', tone: 'review', description: describeReview(meta) };
}

export function currencyPrefix(code: string): string {
  return code.trim() ? signOfCurrency(code.trim().toUpperCase(), UserState.REGION) : UserState.CURRENCY;
}

export function displayDate(day: string): string {
  const [, year, month, date] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(day) ?? [];
  return (year && formatLongDate(`${date}/${month}/${year}`)) || 'Date unavailable';
}

export const recordDay = ({ bookingDate, valueDate }: BankReviewRow): string => bookingDate || valueDate || '';
export const recordAmount = ({ transactionAmount }: BankReviewRow): number => Number(transactionAmount.amount) || 0;

export function signedAmount(row: BankReviewRow): string {
  const amount = recordAmount(row);
  return `${amount < 0 ? '-' : '+'} ${currencyPrefix(row.transactionAmount.currency)}${formatAmount(Math.abs(amount))}`;
}

/** A name that banks write in one letter case gets the usual one. */
export function displayMerchantName(name: string, { creditorName, debtorName }: BankReviewRow): string {
  if (name.trim()) return name.trim();
  const raw = creditorName?.trim() || debtorName?.trim();
  if (!raw) return 'Unknown transaction';
  const known = UserState.MERCHANT_ICONS[normaliseName(raw)]?.name;
  if (known) return known;
  const isOneCase = /[a-z]/i.test(raw) && (raw === raw.toUpperCase() || raw === raw.toLowerCase());
  return isOneCase ? titleCase(raw) : raw;
}

/** Of several accounts of a bank each has its number. */
export function accountName(account: BankAccount | undefined, accounts: readonly BankAccount[]): string {
  if (!account) return 'Connected bank account';
  const name = account.institutionName.trim();
  const siblings = accounts.filter(({ institutionId }) => institutionId === account.institutionId);
  if (siblings.length < 2) return name || 'Connected bank account';
  return `${name || 'Connected bank'} Account ${siblings.indexOf(account) + 1}`;
}

export function syncHealth(accounts: readonly BankAccount[]): string {
  if (accounts.length === 0) return 'Waiting';
  if (accounts.some(({ connectionActive }) => connectionActive === false)) return 'Reconnect';
  const results = accounts.map(({ latestSync }) => latestSync?.status);
  if (results.includes(undefined)) return 'Waiting';
  if (results.some((status) => status === 'failed' || status === 'partial_success')) return 'Needs attention';
  return results.includes('quota_blocked') ? 'Scheduled' : 'Up to date';
}

/** Banks write balances with signs of different meanings, so those of several accounts are never added up. */
export function accountBalance(accounts: readonly BankAccount[]): { currency: string; amount: string } | 'Mixed' | 'Unavailable' {
  if (accounts.length > 1) return 'Mixed';
  const { amount, currency } = accounts[0]?.balance?.balances?.find(({ balanceAmount }) => balanceAmount?.amount)?.balanceAmount ?? {};
  const value = Number(amount);
  if (amount === undefined || !Number.isFinite(value)) return 'Unavailable';
  return { currency: `${value < 0 ? '-' : ''}${currencyPrefix(currency ?? '')}`, amount: formatAmount(Math.abs(value)) };
}
