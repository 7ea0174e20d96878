import { beforeEach, expect, test } from 'vitest';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { keepEdit } from '../review/keepEdit';
import { getBillNote, getReviewTransactions } from '../review/reviewRows';
import { setConnection } from '../session/connections';
import type { ImportSession } from '../session/importSession';
import { getHeaderById } from '../session/items';
import { setLabelBlockValues } from '../session/labels';
import { changeMerchantChoice } from '../session/merchantChoices';
import { column, sampleSession } from '../session/testing';
import { findInvalidRow } from '../steps/checks';
import { getFileNotes } from './fileNotes';
import { MappedRows } from './mappedRows';
import { findMissingCategory, getMerchantGroups } from './merchantGroups';

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.DEBIT = ['Monzo'];
  UserState.CARDS.CREDIT = ['Amex', 'Asda', 'Aqua'];
  UserState.CATEGORIES.SPENDING = ['Groceries'];
  UserState.CATEGORIES.INCOME = ['Salary', 'Refund'];
  FinancialState.TRANSACTION.LIST = [];
});

/** A file of an account whose amounts are told apart by their signs. */
function openFile(card: string, rows: string[], targets: { negative: string; positive: string }): ImportSession {
  const session = sampleSession(['Date,Who,Amount,Text', ...rows.map((row) => `1/12/2026,${row}`)].join('\n'));
  for (const [label, target] of Object.entries({ Date: 'date', Who: 'merchant', Amount: 'amount' }))
    setConnection(session, column(session, label), target);
  const conditions = ['negative', 'positive'].map((sign, index) => ({
    id: `if_0::condition::${index}`,
    value: `__condition:number:${sign}`,
    from: '',
    to: '',
  }));
  session.conditionBlocks = [{ id: 'if_0', position: { x: 0, y: 0 }, collapsed: false, conditions }];
  setConnection(session, column(session, 'Amount'), 'if_0::entry');
  setConnection(session, conditions[0].id, targets.negative);
  setConnection(session, conditions[1].id, targets.positive);
  setLabelBlockValues(session.labelBlocks[0], [card]);
  session.step = 'categories';
  return session;
}

const read = (session: ImportSession) =>
  getReviewTransactions(session, new MappedRows(session)).map(({ merchant, mode, card, category }) =>
    [merchant, mode, card, category].join('|'),
  );
const recognise = (session: ImportSession, ...texts: string[]) => {
  for (const value of getHeaderById(session, column(session, 'Who'))!.values)
    if (texts.includes(value.rawValue)) changeMerchantChoice(session, value, { name: value.rawValue, hash: 'x', category: 'Groceries' });
};

const purchasesAndBills = { negative: 'ledgerSpending', positive: 'ledgerCreditRepayment' };
const paidAndReceived = { negative: 'ledgerSpending', positive: 'ledgerIncome' };

test('money onto a card pays its bill, or comes back from a shop', () => {
  const rows = [
    'CORNER CAFE,-80.00',
    'CORNER CAFE,30.00',
    'PAYMENT RECEIVED - THANK YOU,500.00',
    'LATE FEE REVERSAL,12.00',
    'J SMITH,40.00',
  ];
  const right = [
    'CORNER CAFE|spending|Amex|',
    'CORNER CAFE|income|Amex|Refund',
    'PAYMENT RECEIVED - THANK YOU|creditRepayment|Amex|Credit Repayment',
    'LATE FEE REVERSAL|income|Amex|Refund',
    'J SMITH|creditRepayment|Amex|Credit Repayment',
  ];
  for (const targets of [purchasesAndBills, paidAndReceived]) expect(read(openFile('Amex', rows, targets))).toEqual(right);
  const session = openFile('Amex', rows, purchasesAndBills);
  const groups = getMerchantGroups(session, new MappedRows(session));
  expect(findMissingCategory(session, groups)).toMatchObject({ mode: 'spending', group: { name: 'CORNER CAFE' } });
});

