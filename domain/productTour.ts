import type { BudgetInsightsReply, BudgetPlan } from './budgets';
import type { CardLists, UserConfig } from './config';
import type {
  CardBalancesReply,
  LoansReply,
  ProcessTransactionsReply,
  RestEasyEngineReply,
  SubscriptionTrackingReply,
  TransactionsReply,
} from './ledger/replies';
import type { MerchantRecord } from './merchants';
import type { MonthlyReport, MonthlyReportMonth } from './monthlyReport';
import type { PortfolioReply } from './portfolio';
import type { ApiReply } from './reply';
import type { ResourceVersions } from './resources';
import type { SinkingFundsReply } from './sinkingFunds';
import type { FinancialSummary } from './summary';

/** A household that ends today, for whoever is shown around. */
export interface TourSnapshot {
  /** Goes along with every question about this household. */
  id: string;
  /** The month and year that the tour opens on. */
  selection: TourSelection;
  state: TourState;
  /** What the household's own server answers to the questions that every area begins with. */
  initial: TourReplies;
  /** In milliseconds since 1970. Questions are answered after that too, so that a tour may go on. */
  expiresAt?: number;
}

interface TourSelection {
  /** From 1. */
  month: number;
  year: number;
}

/** What fills the page's stores. */
interface TourState {
  config: UserConfig;
  cards: CardLists;
  budgets: BudgetPlan;
  merchantMap: Record<string, MerchantRecord>;
  transactions: TransactionsReply['transaction'];
  transactionFilterOptions: TransactionsReply['transactionFilterOptions'];
  years: TransactionsReply['years'];
  sinkingFunds: SinkingFundsReply['sinkingFunds'];
  portfolio: PortfolioReply['portfolio'];
  restEasy: Pick<RestEasyEngineReply, 'entries' | 'principal' | 'totals' | 'interestByMonth'>;
  loanState: Pick<LoansReply, 'loans' | 'repayments'>;
  /** Empty: the household's versions say nothing about the user's data. */
  resourceVersions: ResourceVersions;
}

export interface TourReplies {
  transactions: ApiReply & ProcessTransactionsReply;
  budgets: ApiReply & BudgetInsightsReply;
  subscriptions: ApiReply & SubscriptionTrackingReply;
  loans: ApiReply & LoansReply;
  restEasy: ApiReply & RestEasyEngineReply;
  credit: ApiReply & CardBalancesReply;
  summary: ApiReply & FinancialSummary;
  /** Of the last month that is complete, which is the only one that can be opened. */
  reports: { months: ApiReply & { reports: MonthlyReportMonth[] }; latest: ApiReply & { report: MonthlyReport } };
}

export type TourOperation = 'transactions' | 'budgets' | 'subscriptions' | 'loans' | 'activity' | 'heatmap' | 'gaussian';

export interface TourQuery {
  snapshotId: string;
  operation: TourOperation;
  parameters: object;
}
