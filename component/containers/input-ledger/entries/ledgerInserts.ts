import { formatMoney } from '#core/amounts';
import { formatDate, formatLongDate, getDatePart } from '#core/dates';
import { listOf } from '#core/ledger/ledgerLists';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { UNCONFIRMED, type OrLost } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import {
  BASELINE,
  isAmountOwed,
  restEasyMovementLabel,
  titleOfMovement,
  type CreditAction,
  type LedgerEntry,
  type RestEasyMovement,
} from '#domain/ledger/entry';
import type { ApiReply } from '#domain/reply';
import { NewEntries, type Sent } from './newEntries';
import { sayAdded, sayWhereItWent } from './sayWhereItWent';
import { spreadRows } from './spread';

interface Payment {
  amount: number;
  name: string;
  category: string;
  /** "DD/MM/YYYY". */
  date: string;
  region: string;
}

export interface Spending extends Payment {
  card: string;
  description: string;
  sinkingFund: string | null;
  /** That the cost is spread over; 1 when it isn't. */
  months: number;
}

export interface LoanPayment {
  loanId: number;
  name: string;
  /** All that was paid. */
  amount: number;
  overpaymentAmount: number;
  date: string;
}

const notAnswered = 'No answer came. Lumeto sends it again until there is one: you need not add it a second time.';

/** Several may be under way, and the form may hold the next one: the person has to know which to enter again, also days later. */
const warnOf =
  (name: string, amount: number, date: string, title = 'Transaction Not Added') =>
  ({ success, message, isLost }: OrLost<ApiReply>): void => {
    const entry = [name, formatMoney(amount), ...(date === formatDate() ? [] : [formatLongDate(date)])].join(', ');
    if (success) return sayAdded(`${entry}: It is in your ledger now.`);
    const text = isLost ? notAnswered : message || 'The entry could not be saved.';
    showTransactionWarning(isLost ? UNCONFIRMED : title, `${entry}: ${text}`);
  };

/** Entries of all kinds on their way into the ledger: shown at once, then stored. Each answers the server's reply. */
export class LedgerInserts {
  readonly #entries: NewEntries;

  constructor(lumetoService: LumetoService) {
    this.#entries = new NewEntries(lumetoService);
  }

  /** With what was on its way when the page ended. */
  goOn(): void {
    this.#entries.goOn(({ name, card, amount, date }) => ({
      reads: ['transactions', 'restEasy', 'loans', 'sinkingFunds'],
      warn: warnOf(name ?? card ?? 'Loan payment', Math.abs(amount), date),
    }));
  }

  async addSpending({ months, ...spending }: Spending): Promise<Sent> {
    const { amount, name, card, date, sinkingFund } = spending;
    const isSpread = months > 1;
    const rows = spreadRows({ ledger: 'Spending', ...spending, description: spending.description || null, optimistic: true }, months);
    const reply = await this.#entries.add(
      'spending',
      { ...spending, year: getDatePart(date, 2), isDpa: isSpread ? String(months) : '0' },
      {
        put: rows,
        warn: warnOf(name, amount, date),
        record: {
          title: `Added spending: ${name}`,
          amount,
          details: ['Manual entry', card, sinkingFund && `Sinking fund: ${sinkingFund}`, date],
        },
      },
    );
    if (reply.success) sayWhereItWent(rows, reply);
    return reply;
  }

  async addIncome(income: Payment & { card?: string }): Promise<Sent> {
    const { amount, name, category, date } = income;
    const row: LedgerEntry = { ledger: 'Income', ...income, optimistic: true };
    const reply = await this.#entries.add(
      'income',
      { ...income, year: getDatePart(date, 2) },
      {
        put: [row],
        warn: warnOf(name, amount, date),
        record: { title: `Added income: ${name}`, amount, details: ['Manual entry', category, income.card, date] },
      },
    );
    if (reply.success) sayWhereItWent([row], reply);
    return reply;
  }

  async addCreditMovement(movement: { amount: number; card: string; date: string; action: CreditAction }): Promise<Sent> {
    const { amount, card, date } = movement;
    const row: LedgerEntry = { ledger: 'CreditRepay', ...movement, name: card, category: '', optimistic: true };
    const reply = await this.#entries.add(
      'credit',
      { ...movement, year: String(getDatePart(date, 2)) },
      {
        put: [row],
        warn: warnOf(card, amount, date),
        record: { title: `Added ${titleOfMovement(row)}: ${card}`, amount, details: ['Manual entry', card, date] },
      },
    );
    if (reply.success) sayWhereItWent([row], reply);
    return reply;
  }

  addAmountOwed(owed: { amount: number; card: string; date: string }): Promise<Sent> {
    const { amount, card, date } = owed;
    const row: LedgerEntry = { ledger: 'CreditRepay', ...owed, name: card, category: BASELINE, optimistic: true };
    return this.#entries.add(
      'credit',
      { ...owed, action: 'amount_owed', year: String(getDatePart(date, 2)) },
      {
        // The last word of a day holds.
        take: listOf('transactions').filter((each) => isAmountOwed(each) && each.card === card && each.date === date),
        put: [row],
        warn: warnOf(card, amount, date),
        record: { title: `Added amount owed: ${card}`, amount, details: ['Manual entry', card, date] },
      },
    );
  }

  /** Negative for a withdrawal. */
  async addReserveMovement(movement: { amount: number; name: string; date: string }): Promise<Sent> {
    const { amount, name, date } = movement;
    const row: RestEasyMovement = { ...movement, optimistic: true };
    const reply = await this.#entries.add<'restEasy', 'restEasy'>(
      'restEasy',
      { ...movement, year: getDatePart(date, 2) },
      {
        in: 'restEasy',
        put: [row],
        warn: warnOf(restEasyMovementLabel(name, amount), Math.abs(amount), date),
        record: { title: `Added Rava Devi: ${restEasyMovementLabel(name, amount)}`, amount, details: ['Manual entry', date] },
      },
    );
    if (reply.success) sayWhereItWent([{ ...row, name, category: name, ledger: 'RestEasy' }], reply);
    return reply;
  }

  /** What is left of a loan is worked out by the server alone, so nothing moves until it has agreed. */
  async addLoanPayment({ name, ...payment }: LoanPayment): Promise<Sent> {
    const { amount, date } = payment;
    const reply = await this.#entries.add('loan/repayments', payment, {
      reads: ['loans', 'transactions'],
      warn: warnOf(name, amount, date, 'Loan Payment Not Accepted'),
      record: { title: `Added loan payment: ${name}`, amount, details: [name, date] },
    });
    if (reply.success) sayWhereItWent([{ ledger: 'LoanRepay', ...payment, name, category: '' }], reply);
    return reply;
  }
}
