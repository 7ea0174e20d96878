import type { TourStep } from './tourStep';

export const budgetSteps: readonly TourStep[] = [
  {
    action: 'budget',
    selector: '[data-docs="fiscalParent"]',
    fallback: '#showBudgetsContainer',
    title: 'Budgets',
    description: 'Your pinned budgets show what is left to spend. The tabs above hold your sinking funds and loans.',
  },
  {
    action: 'budgetExpanded',
    selector: '#mainBudgetContent',
    fallback: '#budgetGraphContainers',
    title: 'Budget Workspace',
    description: 'Every budget has a card with what you spent and what is left. The gear on a card changes its amount and categories.',
  },
  {
    action: 'budgetCreate',
    selector: '#newBudgetDropdown[aria-hidden="false"]',
    fallback: '#newBudgetDropdown',
    title: 'Create a Budget',
    description: 'A budget needs a name, an amount and the categories it covers. Groceries is a good first one.',
  },
];

export const sinkingFundSteps: readonly TourStep[] = [
  {
    action: 'sinkingFund',
    selector: '#sinkingFundShell',
    fallback: '#showSinkingFunContainer',
    title: 'Sinking Funds',
    description: 'Here you save for something planned, such as a holiday. Purchases paid from a fund carry the label SF.',
  },
];

export const loanSteps: readonly TourStep[] = [
  {
    action: 'loans',
    selector: '#loanContainer',
    fallback: '#showLoansContainer',
    title: 'Loans',
    description: 'See how a loan shrinks until it is paid off. With more than one, Active Portfolio shows them together.',
  },
  {
    action: 'loansExpanded',
    selector: '#loanMetrics',
    fallback: '#loanContentContainer',
    title: 'Loan Analytics',
    description: 'These figures tell what a loan still costs and when it ends. Paying extra lowers Total Interest Remaining.',
  },
  {
    action: 'loanEntries',
    selector: '.loanClusterRow--loan',
    fallback: '#loanClusterList',
    title: 'Loan Entries',
    description: 'Each loan is listed with its amount, term and start. Its menu opens the payments and the rates.',
  },
  {
    action: 'loanInputs',
    selector: '.loanInputContainer[data-loan_inputs="loans"]',
    fallback: '#loanWorkspaceFormPanel',
    title: 'Loan Entry Inputs',
    description:
      'A new loan needs its amount, term, start and interest. If the rate will change, an adjustable one takes a stage for each change.',
  },
  {
    action: 'loanRefinance',
    selector: '.loanInputContainer[data-loan_inputs="refinance"]',
    fallback: '#loanWorkspaceFormPanel',
    title: 'Loan Refinance',
    description:
      'A new rate or term goes in here, and the loan keeps its history. You can keep the end date, shorten the term or keep the monthly payment.',
  },
  {
    action: 'loanRepayments',
    selector: '.loanPaymentTransactionRow',
    fallback: '#transactionContent',
    title: 'Loan Payments in the Ledger',
    description:
      'Loan payments stand in your ledger too; here they are shown alone. View Payments in a loan’s menu does this for one loan.',
  },
  {
    action: 'loanPayments',
    selector: '#manualLoanSelect',
    fallback: '#addToLedgerInputs',
    title: 'Payment Entry Inputs',
    description: 'This is the loan that you pay back. With it go the date and the amount; anything extra goes into the overpayment.',
  },
];
