import { beforeEach, expect, test } from 'vitest';
import type { FoundPayment, ImportedRow } from '#domain/bulkImport';
import type { LedgerEntry } from '#domain/ledger/entry';
import { keepHistory } from '#server/brokerage/activities';
import { addAccount } from '#server/brokerage/portfolio';
import { takeStep } from '#server/core/database';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';
import { filePaymentsMigrations } from './filePayments';

let app: TestApp;
let user: TestUser;

const coffee: ImportedRow = {
  amount: '3.40',
  card: 'Current',
  category: 'Coffee',
  date: '02/10/2026',
  description: '',
  index: 1,
  ledger: 'Spending',
  merchant: 'Costa',
  originalMerchant: 'COSTA 43',
  rowIndex: 0,
  region: 'United Kingdom',
};
const rowsOf = (...changes: Partial<ImportedRow>[]) =>
  changes.map((change, index) => ({ ...coffee, index: index + 1, rowIndex: index, ...change }));
const upload = (transactions: ImportedRow[]) => user.post('/api/bulk-import/transactions', { csvFileName: 'october.csv', transactions });
/** What the ledger has of each. */
const find = async (...payments: object[]) => (await user.post('/api/bulk-import/known', { payments })).found as (FoundPayment | null)[];
const ledger = async () => (await user.get('/api/transactions/bootstrap')).transaction as { name: string; amount: number; card?: string }[];

beforeEach(() => {
  app = openTestApp({ now: () => new Date(2026, 9, 20) });
  user = app.addUser();
  writeCards(app.context.store, user.id, { CREDIT: ['Amex'], DEBIT: ['Current'] });
});

test('all rows of a file come in, also two equal ones, and never again from a later file that holds them too', async () => {
  const rows = rowsOf(
    {},
    {},
    { ledger: 'Income', merchant: 'Studio', amount: '1950.00', card: '' },
    { ledger: 'CreditRepay', card: 'Amex', region: '' },
  );
  expect(await upload(rows)).toMatchObject({ success: true, insertedCount: 4, knownCount: 0, totalAmount: 1960.2 });
  expect((await ledger()).map(({ name }) => name)).toEqual(['Costa', 'Costa', 'Studio', 'Amex']);
  const renamed = rows.map((row) => ({ ...row, merchant: 'Costa Coffee', category: 'Breakfast' }));
  const next = [{ ...coffee, amount: '2.10' }, ...renamed].map((row, rowIndex) => ({ ...row, rowIndex }));
  expect(await upload(next)).toMatchObject({ insertedCount: 1, knownCount: 4 });
  expect(await ledger()).toHaveLength(5);
  const { merchantMap } = await user.get('/api/merchant-icons/map');
  expect(merchantMap.costa).toMatchObject({ name: 'Costa', category: 'Coffee', card: 'Current' });
});

test('what a file’s payee is called holds, though a code was once a part of its name', async () => {
  const { store } = app.context;
  await upload(
    rowsOf({ merchant: 'My Shop', originalMerchant: 'ACME P3G8C42E' }, { merchant: 'My Band', originalMerchant: 'PAYPAL *9922ABC' }),
  );
  store.exec("UPDATE file_payments SET payee_key = 'acme p3g8c42e' WHERE payee_key = 'acme'");
  takeStep(
    store,
    filePaymentsMigrations.find(({ name }) => name === 'file-payments-5-payees')!,
  );
  const rows = ['ACME P4H9D53F', 'PAYPAL *9922ABC', 'PAYPAL *7741KLM', 'PAYPAL'].map((merchant) => ({ id: merchant, merchant }));
  const { known } = await user.post('/api/merchant-icons/resolve-aliases', { rows });
  expect(known.map(({ id, merchant }: Record<string, string>) => [id, merchant])).toEqual([
    ['ACME P4H9D53F', 'My Shop'],
    ['PAYPAL *9922ABC', 'My Band'],
  ]);
});

