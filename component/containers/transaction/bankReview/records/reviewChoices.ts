import { UserState } from '#core/state/userState';
import { FinancialState } from '#core/state/financialState';
import type { BankClassification, BankReviewRow } from '#domain/bankRecords';
import { currencies } from '#domain/currencies';
import { fitsPayment } from '#domain/ledger/bankPayments';
import type { CreditAction, LedgerKind } from '#domain/ledger/entry';
import type { ReviewLoans } from './loans';
import { displayMerchantName, recordAmount, recordDay } from './recordWords';

export const reviewFields = [
  'ledger',
  'name',
  'category',
  'card',
  'region',
  'sinking_fund',
  'action',
  'loan',
  'overpayment',
  'own_amount',
  'brokerage',
  'confirmed_date',
] as const;
export type ReviewField = (typeof reviewFields)[number];

export interface ReviewValues extends Record<ReviewField, string> {
  ledger: LedgerKind;
}

/** What the user has done with a record that isn't decided yet. */
export interface Choice {
  /** Names the record as it was when the user began; the server refuses a decision about anything else. */
  token: string | null;
  isOpen: boolean;
  remember?: boolean;
  fields: Partial<Record<ReviewField, string>>;
}

export const NO_FUND = 'none';
const CREDIT_ACTIONS = ['repayment', 'cash_advance'] as const;
const idOf = (row: BankReviewRow) => row.lumetoBankTransaction.bankImportId;
const tokenOf = (row: BankReviewRow) => row.lumetoBankTransaction.mapping.expectedMatcherToken;
const offered = (choices: readonly string[], wanted = '') => (choices.includes(wanted) ? wanted : '');

export const offeredCategories = (kind: LedgerKind): string[] =>
  [...new Set(kind === 'Spending' ? UserState.CATEGORIES.SPENDING : UserState.CATEGORIES.INCOME)].filter(
    (name) => name && name !== 'baseline',
  );
export const offeredCards = (): string[] => [...new Set([...UserState.CARDS.DEBIT, ...UserState.CARDS.CREDIT])].filter(Boolean);
export const offeredFunds = (): string[] => Object.keys(FinancialState.SINKING_FUND.GOALS).filter((name) => name.trim() !== '');

function ledgerKindOf(row: BankReviewRow): LedgerKind {
  const { ledgerLink, classification } = row.lumetoBankTransaction;
  return ledgerLink?.type ?? classification.ledger ?? (recordAmount(row) < 0 ? 'Spending' : 'Income');
}

/** The user's credit card of that name in whatever letter case; without a name the first one. */
function creditCard(name = ''): string {
  const wanted = name.trim().toLowerCase();
  const { CREDIT } = UserState.CARDS;
  return (wanted ? CREDIT.find((card) => card.trim().toLowerCase() === wanted) : CREDIT[0]) ?? '';
}

const cardFor = (kind: LedgerKind, card?: string) => (kind === 'CreditRepay' ? creditCard(card) : offered(offeredCards(), card));

/** As another kind of payment it is no card's and no loan's: then it bears the bank's own name. */
function nameFor(kind: LedgerKind, { ledger, merchant = '' }: BankClassification): string {
  return kind !== ledger && (ledger === 'CreditRepay' || ledger === 'LoanRepay') ? '' : merchant;
}

/** What the user has typed and chosen, by record. It is kept here alone, and so outlives whatever is drawn anew. */
export class ReviewChoices {
  readonly #choices = new Map<string, Choice>();

  constructor(
    private readonly loans: ReviewLoans,
    /** Of the account that a record belongs to. */
    readonly cardOf: (row: BankReviewRow) => string | null,
  ) {}

