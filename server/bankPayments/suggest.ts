import { findMerchant } from '#domain/catalogue/findMerchant';
import { fitsPayment, mentions } from '#domain/ledger/bankPayments';
import { namesIssuer, saysMoneyBack, tellCardMovement, type CardMovement } from '#domain/ledger/cardMovements';
import { REFUND } from '#domain/ledger/entry';
import { saysLoan } from '#domain/loans';
import { normaliseName } from '#domain/merchants';
import { tidyMerchantText } from '#domain/merchantText';
import { statementOf } from '#server/core/database';
import type { BankRecord } from './bankRecord';
import { sideOf, type Household, type HouseholdAccount } from './household';
import { chooseLoan, findOpenLoan, hasRefusedLoan, isDue } from './lenders';
import { PayeeMemory } from './payeeMemory';
import { findRule, type RememberedChoices } from './payeeRules';
import { readableName } from './payees';
import { suggestRow, type Suggestion } from './suggestedRow';

/** A payment, and what its text says by itself. */
interface Payment {
  household: Household;
  record: BankRecord;
  account?: HouseholdAccount;
  text: string;
  /** Whom the catalogue knows by the payee's name. */
  merchant: ReturnType<typeof findMerchant>;
  memory: PayeeMemory;
  movement: CardMovement | null;
  named: Named;
}

/** What to call the other side of a payment, and whom the catalogue knows by that name. */
interface Named {
  name: string;
  found: ReturnType<typeof findMerchant>;
  category?: string;
}

interface Guess {
  choices: RememberedChoices;
  isSure: boolean;
  isOwnMove?: boolean;
}

type Guesser = (payment: Payment) => Guess | null;

/** The first that knows something of the payment has the word. */
const ofMoneyOut: readonly Guesser[] = [guessByCard, guessByLoan, guessByOwnMerchant, guessByShop];
const ofMoneyIn: readonly Guesser[] = [guessByCard, guessByEarlierIncome, guessByPayer];

/**
 * A rule of the user's comes first, then the payee's last payment, then what is known of cards and merchants. Whoever has
 * put a rule aside wants to be asked, with the form filled in.
 */
export function suggest(household: Household, record: BankRecord): Suggestion {
  const account = household.accounts.get(record.accountId);
  const text = `${record.counterparty} ${record.reference}`;
  // An employer pays back expenses, too: they say nothing of the salary.
  const isAlike = (other: string) => nameIncome(household, other) === nameIncome(household, text);
  const memory = new PayeeMemory(household, record, isAlike);
  const merchant = findMerchant(tidyMerchantText(record.counterparty), household.region);
  const said = { household, record, account, text, merchant, memory };
  const payment: Payment = { ...said, movement: readMovement(said), named: nameMerchant(said) };
  const rule = findRule(household.store, household.userId, record);
  const isPutAside = rule !== undefined && rule.state !== 'active';
  const isInForce = rule !== undefined && !isPutAside && (!rule.choices || isPossible(payment, rule.choices));
  const guess = guessByMemory(payment, rule?.choices, isInForce) ?? findFirst(payment, record.amount < 0 ? ofMoneyOut : ofMoneyIn);
  const suggestion = suggestRow(household, record, guess.choices, guess.isSure && !isPutAside);
  return { ...suggestion, ...(guess.isOwnMove && { isOwnMove: true }), ...(isInForce && { rule }) };
}

/** The last one always knows something. */
function findFirst(payment: Payment, guessers: readonly Guesser[]): Guess {
  for (const guessBy of guessers) {
    const guess = guessBy(payment);
    if (guess) return guess;
  }
  throw new Error('Nothing tells what a payment is.');
}

/** What was once chosen against the payment's direction is no guide, nor is a bill for money back, nor income for what is surely a bill. */
function isPossible(payment: Payment, choices: RememberedChoices | undefined): boolean {
  const { account, record, movement } = payment;
  if (!choices || !fitsPayment(choices, sideOf(account, record))) return false;
  if (isOtherIncome(payment, choices.category)) return false;
  if (movement?.ledger === 'Income') return choices.ledger !== 'CreditRepay';
  const isSurelyBill = account?.isCredit === true && movement?.isSure === true;
  return choices.ledger !== 'Income' || !isSurelyBill;
}

