import { expect, test } from 'vitest';
import { currencies } from './currencies';

test('a search by currency code meets the regions in listing order', () => {
  const rows = Object.entries(currencies);
  expect(rows.find(([, row]) => row.CODE === 'EUR')?.[0]).toBe('Ireland');
  expect(rows.find(([, row]) => row.CODE === 'XAF')?.[0]).toBe('Central African States');
});