test('what may pay a loan is named as it would be from a linked bank, and another lender’s payment isn’t', async () => {
  const loan = { name: 'Car', amount: 12_000, duration: 40, deposit: 0, startDate: '08/09/2026', periods: [{ rate: 0 }] };
  await user.post('/insert/loan/new', loan);
  const paid = { ...coffee, date: '08/10/2026', amount: '300.00' };
  const found = await find(
    { ...paid, originalMerchant: 'TOYOTA ACH RTL' },
    { ...paid, originalMerchant: 'PENNYMAC LOAN SVC MTG PMT', amount: '1980.00' },
    { ...paid, originalMerchant: 'TOYOTA ACH RTL', card: 'Amex' },
  );
  expect(found.map((each) => each?.why)).toEqual(['loan', undefined, undefined]);
});

test('who typed a sum without its pence or tip is asked whether the file tells of it, and then has what the bank says', async () => {
  const type = (name: string, amount: number) => user.post('/insert/spending', { ...coffee, name, amount, isDpa: '0', sinkingFund: null });
  await type('Costa', 3);
  await type('Loro', 45);
  await user.post('/insert/income', { name: 'Studio', amount: 1950, date: coffee.date, category: 'Salary', region: '' });
  const [meal, friend, salary] = rowsOf(
    { merchant: 'Loro', originalMerchant: 'LORO AUSTIN', amount: '54.00' },
    { merchant: 'Venmo', originalMerchant: 'VENMO PAYMENT', amount: '45.00' },
    { merchant: 'Studio', originalMerchant: 'STUDIO PAYROLL', amount: '1950.08', ledger: 'Income', card: '' },
  );
  const found = await find(coffee, meal, friend, salary);
  const asked = { why: 'ledger', isSure: false };
  expect(found).toMatchObject([asked, asked, null, asked]);
  // The file may be in another currency.
  const recognised = [
    { ...coffee, entryId: found[0]!.entryId, paid: 3.4 },
    { ...meal, entryId: found[1]!.entryId, amount: '60.00', paid: 54 },
    { ...salary, entryId: found[3]!.entryId, paid: 1950.08 },
  ];
  await user.post('/api/bulk-import/transactions', { transactions: [], recognised });
  await upload([friend]);
  expect((await ledger()).map(({ name, amount }) => [name, amount])).toEqual([
    ['Costa', 3.4],
    ['Loro', 54],
    ['Studio', 1950.08],
    ['Venmo', 45],
  ]);
});

test('what was paid before the opening balance was counted leaves the main account alone, whatever becomes of it', async () => {
  addOpeningBalance(app.context, user.id, { baseline: 4250_75, reserve: 0 });
  const balance = async () => {
    const { disposable, breakdown } = await user.get('/api/financial/summary');
    return [disposable, breakdown.liabilities];
  };
  const transactions = rowsOf(
    {},
    { ledger: 'Income', merchant: 'Studio', amount: '1950.00', card: '', date: '20/10/2026' },
    { card: 'Amex', amount: '80.00' },
    { ledger: 'CreditRepay', card: 'Amex', amount: '50.00' },
    { amount: '10.75', date: '21/10/2026' },
  );
  const send = () => user.post('/api/bulk-import/transactions', { transactions, keepsBalance: true });
  await send();
  expect(await balance()).toEqual([4240, 30]);
  expect(await send(), 'without an answer it comes again').toMatchObject({ insertedCount: 0 });
  const rows: LedgerEntry[] = (await user.get('/api/transactions/bootstrap')).transaction;
  const [purchase, coffeeThen] = ['Amex', 'Current'].map((card) => rows.find((row) => row.card === card && row.inOpening === 'holds')!);
  await user.post('/insert/edit', { id: purchase.id, tag: 'Spending', updates: { amount: 90 } });
  expect(await balance()).toEqual([4240, 40]);
  const moveTo = (date: string) => user.post('/insert/edit', { id: coffeeThen.id, tag: 'Spending', updates: { date } });
  await moveTo('21/10/2026');
  expect(await balance(), 'once it is of a later day').toEqual([4236.6, 40]);
  await moveTo('02/10/2026');
  expect(await balance(), 'and back on its own').toEqual([4240, 40]);
  writeCards(app.context.store, user.id, { CREDIT: [], DEBIT: ['Current'] });
  expect(await balance(), 'without the credit card its debt counts as paid').toEqual([4200, 0]);
  await upload(rowsOf({ date: '01/09/2026' }));
  expect(await balance(), 'for whoever wants it to count').toEqual([4196.6, 0]);
});

