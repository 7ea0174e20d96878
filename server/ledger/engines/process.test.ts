import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { bindBook } from '#server/ledger/book';
import { processTransactions, type LedgerData, type ProcessQuery } from './process';

const spread = { isDpa: true, installments: 2, start: '20/12/2024', end: '20/01/2025', total: 100, parentId: 5 };
const subscription = { name: 'Netflix', category: 'Subscription', card: 'Amex', region: 'UK' } as const;

/** Newest first, as a book holds them. */
const entries: LedgerEntry[] = [
  { id: 9, ledger: 'Spending', date: '10/03/2025', amount: 17.99, ...subscription },
  { id: 8, ledger: 'Spending', date: '10/02/2025', amount: 15.99, ...subscription, name: 'NETFLIX ' },
  { id: 7, ledger: 'Income', date: '28/01/2025', amount: 1000, name: 'Acme', category: 'Salary' },
  {
    id: 6,
    ledger: 'Spending',
    date: '20/01/2025',
    amount: 50,
    name: 'IKEA',
    category: 'Home',
    card: 'Current',
    dpa: { ...spread, specific: 2 },
  },
  {
    id: 5,
    ledger: 'Spending',
    date: '20/12/2024',
    amount: 50,
    name: 'IKEA',
    category: 'Home',
    card: 'Current',
    dpa: { ...spread, specific: 1 },
  },
  { id: 4, ledger: 'CreditRepay', date: '05/12/2024', amount: 30, name: 'Amex', category: '', card: 'Amex', action: 'repayment' },
  { id: 3, ledger: 'LoanRepay', date: '03/12/2024', amount: 200, name: 'Car', category: '', loanId: 1 },
  { id: 2, ledger: 'Spending', date: '01/12/2024', amount: 500.5, name: 'Oak Lettings', category: 'Rent', card: 'Current' },
  { id: 1, ledger: 'Income', date: '01/12/2024', amount: 3000, name: 'baseline', category: 'baseline' },
];

const data: LedgerData = {
  book: bindBook(entries),
  cards: { CREDIT: ['Amex', 'Barclaycard'], DEBIT: ['Current'] },
  buckets: { fixed: ['Rent'], flexible: [], irregular: [] },
  subscriptionChoices: [],
  today: 20250315,
};

const ask = (query: Partial<ProcessQuery>, changed: Partial<LedgerData> = {}) =>
  processTransactions({ ...data, ...changed }, { months: [0], years: [1], includeDpaAllocations: false, currency: '£', ...query });

test('search and filter narrow the rows, never the totals and balances', () => {
  const reply = ask({ months: [12], years: [2024], search: 'lettings' });
  expect(reply.data.map((row) => row.id)).toEqual([2]);
  expect(reply.globalTotals).toEqual({ fixed: 500.5, spent: 50, all: 550.5, credit: 0, repaid: 30, income: 3000, baseline: 3000 });
  expect(reply.credit.entries.map((row) => row.id)).toEqual([4]);
  expect(reply.credit.cardBalances).toEqual([
    { name: 'Amex', amount: 3.98, rawAmount: 3.98 },
    { name: 'Barclaycard', amount: 0, rawAmount: 0 },
  ]);
});

test('a spread purchase counts when it was made, or by instalments when asked for', () => {
  const spending = (includeDpaAllocations: boolean): number[] =>
    ask({ includeDpaAllocations }).cashFlow.state.totalPerMonth_s.slice(11, 15);
  expect(spending(false)).toEqual([800.5, 0, 15.99, 17.99]);
  expect(spending(true)).toEqual([750.5, 50, 15.99, 17.99]);
  expect(ask({ years: [2025] }).cashFlow).toMatchObject({ hasDpaAllocations: true, state: { startYear: 2025 } });
});

test('the months run without gaps, also over years that were left out, which are named', () => {
  const { state } = ask({ years: [2025, 2022] }).cashFlow;
  expect([state.startYear, state.totalPerMonth_i.length, state.totalPerMonth_s.length]).toEqual([2022, 48, 48]);
  expect(state.totalPerMonth_s.slice(24, 36)).toEqual(Array(12).fill(0));
  expect(state.yearsLeftOut).toEqual([2023, 2024]);
  expect(ask({}).cashFlow.state.yearsLeftOut).toEqual([]);
});

test('the graph has every month of the chosen years, whichever are listed', () => {
  const { data, cashFlow } = ask({ months: [2], years: [2025], search: 'netflix' });
  expect(data.map((row) => row.id)).toEqual([8]);
  expect(cashFlow.state.totalPerMonth_s.slice(0, 4)).toEqual([0, 15.99, 17.99, 0]);
});