  read(): [id: string, choice: Choice][] {
    return [...this.#choices];
  }

  /** But for what the settings no longer have. */
  putBack(choices: readonly [id: string, choice: Choice][]): void {
    const { SPENDING, INCOME } = UserState.CATEGORIES;
    const known = { category: [...SPENDING, ...INCOME], card: offeredCards() };
    for (const [id, choice] of choices) {
      for (const field of ['category', 'card'] as const)
        if (!known[field].includes(choice.fields[field] ?? '')) delete choice.fields[field];
      this.#choices.set(id, choice);
    }
  }

  has(id: string): boolean {
    return this.#choices.has(id);
  }

  isOpen(id: string): boolean {
    return this.#choices.get(id)?.isOpen === true;
  }

  open(row: BankReviewRow): void {
    const choice = this.#choices.get(idOf(row));
    if (choice) choice.isOpen = true;
    else this.#choices.set(idOf(row), { token: tokenOf(row), isOpen: true, fields: {} });
  }

  /** Without a choice there is nothing to hold against a newer state of the record. */
  close(id: string): void {
    const choice = this.#choices.get(id);
    if (!choice) return;
    choice.isOpen = false;
    if (Object.keys(choice.fields).length === 0 && choice.remember === undefined) this.#choices.delete(id);
  }

  set(row: BankReviewRow, field: ReviewField, value: string): void {
    const choice = this.#choices.get(idOf(row));
    if (!choice) return;
    if (field === 'ledger') choice.fields = this.#keptFor(value, row);
    if (field === 'loan') delete choice.fields.overpayment;
    choice.fields[field] = value;
  }

  /** Categories, cards and regions of one kind mean nothing to another; only a credit card is one of both. */
  #keptFor(kind: string, row: BankReviewRow): Choice['fields'] {
    const { card } = this.valuesOf(row);
    const { name } = this.#choices.get(idOf(row))?.fields ?? {};
    const isKept = kind === 'CreditRepay' && UserState.CARDS.CREDIT.includes(card);
    return { ...(name !== undefined && { name }), ...(isKept && { card }) };
  }

  /** What comes along with a chosen merchant: of each the first that is offered. */
  offer(row: BankReviewRow, { region, categories }: { region: string; categories: readonly string[] }): void {
    const { ledger } = this.valuesOf(row);
    const match = (choices: readonly string[], wanted: readonly string[]) =>
      wanted.map((text) => choices.find((each) => each.toLowerCase() === text.trim().toLowerCase())).find(Boolean);
    const knownRegion = match(Object.keys(currencies), [region]);
    const knownCategory = match(offeredCategories(ledger), categories);
    if (knownRegion) this.set(row, 'region', knownRegion);
    if (knownCategory) this.set(row, 'category', knownCategory);
  }

  remember(row: BankReviewRow, isWanted: boolean): void {
    const choice = this.#choices.get(idOf(row));
    if (choice) choice.remember = isWanted;
  }

  isRemembering(row: BankReviewRow): boolean {
    const { eligible } = row.lumetoBankTransaction.mapping;
    return eligible && (this.#choices.get(idOf(row))?.remember ?? true);
  }

  /** Records whose forms hold something, but for the one that is decided. */
  inHand(decided?: BankReviewRow): string[] | undefined {
    const ids = this.read()
      .filter(([id, { fields }]) => (!decided || id !== idOf(decided)) && Object.keys(fields).length > 0)
      .map(([id]) => id);
    return ids.length > 0 ? ids : undefined;
  }

  forget(id: string): void {
    this.#choices.delete(id);
  }

  forgetAll(): void {
    this.#choices.clear();
  }

  /** After a decision that leaves the record open: what was chosen still stands, for the record as it is now. */
  renew(row: BankReviewRow): void {
    const choice = this.#choices.get(idOf(row));
    if (choice) choice.token = tokenOf(row);
  }

  token(row: BankReviewRow): string | null {
    const choice = this.#choices.get(idOf(row));
    return choice ? choice.token : tokenOf(row);
  }

  isOutdated(row: BankReviewRow): boolean {
    return this.token(row) !== tokenOf(row);
  }

  /** Whether a record can become such a row; one that is in the ledger stays what it is. */
  canBe(row: BankReviewRow, ledger: LedgerKind, action?: CreditAction): boolean {
    const card = this.cardOf(row);
    const isCredit = card === null ? undefined : UserState.CARDS.CREDIT.includes(card);
    const actions = action || ledger !== 'CreditRepay' ? [action] : CREDIT_ACTIONS;
    const side = { isOut: recordAmount(row) < 0, isCredit };
    return row.lumetoBankTransaction.ledgerLink?.type === ledger || actions.some((each) => fitsPayment({ ledger, action: each }, side));
  }

  /** The card on which everything is booked that a credit card's account tells of; null where the user chooses one. */
  fixedCard(row: BankReviewRow): string | null {
    const card = this.cardOf(row);
    return card !== null && UserState.CARDS.CREDIT.includes(card) ? card : null;
  }

  /** What was chosen before the account's card changed may not fit any more. */
  #fieldsOf(row: BankReviewRow): Choice['fields'] {
    const fields = this.#choices.get(idOf(row))?.fields ?? {};
    return !fields.ledger || this.canBe(row, fields.ledger as LedgerKind) ? fields : {};
  }

