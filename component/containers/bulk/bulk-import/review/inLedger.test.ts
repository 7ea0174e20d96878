import { expect, test } from 'vitest';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { ReviewTransaction } from './reviewRows';
import { findBillsToldTwice, findInLedger, getInLedgerNote, getOtherCardNote, withRefunds } from './inLedger';

const entry = (ledger: LedgerEntry['ledger'], date: string, amount: number, more: Partial<LedgerEntry> = {}): LedgerEntry => ({
  ledger,
  date,
  amount,
  name: 'typed',
  category: '',
  ...more,
});

const sofa = { isDpa: true, installments: 2, start: '08/03/2026', end: '08/04/2026', total: 900, parentId: 1 };
const ledger = [
  entry('Spending', '02/03/2026', 3.2, { card: 'Giro' }),
  entry('Spending', '08/03/2026', 450, { card: 'Giro', dpa: { ...sofa, specific: 1 } }),
  entry('Spending', '08/04/2026', 450, { card: 'Giro', dpa: { ...sofa, specific: 2 } }),
  entry('Income', '31/03/2026', 2100),
  entry('LoanRepay', '15/03/2026', 285.44),
  entry('CreditRepay', '20/03/2026', 50, { card: 'Visa', action: 'cash_advance' }),
];

const row = (index: number, mode: ReviewTransaction['mode'], date: string, pence: number, card = 'Giro') =>
  ({ index, mode, date, pence, card, merchant: `Row ${index}` }) as ReviewTransaction;

test('payments of a file that were typed before are found, each entry for one of them', () => {
  const found = findInLedger(
    [
      row(1, 'spending', '01/03/2026', 320), // the day before the same coffee
      row(2, 'spending', '02/03/2026', 320),
      row(3, 'spending', '02/03/2026', 320, 'Visa'),
      row(4, 'spending', '10/03/2026', 90_000), // bought in instalments, booked whole
      row(5, 'spending', '08/04/2026', 45_000),
      row(6, 'income', '30/03/2026', 210_000),
      row(7, 'spending', '16/03/2026', 28_544), // the loan's payment
      row(8, 'creditRepayment', '20/03/2026', 5_000, 'Visa'),
      row(9, 'spending', '12/03/2026', 320), // another week
    ],
    ledger,
  );
  expect(found.map(({ index }) => index)).toEqual([2, 4, 6, 7]);
  expect([found, found.slice(0, 1), []].map(getInLedgerNote)).toEqual([
    '4 transactions, the first from Row 2, look like payments that your ledger has already.',
    'Transaction 2 (Row 2) looks like a payment that your ledger has already.',
    '',
  ]);
});

test('a fare that an earlier file brought is not taken for that of the next day, unless this file reaches its day', () => {
  const fare = [entry('Spending', '02/03/2026', 3.2, { card: 'Giro', id: 7 })];
  const rows = [row(1, 'spending', '03/03/2026', 320), row(2, 'spending', '04/03/2026', 320)];
  expect(findInLedger(rows, fare)).toEqual([rows[0]]);
  expect(findInLedger(rows, fare, new Set([7]))).toEqual([]);
  expect(findInLedger([row(3, 'spending', '01/03/2026', 999), ...rows], fare, new Set([7]))).toEqual([rows[0]]);
});

test('a purchase typed in instalments answers to each of them, a penny more or less', () => {
  const rows = [
    row(1, 'spending', '09/03/2026', 45_001),
    row(2, 'spending', '08/04/2026', 45_000),
    row(3, 'spending', '08/05/2026', 45_000),
  ];
  expect(findInLedger(rows, ledger)).toEqual(rows.slice(0, 2));
});

test('a bill that the other account’s file brought is found, though that one ended the day before', () => {
  const bill = [entry('CreditRepay', '30/04/2026', 500, { card: 'Visa', id: 7 })];
  const rows = [row(1, 'creditRepayment', '02/05/2026', 50_000, 'Visa'), row(2, 'spending', '20/05/2026', 320, 'Visa')];
  expect(findInLedger(rows, bill, new Set([7]))).toEqual([rows[0]]);
  const paid = row(3, 'creditRepayment', '24/04/2026', 50_000, 'Visa');
  expect(findInLedger([paid], bill, new Set([7])), 'received six days after it was paid').toEqual([paid]);
});

test('a bill that was paid to a bank of another name than its card is found, and no purchase in its place', () => {
  UserState.CARDS.CREDIT = ['Store card'];
  const bill = [entry('CreditRepay', '07/05/2026', 72.17, { card: 'Store card', action: 'repayment' })];
  const paid = row(1, 'spending', '05/05/2026', 7217);
  expect(findInLedger([paid], bill)).toEqual([paid]);
  const named = row(2, 'creditRepayment', '03/05/2026', 7217, 'Store card');
  expect(findInLedger([paid, named], bill)).toEqual([named]);
  expect(findInLedger([row(3, 'spending', '07/05/2026', 7217, 'Store card')], bill)).toEqual([]);
});

test('a purchase that a refund has lowered since is found by what it cost, and the refund too', () => {
  const lowered = withRefunds(
    [entry('Spending', '05/05/2026', 50, { card: 'Visa', id: 7 })],
    [{ entryId: 7, date: '20/05/2026', amount: 30 }],
  );
  const rows = [row(1, 'spending', '05/05/2026', 8000, 'Visa'), row(2, 'income', '20/05/2026', 3000, 'Visa')];
  expect(findInLedger([...rows, row(3, 'spending', '05/05/2026', 5000, 'Visa')], lowered)).toEqual(rows);
});

test('a file of several accounts tells of a bill as paid and as received, and the one that was received stays out', () => {
  const bill = (index: number, date: string, accountCard: string) => ({
    ...row(index, 'creditRepayment', date, 50_000, 'Visa'),
    accountCard,
  });
  const rows = [bill(1, '02/05/2026', 'Giro'), bill(2, '04/05/2026', 'Visa'), bill(3, '20/05/2026', 'Visa')];
  expect(findBillsToldTwice(rows)).toEqual([rows[1]]);
});

test('a file that comes in again under another card is noticed, two equal fares on two cards are not', () => {
  const paid = (name: string, date: string, card = 'Giro') => entry('Spending', date, 3.2, { name, card });
  const rows = [1, 2, 3].map((index) => row(index, 'spending', `0${index}/03/2026`, 320, 'Visa'));
  const known = [paid('Row 1', '01/03/2026'), paid('row 2', '02/03/2026')];
  expect(getOtherCardNote(rows, known)).toMatch(/^2 of these payments stand in your ledger already, as paid with Giro\./);
  expect(getOtherCardNote(rows, [...known, paid('Row 1', '01/03/2026', 'Visa')])).toBe('');
});
