import type { Guide } from '../guide';

export const overview: Guide = {
  id: 'overview',
  title: 'Overview',
  text: `
    <p>Four figures stay in sight at the top: what you own in all, what is free to spend, what your investments are worth and what you have put aside.</p>`,
  topics: [
    {
      id: 'netWorth',
      title: 'Net Worth',
      text: `
        <p>Net worth is everything you own less everything you owe. The percentage is the change since the end of last month.</p>
        <h2>What counts</h2>
        <ul>
          <li><strong>Assets</strong> are your money, your investments and Rava Devi, your reserve. A home isn’t counted.</li>
          <li><strong>Liabilities</strong> are the debt on your credit cards, and what you owe on loans.</li>
        </ul>`,
    },
    {
      id: 'mainAccount',
      title: 'Main Account',
      text: `
        <p>The large figure is your balance: the money that is available to spend now, in all your bank accounts together. What you have put aside or paid into a linked brokerage is already taken off.</p>
        <p>A purchase on a credit card lowers it only once you <a href="#docs/manualEntry">repay the card</a>.</p>
        <h2>How much you can spend</h2>
        <p>The large figure says so. How much of it your plans leave for this month, your <a href="#docs/budgets">budgets</a> tell.</p>
        <h2>The three figures below</h2>
        <p>They cover the months and years chosen in the <a href="#docs/toolBar">tool bar</a>.</p>
        <ul>
          <li><strong>Net Income</strong> is what came in, without your opening balance.</li>
          <li><strong>Fixed</strong> is spending in your fixed categories, such as rent.</li>
          <li><strong>Expenditures</strong> is all other spending.</li>
        </ul>
        <p>What you pay towards a loan counts in neither of the last two. You decide in <a href="#docs/settingsCategories">Settings</a> which categories are fixed.</p>
        <h2>Your opening balance</h2>
        <p>Every ledger begins with the row <strong>Baseline</strong>: your starting balance when you set up Lumeto. It counts towards your balance, and not as income. Payments from before that day are in it already: if you add some later, from a bank’s file or by hand, Lumeto offers to leave your balance as it is.</p>
        <h2>When the balance is wrong</h2>
        <p>Look first for payments that are missing or stand there twice. If the balance has been wrong from the start, edit <strong>Baseline</strong> by the difference. It may be below zero, as with an overdraft.</p>`,
    },
    {
      id: 'investments',
      title: 'Investment Portfolio',
      text: `
        <p>The portfolio shows what the stocks and shares in your brokerage accounts are worth, and your profit or loss.</p>
        <h2>Link a brokerage</h2>
        <p>Open Settings, then <a href="#docs/settingsServices">Connections</a>. Lumeto can only read the account: it never trades and never moves money.</p>
        <h2>When it is brought up to date</h2>
        <p>Lumeto does that by itself. Point at the sign beside the title to see when the next update is due.</p>`,
    },
    {
      id: 'restEasyReserve',
      title: 'Rava Devi',
      text: `
        <p>Rava Devi is your reserve: savings for emergencies, a rainy day and your plans, with the interest they have earned.</p>
        <h2>Your emergency fund</h2>
        <p>Choose <strong>Rava Devi</strong> under <strong>Ledger</strong> in the tool bar, or press <kbd>Ctrl</kbd> <kbd>R</kbd>. Then choose <strong>Emergency Fund</strong>, and <strong>Deposit</strong> or <strong>Withdraw</strong>. Both stand in the ledger with the badge <strong>RE</strong>.</p>
        <p>A linked savings account does this by itself, interest included, once you have chosen Rava Devi as its card under <a href="#docs/settingsServices">Connections</a>.</p>
        <h2>Watch it grow</h2>
        <p>Its <a href="#docs/page-ffd37abb-f33d-4cc2-8e45-b8c28fa28615">graph</a> shows the reserve over time. To save for one thing with a target, use a <a href="#docs/sinkingFund">sinking fund</a>.</p>`,
    },
    {
      id: 'investmentBar',
      title: 'Investment Bar',
      text: `
        <p>Your holdings run along the top of the window, each with its price, its gain or loss, its value and how many you hold.</p>
        <h2>Hide it</h2>
        <p>Switch off <strong>Investment Account</strong> in Settings, under <a href="#docs/settingsInterface">Interface</a>.</p>`,
    },
    {
      id: 'toolBar',
      title: 'Tool Bar',
      text: `
        <p>The tool bar decides what you see: it searches and filters the ledger, chooses months and years, and opens everything else.</p>
        <h2>Choose a period</h2>
        <p>Pick one or more months and years in the middle. The ledger and its figures follow at once.</p>
        <h2>Search and filter</h2>
        <p><strong>Search</strong> looks through names, descriptions, amounts, cards and dates. <strong>Filters</strong> narrow the ledger by category, card, region and more. <strong>Match Any</strong> shows what fits one of your filters, <strong>Match All</strong> only what fits every one.</p>
        <h2>Keep a set of filters</h2>
        <p>Give it a name under <strong>Filter Presets</strong> and save it. Choose it there later and apply it.</p>
        <h2>See everything again</h2>
        <p><strong>Rest Filters</strong> takes back your search and all filters, and shows the present month.</p>
        <h2>Log out</h2>
        <p>Click <strong>Logout</strong>, the last button, to sign out. After your next login your ledger is as you left it.</p>`,
    },
    {
      id: 'notifications',
      title: 'Notifications',
      text: `
        <p>Every message and alert that Lumeto has shown you stays here, newest first, so that you can read it again. <strong>Clear All</strong> removes what you have read.</p>
        <h2>Open the list</h2>
        <p>Click the bell in the tool bar.</p>`,
    },
    {
      id: 'monthlyReport',
      title: 'Monthly Report',
      text: `
        <p>The monthly report looks back on a month that is over. It gives the month a score out of 100 and says what shaped it.</p>
        <h2>Open a report</h2>
        <p>Click the bars in the tool bar, or press <kbd>Ctrl</kbd> <kbd>J</kbd>. Choose another month at the top.</p>
        <h2>Read the score</h2>
        <p><strong>Score breakdown</strong> shows how each area contributed. The sections below give the figures behind it.</p>
        <p>The report compares a month only with those that your ledger knows whole, so your first one may stand alone.</p>`,
    },
    {
      id: 'recentChanges',
      title: 'Recent Changes',
      text: `
        <p>Recent Changes, your financial audit, lists every change to your money, newest first: what was added, edited or deleted, and when.</p>
        <h2>Open the list</h2>
        <p>Click the clock in the tool bar, or press <kbd>Ctrl</kbd> <kbd>E</kbd>. <strong>Next</strong> leads to older changes.</p>
        <h2>Undo a change</h2>
        <p>Lumeto can’t undo one by itself. Look here at what you had, then edit the payment or add it again.</p>`,
    },
  ],
};
