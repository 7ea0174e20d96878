/** What the product tour answers itself while it runs, each with the route behind it. */
interface TourReads {
  processTransactions: 'POST /api/transaction/process';
  getBudgetInsights: 'GET /insights';
  getBudgetSubscriptionInsights: 'GET /api/budgets/subscription-insights';
  prefetchBudgetInsightsCache: never;
  prefetchDefaultBudgetCaches: never;
  getComputedLoans: 'POST /loans/engine';
  getComputedRestEasy: 'GET /restEasy/engine';
  getHeatmap: 'POST /charts/heatmap';
  getFinancialSummary: 'GET /api/financial/summary';
  getFinancialActivity: 'GET /api/financial/activity';
  getGaussianData: 'POST /api/charts/gaussian';
  getCreditBalances: 'GET /api/credit/balances';
  getBanks: 'GET /goCardless/getBanks';
  getBankSyncStatus: 'GET /api/bank-sync/status';
  getBankSyncReview: 'GET /api/bank-sync/review';
  getBrokerageActivity: 'GET /api/snaptrade/activity';
  getBulkImportMappings: 'GET /api/bulk-import/mappings';
  getMonthlyReportMonths: 'GET /api/financial/monthly-report/months';
  getMonthlyReport: 'GET /api/financial/monthly-report';
}

export type ReplaceableRead = keyof TourReads;

/** Nobody asks for these but the operation itself, or the tour would show the user's own data. */
export type TourRoute = TourReads[ReplaceableRead];