/** The payee's last payment tells more than a rule that isn't in force. */
function guessByMemory(payment: Payment, ruled: RememberedChoices | undefined, isInForce: boolean): Guess | null {
  const { household, record, movement, memory } = payment;
  const saidHere = memory.payments.filter(({ isHere }) => isHere);
  const known = isInForce && ruled ? ruled : [...saidHere, ruled].find((choices) => isPossible(payment, choices));
  if (!known) return null;
  if (known.ledger === 'LoanRepay') return chooseLoan(household, record, known, saidHere);
  // What was chosen before there was a loan, or for another sum, can't speak of its instalments.
  const byLoan = known.ledger === 'Spending' ? guessByLoan(payment) : null;
  if (byLoan && !hasRefusedLoan(household, record, byLoan.choices.loanId)) return { ...byLoan, isSure: false };
  // Two cards of one bank have one payee, and a payment may name the other one.
  const isOtherCard = !isInForce && known.ledger === 'CreditRepay' && movement?.isSure === true && movement.card !== known.card;
  // An account without a card of its own pays each payee with the last one.
  const card = known.card ?? payment.account?.card ?? saidHere.find(({ ledger }) => ledger === known.ledger)?.paidWith;
  return { choices: { ...known, ...memory.habit(known.ledger), card }, isSure: !isOtherCard };
}

function readMovement({ household, account, record, merchant, memory }: Omit<Payment, 'movement' | 'named'>): CardMovement | null {
  const { counterparty: payee, reference } = record;
  const isShop = merchant !== null || (account?.isCredit === true && hasSold(household, record));
  return tellCardMovement({
    ...sideOf(account, record),
    payee,
    reference,
    isShop,
    names: household.names,
    card: account?.card ?? record.accountId,
    billedCard: memory.billedCard,
  });
}

/** Whether something was bought from a payee on this account. A card's own bank sells nothing: it takes interest. */
function hasSold(household: Household, { accountId, payeeKey, counterparty }: BankRecord): boolean {
  const { store, userId, names } = household;
  if (payeeKey === '' || names.creditCards.some((card) => card.names.some((name) => mentions(counterparty, name)))) return false;
  const purchase = statementOf(
    store,
    `SELECT 1 FROM bank_records INDEXED BY bank_records_by_payee LEFT JOIN ledger_entries ON ledger_entries.id = entry_id
     WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND amount < 0 AND ifnull(ledger, 'Spending') = 'Spending'
     LIMIT 1`,
  ).get(userId, accountId, payeeKey);
  return purchase !== undefined || ownMerchant(household, readableName(counterparty))?.isShop === 1;
}

function guessByCard(payment: Payment): Guess | null {
  const { household, movement } = payment;
  if (!movement || findNamedLoan(payment)) return null;
  const { ledger, card, action, isSure } = movement;
  if (ledger === 'CreditRepay') return { choices: { ledger, merchant: card, category: '', region: '', card, action }, isSure };
  const { region, incomeCategories } = household;
  const { name: merchant } = payment.named;
  return { choices: { ledger, merchant, category: incomeCategories.includes(REFUND) ? REFUND : '', region, card }, isSure };
}

/** The loan "House" isn't repaid at a steak house. */
function findNamedLoan({ household, record, account, text }: Payment) {
  if (account?.isCredit || record.amount > 0) return undefined;
  const named = household.loans.filter((each) => mentions(text, each.name));
  return named.find((each) => isDue(household, each, record)) ?? (saysLoan(text) ? named[0] : undefined);
}

/** What the user calls a merchant holds. */
function nameMerchant({ account, record, merchant, memory }: Omit<Payment, 'movement' | 'named'>): Named {
  const { counterparty, reference, amount } = record;
  // A shop's name may stand for its bank, and nobody buys there.
  const found = amount < 0 && !account?.isCredit && namesIssuer(counterparty, reference) ? null : merchant;
  const { merchant: name, category } = memory.habit(amount < 0 ? 'Spending' : 'Income');
  if (name) return { found: found && { ...found, isSure: true }, name, category };
  return { found, name: found?.merchant.name ?? readableName(counterparty) };
}

