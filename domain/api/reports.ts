import type { ActivityReply } from '../activity';
import type { FinancialSummary } from '../summary';
import { form, type RouteTable } from './route';

/** Figures and records of the whole of the user's money. */
export const reports = {
  'GET /api/financial/summary': {
    answers: form<FinancialSummary>(),
    signedBy: ['transactions', 'cards', 'banks', 'sinkingFunds', 'portfolio', 'restEasy', 'loans'],
    keptAs: 'financialSummary',
  },
  'GET /api/financial/activity': { query: form<{ limit?: number; offset?: number }>(), answers: form<ActivityReply>() },

  'GET /api/financial/monthly-report/months': { isComing: true },
  'GET /api/financial/monthly-report': { isComing: true, query: form<{ year: number; month: number }>() },
  'POST /api/financial/monthly-report/seen': { isComing: true, body: form<{ month: number; year: number }>() },
} satisfies RouteTable;
