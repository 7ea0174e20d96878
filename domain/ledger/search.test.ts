import { expect, test } from 'vitest';
import type { LedgerEntry } from './entry';
import { searchMatcher } from './search';

test.each([
  ...['1234,50', '1.234,50', "1'234.50", '1’234.50', '1 234,50', '1,234.50', '- £1,234.50', '₹1,234.50', 'kr 1.234,50', 'kr. 1 234,50'],
  ...['1 234,50 €', '1234,5', '€1.234', '1,234', '1.234', '-1234.5 EUR'],
])('“%s” finds the payment of that amount, and no other', (text) => {
  const entries = [1234.5, 123.45, 34.5].map((amount) => ({ name: 'Lidl', date: '05/06/2026', ledger: 'Spending', amount }) as LedgerEntry);
  expect(entries.filter(searchMatcher(text)).map(({ amount }) => amount)).toEqual([1234.5]);
});

test.each(['04/06/2026', '4.6.2026', '4.6.26', '4.6.2', '4.6.20', '04-06-2026', '2026-06-04', '2026/6/4', '4.6.'])(
  '“%s” finds that day, and no other',
  (text) => {
    const entries = ['04/06/2026', '06/04/2026', '14/06/2026'].map(
      (date) => ({ name: 'Lidl', date, ledger: 'Spending', amount: 5 }) as LedgerEntry,
    );
    expect(entries.filter(searchMatcher(text)).map(({ date }) => date)).toEqual(['04/06/2026']);
  },
);
