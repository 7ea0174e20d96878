import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { describeDeletion } from './consequences';
import type { BulkRule } from './rule';
import { selectEntries } from './selection';

const region = 'United Kingdom';
const spending = { ledger: 'Spending', date: '10/03/2026', name: 'Costa', category: 'Coffee', card: 'Current', region } as const;
const dpa = { isDpa: true, installments: 2, start: '01/02/2026', end: '01/03/2026', total: 80, parentId: 5 };
const ledger: LedgerEntry[] = [
  { ...spending, id: 1, amount: 3.3 },
  { ...spending, id: 2, amount: 4.4, name: ' costa ', date: '11/03/2026', card: 'Amex' },
  { ...spending, id: 3, amount: 50, name: 'SNCF', sinkingFund: 'Holiday' },
  { ...spending, id: 4, amount: 9, name: 'Fee', brokerage: { id: 'x', rows: [] } },
  { ...spending, id: 6, amount: 40, name: 'Ikea', date: '01/03/2026', dpa: { ...dpa, specific: 2 } },
  { ...spending, id: 5, amount: 40, name: 'Ikea', date: '01/02/2026', dpa: { ...dpa, specific: 1 } },
  { id: 7, ledger: 'Income', date: '01/01/2026', amount: 9, name: 'baseline', category: ' Baseline' },
  { id: 8, ledger: 'CreditRepay', date: '12/03/2026', amount: 20, name: 'Amex', category: '', action: 'repayment' },
  { id: 9, ledger: 'CreditRepay', date: '13/03/2026', amount: 5, name: 'Amex', category: '', action: 'cash_advance' },
];
const cards = { CREDIT: ['Amex'], DEBIT: ['Current'] };
const everything: BulkRule = {
  ...{ ledger: 'Spending', scope: 'allTransactions', start: '', end: '', hasFaultyDate: false },
  ...{ name: '', category: '', card: '', region: '' },
};
const view = { months: [3], years: [2026], search: 'COSTA' };

function choose(rule: Partial<BulkRule>, card?: string) {
  const change = { operation: 'update', updates: card ? { card } : {} } as const;
  return selectEntries(ledger, { ...everything, ...rule }, change, { view, cards });
}
const idsOf = (rule: Partial<BulkRule>) => choose(rule).entries.map(({ id }) => id);

test('a rule means exactly the rows that it names, and of a spread purchase the whole', () => {
  expect(idsOf({})).toEqual([1, 2, 3, 5]);
  expect(idsOf({ name: 'COSTA ' })).toEqual([1, 2]);
  expect(idsOf({ card: 'amex' })).toEqual([]);
  expect(idsOf({ scope: 'currentView' })).toEqual([1, 2]);
  expect(idsOf({ scope: 'dateRange', end: '10/03/2026' })).toEqual([1, 3, 5]);
  expect(idsOf({ scope: 'dateRange', start: '11/03/2026', end: '11/03/2026' })).toEqual([2]);
  expect(idsOf({ ledger: 'CreditRepay', card: 'Amex', name: 'ignored' })).toEqual([8, 9]);
  expect(choose({ name: 'Ikea' })).toMatchObject({ total: 80, entries: [{ date: '01/02/2026', amount: 80 }] });
});

test('what can’t take the change is left out, with the reason', () => {
  expect(choose({}, 'Amex')).toMatchObject({ total: 87.7, leftOut: { brokerage: 1, fund: 1 } });
  expect(choose({ ledger: 'Income' })).toMatchObject({ entries: [], leftOut: { opening: 1 } });
});

test('dates that make no range are named', () => {
  const errorOf = (rule: Partial<BulkRule>) => choose({ scope: 'dateRange', ...rule }).error;
  expect(errorOf({})).toBe('Add a start or end date.');
  expect(errorOf({ hasFaultyDate: true })).toBe('Use valid date values.');
  expect(errorOf({ start: '12/03/2026', end: '11/03/2026' })).toBe('Start date must be before the end date.');
});

test('the warning names each place that the money goes to', () => {
  expect(describeDeletion(choose({}).entries, ledger, cards)).toBe(
    'This cannot be undone. £83.30 will be returned to your main account. £4.40 will be taken off what you owe on Amex. £50.00 will be returned to Holiday.',
  );
  expect(describeDeletion(choose({ ledger: 'CreditRepay' }).entries, ledger, cards)).toBe(
    'This cannot be undone. £20.00 will be returned to your main account. £5.00 will be removed from your main account. ' +
      '£15.00 will be owed on Amex again.',
  );
});

test('nobody owes again what bills of last year had paid, as the ledger never had all of it', () => {
  const bill = (id: number, date: string) => ({ ...ledger[7], id, date, amount: 250, inOpening: 'holds' as const });
  const bills = [bill(11, '05/02/2026'), bill(12, '05/01/2026')];
  const purchase = { ...spending, id: 13, date: '20/01/2026', amount: 100, card: 'Amex', inOpening: 'holds' as const };
  const deletionOf = (entries: LedgerEntry[]) => describeDeletion(entries, [bills[0], purchase, bills[1]], cards);
  expect([deletionOf(bills), deletionOf([purchase])]).toEqual([
    'This cannot be undone. £100.00 will be owed on Amex again.',
    'This cannot be undone.',
  ]);
  const balance = { ...bill(14, '01/02/2026'), amount: 340, category: 'baseline', action: 'cash_advance' } as const;
  expect(describeDeletion([purchase], [balance, purchase], cards), 'an amount owed holds it').toBe('This cannot be undone.');
});

test('with a credit card’s movements goes what was owed there and came back, unless the new card has an amount from before', () => {
  const movement = { ledger: 'CreditRepay', name: 'Amex', category: 'baseline', amount: 300, date: '05/03/2026' } as const;
  const refund: LedgerEntry = { ...spending, id: 11, ledger: 'Income', card: 'Amex', category: 'Refund', amount: 7 };
  const move = (...others: LedgerEntry[]) => {
    const change = { operation: 'update', updates: { card: 'Gold' } } as const;
    const all = [...ledger, { ...movement, id: 10 }, refund, ...others];
    const { entries, leftOut } = selectEntries(all, { ...everything, ledger: 'CreditRepay', card: 'Amex' }, change, { view, cards });
    return [entries.map(({ id }) => id), leftOut];
  };
  expect(move()).toEqual([[8, 9, 10, 11], {}]);
  expect(move({ ...movement, id: 12, name: 'Gold', date: '06/03/2026' })).toEqual([[8, 9, 10, 11], {}]);
  expect(move({ ...movement, id: 12, name: 'Gold' })).toEqual([[8, 9, 11], { owed: 1 }]);
});
