import type { BudgetInsightsReply, BudgetPlan } from '../budgets';
import type { SubscriptionTrackingReply } from '../ledger/replies';
import { form, type RouteTable } from './route';

interface BudgetChange {
  year: number;
  originalName: string;
  name: string;
  amount: number;
  before?: BudgetPlan;
}

interface InsightsScope {
  /** Numbers joined by commas. */
  months?: string;
  years?: string;
  allYears: boolean;
  currency: string;
}

export const budgets = {
  'GET /api/budgets': { answers: form<{ budgets: BudgetPlan }>(), signedBy: ['budgets'], keptAs: 'bootstrap.budgets' },
  'POST /insert/budget': { body: form<{ budgets: BudgetPlan; before?: BudgetPlan }>() },
  'POST /insert/budget/edit': { body: form<BudgetChange>(), answers: form<{ budgets: BudgetPlan }>() },
  'GET /insights': {
    query: form<InsightsScope>(),
    answers: form<BudgetInsightsReply>(),
    signedBy: ['budgets', 'transactions', 'config'],
    keptAs: 'budgetInsights',
  },

  'GET /api/budgets/subscription-insights': {
    query: form<{ activeTab: 'active' | 'cancelled' }>(),
    answers: form<SubscriptionTrackingReply>(),
    signedBy: ['budgets', 'transactions', 'config'],
    keptAs: 'budgetSubscriptionInsights',
  },
  'POST /api/budgets/subscription-tracking': {
    body: form<{ action: 'track' | 'cancel' | 'remove'; transactionId: number; ledger: 'Spending' }>(),
    answers: form<SubscriptionTrackingReply>(),
  },
} satisfies RouteTable;
