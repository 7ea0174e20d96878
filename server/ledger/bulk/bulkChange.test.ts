import { beforeEach, expect, test } from 'vitest';
import type { BulkRequest } from '#domain/ledger/bulk';
import type { LedgerEntry } from '#domain/ledger/entry';
import { addFund } from '#server/planning/sinkingFunds';
import { openTestApp, type TestApp, type TestReply, type TestUser } from '#server/testing/testApp';
import { writeCards } from '../cards';
import { addEntry, addSpreadEntry } from '../entries';
import type { NewEntry } from '../storedEntry';
import { movedBetween, readFigures, readRows } from '../testing/standing';

const region = 'United Kingdom';
const day = 20260310;
const stamp = { bankImportId: 'b1', accountLabel: 'Monzo', importSource: 'automatic', importedAt: '2026-03-11', userSeenAt: null };
const coffee: NewEntry = { ledger: 'Spending', day, pence: 500, name: 'Costa', category: 'Coffee', card: 'Current', region };
const entries: Record<string, NewEntry> = {
  coffee,
  tea: { ...coffee, day: day + 1, pence: 250, category: 'Tea' },
  onCredit: { ...coffee, card: 'Amex', pence: 2000 },
  trip: { ...coffee, name: 'SNCF', sinkingFund: 'Holiday', pence: 5000 },
  ferry: { ...coffee, name: 'P&O', sinkingFund: 'Holiday', pence: 1000 },
  fromBank: { ...coffee, name: 'Shell', pence: 4000, bankImport: stamp },
  trade: { ...coffee, name: 'Fee', brokerage: { id: 'x', rows: [] } },
  salary: { ledger: 'Income', day, pence: 90_000, name: 'Studio', category: 'Salary', region },
  opening: { ledger: 'Income', day, pence: 5000, name: 'baseline', category: ' Baseline' },
  repaid: { ledger: 'CreditRepay', day, pence: 3000, name: 'Amex', card: 'Amex', action: 'repayment' },
  laptop: { ...coffee, name: 'Dell', card: 'Amex', pence: 99_900 },
  advance: { ledger: 'CreditRepay', day, pence: 1000, name: 'Amex', card: 'Amex', action: 'cash_advance' },
};

let app: TestApp;
let user: TestUser;
let ids: Record<string, number>;

beforeEach(() => {
  app = openTestApp({ now: () => new Date(2026, 2, 15) });
  user = app.addUser();
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex', 'Visa'], DEBIT: ['Current'] });
  addFund(store, user.id, { name: 'Holiday', target: 100_000, deposit: 1000, colour: '#3366cc' });
  ids = Object.fromEntries(Object.entries(entries).map(([name, entry]) => [name, addEntry(store, user.id, entry)]));
  ids.sofa = addSpreadEntry(store, user.id, { ...coffee, name: 'Ikea', pence: 10_000 }, 3);
});

const version = () => app.context.changes.versions(user.id).transactions;

function send(names: string[], request: Partial<BulkRequest>): Promise<TestReply> {
  return user.post('/api/transaction/bulk', { ledger: 'Spending', chosenFrom: version(), ids: names.map((name) => ids[name]), ...request });
}
const update = (names: string[], updates: object, ledger: BulkRequest['ledger'] = 'Spending') =>
  send(names, { operation: 'update', updates, ledger });

const figures = () => readFigures(user);
const rows = () => readRows(user);

async function movedBy(change: () => Promise<TestReply>): Promise<object> {
  const before = await figures();
  expect(await change()).toMatchObject({ success: true });
  return movedBetween(before, await figures());
}

test('a bulk deletion moves every figure as the single ones do', async () => {
  expect(await movedBy(() => send(['coffee', 'onCredit', 'trip', 'ferry'], { operation: 'delete' }))).toEqual({
    disposable: 5,
    assets: 65,
    liabilities: -20,
    netWorth: 85,
    Holiday: 60,
  });
  expect(await movedBy(() => send(['repaid', 'advance'], { operation: 'delete', ledger: 'CreditRepay' }))).toEqual({
    disposable: 20,
    assets: 20,
    liabilities: 20,
  });
});

