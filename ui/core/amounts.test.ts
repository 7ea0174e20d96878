/*
 * Pins the texts and numbers of the money helpers with tables of exact results. The region is
 * reset before each test, so the pound is expected until a test sets another region.
 */
import { beforeEach, expect, test } from 'vitest';
import { formatAmount, formatCompactMoney, formatMoney, ordinal, parseMoneyText, roundTo, splitAmount } from '#core/amounts';
import { UserState } from '#core/state/userState';

beforeEach(() => {
  UserState.REGION = null;
});

test('amounts are rounded from their exact value and grouped the same everywhere', () => {
  // 1.005 is stored slightly below its written value and gives 1.00, while 0.125 is stored exactly
  // and its half goes up to 0.13. -0.001 rounds to zero and loses its sign.
  const amounts: [number | string, string][] = [
    [1234567.891, '1,234,567.89'],
    [-1234.5, '-1,234.50'],
    [0, '0.00'],
    [0.125, '0.13'],
    [1.005, '1.00'],
    [999.995, '1,000.00'],
    [100_000_000_000, '100,000,000,000.00'],
    ['12 pounds', '12.00'],
    [-0.001, '0.00'],
  ];
  for (const [amount, text] of amounts) expect(formatAmount(amount)).toBe(text);
  // The whole number is cut after rounding to two places: 2.999 becomes 3.00, then 3. Cutting
  // first would give 2.
  expect([roundTo(2.345), roundTo(2.999, 'int'), roundTo(-2.5, 'int', 0)]).toEqual([2.35, 3, -3]);
});

test('money carries the sign before the symbol of the region', () => {
  // The last value is about -1e-9, which is negative but shows as zero, so it gets no minus.
  expect([-1234.5, 0.5, -0, 0.1 + 0.2 - 0.3 - 1e-9].map(formatMoney)).toEqual(['-£1,234.50', '£0.50', '£0.00', '£0.00']);
  expect(formatMoney('n/a')).toBe('n/a');
  UserState.REGION = 'Ireland';
  expect(formatMoney(1234.56)).toBe('€1,234.56');
});

test('compact money picks its unit before rounding', () => {
  // 999,999 is below a million and stays in thousands, where 999.999 rounds to 1000.
  const amounts: [number, string][] = [
    [1500, '£1.5K'],
    [1000, '£1K'],
    [1050, '£1.1K'],
    [999_999, '£1000K'],
    [1_250_000, '£1.3M'],
    [2_000_000_000, '£2B'],
    [-2500, '-£2.5K'],
    [999.99, '£999.99'],
  ];
  for (const [amount, text] of amounts) expect(formatCompactMoney(amount)).toBe(text);
  expect(formatCompactMoney(500)).toBe('£500.00');
  UserState.REGION = 'Switzerland';
  expect([500, 0.5].map(formatCompactMoney)).toEqual(['CHF500', 'CHF0.50']);
});

test('instalments add up to the amount, odd pennies first', () => {
  // A bigint counts pennies, so 105n splits into 53 and 52. Half a penny goes upwards here: 10.125
  // gives 10.13 but -10.125 gives -10.12.
  const splits: [number | string | bigint, number, string[] | null][] = [
    [100, 3, ['33.34', '33.33', '33.33']],
    ['-10', 3, ['-3.34', '-3.33', '-3.33']],
    ['1,234.5', 2, ['617.25', '617.25']],
    [-0.01, 3, ['-0.01', '0.00', '0.00']],
    [10.125, 1, ['10.13']],
    [-10.125, 1, ['-10.12']],
    [105n, 2, ['0.53', '0.52']],
    ['12.345', 2, null],
    [Number.NaN, 2, null],
    [10, 0, null],
    [10, 2.5, null],
  ];
  for (const [amount, parts, texts] of splits) expect(splitAmount(amount, parts)).toEqual(texts);
});

test('texts of banks become numbers and numbers get their endings', () => {
  // The comma becomes the decimal point, so "£1,234" reads as 1.234.
  expect([parseMoneyText('£1,234'), parseMoneyText('\u221212,50'), parseMoneyText(12)]).toEqual(['1.234', '-12.50', Number.NaN]);
  expect([1, 2, 3, 4, 11, 12, 13, 21, 101, 111].map(ordinal).join(' ')).toBe('1st 2nd 3rd 4th 11th 12th 13th 21st 101st 111th');
});
