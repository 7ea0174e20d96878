import { expect, test } from 'vitest';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { findStoredEntries } from './ledgerQuery';

const row = (id: number, fields: Partial<LedgerEntry>): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: `0${id}/03/2025`,
  amount: id,
  name: 'Shop',
  category: 'Groceries',
  ...fields,
});

const everything = { ...readToolbarFilters(), selectedMonths: [0], selectedYears: [1] };

function find(search: string, view: Partial<typeof everything> = {}): (number | undefined)[] {
  return findStoredEntries({ ...everything, ...view, search }).map(({ id }) => id);
}

test('whatever was searched before, a search finds its rows', () => {
  FinancialState.TRANSACTION.LIST = [
    row(1, { name: 'Tesco', amount: 9.15 }),
    row(2, { name: 'Tea Room', card: 'Amex' }),
    row(3, { name: 'Ten £ Shop' }),
    row(4, { name: 'Pret', description: 'tesco' }),
    row(5, { name: 'Amazon', amount: 1234.5 }),
  ];
  const steps: [search: string, found: number[], view?: Partial<typeof everything>][] = [
    ['te', [1, 2, 3, 4]],
    ['tes', [1, 4]],
    ['tes', [1], { searchFields: ['name'] }],
    ['te', [1, 2, 3], { searchFields: ['name'] }],
    ['tesco', [1, 4]],
    ['tesco | am', [1, 2, 4, 5]],
    ['tesco | amaz', [1, 4, 5]],
    ['amaz', [5]],
    ['', [1, 2, 3, 4, 5]],
    ['£', [3]],
    ['£9', [1]],
    ['- £9.15', [1]],
    ['am', [2], { filter: 'Amex' }],
    ['amex', [2]],
    ['nobody', []],
    ['nobody | tes', [1, 4]],
  ];
  for (const [search, found, view] of steps) expect(find(search, view), search).toEqual(found);
});

test('a search follows the ledger and the cards', () => {
  FinancialState.TRANSACTION.LIST = [row(1, { card: 'Amex' }), row(2, { card: 'Current' })];
  Object.assign(UserState.CARDS, { CREDIT: ['Amex'], DEBIT: ['Current'] });
  const credit = { filter: 'Credit' } as const;
  expect(find('sh', credit)).toEqual([1]);
  Object.assign(UserState.CARDS, { CREDIT: ['Amex', 'Current'], DEBIT: [] });
  expect(find('shop', credit)).toEqual([1, 2]);
  FinancialState.TRANSACTION.LIST = [...FinancialState.TRANSACTION.LIST, row(3, { name: 'Shopping', card: 'Amex' })];
  expect(find('shopp', credit)).toEqual([3]);
});
