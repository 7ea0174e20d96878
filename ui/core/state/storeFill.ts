/*
 * Copies server replies into UserState and FinancialState, one function for each kind of data.
 * Some functions also pass what they stored to noteKnown. How a missing part is treated differs:
 * most become empty lists or objects, while the ledger's filter options and years stay as they
 * were.
 */
import type { BudgetPlan } from '#domain/budgets';
import type { CardLists, UserConfig } from '#domain/config';
import type { TransactionsReply } from '#domain/ledger/replies';
import type { MerchantRecord } from '#domain/merchants';
import type { PortfolioReply } from '#domain/portfolio';
import type { SinkingFundsReply } from '#domain/sinkingFunds';
import { normaliseFilterOptions } from './filterOptions';
import { FinancialState } from './financialState';
import { noteKnown } from './knownLists';
import { bucketCategories, normaliseSpendingBuckets, orderSpendingCategories } from './spendingBuckets';
import { UserState } from './userState';

/**
 * The copy is shallow: adding to the store's list leaves the reply's list alone, but the items are
 * shared.
 */
function copyList<Item>(value: Item[] | undefined): Item[] {
  return Array.isArray(value) ? [...value] : [];
}

/** Takes over the user's settings, and with them the categories and what the interface shows. */
export function fillConfig(config: UserConfig): void {
  const buckets = normaliseSpendingBuckets(config.spendingBuckets);
  // Without a list of its own, the config gets its spending categories from the buckets; an empty
  // list counts as given.
  const categories = Array.isArray(config.catSpending) ? config.catSpending : bucketCategories(buckets);
  const spending = orderSpendingCategories(categories, buckets);
  // The monthly report is on unless the config says false, so a missing setting becomes true.
  const notifications = { ...config.notifications, monthlyReportEmail: config.notifications?.monthlyReportEmail !== false };

  UserState.REGION = config.region ?? null;
  UserState.CATEGORIES.INCOME = copyList(config.catIncome);
  UserState.CATEGORIES.SPENDING_BUCKETS = buckets;
  UserState.CATEGORIES.SPENDING = spending;
  // The deep clone separates CONFIG from the given config and from the buckets and spending list
  // in CATEGORIES, so changing one in place does not alter the other.
  UserState.CONFIG = structuredClone({ ...config, notifications, spendingBuckets: buckets, catSpending: spending });
  noteKnown('config', UserState.CONFIG);

  const shown = config.interface ?? {};
  UserState.INTERFACE.MERCHANT_ICON = shown.MerchantIcons;
  UserState.INTERFACE.INVESTMENT_HEAD = shown.InvestmentHead;
  // Tooltips count as on when the setting is missing; the other switches then stay undefined.
  UserState.INTERFACE.TOOLTIPS = shown.Tooltips !== false;
  UserState.INTERFACE.GAUSSIAN_GRAPH = shown.GaussianGraph;
  UserState.INTERFACE.DAY_GRAPH = shown.DayGraph;
  UserState.INTERFACE.BUDGETS = shown.Budgets;
  UserState.INTERFACE.SINKING_FUND = shown.SinkingFund;
  UserState.INTERFACE.LOANS = shown.Loans;
}

export function fillCards(cards: Partial<CardLists>): void {
  UserState.CARDS.CREDIT = copyList(cards.CREDIT);
  UserState.CARDS.DEBIT = copyList(cards.DEBIT);
  noteKnown('cards', { CREDIT: UserState.CARDS.CREDIT, DEBIT: UserState.CARDS.DEBIT });
}

export function fillBudgets(budgets: BudgetPlan): void {
  // Held without a copy, so the caller's object and the store are one and the same.
  UserState.BUDGET = budgets;
  noteKnown('budgets', budgets);
}

export function fillMerchantMap(merchants: Record<string, MerchantRecord>): void {
  UserState.MERCHANT_ICONS = merchants;
}

export function fillTransactions(reply: Partial<TransactionsReply>): void {
  // A reply without a transaction list empties the ledger, whereas missing filter options or years
  // keep their earlier values.
  FinancialState.TRANSACTION.LIST = Array.isArray(reply.transaction) ? reply.transaction : [];
  if (reply.transactionFilterOptions) FinancialState.TRANSACTION.FILTER_OPTIONS = normaliseFilterOptions(reply.transactionFilterOptions);
  if (Array.isArray(reply.years)) FinancialState.YEARS = reply.years;
}

export function fillSinkingFunds(funds: Partial<SinkingFundsReply['sinkingFunds']>): void {
  const store = FinancialState.SINKING_FUND;
  store.NAMES = funds.NAMES ?? [];
  store.GOALS = funds.GOALS ?? {};
  store.DEPOSITS = funds.DEPOSITS ?? {};
  store.COLOUR = funds.COLOUR ?? {};
  store.STATS = funds.STATS ?? {};
  // NAMES and STATS are left out of what is noted here.
  noteKnown('sinkingFunds', { GOALS: store.GOALS, DEPOSITS: store.DEPOSITS, COLOUR: store.COLOUR });
}

export function fillPortfolio(portfolio: PortfolioReply['portfolio']): void {
  // A null portfolio clears both the summary and the holdings.
  FinancialState.INVESTMENT.SUMMARY = portfolio?.account ?? {};
  FinancialState.INVESTMENT.PORTFOLIO = portfolio?.asset_holdings ?? [];
}
