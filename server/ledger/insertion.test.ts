import { beforeEach, expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { addLoan } from '#server/planning/loans/storedLoans';
import { addFund } from '#server/planning/sinkingFunds';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';
import { writeCards } from './cards';
import { addEntry } from './entries';
import { movedBetween, readFigures, readRows } from './testing/standing';

const region = 'United Kingdom';
const coffee = {
  amount: 3.4,
  name: ' Costa ',
  category: 'Coffee',
  date: '10/03/2026',
  card: 'Current',
  region,
  isDpa: '0',
  description: '',
};
const salary = { amount: 2000, name: 'Studio', category: 'Salary', date: '10/03/2026', region };

let app: TestApp;
let user: TestUser;
let loanId: number;

beforeEach(() => {
  app = openTestApp({ now: () => new Date(2026, 2, 15) });
  user = app.addUser();
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex'], DEBIT: ['Current'] });
  addFund(store, user.id, { name: 'Holiday', target: 100_000, deposit: 20_000, colour: '#3366cc' });
  loanId = addLoan(store, user.id, { name: 'Car', pence: 120_000, startDay: 20260110, months: 12, periods: [{ rate: 0 }] });
});

const figures = () => readFigures(user);
const rows = () => readRows(user);

test.each<[string, string, object, object]>([
  ['a debit payment', 'spending', { ...coffee, amount: 50 }, { disposable: -50, assets: -50, netWorth: -50 }],
  ['a card payment over months', 'spending', { ...coffee, amount: 50, card: 'Amex', isDpa: '3' }, { liabilities: 50, netWorth: -50 }],
  ['a payment from a fund', 'spending', { ...coffee, amount: 50, sinkingFund: 'Holiday' }, { assets: -50, netWorth: -50, Holiday: -50 }],
  ['an income', 'income', salary, { disposable: 2000, assets: 2000, netWorth: 2000 }],
  [
    'a cash advance',
    'credit',
    { ...coffee, amount: 50, card: 'Amex', action: 'cash_advance' },
    { disposable: 50, assets: 50, liabilities: 50 },
  ],
  ['money put in the reserve', 'restEasy', { ...coffee, amount: 50, name: 'Emergency Fund' }, { disposable: -50 }],
  ['interest', 'restEasy', { ...coffee, amount: 50, name: 'Interest' }, { assets: 50, netWorth: 50 }],
])('%s moves every figure by exactly that payment, however often it is sent', async (_what, kind, entry, moved) => {
  const before = await figures();
  const body = { ...entry, entryKey: 'one' };
  const first = await user.post(`/insert/${kind}`, body);
  expect(first).toMatchObject({ success: true, rowId: expect.any(Number) });
  const again = await user.post(`/insert/${kind}`, body);
  expect(again).toEqual({ ...first, resourceVersions: {} });
  expect(movedBetween(before, await figures())).toEqual(moved);
});

test('two equal payments are both real', async () => {
  for (const entryKey of ['one', 'two']) await user.post('/insert/spending', { ...coffee, entryKey });
  expect(await rows()).toHaveLength(2);
});

test.each([
  ['spending', coffee],
  ['restEasy', { ...coffee, name: 'Interest' }],
])('a %s that was deleted doesn’t come back from a device that never heard the answer', async (kind, entry) => {
  const before = await figures();
  const { rowId } = await user.post(`/insert/${kind}`, { ...entry, entryKey: 'one' });
  await user.post(`/delete/${kind}`, { db_id: rowId, id: rowId });
  expect(await user.post(`/insert/${kind}`, { ...entry, entryKey: 'one' })).toMatchObject({
    success: false,
    message: expect.stringContaining('deleted there since'),
  });
  expect(await figures()).toEqual(before);
  expect(await user.post(`/insert/${kind}`, { ...entry, entryKey: 'two' })).toMatchObject({ success: true });
});

test('a cost spread over months is answered as it is stored: to the penny, month by month', async () => {
  const { rowId, stored } = await user.post('/insert/spending', {
    ...coffee,
    amount: 100,
    date: '31/01/2026',
    isDpa: '3',
    sinkingFund: 'Holiday',
  });
  expect(stored.map(({ amount, date, name }: LedgerEntry) => [amount, date, name])).toEqual([
    [33.34, '31/01/2026', 'Costa'],
    [33.33, '28/02/2026', 'Costa'],
    [33.33, '31/03/2026', 'Costa'],
  ]);
  expect(stored[0]).toMatchObject({ id: rowId, dpa: { specific: 1, installments: 3, total: 100, parentId: rowId } });
  expect(await rows()).toEqual(expect.arrayContaining(stored));
  expect((await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS.Holiday).toBe(100);
});

test('a loan payment counts as a row of the ledger and of its loan', async () => {
  const payment = { amount: 150, overpaymentAmount: 50, date: '01/03/2026', loanId };
  const reply = await user.post('/insert/loan/repayments', payment);
  expect(Object.keys(reply.resourceVersions).sort()).toEqual(['loans', 'transactions']);
  expect(reply.stored).toEqual([expect.objectContaining({ name: 'Car', amount: 150, scheduledAmount: 100, paymentRail: 'manual' })]);
  expect((await user.post('/loans/engine', { loanId: null })).repayments).toEqual([
    expect.objectContaining({ id: reply.rowId, amount: 150 }),
  ]);
});

test('a merchant brings its category and card next time, also when it paid in between', async () => {
  await user.post('/insert/spending', coffee);
  const reply = await user.post('/insert/income', { ...salary, name: 'costa', category: 'Refund' });
  expect(reply.resourceVersions).toHaveProperty('merchantMap');
  expect((await user.get('/api/merchant-icons/map')).merchantMap.costa).toMatchObject({ category: 'Refund', card: 'Current', region });
});

test('refuses what makes no row, with a reason, and stores nothing of it', async () => {
  const before = [await rows(), await figures()];
  const refused: [string, object][] = [
    ['spending', { ...coffee, amount: 0 }],
    ['spending', { ...coffee, amount: 0.004 }],
    ['spending', { ...coffee, amount: null }],
    ['spending', { ...coffee, date: '31/04/2026' }],
    ['spending', { ...coffee, name: ' ' }],
    ['spending', { ...coffee, card: 'Visa' }],
    ['spending', { ...coffee, card: 'Amex', sinkingFund: 'Holiday' }],
    ['spending', { ...coffee, amount: 200.01, sinkingFund: 'Holiday' }],
    ['spending', { ...coffee, amount: 0.02, isDpa: '3' }],
    ['spending', { ...coffee, amount: 5000, isDpa: '601' }],
    ['income', { ...salary, name: 'baseline', category: 'Baseline' }],
    ['credit', { ...coffee, card: 'Current' }],
    ['restEasy', { ...coffee, name: 'Costa' }],
    ['restEasy', { ...coffee, amount: -1_000_000, name: 'Emergency Fund' }],
    ['loan/repayments', { amount: 10, overpaymentAmount: 0, date: '09/01/2026', loanId }],
    ['loan/repayments', { amount: 10, overpaymentAmount: 11, date: '09/03/2026', loanId }],
    ['loan/repayments', { amount: 10, overpaymentAmount: 0, date: '09/03/2026', loanId: loanId + 1 }],
  ];
  for (const [kind, body] of refused)
    expect(await user.post(`/insert/${kind}`, body), JSON.stringify(body)).toMatchObject({ success: false, message: expect.any(String) });
  expect([await rows(), await figures()]).toEqual(before);
  const stranger = app.addUser('grace');
  expect((await stranger.post('/insert/loan/repayments', { amount: 10, overpaymentAmount: 0, date: '09/03/2026', loanId })).success).toBe(
    false,
  );
});

test('a purchase where one also has a subscription is tracked only as part of that', async () => {
  const buy = (date: string, category: string) => user.post('/insert/spending', { ...coffee, amount: 8.99, date, category });
  for (const date of ['01/02/2026', '01/03/2026', '01/04/2026']) await buy(date, 'Subscription');
  await buy('09/01/2026', 'Home');
  const { rowId: transactionId } = await buy('20/03/2026', 'Home');
  const track = () => user.post('/api/budgets/subscription-tracking', { action: 'track', transactionId, ledger: 'Spending' });
  expect(await track()).toMatchObject({ success: false, message: expect.stringContaining('category Subscription') });
  await user.post('/insert/edit', { id: transactionId, tag: 'Spending', updates: { category: 'Subscription' } });
  expect(await track()).toMatchObject({ success: true });
});

test('a payment that the opening balance holds is known to count twice, until that balance or its day is put right', async () => {
  const opening = { ledger: 'Income', day: 20260311, pence: 100_000, name: 'baseline', category: 'baseline' } as const;
  const openingId = addEntry(app.context.store, user.id, opening);
  const type = async (change: object) => (await user.post('/insert/spending', { ...coffee, ...change })).stored[0];
  const twice = async (who = user) => {
    const rows: LedgerEntry[] = (await who.get('/api/transactions/bootstrap')).transaction;
    return rows.filter(({ inOpening }) => inOpening === 'twice').map(({ name }) => name);
  };
  await type({ name: 'Shoes', card: 'Amex' });
  await type({ name: 'Ferry', sinkingFund: 'Holiday' });
  await type({ name: 'Today', date: '11/03/2026' });
  const { id } = await type({ name: 'Rent' });
  await type({ name: 'Insurance', isDpa: '2' });
  expect(await twice()).toEqual(['Insurance', 'Rent', 'Insurance']);
  await user.post('/insert/edit', { id, tag: 'Spending', updates: { date: '12/03/2026' } });
  expect(await twice()).toEqual(['Insurance', 'Insurance']);
  const { id: coatId } = await type({ name: 'Coat', date: '11/03/2026', entryKey: 'coat' });
  const moveCoat = (date: string) => user.post('/insert/edit', { id: coatId, tag: 'Spending', updates: { date } });
  await moveCoat('09/03/2026');
  expect(await twice(), 'typed under the day of today').toEqual(['Insurance', 'Insurance', 'Coat']);
  const partner = app.addUser('grace');
  addEntry(app.context.store, partner.id, opening);
  await partner.post('/insert/income', salary);
  await user.post('/insert/edit', { id: openingId, tag: 'Income', updates: { amount: 1050 } });
  await moveCoat('08/03/2026');
  expect([await twice(), await twice(partner)]).toEqual([[], ['Studio']]);
  linkAccount(app.context, user.id, { id: 'current', bank: 'Monzo', card: 'Current' });
  const told = { status: 'booked', bookedOn: 20260311, valuedOn: 20260311, amount: -340, counterparty: 'COSTA', reference: '' } as const;
  await syncAccounts(app.context, async () => ({ balance: 0, transactions: [told] }));
  await type({ name: 'Lunch', amount: 9, date: '11/03/2026' });
  await type({ date: '11/03/2026' });
  expect(await twice(), 'paid on the day itself, before the bank was linked').toEqual(['Costa']);
});
