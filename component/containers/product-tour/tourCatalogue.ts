export interface TourOption {
  key: string;
  label: string;
}

/** The whole walk; every other tour is a part of it. */
export const fullTourKey = 'full';

const scopes: readonly TourOption[] = [
  { key: 'mainAccount', label: 'Main Account' },
  { key: 'transactions', label: 'Transactions' },
  { key: 'csvImport', label: 'CSV Import' },
  { key: 'cashflow', label: 'Cashflow' },
  { key: 'restEasy', label: 'Rava Devi' },
  { key: 'investments', label: 'Investments' },
  { key: 'netWorth', label: 'Net Worth' },
  { key: 'insights', label: 'Insights' },
  { key: 'budgets', label: 'Budgets' },
  { key: 'sinkingFunds', label: 'Sinking Funds' },
  { key: 'loans', label: 'Loans' },
  { key: 'charts', label: 'Charts' },
  { key: 'financialAudit', label: 'Financial Audit' },
  { key: 'monthlyReport', label: 'Monthly Report' },
  { key: 'documentation', label: 'Documentation' },
  { key: 'settings', label: 'Settings' },
  { key: 'bugReport', label: 'Bug Report' },
  { key: 'logout', label: 'Logout' },
];

/** Every tour that can be started, the whole one first. */
export function getTourOptions(): TourOption[] {
  return [{ key: fullTourKey, label: 'Start Full Tour' }, ...scopes];
}

/** An unknown scope means the whole tour. */
export function normaliseScope(scope: unknown): string {
  const key = String(scope ?? '').trim();
  return scopes.some((known) => known.key === key) ? key : fullTourKey;
}
