import type { CardLists, SpendingBuckets } from '#domain/config';
import type { Day } from '#domain/dates';
import { isOpeningBalance, type LedgerEntry } from '#domain/ledger/entry';
import { filterMatcher } from '#domain/ledger/filters';
import { isNarrowed } from '#domain/ledger/matching';
import { ALL_MONTHS, type LedgerQuery } from '#domain/ledger/query';
import type { LedgerTotals, ProcessTransactionsReply } from '#domain/ledger/replies';
import { searchableText, searchMatcher } from '#domain/ledger/search';
import { fromPence, toPence } from '#domain/money';
import { monthsOf, remembered, rowsOf, type LedgerBook, type LedgerMonth } from '../book';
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

type ProcessedLedger = Pick<ProcessTransactionsReply, 'data' | 'globalTotals' | 'credit' | 'subscriptionTracking' | 'cashFlow'>;

/** The ledger as the tool bar wants to see it. */
export function processTransactions(data: LedgerData, query: ProcessQuery): ProcessedLedger {
  const { book, cards, today } = data;
  const inScope = rowsOf(book, query.months, query.years);
  const passesFilter = filterMatcher(query, cards);
  const isFound = searchMatcher(query.search, query.searchFields, textOf);
  const shown = inScope.filter((row) => passesFilter(row) && isFound(row));
  const flow = monthlyFlow(shown, query.years, today, query.includeDpaAllocations);
  const shownIds = new Set(shown.map((row) => row.id));
  return {
    data: shown,
    globalTotals: ledgerTotals(inScope, data),
    credit: { entries: inScope.filter((row) => row.ledger === 'CreditRepay'), cardBalances: cardBalances(book, cards) },
    subscriptionTracking: {
      transactionFlags: subscriptionFlags(subscriptions(book, data.subscriptionChoices), (id) => shownIds.has(id)),
    },
    cashFlow: {
      state: cashFlowTotals(flow),
      queryState: cashFlowQueryState(flow, isNarrowed(query)),
      insights: cashFlowInsights(flow, today, query.currency),
      hasDpaAllocations: hasSpreadPayments(book, query.years),
    },
  };
}

function ledgerTotals(rows: readonly LedgerEntry[], { cards, buckets }: LedgerData): LedgerTotals {
  const [fixedCategories, creditCards] = [new Set(buckets.fixed), new Set(cards.CREDIT)];
  const pence = { fixed: 0, spent: 0, credit: 0, repaid: 0, income: 0, baseline: 0 };
  for (const row of rows) {
    const amount = toPence(row.amount);
    if (row.ledger === 'Spending') {
      pence[fixedCategories.has(row.category) ? 'fixed' : 'spent'] += amount;
      if (creditCards.has(row.card ?? '')) pence.credit += amount;
    } else if (row.ledger === 'Income') {
      pence.income += amount;
      if (isOpeningBalance(row)) pence.baseline += amount;
    } else if (row.ledger === 'CreditRepay' && row.action === 'repayment') pence.repaid += amount;
  }
  return {
    fixed: fromPence(pence.fixed),
    spent: fromPence(pence.spent),
    all: fromPence(pence.fixed + pence.spent),
    credit: fromPence(pence.credit),
    repaid: fromPence(pence.repaid),
    income: fromPence(pence.income),
    baseline: fromPence(pence.baseline),
  };
}

function hasSpreadPayments(book: LedgerBook, years: readonly number[]): boolean {
  return monthsOf(book, [ALL_MONTHS], years).some((month) => holdsSpreadPayment(book.get(month)!));
}

const textOf = remembered(searchableText);
const holdsSpreadPayment = remembered((rows: LedgerMonth) => rows.some((row) => row.dpa !== undefined));
