import { expect } from 'vitest';
import { accounts } from '#domain/api/accounts';
import { contract } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { dayOf, formatDay } from '#domain/dates';
import { demoAccount } from '#server/demo/savings';
import { decide, FILED, HOUSEHOLD_DAY, REPORTED } from './household';
import type { TestReply, TestUser } from './testApp';

/** They change the account itself or reach the makers of Lumeto; tests of their own look after them. */
const LEFT_OUT: readonly string[] = [
  ...Object.keys(accounts),
  'POST /insert/bug-report',
  'POST /api/reviews/mine',
  'POST /merchant-icons/report',
];

/** Fails for each write of the contract that `WRITES` doesn't send. */
export function expectAllTried(sent: ReadonlySet<string>): void {
  const writes = Object.entries<Route>(contract).filter(
    ([name, { isUnserved, isDirect, isQuery }]) => !name.startsWith('GET') && !isUnserved && !isDirect && !isQuery,
  );
  const missing = writes.map(([name]) => name).filter((name) => !sent.has(name) && !LEFT_OUT.includes(name));
  expect(missing, 'Each route that writes needs a line in WRITES, in server/testing/writes.ts').toEqual([]);
}

/** The same user; `hear` gets each request before it is sent, and may send it as somebody else. */
export function overhear(user: TestUser, hear: (route: string, sendAs: (other: TestUser) => Promise<TestReply>) => unknown): TestUser {
  const routeOf = (request: string) =>
    Object.keys(contract).find((name) => new RegExp(`^${name.replaceAll(/\{\w+\}/g, '[^/]+')}$`).test(request)) ?? request;
  return {
    ...user,
    async post(path, body) {
      await hear(routeOf(`POST ${path}`), (other) => other.post(path, body));
      return user.post(path, body);
    },
    async delete(path) {
      await hear(routeOf(`DELETE ${path}`), (other) => other.delete(path));
      return user.delete(path);
    },
  };
}

type Write = (user: TestUser) => Promise<TestReply>;

const post =
  (path: string, body: object): Write =>
  (user) =>
    user.post(path, body);

/** The newest ledger row of a kind that stands for itself alone. */
async function newestRow(user: TestUser, ledger: string): Promise<TestReply> {
  const { transaction } = await user.get('/api/transactions/bootstrap');
  return transaction.find((row: TestReply) => row.ledger === ledger && !row.dpa && !row.brokerage && row.category !== 'baseline');
}

const deleteRow =
  (ledger: string, path: string, describe: (row: TestReply) => object): Write =>
  async (user) =>
    user.post(path, describe(await newestRow(user, ledger)));

const editRow =
  (tag: string, updatesOf: (row: TestReply) => object): Write =>
  async (user) => {
    const row = await newestRow(user, tag);
    return user.post('/insert/edit', { id: row.id, tag, updates: updatesOf(row) });
  };

const enterOnCard =
  (action: string): Write =>
  async (user) => {
    const card = (await user.get('/api/cards')).cards.CREDIT[0];
    return user.post('/insert/credit', { ...ENTERED, card, action, year: '2026' });
  };

/** Changes or deletes the newest spending, some of it paid from funds. */
const changeMany =
  (operation: string, updates?: object): Write =>
  async (user) => {
    const { transaction } = await user.get('/api/transactions/bootstrap');
    const rows = transaction.filter((row: TestReply) => row.ledger === 'Spending' && !row.brokerage);
    const chosenFrom = (await user.get('/account')).resourceVersions.transactions;
    const ids = [...rows.slice(0, 10), rows.find((row: TestReply) => row.sinkingFund)].map(({ id }: TestReply) => id);
    return user.post('/api/transaction/bulk', { ledger: 'Spending', operation, ids, updates, chosenFrom });
  };

/** Of the household's only mapping of bank payments. */
const changeMapping =
  (change: string, body?: object): Write =>
  async (user) => {
    const [{ accountId }] = (await user.get('/api/bank-sync/status')).accounts;
    const [{ id }] = (await user.get(`/api/bank-sync/mappings?accountId=${accountId}`)).mappings;
    return user.post(`/api/bank-sync/mappings/${id}/${change}`, body);
  };