test('a payment from a current account pays the card that it names, unless a shop is called like it', () => {
  const session = openFile(
    'Monzo',
    ['AMEX PAYMENT,-500.00', 'ASDA SUPERSTORE,-60.00', 'ASDA CREDIT CARD,-70.00', 'AQUA RESTAURANT,-20.00', 'ACME,2400.00'],
    paidAndReceived,
  );
  recognise(session, 'ASDA SUPERSTORE', 'ASDA CREDIT CARD');
  expect(read(session)).toEqual([
    'AMEX PAYMENT|creditRepayment|Amex|Credit Repayment',
    'ASDA SUPERSTORE|spending|Monzo|Groceries',
    'ASDA CREDIT CARD|creditRepayment|Asda|Credit Repayment',
    'AQUA RESTAURANT|creditRepayment|Aqua|Credit Repayment',
    'ACME|income|Monzo|',
  ]);
  const doubtful = () => getBillNote(getReviewTransactions(session, new MappedRows(session)));
  expect(doubtful()).toMatch(/^Transaction 4 \(AQUA RESTAURANT\) is taken for a payment of your card Aqua\./);
  session.reviewEdits.set(3, { mode: 'spending', card: 'Monzo' });
  expect(doubtful()).toBe('');
  // Once something was bought there, it is known for what it is.
  session.reviewEdits.clear();
  FinancialState.TRANSACTION.LIST = [{ ledger: 'Spending', date: '01/11/2026', amount: 9, name: 'Aqua Restaurant', category: 'Groceries' }];
  expect(read(session)[3]).toBe('AQUA RESTAURANT|spending|Monzo|');
});

test('a card is also known by the name of its bank, once the server has told it', () => {
  const session = openFile('Monzo', ['BARCLAYCARD,-500.00'], paidAndReceived);
  expect(read(session)).toEqual(['BARCLAYCARD|spending|Monzo|']);
  session.accountNames = { creditCards: [{ card: 'Aqua', names: ['Aqua', 'Barclaycard'] }], others: [] };
  expect(read(session)).toEqual(['BARCLAYCARD|creditRepayment|Aqua|Credit Repayment']);
});

test('a bank that only calls a payment the card’s bill, in whichever column, is understood, and of several cards the review asks', () => {
  const session = openFile(
    'Monzo',
    [
      'DKB AG,-766.92,Kreditkartenabrechnung 12/26',
      'DKB AG,-4.50,Entgelt',
      'DKB AG,-80.00,Kreditkartenabrechnung 11/26',
      'DKB AG,-9.00,Kreditkartenabrechnung Asda',
    ],
    paidAndReceived,
  );
  recognise(session, 'DKB AG');
  const [fee, bill] = ['DKB AG|spending|Monzo|Groceries', (card: string) => `DKB AG|creditRepayment|${card}|Credit Repayment`] as const;
  expect(read(session)).toEqual([bill(''), fee, bill(''), bill('Asda')]);
  expect(findInvalidRow(new MappedRows(session))).toBe('');
  const review = getReviewTransactions(session, new MappedRows(session));
  expect(getBillNote(review)).toBe('Transaction 1 (DKB AG) pays the bill of a credit card. Edit it and choose which one.');
  const edited = { ...review[0], card: 'Aqua', mode: 'creditRepayment' } as const;
  keepEdit(session, edited, review);
  expect(read(session), 'last month’s, too').toEqual([bill('Aqua'), fee, bill('Aqua'), bill('Asda')]);
  session.reviewEdits.clear();
  UserState.CARDS.CREDIT = ['DKB Visa', 'Amex'];
  expect(read(session)).toEqual([bill('DKB Visa'), fee, bill('DKB Visa'), bill('DKB Visa')]);
});

test('what was pending when the opening balance or a card’s debt was counted has its own day, where the bank writes that into the text', () => {
  FinancialState.TRANSACTION.LIST = [{ ledger: 'Income', date: '29/11/2026', amount: 1000, name: 'baseline', category: 'baseline' }];
  const own = ['PURCHASE AUTHORIZED ON 11/29 CAFE', 'POS28NOV TEXACO', 'REWE 2026-11-27T11:33'];
  const texts = [...own, 'CAFE ON 24/11', 'SHOP 1129', 'ROOM 28 NOVOTEL', 'EDEKA 30.11.26', 'REF 11/2945'];
  const datesOf = (card: string) => {
    const rows = [...texts.map((text) => `${text},-3.00`), 'SALARY 28NOV,2500.00'];
    const session = openFile(card, rows, paidAndReceived);
    return getReviewTransactions(session, new MappedRows(session)).map(({ date }) => date.slice(0, 5));
  };
  expect(datesOf('Monzo')).toEqual(['29/11', '28/11', '27/11', ...Array(6).fill('01/12')]);
  expect(new Set(datesOf('Amex')), 'whose debt nobody has told').toEqual(new Set(['01/12']));
  FinancialState.TRANSACTION.LIST = [
    { ledger: 'CreditRepay', date: '28/11/2026', amount: 50, name: '', card: 'Amex', category: 'baseline' },
  ];
  expect(datesOf('Amex')).toEqual(['01/12', '28/11', '27/11', ...Array(6).fill('01/12')]);
});