test('what was typed for a day before the opening balance counts twice only as long as no credit card owes it', async () => {
  addEntry(app.context.store, user.id, { ...entries.opening, day: day + 5, category: 'baseline' });
  const shoes = { name: 'Shoes', category: 'Clothes', region, card: 'Amex', amount: 80, date: '10/03/2026', entryKey: 'shoes' };
  ids.shoes = (await user.post('/insert/spending', shoes)).rowId;
  const countsTwice = async (card: string) => {
    await update(['shoes', 'coffee'], { card });
    const ledger: LedgerEntry[] = (await user.get('/api/transactions/bootstrap')).transaction;
    return ledger.filter(({ inOpening }) => inOpening === 'twice').map(({ name }) => name);
  };
  expect([await countsTwice('Current'), await countsTwice('Visa')]).toEqual([['Shoes'], []]);
});

test('any instalment stands for its whole purchase, and what a bank reported isn’t imported again', async () => {
  const { resourceVersions } = await send(['fromBank'], { operation: 'delete' });
  expect(Object.keys(resourceVersions).sort()).toEqual(['bankSync', 'transactions']);
  const second = (await rows()).find(({ dpa }) => dpa?.specific === 2)!;
  await send([], { operation: 'update', ids: [second.id!], updates: { category: 'Home', card: 'Visa' } });
  const instalments = (await rows()).filter(({ name }) => name === 'Ikea');
  expect(instalments.map(({ category, card }) => `${category} ${card}`)).toEqual(Array(3).fill('Home Visa'));
  await send([], { operation: 'delete', ids: [second.id!] });
  expect((await rows()).filter(({ name }) => name === 'Ikea' || name === 'Shell')).toEqual([]);
});

test('recent changes tell of a bulk change by merchant, with count, old and new values', async () => {
  await update(['coffee', 'tea', 'fromBank', 'sofa'], { category: 'Tea' });
  await send(['coffee', 'tea'], { operation: 'delete' });
  const [deleted, edited] = (await user.get('/api/financial/activity')).entries;
  expect(edited).toMatchObject({
    title: 'Edited spending: 3 merchants',
    summary: '3 transactions',
    operation: 'bulk_updated',
    amount: 145,
  });
  const told = (entry: TestReply) =>
    entry.metadata.changeRows.map(({ merchant, count, before, after }: TestReply) => [merchant, count, before, after]);
  expect(told(edited)).toEqual(
    expect.arrayContaining([
      ['Costa', 1, 'Coffee', 'Tea'],
      ['Ikea', 1, 'Coffee', 'Tea'],
      ['Shell', 1, 'Coffee', 'Tea'],
    ]),
  );
  expect(deleted).toMatchObject({ title: 'Deleted spending: Costa', operation: 'bulk_deleted', amount: 7.5 });
  expect(told(deleted)).toEqual([['Costa', 2, 7.5, '']]);
});

test('a movement follows its new credit card and keeps its sign', async () => {
  await update(['repaid', 'advance'], { card: 'Visa' }, 'CreditRepay');
  const movements = (await rows()).filter(({ ledger }) => ledger === 'CreditRepay');
  expect(movements).toMatchObject([
    { name: 'Visa', card: 'Visa', action: 'repayment' },
    { name: 'Visa', card: 'Visa', action: 'cash_advance' },
  ]);
});