test('what a credit card owed counts as paid once it is removed, though no bill of it is known', async () => {
  addOpeningBalance(app.context, user.id, { baseline: 1000_00, reserve: 0 });
  await user.post('/api/bulk-import/transactions', { transactions: rowsOf({ card: 'Amex', amount: '350.00' }), keepsBalance: true });
  const netWorth = async () => (await user.get('/api/financial/summary')).netWorth;
  expect(await netWorth()).toBe(650);
  await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Current'] } });
  expect(await netWorth()).toBe(650);
  await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Current', 'Amex'] } });
  expect(await netWorth(), 'it was a debit card after all').toBe(1000);
});

test('old bills pay what was bought before them, also what was typed, and put nobody in credit', async () => {
  addOpeningBalance(app.context, user.id, { baseline: 4250_75, reserve: 0 });
  const typed = { name: 'Shoes', category: 'Clothes', region: 'United Kingdom', card: 'Amex', amount: 80, date: '01/10/2026' };
  await user.post('/insert/spending', typed);
  const transactions = rowsOf(
    { ledger: 'CreditRepay', card: 'Amex', amount: '212.00' },
    { card: 'Amex', amount: '100.00', date: '21/10/2026' },
  );
  await user.post('/api/bulk-import/transactions', { transactions, keepsBalance: true });
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 4250.75, breakdown: { liabilities: 100 } });
  const balances = async () => (await user.get('/api/credit/balances')).cardBalances;
  expect(await balances()).toMatchObject([{ name: 'Amex', rawAmount: 100 }]);
  const older = rowsOf({ card: 'Amex', amount: '30.00', date: '02/09/2026' });
  const send = (card: string) => {
    const owed = { card, amount: -40, date: '20/10/2026' };
    return user.post('/api/bulk-import/transactions', { transactions: older, keepsBalance: true, owed });
  };
  expect(await send('Current')).toMatchObject({ success: false });
  await send('Amex');
  expect(await balances(), 'the bank knows better').toMatchObject([{ name: 'Amex', rawAmount: 60 }]);
  const ofThatDay = { card: 'Amex', date: '21/10/2026' };
  await user.post('/insert/credit', { ...ofThatDay, action: 'amount_owed', amount: 75 });
  await user.post('/api/bulk-import/transactions', { transactions: rowsOf({ ...ofThatDay, amount: '15.00' }), keepsBalance: true });
  expect(await balances(), 'the bank had shown it').toMatchObject([{ name: 'Amex', rawAmount: 75 }]);
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 4250.75 });
});

test('a file of which the opening balance holds the older payments puts right what was typed before, in one step', async () => {
  addOpeningBalance(app.context, user.id, { baseline: 1000_00, reserve: 0 });
  const typed = { name: 'Rent', category: 'Home', region: 'United Kingdom', card: 'Current', amount: 300, date: '01/10/2026' };
  await user.post('/insert/spending', typed);
  const balanceAfter = async (...changes: Partial<ImportedRow>[]) => {
    await user.post('/api/bulk-import/transactions', { transactions: rowsOf(...changes), keepsBalance: true });
    return (await user.get('/api/financial/summary')).disposable;
  };
  expect(await balanceAfter({ card: 'Amex' }), 'nobody was asked').toBe(700);
  expect(await balanceAfter({ amount: '20.00', date: '20/10/2026' })).toBe(1000);
});

test('money back stands on the credit card that got it, and says nothing of how one pays there', async () => {
  await upload(
    rowsOf({}, { ledger: 'Income', category: 'Refund', card: 'Amex' }, { ledger: 'Income', merchant: 'Studio', card: 'Current' }),
  );
  const cards = (await ledger()).map(({ name, card }) => [name, card]);
  expect(cards).toEqual([
    ['Costa', 'Current'],
    ['Costa', 'Amex'],
    ['Studio', undefined],
  ]);
  expect((await user.get('/api/merchant-icons/map')).merchantMap.costa).toMatchObject({ card: 'Current', category: 'Coffee' });
});

