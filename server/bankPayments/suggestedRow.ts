import type { BankClassification, LoanRepaymentProposal } from '#domain/bankRecords';
import type { LedgerKind } from '#domain/ledger/entry';
import { fromPence, type Pence } from '#domain/money';
import { Catalogue } from '#server/merchants/catalogue/catalogue';
import { ledgerDay, type BankRecord } from './bankRecord';
import type { Household, HouseholdAccount } from './household';
import type { RememberedChoices, PayeeRule } from './payeeRules';

/** What the ledger would say of a payment, and whether it can say so without asking. */
export interface Suggestion {
  classification: Omit<BankClassification, 'reviewReasons'>;
  isSure: boolean;
  /** The user's rule that says so. */
  rule?: PayeeRule;
  /** It goes to another account of the user's, whose bank will report it as well. */
  isOwnMove?: boolean;
}

/** What each kind of row can't do without. */
const isComplete: Record<LedgerKind, (household: Household, choices: RememberedChoices, card: string) => boolean> = {
  Spending: ({ creditCards, debitCards }, { category }, card) => category !== '' && [...creditCards, ...debitCards].includes(card),
  Income: (_household, { category }) => category !== '',
  CreditRepay: ({ creditCards }, _choices, card) => creditCards.includes(card),
  LoanRepay: ({ loans }, { loanId }) => loans.some(({ id }) => id === loanId),
};

/** What each kind says beside the rest. */
const ownDetails: Record<LedgerKind, (household: Household, record: BankRecord, choices: RememberedChoices) => object> = {
  Spending: (_household, _record, { sinkingFund = null }) => ({ sinkingFund }),
  Income: () => ({}),
  CreditRepay: (_household, _record, { action = 'repayment' }) => ({ action }),
  LoanRepay: (household, record, { loanId }) => (loanId ? { loanRepayment: proposeRepayment(household, record, loanId) } : {}),
};

/** The whole row that a payment would become by these choices. */
export function suggestRow(household: Household, record: BankRecord, choices: RememberedChoices, isCertain: boolean): Suggestion {
  const { ledger, category, region } = choices;
  const card = cardOf(household.accounts.get(record.accountId), choices);
  const merchant = ledger === 'CreditRepay' ? card : choices.merchant;
  const hash = Catalogue.named(merchant)?.hash;
  const isSure = isCertain && record.currency === household.currency && isComplete[ledger](household, choices, card);
  return {
    isSure,
    classification: {
      ledger,
      merchant,
      category,
      card,
      region: region || household.region,
      ...(hash ? { merchantIconHash: hash } : {}),
      ...ownDetails[ledger](household, record, choices),
      confidence: isSure ? 100 : category ? 60 : 20,
    },
  };
}

/** What a credit card's account tells of is booked on that card, whatever stands elsewhere. */
function cardOf(account: HouseholdAccount | undefined, { ledger, card }: RememberedChoices): string {
  if (account?.isCredit) return account.card!;
  return ledger === 'Income' ? '' : (card ?? account?.card ?? '');
}

function proposeRepayment(household: Household, record: BankRecord, loanId: number): LoanRepaymentProposal {
  const expected = expectedRepayment(household, record, loanId);
  return loanRepaymentOf(household, record, loanId, expected > 0 ? Math.max(0, Math.abs(record.amount) - expected) : 0);
}

function expectedRepayment(household: Household, record: BankRecord, loanId: number): Pence {
  const loan = household.loans.find(({ id }) => id === loanId);
  return loan ? household.loanDue(loan, ledgerDay(record)) : 0;
}

/** How a payment splits into what the agreement asks for and what goes beyond it. */
export function loanRepaymentOf(household: Household, record: BankRecord, loanId: number, overpaid: Pence): LoanRepaymentProposal {
  const total = Math.abs(record.amount);
  const expected = fromPence(expectedRepayment(household, record, loanId));
  const reference = record.reference.toLowerCase();
  return {
    loanId,
    overpaymentAmount: fromPence(overpaid),
    scheduledAmount: fromPence(total - overpaid),
    totalAmount: fromPence(total),
    expectedScheduledAmount: expected,
    expectedTotalAmount: expected,
    paymentRail: ['direct debit', 'standing order'].find((rail) => reference.includes(rail))?.replace(' ', '_') ?? 'bank_transfer',
    rememberable: record.payeeKey !== '',
  };
}
