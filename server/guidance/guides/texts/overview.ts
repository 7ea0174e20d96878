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
        <p>Net worth is everything you own less everything you owe.</p>
        <h2>What counts</h2>
        <ul>
          <li><strong>Assets</strong> are your money, your investments and Rava Devi, your reserve.</li>
          <li><strong>Liabilities</strong> are what you owe on credit cards and loans.</li>
        </ul>`,
    },
    {
      id: 'mainAccount',
      title: 'Main Account',
      text: `
        <p>The large figure is the money that is free to spend now. What you have put aside, for your reserve or in a sinking fund, is already taken off.</p>
        <h2>The three figures below</h2>
        <p>They cover the months and years chosen in the <a href="#docs/toolBar">tool bar</a>.</p>
        <ul>
          <li><strong>Net Income</strong> is what came in, without your opening balance.</li>
          <li><strong>Fixed</strong> is spending in your fixed categories, such as rent.</li>
          <li><strong>Expenditures</strong> is all other spending.</li>
        </ul>
        <p>You decide in <a href="#docs/settingsCategories">Settings</a> which categories are fixed.</p>`,
    },
    {
      id: 'investments',
      title: 'Investment Portfolio',
      text: `
        <p>The portfolio shows what your brokerage accounts are worth, and what they have gained or lost.</p>
        <h2>Link a brokerage</h2>
        <p>Open Settings, then <a href="#docs/settingsServices">Connections</a>. Lumeto can only read the account: it never trades and never moves money.</p>
        <h2>When it is brought up to date</h2>
        <p>Lumeto does that by itself. Point at the sign beside the title to see when the next update is due.</p>`,
    },
    {
      id: 'restEasyReserve',
      title: 'Rava Devi',
      text: `
        <p>Rava Devi is your reserve: money put aside for emergencies and for plans, with the interest it has earned.</p>
        <h2>Put money aside, or take it out</h2>
        <p>Choose <strong>Rava Devi</strong> under <strong>Ledger</strong> in the tool bar, or press <kbd>Ctrl</kbd> <kbd>R</kbd>. Both stand in the ledger with the badge <strong>RE</strong>.</p>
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
        <p>Give it a name under <strong>Filter Presets</strong> and save it. Choose it there later and apply it.</p>`,
    },
    {
      id: 'notifications',
      title: 'Notifications',
      text: `
        <p>Everything that Lumeto has told you stays here, newest first, so that you can read it again.</p>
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
        <p><strong>Score breakdown</strong> shows how each area contributed. The sections below give the figures behind it.</p>`,
    },
    {
      id: 'recentChanges',
      title: 'Recent Changes',
      text: `
        <p>Recent Changes lists every change to your money, newest first: what was added, edited or deleted, and when.</p>
        <h2>Open the list</h2>
        <p>Click the clock in the tool bar, or press <kbd>Ctrl</kbd> <kbd>E</kbd>. <strong>Next</strong> leads to older changes.</p>`,
    },
  ],
};
