import type { BankClassification, LoanRepaymentProposal } from '#domain/bankRecords';
import { normaliseName } from '#domain/merchants';
import { fromPence, type Pence } from '#domain/money';
import type { StoredRecord } from '#server/banks/records';
import { statementOf } from '#server/core/database';
import { Catalogue } from '#server/merchants/catalogue/catalogue';
import { dayOfIso, ledgerDate } from './days';
import { mentions, type Household, type HouseholdAccount } from './household';
import { findMapping, type RememberedChoices, type StoredMapping } from './mappings/storedMappings';
import { findMerchant, readableName } from './merchants';

/** What the ledger would say of a payment, and whether it can say so without asking. */
export interface Suggestion {
  classification: Omit<BankClassification, 'reviewReasons'>;
  isSure: boolean;
  mapping?: StoredMapping;
  /** It goes to another account of the user's, whose bank will report it as well. */
  isOwnMove?: boolean;
}

/** A rule of the user's comes first, then the payee's last payment, then what is known of merchants. */
export function suggest(household: Household, record: StoredRecord): Suggestion {
  const account = household.accounts.get(record.accountId);
  const mapping = findMapping(household.store, household.userId, record);
  const known = mapping?.choices ?? lastChoices(household, record);
  const suggestion = known
    ? fill(household, account, record, known, true)
    : record.amount < 0
      ? suggestPayment(household, account, record)
      : suggestIncome(household, account, record);
  return mapping ? { ...suggestion, mapping } : suggestion;
}

function suggestPayment(household: Household, account: HouseholdAccount | undefined, record: StoredRecord): Suggestion {
  const text = `${record.counterparty} ${record.reference}`;
  const found = findMerchant(record.counterparty, household.region);
  const name = found?.merchant.name ?? readableName(record.counterparty);
  const known = merchantChoices(household, name);
  const spending = { ledger: 'Spending', merchant: name, region: household.region } as const;
  if (known?.card)
    return fill(household, account, record, { ...spending, category: purchaseCategory(household, name, known.category) }, true);

  const loan = household.loans.find((each) => mentions(text, each.name)) ?? dueLoan(household, record);
  if (loan && !found) {
    const isExpected = household.loanDue(loan, dayOfIso(ledgerDate(record))) === -record.amount;
    const choices = { ledger: 'LoanRepay', merchant: loan.name, category: '', region: household.region, loanId: loan.id } as const;
    return fill(household, account, record, choices, isExpected && mentions(text, loan.name));
  }
  const others = [...household.accounts.values()].filter(({ id }) => id !== record.accountId);
  const owedCard =
    household.creditCards.find((card) => card !== account?.card && mentions(text, card)) ??
    others.find((each) => each.isCredit && mentions(text, each.institutionName))?.card;
  if (owedCard && !account?.isCredit) {
    const choices = { ledger: 'CreditRepay', merchant: owedCard, category: '', region: '', card: owedCard, action: 'repayment' } as const;
    return fill(household, account, record, choices, true);
  }
  const isOwnMove = others.some((each) => !each.isCredit && (mentions(text, each.institutionName) || mentions(text, each.name)));
  const category = household.spendingCategory(found?.merchant.category ?? '');
  return { ...fill(household, account, record, { ...spending, category }, found?.isSure === true && !isOwnMove), isOwnMove };
}

function suggestIncome(household: Household, account: HouseholdAccount | undefined, record: StoredRecord): Suggestion {
  const found = findMerchant(record.counterparty, household.region);
  const name = found?.merchant.name ?? readableName(record.counterparty);
  if (account?.isCredit) {
    const isPayment = /\b(payment|thank you|repayment|direct debit)\b/i.test(`${record.counterparty} ${record.reference}`);
    const card = account.card ?? '';
    const choices = { ledger: 'CreditRepay', merchant: card, category: '', region: '', card, action: 'repayment' } as const;
    return fill(household, account, record, choices, isPayment && !found);
  }
  const income = { ledger: 'Income', merchant: name, region: household.region } as const;
  const known = merchantChoices(household, name);
  if (known && !known.card) return fill(household, account, record, { ...income, category: known.category }, true);
  const others = [...household.accounts.values()].filter(({ id }) => id !== record.accountId);
  const text = `${record.counterparty} ${record.reference}`;
  const isOwnMove = others.some((each) => mentions(text, each.institutionName) || mentions(text, each.name));
  // Money from a shop is money back; what an employer pays says so.
  const category = found || known ? 'Refund' : (household.incomeCategories.find((each) => mentions(text, each)) ?? '');
  return { ...fill(household, account, record, { ...income, category }, found?.isSure !== false && !isOwnMove), isOwnMove };
}

