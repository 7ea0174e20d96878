import { expect, test } from 'vitest';
import { findMerchant, usualCategory } from './findMerchant';

test.each([
  ['Costa', 'Coffee & Snacks'],
  ['Pret Kings Cross', 'Coffee & Snacks'],
  ['Tesco Extra', 'Groceries'],
  ['Tesco Mobile', 'Phone & Internet'],
  ['Co-op Food', 'Groceries'],
  ['Marks and Spencer', 'Shopping'],
  ['Boots Pharmacy', 'Shopping'],
  ['Shell Garage', 'Transport'],
  ['Rewe', 'Groceries'],
  ['Rewe Street Cafe', undefined],
  ['Virgin', undefined],
  ['Shelley’s Garage', undefined],
  ['', undefined],
])('in Britain “%s” is filed under %s', (name, category) => expect(usualCategory(name, 'United Kingdom')).toBe(category));

test.each([
  ['TESCO STORES 3124', 'Tesco', true],
  ['COSTA LONDON 43011', 'Costa Coffee', false],
  ['TESCO PFS 4028', 'Tesco Petrol', true],
  ['CO-OP GROUP 0123', 'Co-op', true],
  ['CO-OP TRAVEL 0123 LEEDS', 'Co-op', false],
  ['BOOTS 1124 CAMBRIDGE', 'Boots', true],
  ['BOOTS OPTICIANS 1124 CAMBRIDGE', 'Boots', false],
  ['THREE 07700900123 A SMITH', 'Three', false],
  ['EE LIMITED', 'EE', true],
])('a bank’s “%s” is %s', (text, name, isSure) =>
  expect(findMerchant(text, 'United Kingdom')).toMatchObject({ merchant: { name }, isSure }),
);
