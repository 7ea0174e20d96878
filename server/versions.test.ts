import { expect, test } from 'vitest';
import { contract, pathOf, type RoutesWith } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { dayOf, formatDay } from '#domain/dates';
import type { ResourceName } from '#domain/resources';
import { openDemoUser } from './demo/demoUser';
import { openTestApp, type TestReply, type TestUser } from './testing/testApp';

const ALL_TIME = {
  month: [0],
  months: [0],
  viewYear: [1],
  viewYears: [1],
  search: '',
  searchFields: ['all'],
  filter: 'none',
  filterMode: 'any',
};

type Kept = Exclude<RoutesWith<{ signedBy: object }>, RoutesWith<{ isComing: true }>>;

/** What clients keep: while the versions that sign it stand still they never ask again. */
const KEPT = (Object.entries(contract) as [Kept, Route][]).filter(([, { signedBy, isComing }]) => signedBy && !isComing);

/** The bodies of those that are asked for by POST. */
const ASKED: Record<Extract<Kept, `POST ${string}`>, object> = {
  'POST /api/transaction/process': ALL_TIME,
  'POST /charts/heatmap': { viewYear: [1], currency: '£' },
  'POST /api/charts/gaussian': { viewYear: [1], includeDpaAllocations: false },
  'POST /loans/engine': { loanId: null },
};

type Write = (user: TestUser) => Promise<TestReply>;

const post =
  (path: string, body: object): Write =>
  (user) =>
    user.post(path, body);

/** Deletes the newest ledger row of a kind. */
const deleteRow =
  (ledger: string, path: string, describe: (row: TestReply) => object): Write =>
  async (user) => {
    const { transaction } = await user.get('/api/transactions/bootstrap');
    return user.post(
      path,
      describe(transaction.find((row: TestReply) => row.ledger === ledger && !row.dpa && !row.brokerage && row.category !== 'baseline')),
    );
  };

/** Edits the newest ledger row of a kind. */
const editRow =
  (tag: string, updatesOf: (row: TestReply) => object): Write =>
  async (user) => {
    const { transaction } = await user.get('/api/transactions/bootstrap');
    const row = transaction.find((each: TestReply) => each.ledger === tag && !each.dpa && !each.brokerage && each.category !== 'baseline');
    return user.post('/insert/edit', { id: row.id, tag, updates: updatesOf(row) });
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

const plain = (row: TestReply) => ({
  db_id: row.id,
  is_dpa: false,
  amount: row.amount,
  name: row.name,
  category: row.category,
  date: row.date,
  region: row.region,
});

/** On which the household has payments that nobody has seen yet. */
const NOW = new Date(2026, 4, 20, 12);
const TODAY = formatDay(dayOf(NOW));
const ENTERED = { amount: 5, date: TODAY, region: 'United Kingdom' };

const WRITES: [what: string, write: Write][] = [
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
  [
    'a preset',
    post('/api/transaction/filter-presets', {
      name: 'A',
      filters: { date: { months: [0], years: [1] }, filters: { groups: {}, matchMode: 'any' }, search: { fields: ['all'], query: '' } },
    }),
  ],
  [
    'a mapping of a bank file',
    post('/api/bulk-import/mappings', {
      title: 'A',
      mapping: { csvFileName: '', headers: [], connections: [], labelBlocks: [], conditionBlocks: [], leftOut: [] },
    }),
  ],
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

test('whatever a write changes on screen, it raises, returns and keeps the versions of it', async () => {
  const app = openTestApp({ now: () => NOW });
  openDemoUser(app.context);
  const user = app.signIn('Demo');
  const read = () =>
    Promise.all(
      KEPT.map(([name]) => (name in ASKED ? user.post(pathOf(name), ASKED[name as keyof typeof ASKED]) : user.get(pathOf(name)))),
    );
  const plainReplies = (replies: TestReply[]) => replies.map((reply) => JSON.stringify({ ...reply, resourceVersions: undefined }));

  const readFigures = async () => JSON.stringify((await user.get('/api/financial/summary')).breakdown);
  const readLog = async () => (await user.get('/api/financial/activity?limit=1')).entries[0]?.id ?? 0;

  let [replies, figures, log] = [plainReplies(await read()), await readFigures(), await readLog()];
  let versions = app.context.changes.versions(user.id);
  for (const [what, write] of WRITES) {
    const reply = await write(user);
    expect(reply, what).toMatchObject({ success: true });
    const later = app.context.changes.versions(user.id);
    const raised = (Object.keys(later) as ResourceName[]).filter((name) => later[name] > versions[name]);
    expect(reply.resourceVersions, what).toEqual(Object.fromEntries(raised.map((name) => [name, later[name]])));
    const changed = plainReplies(await read());
    for (const [index, [kept, { signedBy = [] }]] of KEPT.entries())
      if (changed[index] !== replies[index])
        expect(
          signedBy.some((name) => raised.includes(name)),
          `${what} changes ${kept}`,
        ).toBe(true);
    const [laterFigures, laterLog] = [await readFigures(), await readLog()];
    if (laterFigures !== figures)
      expect.soft(laterLog, `${what} changes money, and belongs into the record of changes`).toBeGreaterThan(log);
    [replies, versions, figures, log] = [changed, later, laterFigures, laterLog];
  }
});

test('a new day raises what changes with the calendar alone, once', async () => {
  let time = new Date(2026, 4, 20, 23, 59).getTime();
  const app = openTestApp({ now: () => new Date(time) });
  const user = app.addUser();
  const read = async () => (await user.get('/account')).resourceVersions;
  const before = await read();
  time += 2 * 60_000;
  const after = await read();
  const raised = Object.keys(after).filter((name) => after[name as ResourceName] !== before[name as ResourceName]);
  expect(raised.sort()).toEqual(['loans', 'restEasy', 'transactions']);
  expect(await read()).toEqual(after);
});
