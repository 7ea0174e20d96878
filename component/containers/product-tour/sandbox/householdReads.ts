/*
 * Answers the reads of money from one tour snapshot. A request for just what the snapshot holds
 * ready gets a copy of that part without asking the server; other requests go through
 * `service.query`. All the answers are tied to the same snapshot, so they describe the same
 * household.
 */
import type { LumetoService } from '#core/service/lumetoService';
import { toTextList } from '#core/state/selections';
import { UserState } from '#core/state/userState';
import { NO_FILTER } from '#domain/ledger/query';
import type { TourReplies, TourSnapshot } from '#domain/productTour';
import type { ProductTourDataService } from './productTourDataService';

export type Reads = typeof LumetoService.reads;

/**
 * The reads of the user's money, answered from the demo household. They change hands together: net worth, main account
 * and reserve are made from everything, so one's own beside the household's would be neither.
 */
export function householdReads(service: ProductTourDataService, snapshot: TourSnapshot): Partial<Reads> {
  const { month, year } = snapshot.selection;
  const initial = async <Key extends keyof TourReplies>(key: Key) => structuredClone(snapshot.initial[key]);
  // Lists turn into text joined by commas: [12] and [2026] give '12/2026', which matches an
  // opening month of 12 in 2026, while [11, 12] gives '11,12/2026' and does not. Numbers and
  // numeric text compare alike.
  const isOpening = (months: readonly unknown[], years: readonly unknown[]) => `${months}/${years}` === `${month}/${year}`;

  const reads: Partial<Reads> = {
    processTransactions: ({ months, viewYears, ...query }) => {
      const { search, searchFields, filter, filterMode, filterGroups, includeDpaAllocations, currency } = query;
      // A search of blanks and a filter made up of `NO_FILTER` alone both count as unfiltered, so
      // they can still be met by the ready answer.
      const isFiltered = Boolean(search.trim() || filterGroups) || toTextList(filter).some((token) => token !== NO_FILTER);
      if (!isFiltered && !includeDpaAllocations && isOpening(months, viewYears)) return initial('transactions');
      const filters = { search, filter, filterGroups, searchFields, filterMode, includeDpaAllocations, currency };
      return service.query(snapshot, 'transactions', { months, years: viewYears, ...filters });
    },
    getBudgetInsights: (givenMonths, givenYears, allYears = false) => {
      // The fallbacks come before the comparison, so a request that names no month or year counts
      // as the opening one.
      const [months, years] = [numbersOf(givenMonths, month), numbersOf(givenYears, year)];
      if (!allYears && isOpening(months, years)) return initial('budgets');
      return service.query(snapshot, 'budgets', { months, years, allYears, currency: UserState.CURRENCY });
    },
    getBudgetSubscriptionInsights: (tab) =>
      tab === 'cancelled' ? service.query(snapshot, 'subscriptions', { tab }) : initial('subscriptions'),
    // A positive id asks about a single loan. Without an id `Number` gives NaN, which is not above
    // zero, so the whole ready list is returned.
    getComputedLoans: (id) => (Number(id) > 0 ? service.query(snapshot, 'loans', { loanId: Number(id) }) : initial('loans')),
    getComputedRestEasy: () => initial('restEasy'),
    getCreditBalances: () => initial('credit'),
    getFinancialSummary: () => initial('summary'),
    getFinancialActivity: (limit = 50, offset = 0) => service.query(snapshot, 'activity', { limit, offset }),
    getHeatmap: (years, currency) => service.query(snapshot, 'heatmap', { years: numbersOf(years, year), currency }),
    getGaussianData: (years, includeDpaAllocations = false) =>
      service.query(snapshot, 'gaussian', { years: numbersOf(years, year), includeDpaAllocations }),
  };
  return reads;
}

/**
 * The result is never empty: a list without values becomes `[otherwise]`, such as [2026].
 */
function numbersOf(values: unknown, otherwise: number): number[] {
  const numbers = toTextList(values).map(Number);
  return numbers.length > 0 ? numbers : [otherwise];
}
