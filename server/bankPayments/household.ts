import { RESERVE } from '#domain/banks';
import { currencyOfRegion, isRegion } from '#domain/currencies';
import type { Day } from '#domain/dates';
import type { AccountSide } from '#domain/ledger/bankPayments';
import type { AccountNames, NamedCard } from '#domain/ledger/cardMovements';
import type { Pence } from '#domain/money';
import { readConfig } from '#server/config/config';
import type { Store } from '#server/core/database';
import { readCards } from '#server/ledger/cards';
import type { Loan } from '#server/planning/loans/agreement';
import { dueMonth } from '#server/planning/loans/dueMonth';
import { loanSchedule } from '#server/planning/loans/schedule';
import { readLoanPayments, readLoans, type LoanPayment } from '#server/planning/loans/storedLoans';
import { readTransfers, type Transfer } from './transfers';

/** A linked bank account, as far as its payments depend on it. */
export interface HouseholdAccount {
  id: string;
  /** "Monzo Current account" */
  label: string;
  institutionName: string;
  name: string;
  card: string | null;
  isCredit: boolean;
  /** Its money is the reserve's. */
  isSavings: boolean;
  importsByItself: boolean;
  isConnected: boolean;
}

interface AccountRow extends Pick<HouseholdAccount, 'id' | 'institutionName' | 'name' | 'card'> {
  isAutomatic: number;
  state: string | null;
}

export interface Brokerage {
  accountId: string;
  label: string;
  brokerageName: string;
}

/** What the server knows of a user beside single payments; read when it is first needed, for one piece of work. */
export class Household {
  readonly region: string;
  readonly currency: string;
  readonly incomeCategories: readonly string[];
  private readonly spendingCategories: readonly string[];
  /** Categories such as "Rent", which come up every month. */
  readonly bills: readonly string[];
  readonly creditCards: readonly string[];
  readonly debitCards: readonly string[];
  private readonly knownAccounts: Map<string, HouseholdAccount>;
  readonly brokerages: readonly Brokerage[];
  private knownTransfers?: readonly Transfer[];
  private knownNames?: AccountNames;
  private knownLoans?: Loan[];
  private loanPayments?: Map<number, LoanPayment[]>;
  private readonly dues = new Map<string, Pence>();

  constructor(
    readonly store: Store,
    readonly userId: number,
    /** Accounts import now, whatever their settings say. */
    private readonly isImporting = false,
  ) {
    const { region, catIncome = [], catSpending = [], spendingBuckets } = readConfig(store, userId);
    [this.incomeCategories, this.spendingCategories, this.bills] = [catIncome, catSpending, spendingBuckets?.fixed ?? []];
    this.region = isRegion(region) ? region : 'United Kingdom';
    this.currency = currencyOfRegion(region).CODE;
    const { CREDIT, DEBIT } = readCards(store, userId);
    [this.creditCards, this.debitCards] = [CREDIT, DEBIT];
    const accounts = store
      .prepare(
        `SELECT bank_accounts.id, institution_name AS institutionName, bank_accounts.name, configured_card AS card, auto_import AS isAutomatic,
                state
         FROM bank_accounts LEFT JOIN bank_connections ON bank_connections.id = connection_id
         WHERE bank_accounts.user_id = ? ORDER BY bank_accounts.rowid`,
      )
      .all(userId) as AccountRow[];
    this.knownAccounts = new Map(accounts.map((account) => [account.id, this.describeAccount(account)]));
    this.brokerages = store
      .prepare(
        `SELECT brokerage_accounts.id AS accountId, label, ifnull(brokerage_links.name, label) AS brokerageName
         FROM brokerage_accounts LEFT JOIN brokerage_links ON brokerage_links.id = link_id
         WHERE brokerage_accounts.user_id = ? ORDER BY brokerage_accounts.rowid`,
      )
      .all(userId) as Brokerage[];
  }

  get accounts(): ReadonlyMap<string, HouseholdAccount> {
    return this.knownAccounts;
  }

