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
