import { formatDay } from '#domain/dates';
import { spreadProblem } from '#domain/instalments';
import { normaliseCreditAction, restEasyMovementLabel, titleOfMovement } from '#domain/ledger/entry';
import type { StoredRows } from '#domain/ledger/replies';
import { moneyText, sumOf, type Pence } from '#domain/money';
import { recordActivity, type Activity } from '#server/activity/activityLog';
import { readCurrencySign } from '#server/config/config';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { rememberMerchant } from '#server/merchants/merchantMap';
import { changeFundDeposit, presentFundName } from '#server/planning/sinkingFunds';
import { addAmountOwed, findAmountsOwed, readAmountOwed } from './amountOwed';
import { readCards } from './cards';
import { addEntry, addSpreadEntry, readRows } from './entries';
import {
  readAmount,
  readCard,
  readCreditCard,
  readDay,
  readDescription,
  readFund,
  readMoney,
  readPayment,
  readReceivingCard,
} from './entryRules';
import { admitLoanPayment } from './loanPayments';
import { noteCountedTwice } from './opening';
import { removeEntries } from './removal';
import { addReserveMovement, readReserve } from './reserve';
import type { NewEntry } from './storedEntry';

type Request = Record<string, unknown>;

/** Who says that there is such a row. */
export interface Origin {
  /** In the record of changes. */
  label: string;
  /** Of a loan payment. */
  source: string;
  paymentRail: string;
}

export const typed: Origin = { label: 'Manual entry', source: 'manual', paymentRail: 'manual' };

/** Stores one new row, or answers what became of it when it is sent again. */
export type Insertion = (context: ServerContext, userId: number, request: Request, raise: Raise, origin?: Origin) => StoredRows;

/** `add` checks the entry, stores it and gives its id, of several rows the first one's. */
function once(add: (context: ServerContext, userId: number, request: Request, raise: Raise, origin: Origin) => number): Insertion {
  return (context, userId, request, raise, origin = typed) => {
    const key = keyOf(request);
    const known = findSent(context.store, userId, 'ledger_entries', key);
    const id = known ?? add(context, userId, request, raise, origin);
    if (known === undefined) {
      context.store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
      if (origin === typed) noteCountedTwice(context.store, userId, id);
      raise('transactions');
    }
    return { rowId: id, stored: readRows(context.store, userId, id) };
  };
}

/** Null where none was sent, which is no row's key. */
function keyOf({ entryKey }: Request): string | null {
  return textOf(entryKey).slice(0, 100) || null;
}

/** The row that such an entry made when it was sent before. A device may send it again days later, and somebody has deleted it since. */
function findSent(store: Store, userId: number, table: 'ledger_entries' | 'reserve_movements', key: string | null): number | undefined {
  const known = store.prepare(`SELECT id FROM ${table} WHERE user_id = ? AND entry_key = ?`).pluck().get(userId, key);
  if (known === undefined && store.prepare('SELECT 1 FROM deleted_entries WHERE user_id = ? AND entry_key = ?').get(userId, key))
    throw new Refusal('It had reached your ledger, and was deleted there since. Add it again if you want it back.');
  return known as number | undefined;
}

export const insertSpending = once((context, userId, request, raise, origin) => {
  const { store } = context;
  const { card, isCredit } = readCard(readCards(store, userId), request.card);
  const sinkingFund = presentFundName(store, userId, readFund(request.sinkingFund, isCredit));
  const description = readDescription(request.description);
  const entry = { ledger: 'Spending', ...readPayment(request, 'merchant'), card, description, sinkingFund } satisfies NewEntry;
  // In a request `isDpa` is the number of months, and 0 where the cost isn't spread.
  const months = Number(request.isDpa) || 1;
  const problem = months === 1 ? null : spreadProblem(entry.pence, months);
  if (problem) throw new Refusal(problem);

  if (sinkingFund) {
    changeFundDeposit(store, userId, sinkingFund, -entry.pence);
    raise('sinkingFunds');
  }
  if (rememberMerchant(store, userId, entry)) raise('merchantMap');
  noteAdded(context, userId, 'spending', 'spending', entry, origin, [card, sinkingFund ? `Sinking fund: ${sinkingFund}` : '']);
  return months === 1 ? addEntry(store, userId, entry) : addSpreadEntry(store, userId, entry, months);
});