/** What the user's ledger says of a merchant that was typed, or paid elsewhere. */
function merchantChoices({ store, userId }: Household, name: string): { category: string; card: string } | undefined {
  return statementOf(store, 'SELECT category, card FROM merchants WHERE user_id = ? AND key = ?').get(userId, normaliseName(name)) as
    | { category: string; card: string }
    | undefined;
}

/** Money that came back since the last purchase has left a category of its own kind. */
function purchaseCategory(household: Household, name: string, latest: string): string {
  if (household.spendingCategory(latest) === latest) return latest;
  const { store, userId } = household;
  const category = statementOf(
    store,
    `SELECT category FROM ledger_entries WHERE user_id = ? AND ledger = 'Spending' AND name = ? COLLATE NOCASE ORDER BY day DESC LIMIT 1`,
  )
    .pluck()
    .get(userId, name);
  return (category as string | undefined) ?? '';
}

/** How the payee's last payment in the same direction stands in the ledger. */
function lastChoices({ store, userId }: Household, { payeeKey, amount, accountId }: StoredRecord): RememberedChoices | undefined {
  if (payeeKey === '') return undefined;
  return statementOf(
    store,
    `SELECT ledger, ledger_entries.name AS merchant, category, region, iif(ledger = 'CreditRepay', card, NULL) AS card, action,
              loan_id AS loanId
       FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries ON ledger_entries.id = entry_id
       WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND sign(bank_records.amount) = ? AND role IS NULL
         AND entry_id IS NOT NULL
       ORDER BY booked_on DESC LIMIT 1`,
  ).get(userId, accountId, payeeKey, Math.sign(amount)) as RememberedChoices | undefined;
}

function dueLoan(household: Household, record: StoredRecord) {
  return household.loans.find((loan) => household.loanDue(loan, dayOfIso(ledgerDate(record))) === -record.amount);
}

function fill(
  household: Household,
  account: HouseholdAccount | undefined,
  record: StoredRecord,
  { merchant, loanId, ...choices }: RememberedChoices,
  isSure: boolean,
): Suggestion {
  const { ledger } = choices;
  const card = choices.card ?? account?.card ?? '';
  const isComplete =
    record.currency === household.currency &&
    (ledger === 'Spending'
      ? choices.category !== '' && [...household.creditCards, ...household.debitCards].includes(card)
      : ledger === 'Income'
        ? choices.category !== ''
        : ledger === 'CreditRepay'
          ? household.creditCards.includes(card)
          : household.loans.some(({ id }) => id === loanId));
  const hash = Catalogue.named(merchant)?.hash;
  return {
    isSure: isSure && isComplete,
    classification: {
      ledger,
      merchant,
      ...(hash ? { merchantIconHash: hash } : {}),
      category: choices.category,
      card,
      region: choices.region || household.region,
      ...(ledger === 'Spending' ? { sinkingFund: choices.sinkingFund ?? null } : {}),
      ...(ledger === 'CreditRepay' ? { action: choices.action ?? 'repayment' } : {}),
      ...(ledger === 'LoanRepay' && loanId ? { loanRepayment: proposeRepayment(household, record, loanId) } : {}),
      confidence: isSure && isComplete ? 100 : choices.category ? 60 : 20,
    },
  };
}

function proposeRepayment(household: Household, record: StoredRecord, loanId: number): LoanRepaymentProposal {
  const expected = expectedRepayment(household, record, loanId);
  return loanRepaymentOf(household, record, loanId, expected > 0 ? Math.max(0, Math.abs(record.amount) - expected) : 0);
}

function expectedRepayment(household: Household, record: StoredRecord, loanId: number): Pence {
  const loan = household.loans.find(({ id }) => id === loanId);
  return loan ? household.loanDue(loan, dayOfIso(ledgerDate(record))) : 0;
}

/** How a payment splits into what the agreement asks for and what goes beyond it. */
export function loanRepaymentOf(household: Household, record: StoredRecord, loanId: number, overpaid: Pence): LoanRepaymentProposal {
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