test('an account that the file names by its number is a credit card’s once the review says so', () => {
  const session = openFile('4711', ['PAYMENT RECEIVED,250.00', 'CAFE,-3.00'], paidAndReceived);
  session.accountCards.set('4711', 'Amex');
  expect(read(session)).toEqual(['PAYMENT RECEIVED|creditRepayment|Amex|Credit Repayment', 'CAFE|spending|Amex|']);
});

test('money onto a card that may be no bill is named', () => {
  const session = openFile('Amex', ['J SMITH,40.00', 'CAFE,-3.00'], purchasesAndBills);
  expect(getBillNote(getReviewTransactions(session, new MappedRows(session)))).toBe(
    'Transaction 1 (J SMITH) is taken for a payment of your card Amex. If it is a purchase or money back, edit it.',
  );
});

test('what a condition asks of the merchant’s own text holds, and so does the name that the bank gave an uploaded payment', () => {
  const session = openFile('Monzo', ['AMEX PAYMENT,-500.00', 'ACME,2400.00'], paidAndReceived);
  const [{ inFile }] = getReviewTransactions(session, new MappedRows(session));
  expect(inFile).toMatchObject({ ledger: 'Spending', card: 'Monzo' });
  const { conditions } = session.conditionBlocks[0];
  conditions.forEach((condition, index) => (condition.value = ['AMEX PAYMENT', 'ACME'][index]));
  setConnection(session, column(session, 'Who'), 'if_0::entry');
  expect(read(session)).toEqual(['AMEX PAYMENT|spending|Monzo|', 'ACME|income|Monzo|']);
});

test('a card’s statement lists purchases where nothing is marked, also after a month with marks', () => {
  expect(read(openFile('Amex', ['CAFE,12.50', 'PAYMENT RECEIVED,250.00 CR'], purchasesAndBills))).toEqual([
    'CAFE|spending|Amex|',
    'PAYMENT RECEIVED|creditRepayment|Amex|Credit Repayment',
  ]);
  expect(read(openFile('Amex', ['CAFE,12.50', 'SHOP,3.20'], purchasesAndBills))).toEqual(['CAFE|spending|Amex|', 'SHOP|spending|Amex|']);
  expect(read(openFile('Monzo', ['ACME,12.50'], paidAndReceived))).toEqual(['ACME|income|Monzo|']);
  const unsigned = openFile('Amex', ['CAFE,12.50'], purchasesAndBills);
  expect(getFileNotes(unsigned, new MappedRows(unsigned))).toEqual([expect.stringMatching(/^No amount has a sign/)]);
  // Nothing was bought, so that no amount has the minus of a purchase.
  expect(read(openFile('Amex', ['FEE REVERSAL,12.00', 'PAYMENT - THANK YOU,250.00'], purchasesAndBills))).toEqual([
    'FEE REVERSAL|income|Amex|Refund',
    'PAYMENT - THANK YOU|creditRepayment|Amex|Credit Repayment',
  ]);
});

test('a card whose bank writes purchases above zero is told from the bill that was paid', () => {
  const rows = ['CAFE,12.50', 'PAYMENT RECEIVED - THANK YOU,-250.00'];
  const notes = (targets: { negative: string; positive: string }, card = 'Amex') => {
    const session = openFile(card, rows, targets);
    return getFileNotes(session, new MappedRows(session));
  };
  for (const targets of [purchasesAndBills, paidAndReceived])
    expect(notes(targets)).toEqual([expect.stringMatching(/^"PAYMENT RECEIVED - THANK YOU" is below zero, so this bank writes/)]);
  expect(notes({ negative: 'ledgerCreditRepayment', positive: 'ledgerSpending' })).toEqual([]);
  expect(notes(paidAndReceived, 'Monzo')).toEqual([]);
});
