import { formatDay } from '#domain/dates';
import {
  BROKERAGE_INCOME,
  isAmountOwed,
  isBaselineIncome,
  movementOf,
  normaliseCreditAction,
  titleOfMovement,
  type BrokerageRecord,
} from '#domain/ledger/entry';
import type { StoredRows } from '#domain/ledger/replies';
import { fromPence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { rememberMerchant } from '#server/merchants/merchantMap';
import { changeFundDeposit, presentFundName } from '#server/planning/sinkingFunds';
import { readCards } from './cards';
import { findEntry, isImported, readRows, updateEntry } from './entries';
import {
  readAmount,
  readBalance,
  readCard,
  readCategory,
  readCreditCard,
  readDay,
  readDescription,
  readFund,
  readName,
  readReceivingCard,
} from './entryRules';
import { admitLoanPayment } from './loanPayments';
import { checkInOpening, correctOpening } from './opening';
import type { StoredEntry } from './storedEntry';
import { moveSubscriptionChoices } from './subscriptionChoices';

interface Edited {
  context: ServerContext;
  userId: number;
  row: StoredEntry;
}

type Change = Partial<Omit<StoredEntry, 'id'>>;
/** Takes a value as it was sent and gives what it changes in the row. */
type Readers = Record<string, (value: unknown, edited: Edited) => Change>;

const amount: Readers[string] = (value) => ({ pence: readWritten(value) });
const date: Readers[string] = (value) => ({ day: readDay(value) });
/** The opening balance was counted after it, and holds its money already: unless another device has put that right by now. */
const inOpening: Readers[string] = (_value, { row }) => (row.inOpening === 'twice' ? { inOpening: 'holds' } : {});
const description: Readers[string] = (value) => ({ description: readDescription(value) || null });
const payment: Readers = {
  amount,
  date,
  inOpening,
  category: (value) => ({ category: readCategory(value) }),
  region: (value) => ({ region: textOf(value).trim() }),
};

const readers: Record<StoredEntry['ledger'], Readers> = {
  Spending: {
    ...payment,
    description,
    name: (value) => ({ name: readName(value, 'merchant') }),
    card: (value, edited) => ({ card: readOwnCard(value, edited, readCard) }),
    sinkingFund: (value, { context, userId }) => ({ sinkingFund: presentFundName(context.store, userId, readFund(value, false)) }),
  },
  Income: {
    ...payment,
    name: (value) => ({ name: readName(value, 'source') }),
    card: (value, { context, userId }) => ({ card: readReceivingCard(readCards(context.store, userId), value) }),
  },
  CreditRepay: {
    amount,
    date,
    inOpening,
    action: (value) => ({ action: normaliseCreditAction(value) }),
    card(value, edited) {
      const card = readOwnCard(value, edited, readCreditCard);
      return { card, name: card };
    },
  },
  LoanRepay: {
    amount,
    date,
    inOpening,
    loanId: (value) => ({ loanId: Number(value) }),
    overpaymentAmount: (value) => ({ overpaidPence: Number(value) === 0 ? 0 : readWritten(value) }),
  },
};

/** What came from elsewhere can only be filed differently. */
function readersOf({ context, row }: Edited): Readers {
  const all = readers[row.ledger];
  const balance: Readers[string] = (value) => ({ pence: readBalance(numberOf(value)) });
  if (isBaselineIncome(row)) return { amount: balance };
  if (isAmountOwed(row)) return { ...all, amount: (value) => ({ pence: readBalance(numberOf(value)), source: null }) };
  if (row.brokerage) {
    const category: Readers[string] = (value) => ({ category: readBrokerageCategory(value, row) });
    return row.ledger === 'Spending' ? { category, date, description } : { category, date };
  }
  const isFromBank = row.source === 'bank_sync' || isImported(context.store, row.id);
  if (row.ledger === 'LoanRepay' && isFromBank) return { loanId: all.loanId, overpaymentAmount: all.overpaymentAmount };
  return all;
}

/** Changes what is sent of a row and leaves the rest: somebody else may have changed that meanwhile. */
export function editEntry(context: ServerContext, userId: number, request: Record<string, unknown>, raise: Raise): StoredRows {
  const { store } = context;
  const row = findEntry(store, userId, Number(request.id));
  if (!row || row.ledger !== request.tag) throw new Refusal('This entry is no longer in your ledger.');
  const fields = Object.entries(recordOf(request.updates));
  if (row.spreadId !== null && fields.some(([field]) => field !== 'inOpening'))
    throw new Refusal('A cost spread over months can only be deleted as a whole and entered again.');

  const edited = { context, userId, row };
  const known = readersOf(edited);
  const changes = fields.map(([field, value]) => {
    if (!Object.hasOwn(known, field)) throw new Refusal('This part of the entry can’t be changed here.');
    return known[field](value, edited);
  });
  const next: StoredEntry = Object.assign({}, row, ...changes);
  if (next.ledger === 'LoanRepay') next.name = admitLoanPayment(context, userId, next, row).name;
  const changed = (Object.keys(next) as (keyof StoredEntry)[]).filter((column) => next[column] !== row[column]);
  if (changed.length > 0) {
    moveFundMoney(edited, next, raise);
    updateEntry(store, next);
    if (isBaselineIncome(row)) correctOpening(context, userId, next.pence - row.pence);
    else checkInOpening(context, userId, row, next);
    const isFiledAnew = changed.some((column) => ['name', 'category', 'card', 'region'].includes(column));
    const isMerchants = !row.brokerage && (row.ledger === 'Spending' || row.ledger === 'Income');
    const merchant = { ...next, card: row.ledger === 'Spending' ? next.card : undefined };
    if (isMerchants && isFiledAnew && rememberMerchant(store, userId, merchant)) raise('merchantMap');
    if (row.ledger === 'Spending') moveSubscriptionChoices(store, userId, [row], next);
    if (row.ledger === 'LoanRepay') raise('loans');
    if (isImported(store, row.id)) raise('bankSync');
    raise('transactions');
    record(edited, next);
  }
  return { rowId: row.id, stored: readRows(store, userId, row.id) };
}

/** The old amount goes back first: a fund that pays the row already has it to spend. */
function moveFundMoney({ context: { store }, userId, row }: Edited, next: StoredEntry, raise: Raise): void {
  readFund(next.sinkingFund, readCards(store, userId).CREDIT.includes(next.card));
  if (next.sinkingFund === row.sinkingFund && next.pence === row.pence) return;
  if (row.sinkingFund) changeFundDeposit(store, userId, row.sinkingFund, row.pence);
  if (next.sinkingFund) changeFundDeposit(store, userId, next.sinkingFund, -next.pence);
  if (row.sinkingFund || next.sinkingFund) raise('sinkingFunds');
}

const readWritten = (value: unknown): number => readAmount(numberOf(value));

/** Fields send an amount as it is written in them: digits and at most one point. */
function numberOf(value: unknown): unknown {
  return typeof value === 'string' && /^-?\d+(\.\d*)?$/.test(value) ? Number(value) : value;
}

/** The row's own card stays good after it has left the settings. */
function readOwnCard(value: unknown, { context: { store }, userId, row }: Edited, read: typeof readCard): string {
  return value === row.card ? row.card : read(readCards(store, userId), value).card;
}

function readBrokerageCategory(value: unknown, row: StoredEntry): string {
  const category = textOf(value);
  const movement = movementOf(JSON.parse(row.brokerage!) as BrokerageRecord, row.category);
  const choices: readonly string[] = row.ledger === 'Income' ? BROKERAGE_INCOME : [movement];
  if (category !== row.category && !choices.includes(category)) throw new Refusal('Choose one of the brokerage’s own categories.');
  return category;
}

const kinds: Record<StoredEntry['ledger'], { entityType: string; title: string }> = {
  Spending: { entityType: 'spending', title: 'spending' },
  Income: { entityType: 'income', title: 'income' },
  CreditRepay: { entityType: 'credit_repayment', title: 'credit repayment' },
  LoanRepay: { entityType: 'loan_repayment', title: 'loan payment' },
};

/** The values that are told of, as people know them. */
function describe(row: StoredEntry): Record<string, string> {
  const overpayment = row.overpaidPence === null ? '' : fromPence(row.overpaidPence).toFixed(2);
  const { name, category, card, region, description: text, sinkingFund } = row;
  return {
    name,
    category,
    card,
    region,
    date: formatDay(row.day),
    sinking_fund: sinkingFund ?? '',
    description: text ?? '',
    overpayment,
    main_account: row.inOpening === 'holds' ? 'Not counted' : 'Counted',
  };
}

function record({ context, userId, row }: Edited, next: StoredEntry): void {
  const { entityType, title } = kinds[row.ledger];
  const [before, after] = [describe(row), describe(next)];
  // The name of a credit movement is its card, which is told of once.
  const fields = Object.keys(before).filter(
    (field) => before[field] !== after[field] && !(field === 'name' && row.ledger === 'CreditRepay'),
  );
  const payment = { groupKey: String(row.id), merchant: next.name, count: 1 };
  // Called as the ledger and the first set-up call it.
  const [name, kind] = isBaselineIncome(next)
    ? ['Baseline', 'Opening balance']
    : [next.name, next.ledger === 'Income' ? next.category : next.card];
  recordActivity(context, userId, {
    title: `Edited ${next.ledger === 'CreditRepay' ? titleOfMovement(next) : title}: ${name}`,
    summary: [kind, formatDay(next.day)].filter(Boolean).join(' - '),
    amount: next.pence,
    entityType,
    operation: 'updated',
    metadata: {
      before: { amount: fromPence(row.pence) },
      after: { amount: fromPence(next.pence) },
      changeRows: fields.map((field) => ({ ...payment, field, before: before[field], after: after[field] })),
    },
  });
}