  /** The account behind a card. Where its bank isn't linked, its files may still tell of it. */
  accountOf(card: string): HouseholdAccount {
    const linked = [...this.accounts.values()].find((account) => account.card === card);
    const [label, institutionName, name, isCredit] = ['', '', '', this.creditCards.includes(card)];
    const account = linked ?? {
      id: card,
      label,
      institutionName,
      name,
      card,
      isCredit,
      isSavings: false,
      importsByItself: false,
      isConnected: false,
    };
    this.knownAccounts.set(account.id, account);
    return account;
  }

  /** The user's own word for a category of the catalogue: "Health & Beauty" for "Health". */
  spendingCategory(name: string): string {
    if (this.spendingCategories.length === 0 || this.spendingCategories.includes(name)) return name;
    return this.spendingCategories.find((category) => name !== '' && category.split(' & ').includes(name)) ?? '';
  }

  /** What a payment may call the user's cards and accounts, whichever way it comes in. */
  get names(): AccountNames {
    return (this.knownNames ??= { creditCards: this.nameCreditCards(), others: this.nameOthers() });
  }

  get transfers(): readonly Transfer[] {
    return (this.knownTransfers ??= readTransfers(this.store, this.userId, this.currency));
  }

  /** The name of a bank that has other accounts too says too little. */
  private nameCreditCards(): NamedCard[] {
    const accounts = [...this.accounts.values()];
    const bankNames = (card: string) =>
      accounts
        .filter((account) => account.card === card)
        .map(({ institutionName }) => {
          const hasOthers = accounts.some((each) => !each.isCredit && each.institutionName === institutionName);
          return hasOthers ? `${institutionName} credit card` : institutionName;
        });
    return this.creditCards.map((card) => ({ card, names: [card, ...bankNames(card)] }));
  }

  private nameOthers(): NamedCard[] {
    const linked = [...this.accounts.values()].filter(({ isCredit }) => !isCredit);
    return [
      ...this.debitCards.map((card) => ({ card, names: [card] })),
      ...linked.map(({ id, card, institutionName }) => ({ card: card ?? id, names: [institutionName] })),
    ];
  }

  get loans(): readonly Loan[] {
    return (this.knownLoans ??= readLoans(this.store, this.userId));
  }

  /** What a loan's agreement asks for in the month that a payment of this day is for, whatever else was paid for it. */
  loanDue(loan: Loan, day: Day): Pence {
    this.loanPayments ??= readLoanPayments(this.store, this.userId);
    const payments = this.loanPayments.get(loan.id) ?? [];
    const month = dueMonth(loan, payments, day);
    const key = `${loan.id} ${month}`;
    const known = this.dues.get(key);
    if (known !== undefined) return known;
    const earlier = payments.filter((payment) => dueMonth(loan, payments, payment.day) < month);
    const due = loanSchedule(loan, earlier, day).find((each) => each.month === month)?.due ?? 0;
    this.dues.set(key, due);
    return due;
  }

  /** Whether the ledger has that month's instalment already, also one that came a moment before. */
  isLoanPaid(loan: Loan, day: Day): boolean {
    const payments = readLoanPayments(this.store, this.userId).get(loan.id) ?? [];
    const month = dueMonth(loan, payments, day);
    const paid = payments.filter((payment) => dueMonth(loan, payments, payment.day) === month);
    return paid.reduce((sum, { pence, overpaidPence }) => sum + pence - overpaidPence, 0) >= this.loanDue(loan, day);
  }

  private describeAccount({ isAutomatic, state, ...account }: AccountRow): HouseholdAccount {
    // A card that has left the settings takes no payments.
    const card = [...this.creditCards, ...this.debitCards].find((name) => name === account.card) ?? null;
    return {
      ...account,
      card,
      label: `${account.institutionName} ${account.name}`,
      isCredit: card !== null && this.creditCards.includes(card),
      isSavings: account.card === RESERVE,
      importsByItself: (isAutomatic === 1 || this.isImporting) && card !== null,
      isConnected: state === 'connected',
    };
  }
}

/** Which way a payment went, and from or onto what kind of account. */
export function sideOf(account: HouseholdAccount | undefined, { amount }: { amount: Pence }): AccountSide {
  return { isOut: amount < 0, ...(account?.card ? { isCredit: account.isCredit } : {}) };
}
