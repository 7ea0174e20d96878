import type { Guide } from '../guide';

const budgets: Guide = {
  id: 'budgets',
  title: 'Budgets',
  text: `
    <p>A budget sets a monthly limit for your expenses in some categories, and tells in time when it runs short.</p>
    <h2>Create a budget</h2>
    <p>How you set one:</p>
    <ol>
      <li>Open the budget workspace with the arrows beside the tabs, or press <kbd>Ctrl</kbd> <kbd>Shift</kbd> <kbd>B</kbd>.</li>
      <li>Click <strong>New Budget</strong> in the tool bar.</li>
      <li>Give it a name, an amount for each month and a year, and pick the categories that count.</li>
    </ol>
    <h2>When a new year comes</h2>
    <p>It begins with your latest budgets. What you change from then on counts for the year that you look at.</p>`,
  topics: [
    {
      id: 'budgetPreview',
      title: 'Budget Preview',
      text: `
        <p>The preview shows your budgets beside a forecast, so that you see early whether the money will last.</p>
        <h2>Read the graph</h2>
        <p>It follows what you have spent day by day, and compares it with the month before, the same month last year and your limit. Click a budget to see its own forecast.</p>`,
    },
    {
      id: 'budgetPreviewRows',
      title: 'Budgets at a Glance',
      text: `
        <p>Each bar fills as you spend, so that you notice before you overspend. <strong>On Track</strong> means that there is money left, <strong>Near Limit</strong> that it is little, <strong>Over Budget</strong> that it is gone.</p>
        <h2>Choose what stands here</h2>
        <p>Open a budget’s settings in the workspace and switch <strong>Keep on Preview</strong> on or off.</p>`,
    },
    {
      id: 'budgetWorkspace',
      title: 'Budget Workspace',
      text: `
        <p>The workspace has a card for every budget of the chosen months. Create, change and delete budgets here.</p>
        <h2>Go back</h2>
        <p>Click <strong>Collapse</strong> in the tool bar, or press <kbd>Escape</kbd>.</p>`,
    },
    {
      id: 'budgetCards',
      title: 'Budget Cards',
      text: `
        <p>A card shows what a budget allows, what you have spent and what is left.</p>
        <h2>By day, week or month</h2>
        <p>Choose at the top of the card how its figures are divided.</p>
        <h2>Change a budget</h2>
        <p>Open its settings to change its name, its amount or its categories, or to delete it. <strong>View Transactions</strong> shows the payments that count towards it in the ledger.</p>`,
    },
  ],
};

const sinkingFund: Guide = {
  id: 'sinkingFund',
  title: 'Sinking Funds',
  text: `
    <p>A sinking fund is a savings pot for one of your goals, such as a holiday. You give it a target and put money into it whenever you like.</p>
    <h2>Save money for a holiday, or anything else</h2>
    <p>Click <strong>New Fund</strong>, enter a name and a target, and press <strong>Create</strong>.</p>
    <h2>Put money in, or take it back</h2>
    <p>Open the menu of a fund and enter an amount. The money leaves your <a href="#docs/mainAccount">main account</a> and waits in the fund; what you return is free to spend again.</p>
    <p>If it lies in your savings, withdraw it from <a href="#docs/restEasyReserve">Rava Devi</a> first. If those savings are linked, move it at your bank instead: Rava Devi follows by itself.</p>
    <h2>Spend it</h2>
    <p>Choose the fund when you <a href="#docs/manualEntry">add the payment</a>.</p>`,
};

