import { formatIsoDay, monthOf, yearOf, type Day } from '#domain/dates';
import type { TourReplies, TourSnapshot } from '#domain/productTour';
import type { Household } from './household';
import { operations } from './operations';

/** A year's graphs have little to show before April: until then the tour stays in the last one. */
function monthOfTour(today: Day): { month: number; year: number } {
  const [month, year] = [monthOf(today), yearOf(today)];
  return month < 4 ? { month: 12, year: year - 1 } : { month, year };
}

/** All that the page needs to open. */
export async function takeSnapshot(household: Household, today: Day): Promise<TourSnapshot> {
  const selection = monthOfTour(today);
  const scope = { months: [selection.month], years: [selection.year], currency: '£' };
  const [config, cards, plan, merchants, ledger, funds, brokerage] = await Promise.all([
    household.ask('GET /api/config'),
    household.ask('GET /api/cards'),
    household.ask('GET /api/budgets'),
    household.ask('GET /api/merchant-icons/map'),
    household.ask('GET /api/transactions/bootstrap'),
    household.ask('GET /api/sinking-funds'),
    household.ask('GET /api/portfolio'),
  ]);
  const [transactions, budgets, subscriptions, loans, restEasy, credit, summary] = await Promise.all([
    operations.transactions(household, scope),
    operations.budgets(household, scope),
    operations.subscriptions(household, { tab: 'active' }),
    operations.loans(household, { loanId: null }),
    household.ask('GET /restEasy/engine'),
    household.ask('GET /api/credit/balances'),
    household.ask('GET /api/financial/summary'),
  ]);
  const { entries, principal, totals, interestByMonth } = restEasy;
  return {
    id: formatIsoDay(today),
    selection,
    state: {
      config: config.config,
      cards: cards.cards,
      budgets: plan.budgets,
      merchantMap: merchants.merchantMap,
      transactions: ledger.transaction,
      transactionFilterOptions: ledger.transactionFilterOptions,
      years: ledger.years,
      sinkingFunds: funds.sinkingFunds,
      portfolio: brokerage.portfolio,
      restEasy: { entries, principal, totals, interestByMonth },
      loanState: { loans: loans.loans, repayments: loans.repayments },
      resourceVersions: {},
    },
    initial: { transactions, budgets, subscriptions, loans, restEasy, credit, summary, reports: await takeReports(household) },
  };
}

async function takeReports(household: Household): Promise<TourReplies['reports']> {
  const months = await household.ask('GET /api/financial/monthly-report/months');
  const [latest] = months.reports;
  const query = { year: String(latest.year), month: String(latest.month) };
  return { months: { ...months, reports: [latest] }, latest: await household.ask('GET /api/financial/monthly-report', { query }) };
}