test.each<[string, { before: Partial<ImportedRow>[]; now: Partial<ImportedRow>[]; comesIn: number }]>([
  ['a longer file', { before: [{}], now: [{}, { date: '03/10/2026' }], comesIn: 1 }],
  ['the second of two equal payments, the first of which was left out', { before: [{}], now: [{ number: 1 }], comesIn: 1 }],
  ['two equal payments where the first file had one', { before: [{}], now: [{}, { number: 1 }], comesIn: 1 }],
  ['the same row, once changed in the review', { before: [{ amount: '5.00', inFile: { amount: '3.40' } }], now: [{}], comesIn: 0 }],
  ['the same row, changed now', { before: [{}], now: [{ date: '04/10/2026', inFile: { date: '02/10/2026' } }], comesIn: 0 }],
  [
    'what another row was changed into',
    { before: [{ amount: '5.00', inFile: { amount: '3.40' } }], now: [{ amount: '5.00' }], comesIn: 1 },
  ],
  ['the same purchase with another card', { before: [{}], now: [{ card: 'Amex' }], comesIn: 1 }],
  ['one number twice', { before: [], now: [{ number: 1 }, { number: 1 }], comesIn: 1 }],
])('a later file brings what is new: %s', async (_name, { before, now, comesIn }) => {
  if (before.length) await upload(rowsOf(...before));
  expect(await upload(rowsOf(...now))).toMatchObject({ success: true, insertedCount: comesIn, knownCount: now.length - comesIn });
  expect(await upload(rowsOf(...now))).toMatchObject({ insertedCount: 0 });
});

test('says which payments earlier files brought, and under which number another one that looks the same comes in', async () => {
  const numbersOf = async (...changes: Partial<ImportedRow>[]) =>
    (await find(...rowsOf(...changes))).map((found) => found && [found.why, found.numberAsAnother]);
  await upload(rowsOf({}, {}, { date: '04/10/2026' }));
  expect(await numbersOf({}, { date: '03/10/2026' })).toEqual([['file', 2], null]);
  const ofThatDay = { date: '04/10/2026' };
  expect(await numbersOf(ofThatDay, ofThatDay, ofThatDay)).toEqual([['file', 3], null, null]);
  expect(await upload(rowsOf({ number: 3 }))).toMatchObject({ insertedCount: 1 });
  expect(await numbersOf({}, {}), 'each its own').toEqual([
    ['file', 2],
    ['file', 5],
  ]);
});

test('of two payments to one shop the nearer one is asked about, and its row takes nothing but a sum near its own', async () => {
  const typed = { ...coffee, name: 'Tesco', amount: 41, isDpa: '0', sinkingFund: null };
  const { rowId: entryId } = await user.post('/insert/spending', typed);
  const tesco = { ...coffee, merchant: 'Tesco', originalMerchant: 'TESCO STORES' };
  const found = await find({ ...tesco, amount: '35.10' }, { ...tesco, amount: '41.05' });
  expect(found).toMatchObject([null, { why: 'ledger', isSure: false, entryId }]);
  const small = await user.post('/insert/spending', { ...typed, name: 'Parking', amount: 0.8 });
  for (const paid of [undefined, null, 0, -0.1, 'x', 1e9])
    await user.post('/api/bulk-import/transactions', { recognised: [entryId, small.rowId].map((id) => ({ ...tesco, entryId: id, paid })) });
  expect((await ledger()).map(({ amount }) => amount)).toEqual([41, 0.8]);
  await user.post('/insert/spending', { ...typed, name: 'Sofa', amount: 30, isDpa: '3' });
  const instalment = { ...tesco, originalMerchant: 'DFS', merchant: 'DFS', amount: '10.01' };
  const [part] = await find(instalment);
  const recognised = [{ ...instalment, entryId: part!.entryId, paid: 10.01 }];
  expect(
    await user.post('/api/bulk-import/transactions', { recognised }),
    'an instalment keeps its sum, and refuses no upload',
  ).toMatchObject({ success: true });
});

