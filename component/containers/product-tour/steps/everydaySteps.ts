import type { TourStep } from './tourStep';

export const mainAccountSteps: readonly TourStep[] = [
  {
    action: 'main',
    selector: '.financialOverviewContainer [data-docs="mainAccount"]',
    title: 'Main Account',
    description: 'This is the cash you can spend now. Credit card purchases lower it only once you repay the card.',
  },
];

export const transactionSteps: readonly TourStep[] = [
  {
    action: 'ledgerData',
    selector: '#bankSyncWorkspace',
    fallback: '.transactionWorkspaceHeader',
    title: 'Transaction Views',
    description:
      'These tabs hold your transactions, your subscriptions and the bank activity to reconcile. Subscriptions is where forgotten payments turn up.',
  },
  {
    action: 'ledgerData',
    selector: '#transactionTable',
    fallback: '#transactionBox',
    title: 'Your Transactions',
    description: [
      'Everything you earn, spend and move is listed here. Labels mark the special rows:',
      'DPA: a cost spread over several months',
      'SF: paid from a sinking fund',
      'CR: credit card repayment',
      'CA: cash advance',
      'LOAN: loan payment',
      'RE: Rava Devi movement',
      'SUB: subscription',
    ].join('\n'),
  },
  {
    action: 'filters',
    selector: '#toolbarFilterDropdown',
    fallback: '#toolbarFilterControl',
    title: 'Toolbar Filters',
    description:
      'Filters narrow the list by category, card, region and more. Match Any turns into Match All, which keeps only the rows that fit every filter.',
  },
  {
    action: 'filterPresets',
    selector: '#toolbarFilterPresetManager',
    fallback: '#toolbarPresetControl',
    title: 'Filter Presets',
    description: 'A preset keeps filters, search and dates under a name. One for the view you open most saves setting it up again.',
  },
  {
    action: 'ledgerMenu',
    selector: '.select-dropdown.open',
    fallback: '#toolbarAddLedgerControl',
    title: 'Ledger Options',
    description: 'Everything you add by hand starts in this menu. Under Bulk you can change many rows at once or import a CSV file.',
  },
  {
    action: 'manualSpending',
    selector: '#addToLedgerInputs',
    title: 'Manual Spending',
    description:
      'A purchase goes in here with its merchant, category and card. The heading switches the form to income, credit, loan or Rava Devi.',
  },
  {
    action: 'dpa',
    selector: '#applyDpaContainer',
    fallback: '#dpaField',
    title: 'Deferred Payment Allocation',
    description: 'This spreads one purchase over several months. It suits a sofa or a yearly insurance bill.',
    example: '£42.80 over 3 months counts as £14.27, £14.27 and £14.26.',
  },
  {
    action: 'manualIncome',
    selector: '#addToLedgerInputs',
    title: 'Manual Income',
    description: 'A salary, a bonus or any other money coming in goes here. With a category on each, you can filter for one kind later.',
  },
  {
    action: 'manualCredit',
    selector: '#addToLedgerInputs',
    title: 'Credit Movements',
    description: 'Here you record a repayment to a credit card, or cash you drew from it. Each card shows what you still owe.',
  },
  {
    action: 'manualRestEasy',
    selector: '#addToLedgerInputs[data-manual-entry-mode="restEasy"]',
    fallback: '#addToLedgerInputs',
    title: 'Rava Devi Movements',
    description: 'Here you add money to your reserve or take some out. In the ledger these rows carry the label RE.',
  },
  {
    action: 'fetch',
    selector: '#bankSyncReviewPanel',
    fallback: '#bankActivityTab',
    title: 'Bank Activity',
    description:
      'Payments from your bank wait here for your approval. Under Connections in Settings, the bank needs a card and automatic sync.',
  },
];
