import { beforeEach, expect, test } from 'vitest';
import { addLoan } from '#server/planning/loans/storedLoans';
import { addFund } from '#server/planning/sinkingFunds';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';
import { writeCards } from './cards';
import { addEntry, addSpreadEntry } from './entries';
import { addReserveMovement } from './reserve';
import type { NewEntry } from './storedEntry';
import { movedBetween, readFigures, readRows } from './testing/standing';

const day = 20260310;
const purchase: NewEntry = {
  ledger: 'Spending',
  day,
  pence: 5_000,
  name: 'IKEA',
  category: 'Home',
  card: 'Current',
  region: 'United Kingdom',
};

let app: TestApp;
let user: TestUser;

beforeEach(() => {
  app = openTestApp({ now: () => new Date(2026, 2, 15) });
  user = app.addUser();
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex'], DEBIT: ['Current'] });
  addFund(store, user.id, { name: 'Holiday', target: 100_000, deposit: 20_000, colour: '#3366cc' });
  addEntry(store, user.id, { ledger: 'Income', day, pence: 100_000, name: 'baseline', category: 'baseline' });
});

const add = (entry: Partial<NewEntry> = {}): number => addEntry(app.context.store, user.id, { ...purchase, ...entry });

const figures = () => readFigures(user);
const rows = () => readRows(user);

test.each<[string, Partial<NewEntry>, string, object]>([
  ['a debit payment', {}, 'spending', { disposable: 50, assets: 50, netWorth: 50 }],
  ['a card payment', { card: 'Amex' }, 'spending', { liabilities: -50, netWorth: 50 }],
  ['a payment from a fund', { sinkingFund: 'Holiday' }, 'spending', { assets: 50, netWorth: 50, Holiday: 50 }],
  ['an income', { ledger: 'Income', card: '' }, 'income', { disposable: -50, assets: -50, netWorth: -50 }],
])('deleting %s moves every figure by exactly that payment', async (_what, entry, kind, moved) => {
  add({ card: 'Amex', pence: 9_999 });
  const id = add(entry);
  const before = await figures();
  expect(await user.post(`/delete/${kind}`, { db_id: id })).toMatchObject({
    success: true,
    resourceVersions: { transactions: expect.any(Number) },
  });
  expect(movedBetween(before, await figures())).toEqual(moved);
});

test('any instalment takes its whole purchase along, and no purchase like it', async () => {
  const { store } = app.context;
  const twin = add();
  const spread = addSpreadEntry(store, user.id, { ...purchase, pence: 10_000, sinkingFund: 'Holiday' }, 3);
  const otherSpread = addSpreadEntry(store, user.id, purchase, 2);
  const instalments = (await rows()).filter((row) => row.dpa?.parentId === spread);
  expect(instalments.map((row) => row.amount)).toEqual([33.33, 33.33, 33.34]);

  const last = instalments[0];
  const reply = await user.post('/delete/spending', {
    db_id: last.id,
    is_dpa: true,
    name: 'IKEA',
    category: 'Home',
    region: 'United Kingdom',
    card: 'Current',
  });
  expect(reply.success).toBe(true);
  expect((await rows()).map((row) => row.dpa?.parentId ?? row.id).sort()).toEqual([twin - 1, twin, otherSpread, otherSpread].sort());
  expect((await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS.Holiday).toBe(300);
});

test('without an id exactly one row goes: the first that shows the same', async () => {
  const movement: Partial<NewEntry> = { ledger: 'CreditRepay', action: 'repayment', name: 'Amex', card: 'Amex', category: '', region: '' };
  const [first, second] = [add(movement), add(movement)];
  const request = { amount: '50', card: 'Amex', action: 'repayment', date: '10/03/2026', year: 2026 };
  expect((await user.post('/delete/credit', request)).success).toBe(true);
  const left = (await rows()).map((row) => row.id);
  expect(left).not.toContain(first);
  expect(left).toContain(second);
  expect((await user.post('/delete/credit', { ...request, amount: '51' })).success).toBe(false);
});

test('a reserve movement and a loan payment can be taken back', async () => {
  const { store } = app.context;
  const loanId = addLoan(store, user.id, { name: 'Car', pence: 120_000, startDay: 20260110, months: 12, periods: [{ rate: 0 }] });
  const payment = add({ ledger: 'LoanRepay', name: 'Car', loanId, pence: 10_000 });
  const before = await figures();
  addReserveMovement(store, user.id, { day, pence: 5_000, name: 'Emergency Fund' });
  expect((await figures()).disposable).toBe(before.disposable - 50);
  expect(await user.post('/delete/restEasy', { amount: '50', date: '10/03/2026', name: 'Emergency Fund' })).toMatchObject({
    success: true,
    resourceVersions: { restEasy: expect.any(Number) },
  });
  expect(await figures()).toEqual(before);

  const reply = await user.post('/delete/loan/repayments', { repaymentId: payment });
  expect(Object.keys(reply.resourceVersions).sort()).toEqual(['bankSync', 'loans', 'transactions']);
  expect((await figures()).disposable).toBe(before.disposable + 100);
});

test('refuses what may not go and leaves it untouched', async () => {
  const stranger = app.addUser('grace');
  const traded = add({ ledger: 'Income', category: 'Dividends', brokerage: { id: 'a', rows: [] } });
  const mine = add();
  const opening = (await rows()).find((row) => row.name === 'baseline')!.id;
  const before = await rows();
  const refused = [
    await user.post('/delete/income', { db_id: opening }),
    await user.post('/delete/income', { db_id: traded }),
    await user.post('/delete/income', { db_id: mine }),
    await user.post('/delete/loan/repayments', { repaymentId: mine }),
    await stranger.post('/delete/spending', { db_id: mine }),
  ];
  expect(refused.map((reply) => [reply.success, typeof reply.message])).toEqual(refused.map(() => [false, 'string']));
  expect(await rows()).toEqual(before);
});