test('a subscription stays watched, or cancelled, when all its payments get another name, and somebody else’s keeps its own', async () => {
  const partner = app.addUser('grace');
  const hers = addEntry(app.context.store, partner.id, coffee);
  const cancel = (who: TestUser, transactionId: number) =>
    who.post('/api/budgets/subscription-tracking', { action: 'cancel', transactionId, ledger: 'Spending' });
  await cancel(user, ids.coffee);
  await cancel(partner, hers);
  const states = async (who = user) =>
    (await who.get('/api/budgets/subscription-insights')).subscriptionTracking.items.map(({ merchant, state }: TestReply) => [
      merchant,
      state,
    ]);
  await update(['coffee', 'tea'], { name: 'Costa Club' });
  expect(await states()).toEqual([['Costa', 'cancelled']]);
  await user.post('/insert/edit', { id: ids.onCredit, tag: 'Spending', updates: { name: 'Costa Club' } });
  expect(await states()).toEqual([['Costa Club', 'cancelled']]);
  expect(await states(partner)).toEqual([['Costa', 'cancelled']]);
});

test('refuses a selection as a whole when one row can’t take the change or the ledger has moved on', async () => {
  const before = [await rows(), await figures()];
  const refused = [
    update(['coffee', 'trade'], { category: 'Tea' }),
    update(['coffee', 'trip'], { card: 'Amex' }),
    update(['coffee'], { category: 'Baseline' }),
    update(['coffee'], { card: 'Gone' }),
    update(['coffee'], { amount: '1' }),
    update(['coffee'], { name: ' ' }),
    update(['salary', 'opening'], { category: 'Gifts' }, 'Income'),
    update(['salary'], { card: 'Current' }, 'Income'),
    update(['repaid'], { card: 'Current' }, 'CreditRepay'),
    send(['salary', 'opening'], { operation: 'delete', ledger: 'Income' }),
    send(['coffee', 'trade'], { operation: 'delete' }),
    send([], { operation: 'delete' }),
    send(['coffee', 'salary'], { operation: 'delete' }),
    send(['coffee'], { operation: 'delete', ids: [ids.coffee, 99_999] }),
    send(['coffee'], { operation: 'delete', chosenFrom: version() - 1 }),
    app
      .addUser('grace')
      .post('/api/transaction/bulk', { ledger: 'Spending', operation: 'delete', ids: [ids.coffee], chosenFrom: version() }),
  ];
  for (const reply of await Promise.all(refused)) expect(reply).toMatchObject({ success: false, message: expect.any(String) });
  expect([await rows(), await figures()]).toEqual(before);
});

test('a credit card that goes on under another name owes what it did, and the main account stays', async () => {
  const { store } = app.context;
  const owed: NewEntry = { ledger: 'CreditRepay', day: day - 1, pence: 31_240, name: 'Amex', category: 'baseline', card: 'Amex' };
  ids.owed = addEntry(store, user.id, owed);
  ids.refund = addEntry(store, user.id, { ...entries.salary, pence: 14_100, category: 'Refund', card: 'Amex' });
  const standing = async () => {
    const { cardBalances } = await user.get('/api/credit/balances');
    const { disposable } = await user.get('/api/financial/summary');
    return [cardBalances.map(({ name, rawAmount }: { name: string; rawAmount: number }) => [name, rawAmount]), disposable];
  };
  const setCards = (...CREDIT: string[]) => user.post('/insert/card', { cards: { CREDIT, DEBIT: ['Current'] } });
  await setCards('Amex', 'Gold');
  const [[[, before]], main] = await standing();
  const movements = ['repaid', 'advance', 'owed', 'refund'];
  await update(['onCredit', 'laptop'], { card: 'Gold' });
  expect(await update(movements, { card: 'Gold' }, 'CreditRepay')).toMatchObject({ success: true });
  await setCards('Gold');
  expect(await standing()).toEqual([[['Gold', before]], main]);

  await setCards('Gold', 'Visa');
  ids.visa = addEntry(store, user.id, { ...owed, day: day - 2, name: 'Visa', card: 'Visa' });
  expect(await update(movements, { card: 'Visa' }, 'CreditRepay'), 'the amount is another card’s').toMatchObject({ success: false });
  expect(await send(['refund'], { operation: 'delete', ledger: 'CreditRepay' })).toMatchObject({ success: false });
});
