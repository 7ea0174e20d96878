import { expect, test } from 'vitest';
import { amountText, parseAmount } from './openingAmounts';

test.each([
  ['1,234.56', '1234.56'],
  [' 1234.5 ', '1234.50'],
  ['1234', '1234.00'],
  ['9,999,999,999.99', '9999999999.99'],
])('takes %s for %s', (written, amount) => {
  expect(amountText(parseAmount(written)!)).toBe(amount);
});

test('takes nothing that can be read in two ways, or is no amount', () => {
  const refused = ['', '1,23', '12,3456', '.5', '5.', '-5', '1.234', '10,000,000,000', 'ten'];
  expect(refused.filter((written) => parseAmount(written) !== null)).toEqual([]);
  expect(parseAmount(' ', true)).toBe(0);
});
