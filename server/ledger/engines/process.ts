import type { CardLists, SpendingBuckets } from '#domain/config';
import type { Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { filterMatcher } from '#domain/ledger/filters';
import { kindRules } from '#domain/ledger/kinds';
import { isNarrowed } from '#domain/ledger/matching';
import { ALL_MONTHS, type LedgerQuery } from '#domain/ledger/query';
import type { ProcessTransactionsReply } from '#domain/ledger/replies';
import { searchableText, searchMatcher } from '#domain/ledger/search';
import { ledgerTotals } from '#domain/ledger/totals';
import { remembered } from '#domain/remembered';
import { firstWholeMonth, monthsOf, rowsOf, type LedgerBook, type LedgerMonth } from '../book';
import { cardBalances } from './cards';
import { cashFlowQueryState, cashFlowTotals, monthlyFlow } from './cashFlow';
import { cashFlowInsights } from './insights';
import { subscriptionFlags, subscriptions, type SubscriptionChoice } from './subscriptions';

/** Everything the ledger's answers are worked out from. */
export interface LedgerData {
  book: LedgerBook;
  cards: CardLists;
  buckets: SpendingBuckets;
  subscriptionChoices: readonly SubscriptionChoice[];
  today: Day;
}

export interface ProcessQuery extends LedgerQuery {
  includeDpaAllocations: boolean;
  currency: string;
}

type ProcessedLedger = Required<Pick<ProcessTransactionsReply, 'data' | 'globalTotals' | 'credit' | 'subscriptionTracking' | 'cashFlow'>>;

/** The ledger as the tool bar wants to see it. */
export function processTransactions(data: LedgerData, query: ProcessQuery): ProcessedLedger {
  const { book, cards, buckets, today } = data;
  const inScope = rowsOf(book, query.months, query.years);
  const passesFilter = filterMatcher(query, cards);
  const isFound = searchMatcher(query.search, query.searchFields, textOf);
  const matches = (row: LedgerEntry) => passesFilter(row) && isFound(row);
  const shown = inScope.filter(matches);
  // The graph shows the chosen years as a whole, whatever months are listed.
  const charted = query.months.includes(ALL_MONTHS) ? shown : rowsOf(book, [ALL_MONTHS], query.years).filter(matches);
  const flow = monthlyFlow(charted, query.years, today, query.includeDpaAllocations);
  const firstWhole = firstWholeMonth(book);
  const shownIds = new Set(shown.map((row) => row.id));
  return {
    data: shown,
    globalTotals: ledgerTotals(inScope, cards, buckets),
    credit: { entries: inScope.filter((row) => kindRules[row.ledger].account === 'borrowed'), cardBalances: cardBalances(book, cards) },
    subscriptionTracking: {
      transactionFlags: subscriptionFlags(subscriptions(book, data.subscriptionChoices, today, buckets.flexible), (id) => shownIds.has(id)),
    },
    cashFlow: {
      state: cashFlowTotals(flow, query.years, firstWhole),
      queryState: cashFlowQueryState(flow, isNarrowed(query)),
      insights: cashFlowInsights(flow, { today, currency: query.currency, firstWhole, isNarrowed: isNarrowed(query) }),
      hasDpaAllocations: hasSpreadPayments(book, query.years),
    },
  };
}

function hasSpreadPayments(book: LedgerBook, years: readonly number[]): boolean {
  return monthsOf(book, [ALL_MONTHS], years).some((month) => holdsSpreadPayment(book.get(month)!));
}

const textOf = remembered(searchableText);
const holdsSpreadPayment = remembered((rows: LedgerMonth) => rows.some((row) => row.dpa !== undefined));
