import { expect, test } from 'vitest';
import { dateOf } from '#domain/dates';
import { toReading } from './records';

test.each([
  ['ABN AMRO', 'BEA, Betaalpas\nCCV*Bakkerij,PAS123\nNR:12345, 18.05.26/09:32\nUTRECHT', 'Bakkerij', '', '18'],
  ['KBC', 'BOULANGERIE PAUL BE1000 BRUSSEL Betaling met KBC-Debetkaart', 'BOULANGERIE PAUL', '', '20'],
  ['a French bank', 'CARTE 17/05 BOULANGERIE', 'BOULANGERIE', '', '17'],
  ['another French bank', 'PAIEMENT PAR CARTE X1234 BOULANGERIE 19/05', 'BOULANGERIE', '', '19'],
  ['easybank', 'Bezahlung Karte MC/000001234POS 1234 K001 18.05. 23:59GASTHAUS\\\\WIEN', 'GASTHAUS', '', '18'],
  ['Hype', 'HAI INVIATO UN BONIFICO A Mario Rossi - Affitto', 'Mario Rossi', 'Affitto', '20'],
  ['Bank of Ireland', 'POSC18MAY MURPHYS', 'MURPHYS', '', '18'],
  ['LHV', '(..1234) 2026-05-17 09:32 Kohvik\\Poordi 3\\Tallinn', 'Kohvik', '', '17'],
  ['a reference that is no day of these', 'CARTE 17/03 BOULANGERIE', 'BOULANGERIE', '', '20'],
])('where a bank puts all into one text, payee and day of the purchase are found: %s', (_bank, text, counterparty, reference, day) => {
  const payment = {
    bookingDate: '2026-05-20',
    transactionAmount: { amount: '-8.50', currency: 'EUR' },
    remittanceInformationUnstructuredArray: text.split('\n'),
  };
  const { transactions } = toReading(20260501, { institutionId: '', currency: 'EUR' }, [], [payment], []);
  expect(transactions).toEqual([
    { status: 'booked', bookedOn: 20260520, valuedOn: Number(`202605${day}`), amount: -850, counterparty, reference },
  ]);
});

const kronor = (amount: string) => ({ amount, currency: 'SEK' });
const limit = { balanceType: 'interimAvailable', balanceAmount: kronor('9679.50') };

test.each([
  ['SEB Kort, where debts are above zero', 'SEB_KORT_SE', { transactionAmount: kronor('320.50') }, '320.50', [-32_050, '20', -32_050]],
  ['Norwegian, with the rest of its limit', 'NORWEGIAN_SE', { transactionAmount: kronor('-320.50') }, '-320.50', [-32_050, '20', -32_050]],
  [
    'Entercard, for a purchase abroad',
    'ENTERCARD_SE',
    { transactionAmount: { amount: '-28.00', currency: 'EUR' }, remittanceInformationUnstructured: 'billingAmount: -320.50' },
    '-320.50',
    [-32_050, '20', -32_050],
  ],
  ['Danske, with the day of the bill', 'DANSKE_DK', { valueDate: '2026-06-01', transactionAmount: kronor('-5') }, '-5', [-500, '20', -500]],
])('a card shows what was bought and what is owed: %s', (_bank, institutionId, payment, owed, expected) => {
  const balances = [limit, { balanceType: 'expected', balanceAmount: kronor(owed) }];
  const told = { bookingDate: '2026-05-20', creditorName: 'ICA', ...payment };
  const { balance, transactions } = toReading(20260501, { institutionId, currency: 'SEK' }, balances, [told], []);
  expect(transactions.map(({ amount, valuedOn }) => [amount, `${dateOf(valuedOn)}`, balance])).toEqual([expected]);
});