test('who typed what was bought, in a hurry, hasn’t named the shop', async () => {
  const type = async (name: string, amount: number) =>
    (await user.post('/insert/spending', { ...coffee, name, amount, isDpa: '0', sinkingFund: null })).rowId;
  const [sandwich, mill] = [await type('Sandwich', 5), await type('Old Mill', 8)];
  const recognised = [
    { ...coffee, originalMerchant: 'TFL TRAVEL CH', amount: '4.70', paid: 4.7, entryId: sandwich },
    { ...coffee, originalMerchant: 'THE OLD MILL LEEDS', amount: '8.20', paid: 8.2, entryId: mill },
  ];
  await user.post('/api/bulk-import/transactions', { recognised });
  const rows = recognised.map(({ originalMerchant }, id) => ({ id: String(id), merchant: originalMerchant }));
  const { known } = await user.post('/api/merchant-icons/resolve-aliases', { rows });
  expect(known.map(({ merchant }: Record<string, string>) => merchant)).toEqual(['Old Mill']);
});

test('what was left out or deleted stays out of the next file too, until the person wants it back', async () => {
  const saving = { ...coffee, originalMerchant: 'SPAREN TAGESGELD', amount: '300.00' };
  const next = rowsOf({}, saving, { date: '03/10/2026' });
  const reasons = async () => (await find(...next)).map((found) => found?.why);
  await upload(rowsOf({}, { date: '03/10/2026' }));
  await user.post('/api/bulk-import/transactions', { transactions: [], leftOut: [saving, coffee] });
  expect(await reasons()).toEqual(['file', 'leftOut', 'file']);
  const [{ id }] = (await user.get('/api/transactions/bootstrap')).transaction;
  const chosenFrom = app.context.changes.versions(user.id).transactions;
  await user.post('/api/transaction/bulk', { ledger: 'Spending', operation: 'delete', ids: [id], chosenFrom });
  expect(await reasons()).toEqual(['file', 'leftOut', 'leftOut']);
  const typed = { ...saving, name: 'Savings', amount: 300, isDpa: '0', sinkingFund: null };
  const { rowId } = await user.post('/insert/spending', typed);
  const [, found] = await find(...next);
  expect(found, 'the typed one is no other payment’s').toMatchObject({ why: 'ledger', isSure: true, entryId: rowId, numberAsAnother: 0 });
  expect(await upload([{ ...saving, number: 0 }])).toMatchObject({ insertedCount: 1 });
  expect(await reasons()).toEqual(['file', 'file', 'leftOut']);
});

test('payments of a file that came in with the wrong card are known again once their rows have the right one', async () => {
  const bill: Partial<ImportedRow> = { ledger: 'CreditRepay', card: 'Amex', inFile: { ledger: 'Spending', card: 'Current' } };
  await upload(rowsOf({}, {}, { ...bill, date: '03/10/2026' }));
  const ofAmex = rowsOf({ card: 'Amex' }, { card: 'Amex' }, { card: 'Amex', date: '03/10/2026' });
  expect(await find(...ofAmex)).toEqual([null, null, null]);
  const rows: LedgerEntry[] = (await user.get('/api/transactions/bootstrap')).transaction;
  const ids = rows.flatMap(({ id, ledger }) => (ledger === 'Spending' ? id! : []));
  const chosenFrom = app.context.changes.versions(user.id).transactions;
  await user.post('/api/transaction/bulk', { ledger: 'Spending', operation: 'update', ids, updates: { card: 'Amex' }, chosenFrom });
  const found = await find(...ofAmex);
  expect(found.map((each) => each?.isSure)).toEqual([true, true, undefined]);
  expect(new Set(found.map((each) => each?.entryId)).size).toBe(3);
});

test('a typed payment that a file has told of stands for none of the next file', async () => {
  const ask = async (date: string) => (await find({ ...coffee, date }))[0];
  const [typedOn, nextDay] = ['30/09/2026', '02/10/2026'];
  await user.post('/insert/spending', { ...coffee, name: 'Costa', amount: 3.4, date: typedOn, isDpa: '0', sinkingFund: null });
  const recognised = [{ ...coffee, date: typedOn, entryId: (await ask(typedOn))?.entryId }];
  const september = { transactions: rowsOf({ date: '12/09/2026' }), recognised };
  const stranger = app.addUser('stranger');
  writeCards(app.context.store, stranger.id, { CREDIT: [], DEBIT: ['Current'] });
  await stranger.post('/api/bulk-import/transactions', september);
  expect(await ask(nextDay)).toMatchObject({ why: 'ledger' });
  await user.post('/api/bulk-import/transactions', september);
  expect(await ask(nextDay)).toBe(null);
  expect(await ask(typedOn)).toMatchObject({ why: 'file' });
});

