import { getTourOptions, type TourOption } from '#containers/product-tour/tourCatalogue';

/** The scope of the tour that shows what a guide tells about; guides below it share the tour. */
const scopes: Readonly<Record<string, string>> = {
  documentationIntro: 'documentation',
  bugReport: 'bugReport',
  recentChanges: 'financialAudit',
  monthlyReport: 'monthlyReport',
  settingsWorkspace: 'settings',
  netWorth: 'netWorth',
  mainAccount: 'mainAccount',
  investments: 'investments',
  restEasyReserve: 'restEasy',
  transactionLedger: 'transactions',
  linkedBankFetch: 'transactions',
  bulkImport: 'csvImport',
  bulkEdit: 'csvImport',
  budgets: 'budgets',
  sinkingFund: 'sinkingFunds',
  loans: 'loans',
  transactionGraphsParent: 'charts',
  graphParent: 'charts',
  cashflow: 'cashflow',
  'page-ffd37abb-f33d-4cc2-8e45-b8c28fa28615': 'restEasy',
  gaussianGraph: 'charts',
  heatmapGraph: 'charts',
};

/** `lineage`: the guide's id and those of the guides above it, the topmost first. */
export function tourOfGuide(lineage: readonly string[]): TourOption | undefined {
  const guide = lineage.findLast((id) => Object.hasOwn(scopes, id)) ?? '';
  return getTourOptions().find(({ key }) => key === scopes[guide]);
}