test('lines that a filter leaves without money are hidden', () => {
  expect(ask({ filter: 'allIncome' }).cashFlow.queryState).toMatchObject({
    queryActive: true,
    hasSpending: false,
    hiddenDatasetIndexes: [0, 3, 4],
  });
  expect(ask({ filter: 'allSpending' }).cashFlow.queryState.hiddenLegendIndexes).toEqual([1, 2, 4]);
  expect(ask({}).cashFlow.queryState).toMatchObject({ queryActive: false, hiddenDatasetIndexes: [] });
});

test('the cards compare whole months; what the user began with is no income', () => {
  const [net, coverage, , strongest, pressure] = ask({}).cashFlow.insights;
  expect(net).toMatchObject({ value: '£165.52', hint: 'Across 4 active months', tone: 'positive' });
  expect(coverage).toMatchObject({ value: '120%', datasets: [0, 1] });
  expect(strongest).toMatchObject({ value: '£1,000.00', action: 'month', month: 1, year: 2025 });
  expect(pressure).toMatchObject({ value: '-£800.50', hint: 'December 2024' });
});

test('nothing is said of what covers spending where a search finds no income, or a year has had no payday yet', () => {
  const coverage = (...question: Parameters<typeof ask>) => ask(...question).cashFlow.insights[1];
  expect(coverage({ search: 'ikea' })).toMatchObject({ label: 'Coverage', value: 'No data', tone: 'neutral' });
  const rent = bindBook([{ id: 1, ledger: 'Spending', date: '01/01/2026', amount: 900, name: 'Rent', category: 'Rent' }]);
  const inYear = (today: number) => coverage({ years: [2026] }, { book: rent, today }).value;
  expect([inYear(20260102), inYear(20260202)]).toEqual(['No data', '0%']);
});

test('a month that the ledger knows for its last days only is compared with no other', () => {
  const begun = bindBook([...entries.filter(({ date }) => !date.includes('/12/')), { ...entries[6], id: 10, date: '28/12/2024' }]);
  const { state, insights } = ask({}, { book: begun }).cashFlow;
  expect(state.firstWholeMonth).toBe(2025 * 12);
  expect(insights.slice(3).map(({ hint }) => hint)).toEqual(['January 2025', 'February 2025']);
});

test('a month alone is the strongest or a pressure point, not both, and months known in part are neither', () => {
  const shown = (today: number, ...dates: string[]) => {
    const book = bindBook(dates.map((date, id) => ({ id, ledger: 'Spending', date, amount: 5, name: 'Tesco', category: 'Food' })));
    return ask({}, { book, today })
      .cashFlow.insights.slice(3)
      .map(({ value }) => value);
  };
  expect(shown(20250205, '01/01/2025')).toEqual(['No data', '-£5.00']);
  expect(shown(20250102, '01/01/2025'), 'before payday').toEqual(['No data', 'No data']);
  expect(shown(20250205, '28/01/2025'), 'without the days before').toEqual(['No data', 'No data']);
  expect(shown(20250205, '02/02/2025', '28/01/2025')).toEqual(['No data', 'No data']);
  expect(shown(20250305, '02/03/2025', '02/02/2025', '28/01/2025')).toEqual(['No data', '-£5.00']);
  expect(shown(20250305, '02/02/2025', '01/01/2025'), 'two that are alike').toEqual(['No data', 'No data']);
});

test('rent that is paid before payday turns no card red', () => {
  const row = (id: number, date: string, amount: number) =>
    ({ id, ledger: amount > 0 ? 'Income' : 'Spending', date, amount: Math.abs(amount) }) as const;
  const rows = [row(1, '01/01/2026', -900), row(2, '25/01/2026', 1500), row(3, '01/02/2026', -900)];
  const book = bindBook(rows.map((each) => ({ ...each, name: 'x', category: 'y' })));
  const tones = (today: number) =>
    ask({ years: [2026] }, { book, today })
      .cashFlow.insights.slice(0, 2)
      .map(({ value, tone }) => [value, tone]);
  expect(tones(20260201)).toEqual([
    ['-£300.00', 'neutral'],
    ['83%', 'neutral'],
  ]);
  expect(tones(20260301)).toEqual([
    ['-£300.00', 'negative'],
    ['83%', 'negative'],
  ]);
});

test('payments of one merchant are watched until the user cancels, and reported when they go on', () => {
  const flagsAfter = (choice: 'track' | 'cancel' | 'remove', day: number) =>
    ask({}, { subscriptionChoices: [{ merchant: 'netflix', region: 'UK', choice, day }] }).subscriptionTracking.transactionFlags;
  expect(ask({ months: [3] }).subscriptionTracking.transactionFlags).toEqual({
    9: { isTracked: true, label: 'SUB', state: 'tracked', tone: 'tracked' },
  });
  expect(flagsAfter('cancel', 20250312)).toMatchObject({ 8: { state: 'cancelled' }, 9: { state: 'cancelled' } });
  expect(flagsAfter('cancel', 20250301)).toMatchObject({ 9: { state: 'alert', isTracked: false } });
  expect(flagsAfter('remove', 20250301)).toEqual({});
});
