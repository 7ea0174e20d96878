import { beforeEach, expect, test } from 'vitest';
import type { ImportedRow } from '#domain/bulkImport';
import { addOpeningBalance } from '#server/ledger/opening';
import { writeCards } from '#server/planning/cards';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';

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
const ledger = async () => (await user.get('/api/transactions/bootstrap')).transaction as { name: string; amount: number }[];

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

test('says how many payments are older than the opening balance, which holds their money already', async () => {
  addOpeningBalance(app.context, user.id, { baseline: 100_000, reserve: 0 });
  expect(await upload(rowsOf({}, { date: '20/10/2026' }, { date: '19/10/2026' }))).toMatchObject({ insertedCount: 3, olderCount: 2 });
});

test('merchants of a file are told by the names that banks write', async () => {
  const rows = ['TESCO STORES 3287', 'KILN & CLAY STUDIO'].map((merchant, id) => ({ id: String(id), merchant, region: 'United Kingdom' }));
  const { resolutions } = await user.post('/api/merchant-icons/resolve-aliases', { region: 'United Kingdom', rows });
  expect(resolutions).toMatchObject([{ id: '0', resolution: { name: 'Tesco', category: 'Groceries' } }]);
});
