/*
 * Builds a small snapshot for tests, set in December 2026, with one ledger row and one loan. The
 * cast at the end lets it leave out what the full type asks for, so code under test that reads
 * further fields needs them added here.
 */
import type { TourSnapshot } from '#domain/productTour';

/** As small as a household can be. */
export function exampleSnapshot(): TourSnapshot {
  // The same object stands in the state and in the ready answer, so a change through one shows in
  // the other.
  const row = { id: 7, ledger: 'Spending', date: '30/12/2026', amount: 4.5, name: 'Pret A Manger', category: 'Coffee & Snacks' };
  const loans = { loans: [{ id: 1, name: 'Car loan' }], repayments: [] };
  const ok = { success: true };
  // The latest report is for November, the month before the selection, and is the one a test must
  // ask for.
  return {
    id: '2026-12-30',
    selection: { month: 12, year: 2026 },
    state: {
      config: { region: 'United Kingdom', catIncome: ['Salary'] },
      cards: { DEBIT: ['Demo Current'], CREDIT: ['American Express'] },
      budgets: {},
      merchantMap: {},
      transactions: [row],
      transactionFilterOptions: {},
      years: ['2026'],
      sinkingFunds: { GOALS: { Holiday: 2000 }, DEPOSITS: { Holiday: 1240 }, COLOUR: {}, STATS: {} },
      portfolio: null,
      restEasy: { entries: [], principal: 0, totals: {}, interestByMonth: [] },
      loanState: loans,
      resourceVersions: {},
    },
    initial: {
      transactions: { ...ok, data: [row], credit: { entries: [], cardBalances: [] } },
      budgets: { ...ok, processed: {} },
      subscriptions: { ...ok, subscriptionTracking: { items: [], transactionFlags: {} } },
      loans: { ...ok, ...loans },
      restEasy: { ...ok, entries: [] },
      credit: { ...ok, cardBalances: [] },
      summary: { ...ok, netWorth: 26_610.62, disposable: 6482.19 },
      reports: { months: { ...ok, reports: [] }, latest: { ...ok, report: { period: { year: 2026, month: 11 } } } },
    },
  } as unknown as TourSnapshot;
}
