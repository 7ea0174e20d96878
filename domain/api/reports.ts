import type { ActivityReply } from '../activity';
import type { MonthlyReport, MonthlyReportMonth } from '../monthlyReport';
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

  /** The newest first. */
  'GET /api/financial/monthly-report/months': { answers: form<{ reports: MonthlyReportMonth[] }>() },
  'GET /api/financial/monthly-report': {
    query: form<{ year: number; month: number }>(),
    answers: form<{ report: MonthlyReport }>(),
  },
  'POST /api/financial/monthly-report/seen': {
    body: form<{ month: number; year: number }>(),
    answers: form<{ seenAt: string }>(),
  },
} satisfies RouteTable;
