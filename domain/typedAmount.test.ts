import { expect, test } from 'vitest';
import { readTypedAmount, type AmountRules } from './typedAmount';

const rules: AmountRules = { region: 'Germany', currency: 'EUR', isSigned: false, places: 2, limit: 1e10, isRate: false };
const british = { region: 'United Kingdom', currency: 'GBP' };

test.each<[typed: string, amount: number, others?: Partial<AmountRules>]>([
  ['850,20', 850.2],
  ['850,20', 850.2, british],
  ['850.20', 850.2],
  ['1.234,56', 1234.56, british],
  ['1,234.56', 1234.56],
  ['1 234,56', 1234.56],
  ['1\u202f234\u00a0567,5 €', 1234567.5],
  ["CHF 1'234.50", 1234.5, { currency: 'CHF' }],
  ['12,34,567.80', 1234567.8],
  ['1,234', 1234],
  ['1,234', 1234, british],
  ['1.234', 1234],
  ['1.234', 1.234, { ...british, places: 3 }],
  ['12345,678', 12345.678, { places: 3 }],
  [',5', 0.5],
  ['5.', 5],
  ['−£5', -5, { ...british, isSigned: true }],
  ['$ -5', -5, { currency: 'CAD', isSigned: true }],
  ['kr.50', 50, { currency: 'DKK' }],
  ['Rs. 500', 500, { currency: 'INR' }],
  ['850,20 kr.', 850.2, { currency: 'DKK' }],
  ['£.50', 0.5, british],
  ['+ £5.00', 5, british],
  ['１２３４', 1234],
  ['4,875 %', 4.875, { isRate: true, places: 3 }],
  ['4.875', 4.875, { isRate: true, places: 3 }],
  ['9,999,999,999.99', 9999999999.99],
])('reads "%s" as %s', (typed, amount, others) => {
  expect(readTypedAmount(typed, { ...rules, ...others })).toEqual({ amount });
});

test.each<[typed: string, problem: string, others?: Partial<AmountRules>]>([
  ['1.234', '"1.234" can be read in two ways: write 1234 or 1.23.', british],
  ['12,3456', 'Enter at most 2 decimals.'],
  ['0.123', 'Enter at most 2 decimals.'],
  ['-5', 'Enter it without a minus.'],
  ['12K', 'Enter an amount such as 1,234.56.', { currency: 'ZMW' }],
  ['10,000,000,000', 'Enter an amount below 10,000,000,000.'],
  ...['ten', '12k', '£5', '1,234,5', '1,23,4', '1 2', '5-3', '--5', '.', '1.234.56', '1e5'].map((typed): [string, string] => [
    typed,
    'Enter an amount such as 1,234.56.',
  ]),
])('refuses "%s": %s', (typed, problem, others) => {
  expect(readTypedAmount(typed, { ...rules, ...others })).toEqual({ amount: null, problem });
});

test('an empty text is no amount, and no mistake', () => {
  expect(readTypedAmount(' ', rules)).toEqual({ amount: null });
});
