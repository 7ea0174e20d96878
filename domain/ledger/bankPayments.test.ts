import { expect, test } from 'vitest';
import { fitsPayment, mentions } from './bankPayments';

test('direction and account decide what a payment can be', () => {
  const kinds = [
    { ledger: 'Spending' },
    { ledger: 'LoanRepay' },
    { ledger: 'Income' },
    { ledger: 'CreditRepay', action: 'repayment' },
    { ledger: 'CreditRepay', action: 'cash_advance' },
  ] as const;
  const fitting = (isOut: boolean, isCredit?: boolean) => kinds.map((kind) => (fitsPayment(kind, { isOut, isCredit }) ? 1 : 0)).join('');
  expect([fitting(true, false), fitting(false, false), fitting(true, true), fitting(false, true)]).toEqual([
    '11010',
    '00101',
    '10001',
    '00110',
  ]);
  expect([fitting(true), fitting(false)], 'an account without a card may be either').toEqual(['11011', '00111']);
});

test.each([
  ['CARD PURCHASE', 'Chase', false],
  ['JOHNLEWIS', 'John Lewis', true],
  ['Payment to JOHN LEWIS 4711', 'John Lewis', true],
  ["SAINSBURY'S BANK", 'Sainsburys Bank', true],
  ['CREDIT AGRICOLE', 'Crédit Agricole', true],
  ['AMERICAN EXPRESS 3773', 'Amex', true],
  ['JOHN LEWISHAM', 'John Lewis', false],
  ['THE CAR SHOP', 'Car', false],
  ['anything', null, false],
])('"%s" mentions %s: %s', (text, name, expected) => expect(mentions(text, name)).toBe(expected));
