import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sanitiseFragment } from '#core/elements/sanitise';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { ApiReply } from '#domain/reply';
import { recountLedgerTotals } from '#core/ledger/ledgerTotals';
import type { RowMarkup } from '../rows/rowParts';
import { TransactionRowTemplates } from '../rows/transactionRowTemplates';
import { LedgerDeletion } from './ledgerDeletion';

const date = `01/01/${new Date().getFullYear()}`;
const spread = { isDpa: true, specific: 1, installments: 2, start: date, end: date, total: 30.01, parentId: 5 };

const row = (id: number, fields: Partial<LedgerEntry>): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date,
  amount: 10.1,
  name: 'Tesco',
  category: 'Groceries',
  card: 'Monzo',
  region: 'France',
  ...fields,
});

const ledger = (): LedgerEntry[] => [
  row(1, {}),
  row(2, { card: 'Amex', amount: 20.2 }),
  row(3, { sinkingFund: 'Holiday' }),
  row(4, { ledger: 'Income', name: 'Acme', category: 'Salary', amount: 1000 }),
  row(5, { dpa: spread, amount: 15.01 }),
  row(6, { dpa: { ...spread, specific: 2 }, amount: 15 }),
  row(7, { ledger: 'CreditRepay', name: 'Amex', card: 'Amex', category: '', action: 'repayment', amount: 50 }),
  row(8, { ledger: 'Income', name: 'Baseline', category: 'baseline' }),
  row(9, { name: 'Tesco', amount: 15 }),
];

/** Everything on the screen that follows from the ledger. */
const figures = () => {
  const {
    SERVER_DISPOSABLE,
    SERVER_ASSETS,
    SERVER_LIABILITIES,
    SERVER_NET_WORTH,
    CREDIT,
    SINKING_FUND,
    SPENDING,
    INCOME,
    REST_EASY,
    TRANSACTION,
  } = FinancialState;
  return structuredClone({
    figures: { disposable: SERVER_DISPOSABLE, assets: SERVER_ASSETS, liabilities: SERVER_LIABILITIES, netWorth: SERVER_NET_WORTH },
    owed: CREDIT.CARD_BALANCES[0].rawAmount,
    fund: SINKING_FUND.DEPOSITS.Holiday,
    totals: [SPENDING.TOTAL, CREDIT.TOTAL, CREDIT.REPAID, INCOME.TOTAL],
    ids: TRANSACTION.LIST.map(({ id }) => id),
    reserve: REST_EASY.ENTRY,
  });
};

let sent: [string, unknown][];
let answer: (reply: ApiReply | Error) => void;
let requests: unknown[];
let unsubscribe: () => void;
let deletion: LedgerDeletion;