const loanTopics: readonly Guide[] = [
  {
    id: 'loanEmptyState',
    title: 'Your First Loan',
    text: `
      <p>Add a loan, and Lumeto works out when it will be paid off and what it costs.</p>
      <h2>What you need</h2>
      <p>Have the amount, the interest rate, the length in months and the start date at hand. <a href="#docs/loanCreation">Add a Loan</a> explains each of them.</p>`,
  },
  {
    id: 'loanWorkspace',
    title: 'Loan Workspace',
    text: `
      <p>The workspace holds everything about your loans. The buttons in the tool bar lead to its parts: <strong>Analytics</strong>, <strong>View Loans</strong>, <strong>Refinance</strong> and <strong>New Loans</strong>.</p>
      <h2>Go back</h2>
      <p>Click <strong>Collapse</strong> in the tool bar, or press <kbd>Escape</kbd>.</p>`,
  },
  {
    id: 'loanMetrics',
    title: 'Debt Overview',
    text: `
      <p>These figures tell what you still owe, what you have paid, and when you will be done. Choose one loan, or all of them together.</p>`,
  },
  {
    id: 'loanProjectionGraph',
    title: 'Loan Graph',
    text: `
      <p>The graph follows what you owe until the loan is paid off, and sets it beside the plan you began with.</p>
      <h2>Ahead or behind</h2>
      <p>Where your line lies below the plan, you have paid more than you had to.</p>`,
  },
  {
    id: 'loanOperations',
    title: 'Your Loans',
    text: `
      <p>Look through your loans, change their terms or add one. Those that are paid off stay under <strong>Archived</strong>, with their figures.</p>`,
  },
  {
    id: 'loanPortfolio',
    title: 'List of Loans',
    text: `
      <p>Each loan stands here with its amount, its length and its start. Open its menu to see its rates, its refinances and its payments, or to delete it.</p>`,
  },
];

const loanForms: readonly Guide[] = [
  {
    id: 'loanCreation',
    title: 'Add a Loan',
    text: `
      <p>Enter the loan as your contract describes it.</p>
      <h2>The fields</h2>
      <ul>
        <li><strong>Principal</strong> is what you borrowed at the start, and <strong>Deposit</strong> what you paid yourself beside that.</li>
        <li><strong>Term</strong> is its length in months.</li>
        <li><strong>Overpayment Handling</strong> decides what happens when you pay more: the loan ends sooner, or each month costs less.</li>
      </ul>
      <h2>A loan that is running already</h2>
      <p>Enter what your lender says is left as <strong>Principal</strong>, the months that are left as <strong>Term</strong>, and the day of your last instalment as <strong>Start Date</strong>. Lumeto follows it from the next instalment on.</p>`,
  },
  {
    id: 'loanInterestModel',
    title: 'Loan Interest',
    text: `
      <p>Choose a fixed rate if your interest stays the same. With an adjustable (variable) one, enter each rate with the months it holds for.</p>`,
  },
  {
    id: 'loanRefinance',
    title: 'Refinance',
    text: `
      <p>Use this when your loan gets a new rate. Everything before that date stays as it was.</p>
      <h2>Choose the new terms</h2>
      <p>Enter the rate and the date from which it holds. Then keep the date on which the loan ends, choose a shorter term, or keep what you pay each month.</p>
      <h2>Correct a mistake</h2>
      <p>If you mistyped the loan itself, or your lender shows another balance, delete it and add it again. That deletes its payments, too, so enter them once more: begin with what was left before the first of them, as <a href="#docs/loanCreation">Add a Loan</a> describes.</p>`,
  },
  {
    id: 'loanRepayment',
    title: 'Loan Repayment',
    text: `
      <p>Record what you pay towards a loan: choose <strong>Loan</strong> under <strong>Ledger</strong> in the tool bar, or press <kbd>Ctrl</kbd> <kbd>G</kbd>.</p>
      <h2>Overpay your loan</h2>
      <p>Enter the regular repayment and the overpayment in their own fields. One of them is enough.</p>`,
  },
];

export const planning: Guide = {
  id: 'fiscalParent',
  title: 'Planning',
  text: `
    <p>Plan ahead below the graphs: budgets for what you spend, sinking funds for what you save for, and loans for what you pay back.</p>`,
  topics: [
    budgets,
    sinkingFund,
    {
      id: 'loans',
      title: 'Loans',
      text: `
        <p>Lumeto follows each loan, be it a mortgage, a car loan or a student loan, month by month: what you owe, what the interest costs, and when you will be free of it.</p>
        <h2>Open the workspace</h2>
        <p>Choose <strong>Loans</strong> below the graphs, then the arrows beside the tabs.</p>`,
      topics: [...loanTopics, ...loanForms],
    },
  ],
};