function guessByOwnMerchant(payment: Payment): Guess | null {
  const { household } = payment;
  const { found, name, category: usual } = payment.named;
  const known = ownMerchant(household, name);
  if (!known?.isShop) return null;
  const category = usual ?? purchaseCategory(household, name, known.category);
  return { choices: { ledger: 'Spending', merchant: name, category, region: household.region }, isSure: found?.isSure !== false };
}

/** Once this month's instalment is paid, the same sum is something else. */
function guessByLoan(payment: Payment): Guess | null {
  const { household, record, account, text } = payment;
  if (account?.isCredit || payment.named.found) return null;
  const named = findNamedLoan(payment);
  const loan = named ?? findOpenLoan(household, record, text);
  if (!loan) return null;
  const choices = { ledger: 'LoanRepay', merchant: loan.name, category: '', region: household.region, loanId: loan.id } as const;
  return { choices, isSure: loan === named && isDue(household, loan, record) };
}

function guessByShop(payment: Payment): Guess {
  const { household, text } = payment;
  const { found, name } = payment.named;
  const isOwnMove = namesOwnAccount(payment, ({ isCredit }) => !isCredit);
  // Whoever is paid a bill says what it is for. "TRAVEL" may as well be what somebody saves for.
  const bill = household.bills.find((each) => mentions(text, each));
  const category = household.spendingCategory(found?.merchant.category ?? bill ?? '');
  const choices = { ledger: 'Spending', merchant: name, category, region: household.region } as const;
  return { choices, isSure: found?.isSure === true && !isOwnMove, isOwnMove };
}

function guessByEarlierIncome(payment: Payment): Guess | null {
  const { household } = payment;
  const { name } = payment.named;
  const known = ownMerchant(household, name);
  if (!known || known.isShop || isOtherIncome(payment, known.category)) return null;
  return { choices: { ledger: 'Income', merchant: name, category: known.category, region: household.region }, isSure: true };
}

/** Money from a shop is money back, but for those who work there, or did so once. */
function guessByPayer(payment: Payment): Guess {
  const { household, text } = payment;
  const { found, name } = payment.named;
  const isOwnMove = namesOwnAccount(payment);
  const said = nameIncome(household, text);
  const isMoneyBack = !/pension/i.test(text) && (found || ownMerchant(household, name));
  const category = said ?? (isMoneyBack ? REFUND : '');
  const isSure = found?.isSure !== false && (said !== undefined || saysMoneyBack(text)) && !isOwnMove;
  return { choices: { ledger: 'Income', merchant: name, category, region: household.region }, isSure, isOwnMove };
}

/** An employer pays back expenses, too, and the next salary is no refund. */
function isOtherIncome({ household, text }: Payment, category: string): boolean {
  return category === REFUND && (nameIncome(household, text) ?? REFUND) !== REFUND;
}

/** A payroll pays pensions, too. */
const WAGES = /^(?!.*pension).*\b(?:wages?|payroll)\b/i;

/** The kind of income that a payment calls itself: "PAYROLL BONUS" is a bonus. */
function nameIncome({ incomeCategories }: Household, text: string): string | undefined {
  const named = incomeCategories.find((each) => mentions(text, each));
  return named ?? incomeCategories.find((each) => each === 'Salary' && WAGES.test(text));
}

function namesOwnAccount({ household, record, text }: Payment, isMeant = (_account: HouseholdAccount) => true): boolean {
  const others = [...household.accounts.values()].filter((each) => each.id !== record.accountId && isMeant(each));
  return others.some(({ institutionName, name }) => mentions(text, institutionName) || mentions(text, name));
}

/** What the user's ledger says of a merchant that was typed, or paid elsewhere. Who has only ever paid the user is no shop. */
function ownMerchant({ store, userId }: Household, name: string): { category: string; isShop: 0 | 1 } | undefined {
  const find = statementOf(store, "SELECT category, card != '' AS isShop FROM merchants WHERE user_id = ? AND key = ?");
  return find.get(userId, normaliseName(name)) as ReturnType<typeof ownMerchant>;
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