test('a file that was compared with the ledger before something else came in is compared again', async () => {
  const comparedTo = () => app.context.changes.versions(user.id).transactions;
  const request = { transactions: rowsOf({}), comparedTo: comparedTo() };
  await user.post('/insert/spending', { ...coffee, name: 'Costa', amount: 3.4, isDpa: '0', sinkingFund: null });
  expect(await user.post('/api/bulk-import/transactions', request)).toMatchObject({ success: false });
  expect(await ledger()).toHaveLength(1);
  expect(await user.post('/api/bulk-import/transactions', { ...request, comparedTo: comparedTo() })).toMatchObject({ insertedCount: 1 });
});

test('what was typed before a file begins is left to the file before, which may be read later', async () => {
  const type = (date: string) =>
    user.post('/insert/spending', { ...coffee, name: 'Costa', amount: 3.4, date, isDpa: '0', sinkingFund: null });
  await type('28/09/2026');
  const { rowId } = await type('03/10/2026');
  expect(await find({ ...coffee, date: '03/10/2026' })).toMatchObject([{ entryId: rowId }]);
});

test('a card’s bill that its account has told of stands for no later one there, but for that of the card’s own file', async () => {
  const bill = { ledger: 'CreditRepay', card: 'Amex', amount: '50.00' } as const;
  const inFile = (date: string) => ({ ...coffee, originalMerchant: 'AMERICAN EXPRESS', amount: '50.00', date });
  const paid = (date: string) => ({ ...inFile(date), ...bill, inFile: inFile(date), account: 'Current' });
  const received = (date: string) => ({ ...bill, originalMerchant: 'PAYMENT RECEIVED', date });
  await user.post('/insert/credit', { ...bill, amount: 50, date: '29/09/2026', action: 'repayment' });
  const [found] = await find(paid('30/09/2026'));
  const recognised = [{ ...inFile('30/09/2026'), entryId: found?.entryId }];
  await user.post('/api/bulk-import/transactions', { transactions: rowsOf({ date: '12/09/2026' }), recognised });
  expect(await find(paid('03/10/2026'))).toEqual([null]);
  expect(await upload([paid('03/10/2026')])).toMatchObject({ insertedCount: 1 });
  const ofCard = await find(received('01/10/2026'), received('05/10/2026'), received('06/10/2026'));
  expect(ofCard.filter(Boolean)).toHaveLength(2);
});

test('what was made a card’s bill in the review is one in the next file, unless something else is paid there', async () => {
  const payment = { originalMerchant: 'NEWDAY LTD 0926', date: '02/08/2026' };
  const bill: Partial<ImportedRow> = { ledger: 'CreditRepay', card: 'Amex', inFile: { ledger: 'Spending', card: 'Current' } };
  const pay = (date: string, change: Partial<ImportedRow> = {}) => upload(rowsOf({ ...payment, date, ...change }));
  const findCard = async () => {
    const rows = [{ id: '1', merchant: 'NEWDAY LTD 1026', region: '' }];
    return (await user.post('/api/merchant-icons/resolve-aliases', { region: '', rows })).known[0].billedCard as string;
  };
  await upload(rowsOf({ ...payment, ...bill }, { ...payment, amount: '4.50' }));
  expect(await findCard(), 'one file has both').toBeUndefined();
  await pay('02/09/2026', bill);
  // The card's own file says that it was received.
  await upload(rowsOf({ originalMerchant: 'PAYMENT RECEIVED', ledger: 'CreditRepay', card: 'Amex', date: '20/09/2026' }));
  expect(await findCard()).toBe('Amex');
  await pay('01/09/2026');
  expect(await findCard()).toBeUndefined();
});

