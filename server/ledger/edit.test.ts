import { beforeEach, expect, test } from 'vitest';
import { addLoan } from '#server/planning/loans/storedLoans';
import { addFund } from '#server/planning/sinkingFunds';
import { openTestApp, type TestApp, type TestReply, type TestUser } from '#server/testing/testApp';
import { writeCards } from './cards';
import { addEntry, addSpreadEntry } from './entries';
import { noteCountedTwice } from './opening';
import type { NewEntry } from './storedEntry';
import { movedBetween, readFigures, readRows } from './testing/standing';

const day = 20260310;
const region = 'United Kingdom';
const stamp = { bankImportId: 'b1', accountLabel: 'Monzo', importSource: 'automatic', importedAt: '2026-03-11', userSeenAt: null };
const brokerage = { id: 'x', rows: [{ label: 'Movement', value: 'Dividends' }] };
const entries: Record<string, NewEntry> = {
  coffee: { ledger: 'Spending', day, pence: 5000, name: 'Costa', category: 'Coffee', card: 'Current', region },
  trip: { ledger: 'Spending', day, pence: 5000, name: 'SNCF', category: 'Travel', card: 'Current', region, sinkingFund: 'Holiday' },
  oldCard: { ledger: 'Spending', day, pence: 5000, name: 'Costa', category: 'Gone', card: 'Closed', region },
  salary: { ledger: 'Income', day, pence: 5000, name: 'Studio', category: 'Salary', region },
  opening: { ledger: 'Income', day, pence: 5000, name: 'baseline', category: 'baseline' },
  dividend: { ledger: 'Income', day, pence: 5000, name: 'Shell', category: 'Dividends', brokerage },
  repaid: { ledger: 'CreditRepay', day, pence: 5000, name: 'Amex', card: 'Amex', action: 'repayment' },
};

let app: TestApp;
let user: TestUser;
let ids: Record<string, number>;
let loans: number[];

beforeEach(() => {
  app = openTestApp({ now: () => new Date(2026, 2, 15) });
  user = app.addUser();
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex', 'Visa'], DEBIT: ['Current'] });
  addFund(store, user.id, { name: 'Holiday', target: 100_000, deposit: 1000, colour: '#3366cc' });
  addFund(store, user.id, { name: 'Car', target: 100_000, deposit: 20_000, colour: '#3366cc' });
  loans = ['Car', 'Boat'].map((name) =>
    addLoan(store, user.id, { name, pence: 120_000, startDay: 20260110, months: 12, periods: [{ rate: 0 }] }),
  );
  const payment: NewEntry = { ledger: 'LoanRepay', day, pence: 30_000, name: 'Car', loanId: loans[0], overpaidPence: 0, source: 'manual' };
  const all = { ...entries, payment, fromBank: { ...payment, source: 'bank_sync', bankImport: stamp } };
  ids = Object.fromEntries(Object.entries(all).map(([name, entry]) => [name, addEntry(store, user.id, entry)]));
});

const kindOf = (row: string) => entries[row]?.ledger ?? 'LoanRepay';
const edit = (row: string, updates: object): Promise<TestReply> => user.post('/insert/edit', { id: ids[row], tag: kindOf(row), updates });
const figures = () => readFigures(user);
const rows = () => readRows(user);

test.each<[string, string, object, object]>([
  ['a higher amount', 'coffee', { amount: '60.5' }, { disposable: -10.5, assets: -10.5, netWorth: -10.5 }],
  ['a credit card', 'coffee', { card: 'Visa' }, { disposable: 50, assets: 50, liabilities: 50 }],
  ['a fund that pays', 'coffee', { sinkingFund: 'Car' }, { disposable: 50, Car: -50 }],
  ['another fund and amount', 'trip', { sinkingFund: 'Car', amount: 60 }, { assets: -10, netWorth: -10, Holiday: 50, Car: -60 }],
  ['all that its fund has', 'trip', { amount: 60 }, { assets: -10, netWorth: -10, Holiday: -10 }],
  ['the opening balance', 'opening', { amount: 40 }, { disposable: -10, assets: -10, netWorth: -10 }],
  ['an opening balance of nothing', 'opening', { amount: '0' }, { disposable: -50, assets: -50, netWorth: -50 }],
  ['an account overdrawn at first', 'opening', { amount: '-20.5' }, { disposable: -70.5, assets: -70.5, netWorth: -70.5 }],
  [
    'a repayment that was an advance',
    'repaid',
    { action: 'cash_advance' },
    { disposable: 100, assets: 100, liabilities: 50, netWorth: 50 },
  ],
  ['another category, its card being gone', 'oldCard', { category: 'Coffee', card: 'Closed' }, {}],
])('%s moves every figure by exactly the difference', async (_what, row, updates, moved) => {
  const before = await figures();
  expect(await edit(row, updates)).toMatchObject({ success: true, rowId: ids[row], stored: [{ id: ids[row] }] });
  expect(movedBetween(before, await figures())).toEqual(moved);
});

test('a repayment moved to another card is told of once', async () => {
  await edit('repaid', { card: 'Visa' });
  const [{ metadata }] = (await user.get('/api/financial/activity')).entries;
  expect(metadata.changeRows.map(({ field, after }: TestReply) => [field, after])).toEqual([['card', 'Visa']]);
});

