import type { TourOperation } from '#domain/productTour';
import type { ApiReply } from '#domain/reply';
import { currencySignOf, textOf } from '#server/core/input';
import type { Household } from './household';

type Parameters = Record<string, unknown>;

/** What a tour can ask the household. The parameters are checked by its own routes, as for everybody. */
export const operations = {
  transactions: (household: Household, { months, years, ...query }: Parameters) =>
    household.ask('POST /api/transaction/process', { body: { ...query, month: months, months, viewYear: years, viewYears: years } }),

  budgets: (household: Household, { months, years, allYears, currency }: Parameters) =>
    household.ask('GET /insights', {
      query: { months: textIn(months), years: textIn(years), allYears: String(allYears === true), currency: currencySignOf(currency) },
    }),

  subscriptions: (household: Household, { tab }: Parameters) =>
    household.ask('GET /api/budgets/subscription-insights', { query: { activeTab: textOf(tab) } }),

  loans: (household: Household, { loanId }: Parameters) => household.ask('POST /loans/engine', { body: { loanId } }),

  activity: (household: Household, { limit, offset }: Parameters) =>
    household.ask('GET /api/financial/activity', { query: { limit: textIn(limit), offset: textIn(offset) } }),

  heatmap: (household: Household, { years, currency }: Parameters) =>
    household.ask('POST /charts/heatmap', { body: { viewYear: years, currency } }),

  gaussian: (household: Household, { years, includeDpaAllocations }: Parameters) =>
    household.ask('POST /api/charts/gaussian', { body: { viewYear: years, includeDpaAllocations } }),
} satisfies Record<TourOperation, (household: Household, parameters: Parameters) => Promise<ApiReply>>;

export function isTourOperation(name: unknown): name is TourOperation {
  return typeof name === 'string' && Object.hasOwn(operations, name);
}

/** Numbers as an address has them. */
function textIn(numbers: unknown): string {
  return [numbers].flat().map(Number).filter(Number.isFinite).join(',');
}
