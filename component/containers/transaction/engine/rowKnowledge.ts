import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import type { LoanLedger } from './loanLedger';

type KnownRow = LedgerEntry & { sinkingFundColour?: string };

/** Every store member that a row is drawn from, beside the row itself. */
export function rowSources(): unknown[] {
  const { TRANSACTION, LOANS, SINKING_FUND } = FinancialState;
  return [TRANSACTION.SUBSCRIPTION_FLAGS, TRANSACTION.SUBSCRIPTION_DETAILS, LOANS.LIST, SINKING_FUND.COLOUR, UserState.MERCHANT_ICONS];
}

/** Adds to a row what the stores know of its loan, fund or subscription. */
export function addKnowledge(row: LedgerEntry, loans: LoanLedger): KnownRow {
  if (row.ledger === 'LoanRepay') {
    const { isArchived, isUnavailable } = loans.getLifecycle(row.loanId, row.isArchived);
    return { ...row, isArchived, isLoanLifecycleUnavailable: isUnavailable };
  }
  if (kindRules[row.ledger].account !== 'purchase') return row;
  const sinkingFundColour = FinancialState.SINKING_FUND.COLOUR[row.sinkingFund ?? ''] ?? '';
  return { ...row, sinkingFundColour, subscription: getTransactionSubscription(row) };
}

/** What is known of a recurring payment; the newest knowledge wins. */
function getTransactionSubscription({ id = 0, subscription, isSubscription: state }: LedgerEntry): LedgerEntry['subscription'] {
  const { SUBSCRIPTION_FLAGS: flags, SUBSCRIPTION_DETAILS: details } = FinancialState.TRANSACTION;
  if (subscription || flags[id] || details[id]) return { ...subscription, ...flags[id], ...details[id] } as LedgerEntry['subscription'];
  if (state !== 'tracked' && state !== 'cancelled' && state !== 'alert') return undefined;
  return { label: 'SUB', tone: state, state, isTracked: state === 'tracked' };
}
