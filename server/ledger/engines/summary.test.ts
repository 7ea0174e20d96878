import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { bindBook } from '#server/ledger/book';
import type { Loan } from '#server/planning/loans/agreement';
import { financialSummary, type Wealth } from './summary';

let id = 0;
const row = (ledger: LedgerEntry['ledger'], amount: number, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  id: (id += 1),
  ledger,
  date: '10/03/2026',
  amount,
  name: '',
  category: '',
  ...fields,
});

const sofa = { isDpa: true, installments: 3, start: '10/03/2026', end: '10/05/2026', total: 90, parentId: 90 };

const entries = [
  row('Income', 1000, { name: 'baseline', category: 'baseline', date: '01/02/2026' }),
  row('Income', 2000.1),
  row('Spending', 300.05, { card: 'Current' }),
  row('Spending', 40, { card: 'Current', sinkingFund: 'Holiday' }),
  row('Spending', 30, { card: 'Current', dpa: { ...sofa, specific: 1 } }),
  row('Spending', 30, { card: 'Current', dpa: { ...sofa, specific: 2 }, date: '10/04/2026' }),
  row('Spending', 30, { card: 'Current', dpa: { ...sofa, specific: 3 }, date: '10/05/2026' }),
  row('Spending', 120.3, { card: 'Amex' }),
  row('CreditRepay', 50.3, { card: 'Amex', action: 'repayment' }),
  row('CreditRepay', 25, { card: 'Amex', action: 'cash_advance' }),
  row('Spending', 5, { card: 'Barclaycard' }),
  row('CreditRepay', 15, { card: 'Barclaycard', action: 'repayment' }),
  row('LoanRepay', 200, { loanId: 1 }),
];

const loan: Loan = {
  id: 1,
  name: 'Car',
  pence: 120_000,
  depositPence: 0,
  overpaymentMode: 'REDUCE_TERM',
  phases: [{ id: 1, startDay: 20260210, months: 12, periods: [{ rate: 0 }] }],
};

const wealth: Wealth = {
  book: bindBook(entries),
  cards: { CREDIT: ['Amex', 'Barclaycard'], DEBIT: ['Current'] },
  formerCredit: [],
  reserve: [
    { id: 1, day: 20260311, pence: 15_000, name: 'Emergency Fund' },
    { id: 2, day: 20260312, pence: 125, name: 'Interest' },
  ],
  fundsHeld: 6_000,
  loans: [{ loan, payments: [{ day: 20260310, pence: 20_000 }] }],
  portfolio: { value: 45_000, applied: 40_000, confirmationRequired: false },
  lastMonthsGain: 1_000,
  today: 20260315,
};

/*
 * Main account: 3,000.10 in, 430.05 spent from it (the sofa whole), 65.30 repaid on cards, 25.00 advanced,
 * 200.00 paid on the loan, 150.00 put aside and 400.00 invested leave 1,779.75.
 */
test('the four figures add up as they do by hand', () => {
  expect(financialSummary(wealth)).toEqual({
    disposable: 1719.75, // less 60.00 held in funds
    mainConfirmationRequired: false,
    netWorth: 1286,
    netWorthDelta: 776.84, // from -190.00 at the end of February: 1,000.00 and a gain of 10.00 against a loan of 1,200.00
    breakdown: {
      assets: 2381, // with 151.25 in the reserve and 450.00 at the brokerage
      liabilities: 1095, // 95.00 on Amex, nothing on the overpaid card, 1,000.00 on the loan
    },
  });
});

test('what a month’s last day brings belongs to that month', () => {
  const interest = { id: 3, day: 20260228, pence: 10_000, name: 'Interest' };
  const summary = financialSummary({ ...wealth, reserve: [...wealth.reserve, interest] });
  // From -90.00, no longer from -190.00.
  expect(summary).toMatchObject({ netWorth: 1386, netWorthDelta: 1640 });
});

test('figures that depend on an unconfirmed brokerage account are held back', () => {
  const summary = financialSummary({ ...wealth, portfolio: { value: 45_000, applied: 0, confirmationRequired: true } });
  expect(summary).toMatchObject({
    mainConfirmationRequired: true,
    netWorth: null,
    netWorthDelta: null,
    breakdown: { assets: null, liabilities: 1095 },
  });
});

test('payments from before the opening balance are no last month to compare with', () => {
  const [opening, ...others] = entries;
  const book = bindBook([{ ...opening, date: '01/03/2026' }, ...others, row('Spending', 45.1, { card: 'Amex', date: '03/02/2026' })]);
  expect(financialSummary({ ...wealth, book })).toMatchObject({ netWorth: 1240.9, netWorthDelta: null });
});

test('money back onto a credit card lowers what is owed there, and is the user’s own once the card is gone', () => {
  const book = bindBook([...entries, row('Income', 30, { card: 'Amex', category: 'Refund' })]);
  expect(financialSummary({ ...wealth, book })).toMatchObject({ disposable: 1719.75, netWorth: 1316, breakdown: { liabilities: 1065 } });
  const cards = { CREDIT: [], DEBIT: ['Current'] };
  const [before, after] = [wealth, { ...wealth, book }].map((each) => financialSummary({ ...each, cards }).disposable);
  expect(after - before).toBe(30);
});

test('a credit card taken off the list counts as paid: no purchase costs twice', () => {
  const settled = { ...wealth, book: bindBook([...entries, row('CreditRepay', 95, { card: 'Amex', action: 'repayment' })]) };
  const without = { cards: { CREDIT: ['Barclaycard'], DEBIT: ['Current'] } };
  expect(financialSummary({ ...settled, ...without })).toEqual(financialSummary(settled));
  expect(financialSummary({ ...wealth, ...without })).toMatchObject({
    disposable: 1624.75,
    netWorth: 1286,
    breakdown: { liabilities: 1000 },
  });
});
