import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { isNarrowed, ledgerMatcher } from '#domain/ledger/matching';
import type { LedgerQuery } from '#domain/ledger/query';

const cards = { CREDIT: ['Amex'], DEBIT: ['Current'] };

const row = (id: number, fields: Partial<LedgerEntry>): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: '05/03/2024',
  amount: 10,
  name: 'Tesco',
  category: 'Groceries',
  card: 'Current',
  region: 'United Kingdom',
  ...fields,
});

const rows = [
  row(1, { amount: 12.5, description: 'Weekly shop' }),
  row(2, { date: '07/03/2024', name: 'Trainline', category: 'Transport', card: 'Amex', amount: 1234.5 }),
  row(3, { date: '31/12/2024', name: 'Café Paris', category: 'Eating Out', region: 'France', sinkingFund: 'Holiday' }),
  row(4, { ledger: 'Income', date: '28/03/2024', name: 'Acme', category: 'Salary', card: '', amount: 2000 }),
  row(5, { ledger: 'CreditRepay', name: 'Amex', category: '', card: 'Amex', action: 'repayment', region: '' }),
  row(6, { ledger: 'CreditRepay', name: 'Amex', category: '', card: 'Amex', action: 'cash_advance', region: '' }),
  row(7, { ledger: 'LoanRepay', name: 'Car', category: '', card: '', loanId: 7, amount: 300, overpaymentAmount: 300, region: '' }),
  row(8, { ledger: 'LoanRepay', name: 'Car', category: '', card: '', loanId: 8, amount: 300, overpaymentAmount: 50, region: '' }),
  row(9, { date: '' }),
];

function found(query: Partial<LedgerQuery>): number[] {
  return rows.filter(ledgerMatcher({ months: [0], years: [1], ...query }, cards)).map((entry) => entry.id!);
}

test('months and years choose together; a row without a date is nowhere', () => {
  expect(found({})).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
  expect(found({ months: [12], years: [2024] })).toEqual([3]);
  expect(found({ months: [3, 12], years: [2023, 2025] })).toEqual([]);
});

test.each<[Partial<LedgerQuery>, number[]]>([
  [{ search: ' WEEKLY ' }, [1]],
  [{ search: 'café' }, [3]],
  [{ search: '05/03/2024 | 31/12/2024', searchFields: ['date'] }, [1, 3, 5, 6, 7, 8]],
  [{ search: '12.5' }, [1]],
  [{ search: '12.50', searchFields: ['price'] }, [1]],
  [{ search: '- £12.50' }, [1]],
  [{ search: 'tesco |' }, [1]],
  [{ search: '1,234.50', searchFields: ['amount'] }, [2]],
  [{ search: 'amex', searchFields: ['cardType'] }, [2, 5, 6]],
  [{ search: 'amex', searchFields: ['name'] }, [5, 6]],
  [{ search: 'holiday', searchFields: ['all', 'name'] }, [3]],
  [{ search: 'tesco', searchFields: ['nonsense'] }, [1]],
])('a search finds text in the chosen fields: %j', (query, expected) => {
  expect(found(query)).toEqual(expected);
});

test.each<[LedgerQuery['filter'], number[]]>([
  ['none', [1, 2, 3, 4, 5, 6, 7, 8]],
  ['allSpending', [1, 2, 3]],
  [
    ['allIncome', 'France'],
    [3, 4],
  ],
  ['groceries', []],
  ['Credit', [2, 5, 6]],
  ['Debit', [1, 3]],
  ['creditMovement::all', [5, 6]],
  ['creditMovement::cash_advance', [6]],
  ['loanMovement::all', [7, 8]],
  ['loanMovement::scheduled', [8]],
  ['loanMovement::overpayment', [7, 8]],
  ['loanMovement::loan:7', [7]],
  ['loanMovement::loan:car', []],
  ['spendingIn::2024::Groceries', [1]],
  ['spendingIn::2023::Groceries', []],
  ['sinkingFund::Holiday', [3]],
  ['sinkingFund::__none', [1, 2, 4, 5, 6, 7, 8]],
])('the choice %j shows exactly its rows', (filter, expected) => {
  expect(found({ filter })).toEqual(expected);
});

test('with all, every group has a say; with any, one choice is enough, also one that only its group knows', () => {
  const filterGroups = { spending: ['allSpending'], cards: ['Current'] };
  expect(found({ filter: ['allSpending'], filterGroups, filterMode: 'all' })).toEqual([1, 3]);
  expect(found({ filter: ['Salary'], filterGroups: { cards: ['Amex'] }, filterMode: 'any' })).toEqual([2, 4, 5, 6]);
  expect(found({ filter: ['allSpending', 'Credit'], filterMode: 'all' })).toEqual([2]);
  expect(found({ filter: ['Salary'], filterGroups: { spending: ['Salary'] }, filterMode: 'any' })).toEqual([]);
  const yearly = ['Transport', 'spendingIn::2024::Groceries', 'spendingIn::2023::Eating Out'];
  expect(found({ filter: yearly, filterGroups: { spending: yearly }, filterMode: 'all' })).toEqual([1, 2]);
});

test('a category is not taken for a region inside its group', () => {
  expect(found({ filterGroups: { spending: ['France'] }, filterMode: 'all' })).toEqual([]);
  expect(found({ filterGroups: { regions: ['France'] }, filterMode: 'all' })).toEqual([3]);
});

test('knows when nothing narrows the view', () => {
  expect(isNarrowed({ search: '  ', filter: 'none', filterGroups: {} })).toBe(false);
  expect(isNarrowed({ filterGroups: { cards: ['Amex'] } })).toBe(true);
});