test('what went to a linked brokerage is counted by it, as far as it tells of that, and comes in if the person says so', async () => {
  const { store } = app.context;
  addAccount(store, user.id, { id: 'isa', label: 'Savings', currency: 'GBP', cashPence: 0, appliedPence: 0, holdings: [] });
  store
    .prepare("INSERT INTO brokerage_links (id, user_id, portal_id, state, name, at) VALUES ('l', ?, 'p', 'connected', 'Vantage', '')")
    .run(user.id);
  store.exec("UPDATE brokerage_accounts SET link_id = 'l'");
  const pay = (originalMerchant: string, amount: string, date = '02/10/2026', ledger: 'Spending' | 'Income' = 'Spending') => ({
    ...{ ...coffee, originalMerchant, amount, date, ledger },
  });
  const deposit = pay('VANTAGE 4711', '25.00');
  expect(await find(deposit, coffee), 'before it has told anything').toEqual([{ why: 'brokerage', isSure: false }, null]);
  expect(await upload([{ ...deposit, number: 0 }])).toMatchObject({ insertedCount: 1 });
  expect(await find(deposit)).toMatchObject([{ why: 'file', numberAsAnother: 1 }]);

  const tell = (day: number, pounds: number) => {
    const transfer = { id: `${day} ${pounds}`, type: 'deposit', day, pence: pounds * 100, symbol: '' } as const;
    keepHistory(store, { userId: user.id, accountId: 'isa', currency: 'GBP' }, [transfer]);
  };
  /** Those that it counts stay out; of others that is only likely. */
  const expectCounted = async (...payments: [ReturnType<typeof pay>, isSure?: boolean][]) => {
    const found = await find(...payments.map(([payment]) => payment));
    const counted = payments.map(([payment], index) => [payment.originalMerchant, payment.date, found[index]?.isSure]);
    expect(counted).toEqual(payments.map(([payment, isSure]) => [payment.originalMerchant, payment.date, isSure]));
  };
  tell(20260902, 100);
  tell(20261001, 1000);
  store.exec('UPDATE brokerage_accounts SET read_on = 20261020');
  await expectCounted(
    [pay('VANTAGE MORTGAGES', '950.00')],
    [pay('VANTAGE MORTGAGES', '950.00', '19/10/2026')],
    [pay('VANTAGE INSURANCE', '1000.00', '04/10/2026')],
    [pay('VANTAGE 4711', '1000.00'), true],
    [pay('VANTAGE 4711', '1000.00', '19/10/2026'), false],
    [pay('VANTAGE SALARY', '2600.00', '02/10/2026', 'Income')],
    [pay('VANTAGE BONUS', '900.00', '19/10/2026', 'Income'), false],
    [pay('SAVINGS', '1000.00', '02/10/2026', 'Income')],
    [pay('ACME CLEARING', '100.00', '03/09/2026'), false],
  );
  await expectCounted([pay('VANTAGE 4711', '1005.00'), false]);
  await expectCounted([pay('VANTAGE 4711', '995.00')]);
  const cleaner = ['03', '10', '17'].map((day) => pay('J SMITH', '100.00', `${day}/09/2026`));
  await expectCounted(...cleaner.map((each): [typeof each] => [each]));
  const mortgage = pay('VANTAGE MORTGAGES', '950.00', '19/10/2026');
  await expectCounted([mortgage, false]);
  await upload([{ ...mortgage, merchant: 'Vantage Mortgages', date: '19/09/2026' }]);
  await expectCounted([mortgage]);
  tell(20261001, 15);
  await expectCounted([pay('VANTAGE 4711', '1015.00'), true]);
  store.exec("UPDATE brokerage_links SET name = 'Vantage Investments'");
  await expectCounted([pay('VANTAGE INVESTMENT', '1000.00'), true]);
});

