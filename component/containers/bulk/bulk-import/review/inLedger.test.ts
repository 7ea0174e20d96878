import { expect, test } from 'vitest';
import { FinancialState } from '#core/state/financialState';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { LoanRecord } from '#domain/loans';
import type { ReviewTransaction } from './reviewRows';
import { findBillsToldTwice, getInLedgerNote, getLoanNote, getOtherCardNote } from './inLedger';

const entry = (ledger: LedgerEntry['ledger'], date: string, amount: number, more: Partial<LedgerEntry> = {}): LedgerEntry => ({
  ledger,
  date,
  amount,
  name: 'typed',
  category: '',
  ...more,
});

const row = (index: number, mode: ReviewTransaction['mode'], date: string, pence: number, card = 'Giro') =>
  ({ index, mode, date, pence, card, merchant: `Row ${index}` }) as ReviewTransaction;

test('a file of several accounts tells of a bill as paid and as received, and the one that was received stays out', () => {
  const bill = (index: number, date: string, accountCard: string) => ({
    ...row(index, 'creditRepayment', date, 50_000, 'Visa'),
    accountCard,
  });
  const rows = [bill(1, '02/05/2026', 'Giro'), bill(2, '04/05/2026', 'Visa'), bill(3, '20/05/2026', 'Visa')];
  expect(findBillsToldTwice(rows)).toEqual([rows[1]]);
});

test('payments that look known are named, however many there are', () => {
  const rows = [row(2, 'spending', '02/03/2026', 320), row(4, 'spending', '10/03/2026', 90_000)];
  expect([rows, rows.slice(0, 1), []].map((found) => getInLedgerNote(found))).toEqual([
    '2 transactions, the first from Row 2, look like payments that your ledger has already.',
    'Transaction 2 (Row 2) looks like a payment that your ledger has already.',
    '',
  ]);
  expect(getInLedgerNote(rows, true)).toContain('that your ledger or your linked brokerage has already.');
});

test('a file that comes in again under another card is noticed, two equal fares on two cards are not', () => {
  const paid = (name: string, date: string, card = 'Giro') => entry('Spending', date, 3.2, { name, card });
  const rows = [1, 2, 3].map((index) => row(index, 'spending', `0${index}/03/2026`, 320, 'Visa'));
  const known = [paid('Row 1', '01/03/2026'), paid('row 2', '02/03/2026')];
  expect(getOtherCardNote(rows, known)).toMatch(/^2 of these payments stand in your ledger already, as paid with Giro\./);
  const later = [4, 5, 6, 7, 8].map((index) => row(index, 'spending', `0${index}/03/2026`, 320, 'Visa'));
  expect(getOtherCardNote([...rows, ...later], known), 'the last file ended there').toContain('If this file is from Giro, go back');
  const between = later.map((each) => ({ ...each, date: '01/03/2026' }));
  expect(getOtherCardNote([...rows, ...between], known)).toBe('');
  expect(getOtherCardNote(rows, [...known, paid('Row 1', '01/03/2026', 'Visa')])).toBe('');
  const typed = [1, 2, 3, 4, 5].map((day) => entry('Spending', `0${day}/03/2026`, day, { card: 'Giro' }));
  const booked = typed.map(({ amount }) => row(amount, 'spending', `0${amount + 3}/03/2026`, amount * 100, 'Visa'));
  expect(getOtherCardNote(booked, typed), 'typed with other names').toMatch(/^5 of these payments/);
  const named = typed.map((each, index) => (index > 1 ? each : { ...each, name: booked[index].merchant, date: booked[index].date }));
  expect(getOtherCardNote(booked, named), 'two of them with the same name').toMatch(/^5 of these payments/);
  expect(getOtherCardNote(booked, typed.slice(1)), 'fewer may be chance').toBe('');
});

test('what may pay a loan is named: by its sum, or else because its text says so', () => {
  const [mortgage, car] = ['NATIONWIDE B S MORTGAGE', 'TOYOTA'].map(
    (originalMerchant, index) =>
      ({ ...row(index + 1, 'spending', '01/02/2026', 110_496), inFile: { originalMerchant } }) as ReviewTransaction,
  );
  expect(getLoanNote([mortgage], new Set())).toBe('');
  FinancialState.LOANS.ACTIVE = [{ name: 'House' } as LoanRecord];
  expect(getLoanNote([mortgage, car], new Set())).toMatch(/^Transaction 1 \(Row 1\) may pay your loan House\./);
  expect(getLoanNote([mortgage, car], new Set([car]))).toMatch(/^Transaction 2 /);
  expect(getLoanNote([mortgage], new Set([car])), 'once the loan’s own payment is left out').toBe('');
  FinancialState.TRANSACTION.LIST = [entry('Income', '02/02/2026', 5000, { name: 'Baseline', category: 'Baseline' })];
  expect(getLoanNote([mortgage, car], new Set([mortgage, car])), 'the opening balance holds them').toBe('');
});