test('two devices that change different parts of a row both get their way, and the record tells of each', async () => {
  await edit('coffee', { category: 'Gifts' });
  const { stored, resourceVersions } = await edit('coffee', { date: '28/02/2026', amount: 7 });
  expect(stored[0]).toMatchObject({ category: 'Gifts', date: '28/02/2026', amount: 7, name: 'Costa' });
  expect(await rows()).toContainEqual(stored[0]);
  expect(Object.keys(resourceVersions)).toEqual(['transactions']);
  const [second, first] = (await user.get('/api/financial/activity')).entries;
  expect(first.metadata.changeRows).toEqual([
    { groupKey: String(ids.coffee), merchant: expect.any(String), count: 1, field: 'category', before: 'Coffee', after: 'Gifts' },
  ]);
  expect(second).toMatchObject({ title: 'Edited spending: Costa', metadata: { before: { amount: 50 }, after: { amount: 7 } } });
});

test('the opening balance is told of by the name it has in the ledger', async () => {
  await edit('opening', { amount: -5 });
  const [entry] = (await user.get('/api/financial/activity')).entries;
  expect(entry).toMatchObject({ title: 'Edited income: Baseline', summary: 'Opening balance - 10/03/2026' });
});

test.each<[string, Pick<NewEntry, 'ledger' | 'loanId'>, number]>([
  ['an insurance over a year', { ledger: 'Spending' }, 12],
  ['a loan payment', { ledger: 'LoanRepay', loanId: 1 }, 1],
])('%s that was paid before the opening balance gives its whole price back', async (_what, kind, months) => {
  const entry: NewEntry = { ...entries.coffee, ...kind, name: 'Aviva', day: 20260301, pence: 120_000 };
  const { store } = app.context;
  const id = months > 1 ? addSpreadEntry(store, user.id, entry, months) : addEntry(store, user.id, entry);
  noteCountedTwice(store, user.id, id);
  const before = await figures();
  const { stored } = await user.post('/insert/edit', { id, tag: kind.ledger, updates: { inOpening: 'holds' } });
  expect(movedBetween(before, await figures())).toEqual({ disposable: 1200, assets: 1200, netWorth: 1200 });
  expect(stored.map(({ inOpening }: TestReply) => inOpening)).toEqual(Array(months).fill('holds'));
});

test('what no longer counts twice, as another device has corrected the opening balance, isn’t given back', async () => {
  const id = addEntry(app.context.store, user.id, { ...entries.coffee, day: 20260301 });
  noteCountedTwice(app.context.store, user.id, id);
  await edit('opening', { amount: 500 });
  const before = await figures();
  await user.post('/insert/edit', { id, tag: 'Spending', updates: { inOpening: 'holds' } });
  expect(await figures()).toEqual(before);
});

test('a loan payment moves to another loan, one from the bank without its total', async () => {
  const reply = await edit('fromBank', { loanId: loans[1], overpaymentAmount: 300 });
  expect(reply.stored[0]).toMatchObject({ name: 'Boat', loanId: loans[1], amount: 300, scheduledAmount: 0 });
  expect(Object.keys(reply.resourceVersions).sort()).toEqual(['bankSync', 'loans', 'transactions']);
  expect((await edit('payment', { amount: 350, overpaymentAmount: 50, date: '11/03/2026' })).stored[0].scheduledAmount).toBe(300);
});

test('refuses what the row doesn’t allow, says why, and changes nothing of it', async () => {
  const spread = addSpreadEntry(app.context.store, user.id, entries.coffee, 2);
  ids.spread = spread;
  const before = [await rows(), await figures()];
  const refused: [string, object][] = [
    ['coffee', { amount: '0' }],
    ['coffee', { amount: '5e3' }],
    ['coffee', { category: 'Gifts', date: '31/02/2026' }],
    ['coffee', { name: ' ' }],
    ['coffee', { card: 'Closed' }],
    ['coffee', { loanId: 1 }],
    ['trip', { amount: 60.01 }],
    ['trip', { card: 'Amex' }],
    ['salary', { category: 'Baseline' }],
    ['opening', { date: '11/03/2026' }],
    ['dividend', { amount: 60 }],
    ['dividend', { category: 'Salary' }],
    ['repaid', { card: 'Current' }],
    ['payment', { loanId: 99 }],
    ['payment', { date: '09/01/2026' }],
    ['payment', { overpaymentAmount: 300.01 }],
    ['fromBank', { amount: 310 }],
    ['fromBank', { date: '11/03/2026' }],
  ];
  for (const [row, updates] of refused)
    expect(await edit(row, updates), JSON.stringify(updates)).toMatchObject({ success: false, message: expect.any(String) });
  const asked = { id: ids.coffee, tag: 'Spending', updates: { amount: 1 } };
  const others = [
    await user.post('/insert/edit', { ...asked, tag: 'Income' }),
    await user.post('/insert/edit', { ...asked, id: spread }),
    await app.addUser('grace').post('/insert/edit', asked),
  ];
  expect(others.map(({ success }) => success)).toEqual([false, false, false]);
  expect([await rows(), await figures()]).toEqual(before);
});
