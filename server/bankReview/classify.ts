import type { BankClassification, LoanRepaymentProposal } from '#domain/bankRecords';
import { fitsPayment, mentions, namesIssuer, saysMoneyBack, tellCardMovement, type CardMovement } from '#domain/ledger/bankPayments';
import { normaliseName } from '#domain/merchants';
import { fromPence, type Pence } from '#domain/money';
import type { StoredRecord } from '#server/banks/records';
import { statementOf } from '#server/core/database';
import { Catalogue } from '#server/merchants/catalogue/catalogue';
import type { Loan } from '#server/planning/loans/agreement';
import { dayOfIso, ledgerDate } from './days';
import { sideOf, type Household, type HouseholdAccount } from './household';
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

/**
 * A rule of the user's comes first, then the payee's last payment, then what is known of cards and merchants. Whoever has
 * put a rule aside wants to be asked, with the form filled in.
 */
export function suggest(household: Household, record: StoredRecord): Suggestion {
  const account = household.accounts.get(record.accountId);
  const movement = readMovement(household, account, record);
  // What was once chosen against the payment's direction, or for money back as if it were a bill, is no guide.
  const isPossible = (choices: RememberedChoices | undefined) =>
    choices !== undefined &&
    fitsPayment(choices, sideOf(account, record)) &&
    !(choices.ledger === 'CreditRepay' && movement?.ledger === 'Income');
  const rule = findMapping(household.store, household.userId, record);
  const isPutAside = rule !== undefined && rule.state !== 'active';
  const mapping = rule && !isPutAside && (!rule.choices || isPossible(rule.choices)) ? rule : undefined;
  const known = mapping?.choices ?? [lastChoices(household, record), rule?.choices].find(isPossible);
  // Two cards of one bank have one payee, and a payment may name the other one.
  const isOtherCard = !mapping && known?.ledger === 'CreditRepay' && movement?.isSure === true && movement.card !== known.card;
  const repaid = known?.ledger === 'LoanRepay' ? loanRepaidBy(household, record, known) : undefined;
  const suggestion = known
    ? fill(household, account, record, { ...known, ...repaid?.choices }, !isPutAside && !isOtherCard && repaid?.isSure !== false)
    : record.amount < 0
      ? suggestPayment(household, account, record, movement)
      : suggestIncome(household, account, record, movement);
  return { ...suggestion, isSure: suggestion.isSure && !isPutAside, ...(mapping ? { mapping } : {}) };
}

function readMovement(household: Household, account: HouseholdAccount | undefined, record: StoredRecord): CardMovement | null {
  const { counterparty: payee, reference } = record;
  const creditCards = household.namedCards;
  const isShop = findMerchant(payee, household.region) !== null || (account?.isCredit === true && hasSold(household, record));
  const others = [...household.accounts.values()].filter(({ id, isCredit }) => id !== record.accountId && !isCredit);
  const debitCards = household.debitCards.filter((card) => card !== account?.card);
  const otherAccounts = [...debitCards, ...others.map(({ institutionName }) => institutionName)];
  return tellCardMovement({ ...sideOf(account, record), card: account?.card, payee, reference, isShop, creditCards, otherAccounts });
}

/** Whether something was bought from a payee on this account. A card's own bank sells nothing: it takes interest. */
function hasSold({ store, userId, namedCards }: Household, { accountId, payeeKey, counterparty }: StoredRecord): boolean {
  if (payeeKey === '' || namedCards.some(({ names }) => names.some((name) => mentions(counterparty, name)))) return false;
  const purchase = statementOf(
    store,
    `SELECT 1 FROM bank_records INDEXED BY bank_records_by_payee LEFT JOIN ledger_entries ON ledger_entries.id = entry_id
     WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND amount < 0 AND ifnull(ledger, 'Spending') = 'Spending'
     LIMIT 1`,
  ).get(userId, accountId, payeeKey);
  return purchase !== undefined || Boolean(merchantChoices({ store, userId }, readableName(counterparty))?.card);
}

function suggestPayment(
  household: Household,
  account: HouseholdAccount | undefined,
  record: StoredRecord,
  movement: CardMovement | null,
): Suggestion {
  const { counterparty, reference } = record;
  const text = `${counterparty} ${reference}`;
  const loans = account?.isCredit ? [] : household.loans;
  const named = loans.filter((each) => mentions(text, each.name));
  // The loan "House" isn't repaid at a steak house.
  const namedLoan = named.find((each) => isDue(household, each, record)) ?? (SAYS_LOAN.test(text) ? named[0] : undefined);
  if (movement && !namedLoan) return fillMovement(household, account, record, movement);

  // A shop's name may stand for its bank, and nobody buys there.
  const isIssuer = !account?.isCredit && namesIssuer(counterparty, reference);
  const found = isIssuer ? null : findMerchant(counterparty, household.region);
  const name = found?.merchant.name ?? readableName(counterparty);
  const known = merchantChoices(household, name);
  const spending = { ledger: 'Spending', merchant: name, region: household.region } as const;
  if (known?.card) {
    const category = purchaseCategory(household, name, known.category);
    return fill(household, account, record, { ...spending, category }, found?.isSure !== false);
  }
  const day = dayOfIso(ledgerDate(record));
  // Once this month's instalment is paid, the same sum is something else.
  const loan = namedLoan ?? loans.find((each) => isDue(household, each, record) && !household.isLoanPaid(each, day));
  if (loan && !found) {
    const choices = { ledger: 'LoanRepay', merchant: loan.name, category: '', region: household.region, loanId: loan.id } as const;
    return fill(household, account, record, choices, loan === namedLoan && isDue(household, loan, record));
  }
  const others = [...household.accounts.values()].filter(({ id }) => id !== record.accountId);
  const isOwnMove = others.some((each) => !each.isCredit && (mentions(text, each.institutionName) || mentions(text, each.name)));
  const category = household.spendingCategory(found?.merchant.category ?? '');
  return { ...fill(household, account, record, { ...spending, category }, found?.isSure === true && !isOwnMove), isOwnMove };
}

