import { auditSteps, bugReportSteps, finishSteps, guideSteps, logoutSteps, reportSteps } from './applicationSteps';
import { mainAccountSteps, transactionSteps } from './everydaySteps';
import { importSteps } from './importSteps';
import { budgetSteps, loanSteps, sinkingFundSteps } from './planningSteps';
import { cashflowSteps, chartSteps, investmentSteps, netWorthSteps, reserveSteps } from './positionSteps';
import { settingsSteps } from './settingsSteps';
import type { TourStep } from './tourStep';

/** The whole walk, in its order. Each section bears the key of the short tour that shows its area. */
export const fullTour: readonly { section: string; steps: readonly TourStep[] }[] = [
  { section: 'mainAccount', steps: mainAccountSteps },
  { section: 'transactions', steps: transactionSteps },
  { section: 'csvImport', steps: importSteps },
  { section: 'cashflow', steps: cashflowSteps },
  { section: 'restEasy', steps: reserveSteps },
  { section: 'charts', steps: chartSteps },
  { section: 'investments', steps: investmentSteps },
  { section: 'netWorth', steps: netWorthSteps },
  { section: 'budgets', steps: budgetSteps },
  { section: 'sinkingFunds', steps: sinkingFundSteps },
  { section: 'loans', steps: loanSteps },
  { section: 'financialAudit', steps: auditSteps },
  { section: 'monthlyReport', steps: reportSteps },
  { section: 'documentation', steps: guideSteps },
  { section: 'settings', steps: settingsSteps },
  { section: 'bugReport', steps: bugReportSteps },
  { section: 'logout', steps: logoutSteps },
  { section: 'finish', steps: finishSteps },
];