test.each<[string, Partial<ImportedRow>, string]>([
  ['an amount of nothing', { amount: '0.00' }, 'Enter an amount above zero.'],
  ['a day that does not exist', { date: '31/09/2026' }, 'Enter a date that exists.'],
  ['no category', { category: '' }, 'Enter the category.'],
  ['no region', { region: ' ' }, 'Enter the region.'],
  ['a card that is gone', { card: 'Old' }, 'This card is no longer in your settings. Choose another one.'],
  ['a repayment of a debit card', { ledger: 'CreditRepay' }, 'Choose a credit card: only those have a balance to repay.'],
  ['a ledger that a file can not reach', { ledger: 'LoanRepay' as 'Income' }, 'Choose a ledger.'],
])('%s keeps the whole file out, and the person reads which row it is', async (_name, fault, message) => {
  expect(await upload(rowsOf({}, fault))).toMatchObject({ success: false, message: `Transaction 2: ${message}` });
  expect(await ledger()).toEqual([]);
});

test('what a merchant of a file was called holds for the next file, until it is called otherwise', async () => {
  const text = 'SUMUP *RED LION';
  const call = (merchant: string, change: Partial<ImportedRow>) => upload(rowsOf({ ...change, originalMerchant: text, merchant }));
  const ask = async (merchant: string, as = user) => {
    const { known } = await as.post('/api/merchant-icons/resolve-aliases', { region: '', rows: [{ id: '1', merchant, region: '' }] });
    return known[0]?.merchant;
  };
  await call('The Red Lion', {});
  expect(await ask('SumUp * Red Lion')).toBe('The Red Lion');
  const stranger = app.addUser('stranger');
  expect([await ask('SUMUP *RED LION 2'), await ask(text, stranger)]).toEqual([undefined, undefined]);
  await call('Red Lion', { date: '03/10/2026' });
  expect(await ask(text)).toBe('Red Lion');
  await call(text, { date: '04/10/2026' });
  expect(await ask(text)).toBe(text);
  const [newest] = (await user.get('/api/transactions/bootstrap')).transaction;
  await user.post('/insert/edit', { id: newest.id, tag: 'Spending', updates: { name: 'The Lion' } });
  expect(await ask(text), 'renamed in the ledger').toBe('The Lion');
  await upload(rowsOf({ originalMerchant: 'ACME HOLDINGS', merchant: 'My Job', ledger: 'Income', category: 'Salary' }));
  expect(await ask('ACME HOLDINGS'), 'who pays the user').toBe('My Job');
});

test('shops that are paid through one service are not called alike, and who is named by nothing names nobody else', async () => {
  const called = ['PAYPAL *SPOTIFY', 'PAYPAL *9922ABC', 'PAYPAL *35314369001', 'KLARNA*ZALANDO', 'SUMUP *RED LION', 'ZETTLE_*KILN & CLAY'];
  called.push('STRIPE *ACME', 'AMZNMKTPLACE*2K4X', 'GOOGLE *YouTube', 'TRANSFER 00123', '4711', 'A'.repeat(2000));
  const others = ['PAYPAL', 'PAYPAL *7741KLM', 'PAYPAL *40293577330', 'KLARNA*H&M', 'SUMUP *BLUE LION', 'ZETTLE_*THE KILN'];
  others.push('STRIPE *OTHER', 'AMZNMKTPLACE*7T31', 'GOOGLE *Fitbit', 'TRANSFER 00456', '4712', '');
  await upload(rowsOf(...called.map((originalMerchant, index) => ({ originalMerchant, merchant: `Shop ${index}` }))));
  const rows = [...called, ...others].map((merchant) => ({ id: merchant, merchant, region: '' }));
  const { known } = await user.post('/api/merchant-icons/resolve-aliases', { region: '', rows });
  const found = Object.fromEntries(known.map(({ id, merchant }: Record<string, string>) => [id, merchant]));
  expect(found).toEqual(Object.fromEntries(called.flatMap((text, index) => (text === '4711' ? [] : [[text, `Shop ${index}`]]))));
});

test('merchants of a file are told by the names that banks write', async () => {
  const rows = ['TESCO STORES 3287', 'KILN & CLAY STUDIO', 'TESCO BANK CREDIT CARD'].map((merchant, id) => ({
    id: String(id),
    merchant,
    region: 'United Kingdom',
  }));
  const { resolutions } = await user.post('/api/merchant-icons/resolve-aliases', { region: 'United Kingdom', rows });
  expect(resolutions).toMatchObject([{ id: '0', resolution: { name: 'Tesco', category: 'Groceries' } }]);
});
