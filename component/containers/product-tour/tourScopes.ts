/*
 * Lists the short tours as plain data: what each is called, which example data it needs and where
 * its steps come from. A scope takes its steps from one of three places: its own `steps`, a pick
 * from the full tour by `actions`, or else the full tour's section with the same key. The
 * catalogue looks scopes up by `key` and adds a closing step to each.
 */
import { guideTourSteps, reserveTourSteps } from './steps/shortTourSteps';
import type { StepAction } from './steps/stepActions';
import type { TourStep } from './steps/tourStep';

/** A part of the workspace that shows example data while a tour runs; `all` is every one of them. */
export type TourSeedDomain =
  | 'all'
  | 'summary'
  | 'transactions'
  | 'restEasy'
  | 'linkedBank'
  | 'sinkingFunds'
  | 'portfolio'
  | 'loans'
  | 'budgets'
  | 'monthlyReports'
  | 'settings';

export interface TourScope {
  /**
   * Matched exactly, case included. With neither `actions` nor `steps` it must also equal a
   * section of the full tour, or the scope has nothing but its closing step.
   */
  key: string;
  label: string;
  /**
   * An empty list means no example data at all; it does not fall back to `all`, which is kept for
   * unknown scopes.
   */
  seeds: readonly TourSeedDomain[];
  /** Steps of the whole tour, by their actions; without them the scope shows the section that bears its key. */
  actions?: readonly StepAction[];
  /** Steps of its own. */
  steps?: readonly TourStep[];
  /**
   * Replaces the default made from the label: `budgets` would otherwise end with "End of Budgets
   * Tour".
   */
  endTitle?: string;
}

/**
 * The order here is the order of the start options. The order inside `actions` has no effect,
 * since the full tour is filtered by them and keeps its own sequence.
 */
export const tourScopes: readonly TourScope[] = [
  { key: 'mainAccount', label: 'Main Account', seeds: ['summary', 'transactions'] },
  { key: 'transactions', label: 'Transactions', seeds: ['transactions', 'restEasy', 'summary', 'linkedBank'] },
  { key: 'csvImport', label: 'CSV Import', seeds: ['transactions'] },
  { key: 'cashflow', label: 'Cashflow', seeds: ['transactions', 'summary'] },
  {
    key: 'restEasy',
    label: 'Rava Devi',
    seeds: ['transactions', 'restEasy', 'sinkingFunds', 'summary'],
    steps: reserveTourSteps,
  },
  { key: 'investments', label: 'Investments', seeds: ['portfolio', 'summary'] },
  { key: 'netWorth', label: 'Net Worth', seeds: ['portfolio', 'loans', 'summary'] },
  {
    key: 'insights',
    label: 'Insights',
    seeds: ['transactions', 'restEasy', 'budgets', 'sinkingFunds', 'loans', 'summary'],
    actions: ['graphTabs', 'cashflow', 'restEasyGraph', 'gaussian', 'heatmap', 'budget', 'sinkingFund', 'loans'],
  },
  { key: 'budgets', label: 'Budgets', seeds: ['transactions', 'budgets', 'summary'], endTitle: 'End of Budget Tour' },
  { key: 'sinkingFunds', label: 'Sinking Funds', seeds: ['transactions', 'sinkingFunds', 'summary'] },
  { key: 'loans', label: 'Loans', seeds: ['loans', 'summary'] },
  {
    key: 'charts',
    label: 'Charts',
    seeds: ['transactions', 'restEasy', 'summary'],
    actions: ['graphTabs', 'cashflow', 'restEasyGraph', 'gaussian', 'heatmap'],
  },
  { key: 'financialAudit', label: 'Financial Audit', seeds: ['transactions', 'restEasy', 'loans', 'summary'] },
  { key: 'monthlyReport', label: 'Monthly Report', seeds: ['monthlyReports'] },
  { key: 'documentation', label: 'Documentation', seeds: [], steps: guideTourSteps },
  { key: 'settings', label: 'Settings', seeds: ['settings', 'linkedBank'] },
  { key: 'bugReport', label: 'Bug Report', seeds: ['transactions', 'summary'] },
  { key: 'logout', label: 'Logout', seeds: [] },
];