function suggestIncome(
  household: Household,
  account: HouseholdAccount | undefined,
  record: StoredRecord,
  movement: CardMovement | null,
): Suggestion {
  if (movement) return fillMovement(household, account, record, movement);
  const found = findMerchant(record.counterparty, household.region);
  const name = found?.merchant.name ?? readableName(record.counterparty);
  const income = { ledger: 'Income', merchant: name, region: household.region } as const;
  const known = merchantChoices(household, name);
  if (known && !known.card) return fill(household, account, record, { ...income, category: known.category }, true);
  const others = [...household.accounts.values()].filter(({ id }) => id !== record.accountId);
  const text = `${record.counterparty} ${record.reference}`;
  const isOwnMove = others.some((each) => mentions(text, each.institutionName) || mentions(text, each.name));
  // Money from a shop is money back, but for those who work there.
  const said = household.incomeCategories.find((each) => mentions(text, each));
  const category = said ?? (found || known ? REFUND : '');
  const isSure = found?.isSure !== false && (said !== undefined || saysMoneyBack(text)) && !isOwnMove;
  return { ...fill(household, account, record, { ...income, category }, isSure), isOwnMove };
}

const REFUND = 'Refund';
const SAYS_LOAN =
  /\b(?:loans?|financ\w*|mortgages?|lend\w*|repayments?|kredit\w*|darlehen|hypothe\w+|pr[eé]stamos?|hipoteca|prestito|mutuo|lening)\b/i;

function fillMovement(
  household: Household,
  account: HouseholdAccount | undefined,
  record: StoredRecord,
  { ledger, card, action, isSure }: CardMovement,
): Suggestion {
  const { region, incomeCategories } = household;
  if (ledger === 'CreditRepay')
    return fill(household, account, record, { ledger, merchant: card, category: '', region: '', card, action }, isSure);
  const merchant = findMerchant(record.counterparty, region)?.merchant.name ?? readableName(record.counterparty);
  const category = incomeCategories.includes(REFUND) ? REFUND : '';
  return fill(household, account, record, { ledger, merchant, category, region, card }, isSure);
}

/** What the user's ledger says of a merchant that was typed, or paid elsewhere. */
function merchantChoices(
  { store, userId }: Pick<Household, 'store' | 'userId'>,
  name: string,
): { category: string; card: string } | undefined {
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

/** A lender may have lent twice: its payments then bear one name, and the amount tells which loan they are for. */
function loanRepaidBy(household: Household, record: StoredRecord, { loanId }: RememberedChoices) {
  const day = dayOfIso(ledgerDate(record));
  const due = household.loans.filter((loan) => isDue(household, loan, record));
  const open = due.length > 1 ? due.filter((loan) => !household.isLoanPaid(loan, day)) : due;
  if ((open.length > 0 ? open : due).some(({ id }) => id === loanId)) return undefined;
  const before = statementOf(
    household.store,
    `SELECT DISTINCT loan_id FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries ON ledger_entries.id = entry_id
     WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND entry_id IS NOT NULL AND loan_id IS NOT NULL`,
  )
    .pluck()
    .all(household.userId, record.accountId, record.payeeKey) as number[];
  const [other] = open;
  if (!other) return { isSure: before.every((id) => id === loanId) };
  return { choices: { loanId: other.id, merchant: other.name }, isSure: open.length === 1 && before.includes(other.id) };
}

/** Whether a payment is just what a loan's agreement asks for. */
function isDue(household: Household, loan: Loan, record: StoredRecord): boolean {
  return household.loanDue(loan, dayOfIso(ledgerDate(record))) === -record.amount;
}

function fill(
  household: Household,
  account: HouseholdAccount | undefined,
  record: StoredRecord,
  { merchant, loanId, ...choices }: RememberedChoices,
  isSure: boolean,
): Suggestion {
  const { ledger } = choices;
  // What a credit card's account tells of is booked on that card, whatever stands elsewhere.
  const card = account?.isCredit ? account.card! : ledger === 'Income' ? '' : (choices.card ?? account?.card ?? '');
  const isComplete =
    record.currency === household.currency &&
    (ledger === 'Spending'
      ? choices.category !== '' && [...household.creditCards, ...household.debitCards].includes(card)
      : ledger === 'Income'
        ? choices.category !== ''
        : ledger === 'CreditRepay'
          ? household.creditCards.includes(card)
          : household.loans.some(({ id }) => id === loanId));
  const name = ledger === 'CreditRepay' ? card : merchant;
  const hash = Catalogue.named(name)?.hash;
  return {
    isSure: isSure && isComplete,
    classification: {
      ledger,
      merchant: name,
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