beforeEach(() => {
  deletion = new LedgerDeletion(new LumetoService());
  document.body.innerHTML = '<input id="monthSelectSpending" value="0">';
  Object.assign(UserState.CARDS, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
  FinancialState.TRANSACTION.LIST = ledger();
  FinancialState.REST_EASY.ENTRY = [
    { id: 2, name: 'Emergency Fund', amount: 100, date },
    { id: 1, name: 'Interest', amount: 4.2, date },
  ];
  FinancialState.CREDIT.CARD_BALANCES = [{ name: 'Amex', amount: 20.2, rawAmount: 20.2 }];
  FinancialState.SINKING_FUND.DEPOSITS = { Holiday: 200.3 };
  Object.assign(FinancialState, { SERVER_DISPOSABLE: 1000.1, SERVER_ASSETS: 5000.2, SERVER_LIABILITIES: 20.2, SERVER_NET_WORTH: 4980 });
  recountLedgerTotals();
  sent = [];
  requests = [];
  unsubscribe = EventBus.subscribe('Realtime:HydrateRequested', (request) => requests.push(request));
  answerRequests(async (path, { body }) => {
    if (!path.startsWith('/delete')) return { body: { success: false } };
    sent.push([path, JSON.parse(String(body))]);
    const reply = await new Promise<ApiReply | Error>((resolve) => (answer = resolve));
    if (reply instanceof Error) throw reply;
    return { body: reply };
  });
});
afterEach(() => {
  unsubscribe();
  removeHost();
});

const { transactRow, creditRow, restEasyRow } = TransactionRowTemplates;

/** Presses the Delete of a row's menu. */
function press({ contents }: RowMarkup): Promise<unknown> {
  const button = sanitiseFragment(contents.menu!().text).querySelector<HTMLElement>('.deleteSpendingRow');
  return button ? deletion.deleteTransaction(button) : Promise.resolve('no button');
}

const entry = (id: number) => {
  const found = FinancialState.TRANSACTION.LIST.find((one) => one.id === id)!;
  return transactRow({ ...found, index: `k${id}`, isSpending: found.ledger === 'Spending' });
};
const repayment = () => creditRow('k7', 50, 'Amex', date, 7);
const reserve = (id: number, name: string, amount: number) => restEasyRow({ id, name, amount, date, index: 'r' });

test.each([
  ['a payment', () => entry(1), { disposable: 1010.2, assets: 5010.3, netWorth: 4990.1 }, [1]],
  ['a payment by credit card', () => entry(2), { liabilities: 0, netWorth: 5000.2 }, [2]],
  ['a payment out of a fund', () => entry(3), { assets: 5010.3, netWorth: 4990.1 }, [3]],
  ['income', () => entry(4), { disposable: 0.1, assets: 4000.2, netWorth: 3980 }, [4]],
  ['a spread purchase, and no other of that merchant', () => entry(6), { disposable: 1030.11, assets: 5030.21, netWorth: 5010.01 }, [5, 6]],
  ['a repayment', repayment, { disposable: 1050.1, assets: 5050.2, liabilities: 70.2 }, [7]],
  ['interest', () => reserve(1, 'Interest', 4.2), { assets: 4996, netWorth: 4975.8 }, []],
  ['money put aside', () => reserve(2, 'Emergency Fund', 100), { disposable: 1100.1 }, []],
])('deleting %s moves each figure at once, and a refusal or a lost connection moves it back', async (_what, markup, moved, gone) => {
  const before = figures();
  for (const outcome of [{ success: false }, new Error('connection lost')]) {
    const deleted = press(markup());
    await vi.waitFor(() => expect(sent.length).toBeGreaterThan(0));
    const now = figures();
    expect(now.figures).toEqual({ ...before.figures, ...moved });
    expect(now.ids).toEqual(before.ids.filter((id) => !(gone as unknown[]).includes(id)));
    answer(outcome);
    await deleted;
    expect(figures()).toEqual(before);
    expect(requests).toEqual([expect.objectContaining({ source: 'ledger_rollback' })]);
    [sent, requests] = [[], []];
  }
});

test('the server is told which row it is, and of a spread purchase the whole', async () => {
  void press(entry(6));
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const year = new Date().getFullYear();
  const shown = { amount: '15', name: 'Tesco', category: 'Groceries', date, region: 'France', year, card: 'Monzo' };
  expect(sent).toEqual([['/delete/spending', { db_id: 5, is_dpa: true, ...shown }]]);
  answer({ success: true });
});

test('what the server confirmed stays deleted, and a second press asks for nothing more', async () => {
  const versions = { transactions: 7 };
  const markup = entry(1);
  const deleted = press(markup);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  answer({ success: true, resourceVersions: versions });
  await deleted;
  expect(await press(markup)).toBeUndefined();
  expect(figures().ids).toEqual([2, 3, 4, 5, 6, 7, 8, 9]);
  expect(requests).toEqual([{ appliedResources: ['transactions'], resourceVersions: versions, resources: [], source: 'ledger_mutation' }]);
});

test('of two deletions on their way, a refused one brings back only its own row', async () => {
  const first = press(entry(1));
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const answerFirst = answer;
  const second = press(entry(4));
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  answer({ success: true });
  await second;
  answerFirst({ success: false });
  await first;
  expect(figures()).toMatchObject({ ids: [1, 2, 3, 5, 6, 7, 8, 9], totals: [85.41, 20.2, 50, 10.1] });
  expect(figures().figures).toMatchObject({ disposable: 0.1, netWorth: 3980 });
});

test('the opening balance can’t be deleted, nor a loan payment that has no id', async () => {
  expect(await press(entry(8))).toBe('no button');
  const warnings: unknown[] = [];
  const stop = EventBus.subscribe('Notification:Show', (warning) => warnings.push(warning.message));
  const button = document.createElement('button');
  Object.assign(button.dataset, { flow: 'LoanRepay', db_id: '' });
  await deletion.deleteTransaction(button);
  stop();
  expect(warnings).toEqual(['The loan payment could not be identified.']);
  expect(sent).toEqual([]);
});
