import { expect, test } from 'vitest';
import { orderSpendingCategories } from '#domain/config';
import { currencies } from '#domain/currencies';

test('spending categories follow their buckets, once each, the others last', () => {
  const buckets = { fixed: ['Rent'], flexible: [' Food '], irregular: ['Gifts'] };
  expect(orderSpendingCategories(['Rent', 'Food', 'Gym', 'Food'], buckets)).toEqual(['Food', 'Rent', 'Gym']);
});

test('a search by currency or country code meets the regions in listing order', () => {
  const rows = Object.entries(currencies);
  expect(rows).toHaveLength(140);
  expect(rows.find(([, row]) => row.CODE === 'EUR')?.[0]).toBe('Ireland');
  expect(rows.find(([, row]) => row.CODE === 'XAF')?.[0]).toBe('Central African States');
  expect(rows.filter(([, row]) => row.COUNTRY === 'EU')).toHaveLength(28);
});