const plain = (row: TestReply) => ({
  db_id: row.id,
  is_dpa: false,
  amount: row.amount,
  name: row.name,
  category: row.category,
  date: row.date,
  region: row.region,
});

const NOTIFICATION = '5d1c3f0a-7c52-4e0b-9a64-0c1f5f2f7a22';
const TODAY = formatDay(dayOf(HOUSEHOLD_DAY));
const ENTERED = { amount: 5, date: TODAY, region: 'United Kingdom' };

const FILTERS = { date: { months: [0], years: [1] }, filters: { groups: {}, matchMode: 'any' }, search: { fields: ['all'], query: '' } };
const MAPPING = { csvFileName: '', headers: [], connections: [], labelBlocks: [], conditionBlocks: [], leftOut: [] };

/** Every kind of change that the server takes, in an order in which each finds what it needs. Try a new one on the household of `household.ts`. */
export const WRITES: [what: string, write: Write][] = [
  ['a switch', post('/insert/config', { feature_flag: { interface: { Loans: false } } })],
  [
    'other buckets',
    post('/insert/config', { feature_flag: { spendingBuckets: { fixed: ['Groceries'], flexible: ['Subscription'], irregular: [] } } }),
  ],
  ['a budget plan', post('/insert/budget', { budgets: { '2025': { Food: { amount: 5, categories: ['Groceries'], onPreview: true } } } })],
  ['a budget', post('/insert/budget/edit', { year: 2025, originalName: 'Food', name: 'Meals', amount: 6 })],
  [
    'a fund with a new name',
    async (user) => {
      const { GOALS } = (await user.get('/api/sinking-funds')).sinkingFunds;
      return user.post('/insert/sinkingFund/edit', {
        originalName: Object.keys(GOALS)[0],
        name: 'Renamed',
        target: 900,
        colour: '#123456',
      });
    },
  ],
  [
    'money put aside',
    async (user) => {
      const { sinkingFunds } = await user.get('/api/sinking-funds');
      return user.post('/insert/sinkingFund', { funds: { ...sinkingFunds, DEPOSITS: { ...sinkingFunds.DEPOSITS, Renamed: 899 } } });
    },
  ],
  [
    'a spending entered that a fund pays',
    async (user) => {
      const { GOALS } = (await user.get('/api/sinking-funds')).sinkingFunds;
      const card = (await user.get('/api/cards')).cards.DEBIT[0];
      return user.post('/insert/spending', { ...ENTERED, name: 'New Shop', category: 'Gifts', card, sinkingFund: Object.keys(GOALS)[0] });
    },
  ],
  ['an income entered', post('/insert/income', { ...ENTERED, name: 'New Studio', category: 'Salary' })],
  ['a card repayment entered', enterOnCard('repayment')],
  ['what a card owes entered', enterOnCard('amount_owed')],
  ['a reserve movement entered', post('/insert/restEasy', { ...ENTERED, name: 'Emergency Fund' })],
  [
    'a loan payment entered',
    async (user) => {
      const { loans } = await user.post('/loans/engine', { loanId: null });
      return user.post('/insert/loan/repayments', { ...ENTERED, loanId: loans[0].id, overpaymentAmount: 5 });
    },
  ],
  [
    'a loan entered',
    post('/insert/loan/new', {
      name: 'Boat',
      amount: 5000,
      duration: 24,
      startDate: TODAY,
      periods: [{ rate: 0.05, length: 12 }, { rate: 0.06 }],
    }),
  ],
  [
    'a stage of a loan removed',
    async (user) => user.post('/insert/loan/refinance', { id: (await user.post('/loans/engine')).loans.at(-1).id, periodIndex: 0 }),
  ],
  ['a spending edited', editRow('Spending', () => ({ amount: 4.2, category: 'Gifts' }))],
  ['an income edited', editRow('Income', ({ amount }) => ({ amount: amount + 1 }))],
  ['a card repayment edited', editRow('CreditRepay', ({ amount }) => ({ amount: amount + 1 }))],
  ['a loan payment edited', editRow('LoanRepay', ({ amount }) => ({ overpaymentAmount: amount }))],
  ['a preset', post('/api/transaction/filter-presets', { name: 'A', filters: FILTERS })],
  [
    'a preset replaced',
    async (user) => {
      const [{ id }] = (await user.get('/api/transaction/filter-presets')).presets;
      return user.post('/api/transaction/filter-presets', { id, name: 'B', filters: FILTERS });
    },
  ],
  ['a mapping of a bank file', post('/api/bulk-import/mappings', { title: 'A', mapping: MAPPING })],
  [
    'a mapping of a bank file replaced',
    async (user) => {
      const [{ id }] = (await user.get('/api/bulk-import/mappings')).mappings;
      return user.post('/api/bulk-import/mappings', { id, title: 'B', mapping: MAPPING });
    },
  ],
  [
    'a preset deleted',
    async (user) =>
      user.post('/delete/transaction/filter-preset', { id: (await user.get('/api/transaction/filter-presets')).presets[0].id }),
  ],
  [
    'a mapping of a bank file deleted',
    async (user) => user.post('/delete/bulk-import/mapping', { id: (await user.get('/api/bulk-import/mappings')).mappings[0].id }),
  ],
  [
    'a bank file',
    post('/api/bulk-import/transactions', {
      csvFileName: 'may.csv',
      transactions: [
        { ...FILED, amount: '3.40', date: TODAY, description: '', index: 1, merchant: 'Costa', originalMerchant: 'COSTA 43', rowIndex: 0 },
      ],
    }),
  ],
  ['a notification', post('/api/notifications', { id: NOTIFICATION, eyebrow: 'A', title: 'B', message: 'C', tone: 'info' })],
  ['a notification read', post('/api/notifications/read', { ids: [NOTIFICATION] })],
  [
    'notifications cleared',
    async (user) => {
      const [{ sequence }] = (await user.get('/api/notifications')).entries;
      return user.post('/api/notifications/clear', { through: String(sequence), keepIds: [] });
    },
  ],
  ['a monthly report seen', post('/api/financial/monthly-report/seen', { year: 2026, month: 4 })],
  ['many spendings refiled', changeMany('update', { category: 'Gifts', name: 'Somebody New' })],
  ['many spendings deleted', changeMany('delete')],
  ['a spending deleted', deleteRow('Spending', '/delete/spending', plain)],
  [
    'a spending paid from a fund deleted',
    async (user) => {
      const { transaction } = await user.get('/api/transactions/bootstrap');
      return user.post('/delete/spending', plain(transaction.find((row: TestReply) => row.sinkingFund)));
    },
  ],
  ['an income deleted', deleteRow('Income', '/delete/income', plain)],
  [
    'a card repayment deleted',
    deleteRow('CreditRepay', '/delete/credit', ({ id, amount, card, action, date }) => ({ id, amount, card, action, date })),
  ],
  ['a loan payment deleted', deleteRow('LoanRepay', '/delete/loan/repayments', ({ id }) => ({ repaymentId: id }))],
  [
    'a loan refinanced',
    async (user) => {
      const { loans } = await user.post('/loans/engine');
      const { id } = loans.find(({ status }: TestReply) => status === 'active');
      return user.post('/insert/loan/refinance', { id, rate: 0.01, refinanceDate: TODAY });
    },
  ],
  [
    'a refinance removed',
    async (user) => {
      const loan = (await user.post('/loans/engine')).loans.find(({ phases }: TestReply) => phases.length > 0);
      return user.post('/delete/loan/refinance', { id: loan.id, phaseId: loan.phases[0].id });
    },
  ],
  ['a loan deleted', async (user) => user.post('/delete/loan', { loanId: (await user.post('/loans/engine')).loans[0].id })],
  [
    'a reserve movement deleted',
    async (user) => {
      const [entry] = (await user.get('/restEasy/engine')).entries;
      return user.post('/delete/restEasy', { ...entry, amount: String(entry.amount) });
    },
  ],
  [
    'a subscription cancelled',
    async (user) => {
      const { subscriptionTracking } = await user.get('/api/budgets/subscription-insights?activeTab=active');
      const item = subscriptionTracking.items.find(({ state }: TestReply) => state === 'tracked');
      return user.post('/api/budgets/subscription-tracking', { action: 'cancel', transactionId: item.transactionId, ledger: 'Spending' });
    },
  ],
  [
    'an imported payment seen',
    async (user) => {
      const { transaction } = await user.get('/api/transactions/bootstrap');
      const unseen = transaction.find((row: TestReply) => row.lumetoBankTransaction?.userSeenAt === null);
      return user.post('/api/bank-sync/imports/seen', { bankImportIds: [unseen.lumetoBankTransaction.bankImportId] });
    },
  ],
  ['a bank asked for', post('/goCardless/createRequisition', { bank: 'MONZO_MONZGB2L', name: 'Monzo' })],
  [
    'a bank request cancelled',
    async (user) => {
      const [{ connectionId, bank, name }] = (await user.get('/goCardless/getBanks')).pending;
      return user.post('/goCardless/cancel', { connectionId, bank, name });
    },
  ],
  ['a bank payment filed', (user) => decide(user, 'filed', 'import', { ...FILED, amount: String(REPORTED.filed), rememberMapping: true })],
  ['the choice for later ones paused', changeMapping('status', { status: 'paused' })],
  ['the choice for later ones deleted', changeMapping('delete')],
  ['a bank payment taken out of the ledger', (user) => decide(user, 'removed', 'remove')],
  ['a bank payment ignored', (user) => decide(user, 'ignored', 'ignore')],
  ['a bank payment asked about again', (user) => decide(user, 'ignored', 'restore')],
  ['a bank payment kept that the bank took back', (user) => decide(user, 'takenBack', 'keep')],
  ['a bank payment told apart from a typed one', (user) => decide(user, 'typed', 'reconcile', { action: 'separate' })],
  [
    'a bank payment left to the brokerage',
    (user) => decide(user, 'toBrokerage', 'brokerage-transfer', { brokerageAccountId: demoAccount.id, rememberMapping: false }),
  ],
  [
    'a bank account without a card',
    async (user) => {
      const [{ accountId }] = (await user.get('/api/bank-sync/status')).accounts;
      return user.post(`/api/bank-sync/accounts/${accountId}`, { configuredCard: null });
    },
  ],
  [
    'a bank disconnected',
    async (user) => {
      const [{ connectionId, bank, name }] = (await user.get('/goCardless/getBanks')).connected;
      return user.post('/goCardless/revoke', { connectionId, bank, name });
    },
  ],
  [
    'a dividend reviewed',
    async (user) => {
      const [{ id, fingerprint, kind, category, amount }] = (await user.get('/api/snaptrade/activity')).activities;
      return user.post(`/api/snaptrade/activity/${id}/review`, { fingerprint, kind, category, amount });
    },
  ],
  ['a brokerage asked for', post('/api/snaptrade/connections/portal', { broker: 'ALPACA' })],
  [
    'a brokerage asked for again',
    async (user) => user.post(`/api/snaptrade/connections/${(await user.get('/api/snaptrade/connections')).connections[0].id}/reconnect`),
  ],
  [
    'brokerage capital confirmed',
    async (user) => {
      const [{ accountId, fingerprint, currency }] = (await user.get('/api/snaptrade/capital')).accounts;
      return user.post('/api/snaptrade/capital', { accountId, fingerprint, currency, amount: '10' });
    },
  ],
  [
    'a brokerage disconnected',
    async (user) => user.delete(`/api/snaptrade/connections/${(await user.get('/api/snaptrade/connections')).connections[0].id}`),
  ],
  [
    'a card made a credit card',
    async (user) => {
      const { CREDIT, DEBIT } = (await user.get('/api/cards')).cards;
      return user.post('/insert/card', { cards: { CREDIT: [...CREDIT, DEBIT.at(-1)], DEBIT: DEBIT.slice(0, -1) } });
    },
  ],
];