export const insertIncome = once((context, userId, request, raise, origin) => {
  const payment = readPayment(request, 'source');
  const entry = {
    ledger: 'Income',
    ...payment,
    card: readReceivingCard(readCards(context.store, userId), request.card),
  } satisfies NewEntry;
  // Money back onto a card says nothing of the card that pays there.
  if (rememberMerchant(context.store, userId, payment)) raise('merchantMap');
  noteAdded(context, userId, 'income', 'income', entry, origin, [entry.category]);
  return addEntry(context.store, userId, entry);
});

export const insertCreditMovement = once((context, userId, request, raise, origin) => {
  if (request.action === 'amount_owed') {
    const owed = readAmountOwed(context.store, userId, request);
    removeEntries(context.store, findAmountsOwed(context.store, userId, owed), raise);
    return addAmountOwed(context, userId, owed, origin.label);
  }
  const { card } = readCreditCard(readCards(context.store, userId), request.card);
  const action = normaliseCreditAction(request.action);
  const entry = { ledger: 'CreditRepay', ...readMoney(request), name: card, category: '', card, action } satisfies NewEntry;
  noteAdded(context, userId, 'credit_repayment', titleOfMovement(entry), entry, origin);
  return addEntry(context.store, userId, entry);
});

export const insertLoanPayment = once((context, userId, request, raise, origin) => {
  const money = readMoney(request);
  const overpaidPence = request.overpaymentAmount === 0 ? 0 : readAmount(request.overpaymentAmount);
  const payment = { ...money, loanId: Number(request.loanId), overpaidPence };
  const loan = admitLoanPayment(context, userId, payment);

  const { source, paymentRail } = origin;
  const entry = { ledger: 'LoanRepay', ...money, name: loan.name, loanId: loan.id, overpaidPence, source, paymentRail } satisfies NewEntry;
  raise('loans');
  noteAdded(context, userId, 'loan_repayment', 'loan payment', entry, origin);
  return addEntry(context.store, userId, entry);
});

const reserveMovements = ['Interest', 'Emergency Fund'];

export const insertReserveMovement: Insertion = (context, userId, request, raise, origin = typed) => {
  const { store } = context;
  const key = keyOf(request);
  const known = findSent(store, userId, 'reserve_movements', key);
  if (known !== undefined) return { rowId: known };

  const name = textOf(request.name);
  if (!reserveMovements.includes(name)) throw new Refusal('Choose interest or the emergency fund.');
  const isWithdrawal = Number(request.amount) < 0;
  const size = readAmount(isWithdrawal ? -Number(request.amount) : request.amount);
  if (isWithdrawal && origin === typed) checkWithdrawal(context, userId, size);
  const movement = { day: readDay(request.date), pence: isWithdrawal ? -size : size, name };
  const id = addReserveMovement(store, userId, movement);
  store.prepare('UPDATE reserve_movements SET entry_key = ? WHERE id = ?').run(key, id);
  raise('restEasy');
  noteAdded(context, userId, 'rest_easy', 'Rava Devi', { ...movement, name: restEasyMovementLabel(name, movement.pence) }, origin);
  return { rowId: id };
};

/** A slip such as 5,000 for 500 would otherwise be free to spend. */
function checkWithdrawal({ store }: ServerContext, userId: number, size: Pence): void {
  const held = sumOf(readReserve(store, userId).map(({ pence }) => pence));
  if (size <= held) return;
  const sum = moneyText(Math.max(held, 0), readCurrencySign(store, userId));
  throw new Refusal(`Your emergency fund and its interest hold ${sum}. Take out no more than that.`);
}

function noteAdded(
  context: ServerContext,
  userId: number,
  entityType: string,
  kind: string,
  { name, pence, day }: Pick<NewEntry, 'name' | 'pence' | 'day'>,
  { label }: Origin,
  details: string[] = [],
): void {
  const entry: Activity = {
    title: `Added ${kind}: ${name}`,
    summary: [label, ...details, formatDay(day)].filter(Boolean).join(' - '),
    amount: pence,
    entityType,
    operation: 'created',
  };
  recordActivity(context, userId, entry);
}
