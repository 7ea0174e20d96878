/*
 * Checks both directions of the number texts: what is read out of a text or a plain number, and
 * how a value between two texts is written. The second table feeds the parsed start and target
 * through the format, so it covers all three functions together.
 */
import { expect, test } from 'vitest';
import { formatNumberText, parseNumberText, resolveNumberFormat } from './numberText';

test.each([
  ['£1,234.50', 1234.5, '£', '', { grouped: true, decimals: 2 }],
  ['-12%', -12, '-', '%', {}],
  ['(£1,234.50)', -1234.5, '(£', ')', { grouped: true, decimals: 2 }],
  ['+4.5x', 4.5, '+', 'x', { decimals: 1, explicitPositive: true }],
  ['£ \u2212 5', -5, '£ \u2212 ', '', {}],
  ['ID-12', 12, 'ID-', '', {}],
  [1234.5, 1234.5, '', '', { decimals: 1 }],
  [12n, 12, '', '', {}],
])('reads %s', (text, value, prefix, suffix, more) => {
  // Each row names only what differs from these defaults.
  const plain = { grouped: false, decimals: 0, explicitPositive: false };
  expect(parseNumberText(text)).toMatchObject({ value, prefix, suffix, isNumeric: true, ...plain, ...more });
});

test('what holds no number is not read as one', () => {
  expect([null, 'n/a', NaN].map((value) => parseNumberText(value).isNumeric)).toEqual([false, false, false]);
});

// From "8%" to "-12%" the target's prefix "-" is used, yet 3 is written "3%": the sign follows the
// value, not the text it came from.
test.each([
  ['£1,000.00', '£1,234.50', 1205.1875, '£1,205.19'],
  ['-20%', '-12%', -15.5, '-16%'],
  ['8%', '-12%', 3, '3%'],
  ['8%', '-12%', -4, '-4%'],
  ['-£5.00', '£0.00', -0.004, '£0.00'],
  ['+5%', '0%', 0.4, '0%'],
  ['0', '£ - 5', 1, '£ 1'],
  ['£1,000', 1234.5, -1234.5, '-£1,234.5'],
  ['+1.5', '2', 2, '+2.0'],
  ['1.00', '1.00', 1.005, '1.00'],
])('between %s and %s, %d is written %s', (start, target, value, text) => {
  const format = resolveNumberFormat(parseNumberText(start), parseNumberText(target));
  expect(formatNumberText(value, format)).toBe(text);
});