  valuesOf(row: BankReviewRow): ReviewValues {
    const fields = this.#fieldsOf(row);
    const kind = (fields.ledger as LedgerKind | undefined) ?? ledgerKindOf(row);
    const proposed = this.#proposed(row, kind);
    // The overpayment was worked out for the proposed loan alone.
    if (fields.loan && fields.loan !== proposed.loan) proposed.overpayment = '0';
    const values = { ...proposed, ...fields, ledger: kind };
    // A credit card may have left the settings since it was chosen.
    if (kind === 'CreditRepay' && values.card) values.card = creditCard(values.card);
    if (!this.canBe(row, kind, values.action as CreditAction)) values.action = proposed.action;
    return { ...values, card: this.fixedCard(row) ?? values.card };
  }

  /** Without what the user has chosen. */
  proposalOf(row: BankReviewRow): ReviewValues {
    return this.#proposed(row, ledgerKindOf(row));
  }

  /** What differs from the record's own details. */
  changedFields(row: BankReviewRow): ReviewField[] {
    const [values, proposed] = [this.valuesOf(row), this.#proposed(row, ledgerKindOf(row))];
    return reviewFields.filter((field) => values[field].trim() !== proposed[field].trim());
  }

  hasNewDetails(row: BankReviewRow): boolean {
    return this.changedFields(row).some((field) => field !== 'confirmed_date');
  }

  #proposed(row: BankReviewRow, kind: LedgerKind): ReviewValues {
    const { classification, brokerageCandidates = [] } = row.lumetoBankTransaction;
    const isKnown = kind === ledgerKindOf(row) && kind === classification.ledger;
    const given: Partial<BankClassification> = isKnown ? classification : {};
    const region = isKnown ? given.region : UserState.REGION;
    return {
      ledger: kind,
      name: displayMerchantName(nameFor(kind, classification), row),
      category: offered(offeredCategories(kind), given.category),
      card: this.fixedCard(row) ?? cardFor(kind, given.card),
      region: region && Object.hasOwn(currencies, region) ? region : '',
      sinking_fund: offered(offeredFunds(), given.sinkingFund ?? '') || NO_FUND,
      action: given.action ?? CREDIT_ACTIONS.find((action) => this.canBe(row, 'CreditRepay', action)) ?? 'repayment',
      ...(kind === 'LoanRepay' ? this.#proposedLoan(row) : { loan: '', overpayment: '0' }),
      own_amount: '',
      brokerage: brokerageCandidates.length === 1 ? brokerageCandidates[0].accountId : '',
      confirmed_date: row.lumetoBankTransaction.reconciliation?.originalPendingDate || row.valueDate || recordDay(row),
    };
  }

  #proposedLoan(row: BankReviewRow): { loan: string; overpayment: string } {
    const { loanId, overpaymentAmount } = this.loans.proposal(row);
    const loans = this.loans.offered(row);
    // What was paid for a finished loan is no payment for the one that is still running.
    const loan = loanId ? loans.find(({ id }) => id === loanId) : loans.length === 1 ? loans[0] : undefined;
    return { loan: loan ? String(loan.id) : '', overpayment: String(Math.max(0, Number(overpaymentAmount) || 0)) };
  }
}
