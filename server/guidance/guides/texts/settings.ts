import type { Guide } from '../guide';

export const settings: Guide = {
  id: 'settingsWorkspace',
  title: 'Settings',
  text: `
    <p>Settings hold everything about your account, your cards and how Lumeto looks.</p>
    <h2>Open and save</h2>
    <p>Click the cog in the tool bar, or press <kbd>Ctrl</kbd> <kbd>O</kbd>. When something waits to be saved, <strong>Save changes</strong> appears.</p>`,
  topics: [
    {
      id: 'settingsAccount',
      title: 'Account',
      text: `
        <p>Change your profile: your name, your email address, your password and your usual region, and choose what Lumeto tells you about.</p>
        <h2>Change your email</h2>
        <p>Enter the new one and press <strong>Verify</strong>. Enter the code that you get, then save your changes.</p>
        <h2>Change your password</h2>
        <p>Enter the current one, then the new one twice. It needs at least 8 characters, with a capital letter and a number.</p>
        <p>If you forgot it, choose <strong>Forgot Password</strong> on the sign-in page: you get a code to reset it. <strong>Trust This Device</strong> there spares you the next logins on this computer.</p>
        <h2>Region and currency</h2>
        <p>It follows from your region, which is the country you live in: pounds in the United Kingdom, euros in Germany, dollars in the United States. Another region changes the currency sign of every amount, never the number: nothing in your ledger is converted at an exchange rate. Lumeto asks you first.</p>
        <h2>Email notifications</h2>
        <p>Turn off the emails that you don’t want. <strong>Transaction Emails</strong> tell of new payments at your linked banks, and <strong>Monthly Report Emails</strong> of a new report.</p>
        <h2>Delete your account</h2>
        <p>This removes your ledger, your plans and your linked accounts for good. Lumeto asks for your password first.</p>`,
    },
    {
      id: 'settingsFinance',
      title: 'Finance',
      text: `
        <p>These are your debit and credit cards. You choose one of them with every payment.</p>
        <h2>Add a card</h2>
        <p>Choose whether it is a credit or a debit card, enter the bank’s name, and press <strong>Add Bank Account</strong>.</p>
        <h2>Delete a card</h2>
        <p>Point at it and click the bin. Its payments keep its name, and if you still owe something on it, Lumeto asks first.</p>
        <h2>Rename a card</h2>
        <ol>
          <li>Add a card with the new name and press <strong>Save</strong>.</li>
          <li>Give it all payments of the old one with <a href="#docs/bulkEdit">Bulk Edit</a>: first <strong>Spending</strong> of any region, then, for a credit card, <strong>Credit Repayments</strong>. What you owe goes along with these.</li>
          <li>If its bank is linked, choose the new card under <a href="#docs/settingsServices">Connections</a>.</li>
          <li>Delete the old card.</li>
        </ol>`,
    },
    {
      id: 'settingsServices',
      title: 'Connections',
      text: `
        <p>Link your banks and brokerages here. Lumeto can only read them: it never moves money.</p>
        <h2>Link a bank</h2>
        <ol>
          <li>Choose your bank and press <strong>Connect Bank</strong>.</li>
          <li>Approve the request on your bank’s page, then return to Lumeto.</li>
          <li>Press <strong>Manage</strong> beside the account and choose the <strong>Lumeto card</strong> that it belongs to, or <strong>Rava Devi</strong> if your reserve is there.</li>
        </ol>
        <p>If you have entered payments yourself until then, Lumeto asks what to do with those that are missing.</p>
        <p>To add an account of a bank that is linked already, disconnect the bank and link it again with all its accounts.</p>
        <p>Your own bank is listed once Lumeto has keys for it, and its README says how to get them. Until then there are practice banks, whose payments are made up.</p>
        <h2>Choose what is imported</h2>
        <p><strong>Automatic sync</strong> asks the bank for news by itself. <strong>Automatic import</strong> also adds what is clear to your ledger; the rest waits in <a href="#docs/linkedBankWorkspace">Bank Activity</a>.</p>
        <h2>When a bank isn’t syncing</h2>
        <p>The lines below its name say when it was read last, and why there is nothing new.</p>
        <h2>When access has expired</h2>
        <p>Banks share your data for a limited time. Then press <strong>Reconnect</strong> and give your consent again. <strong>Recover missed days</strong> brings what was paid in between.</p>
        <h2>Disconnect a bank</h2>
        <p>Press <strong>Manage</strong>, then <strong>Disconnect</strong>. This ends all accounts at that bank. Your ledger stays as it is; payments that still wait for your review are lost, unless you link the bank again soon. What <a href="#docs/restEasyReserve">Rava Devi</a> took over from savings there returns to your main account, unless your opening balance held it.</p>
        <p>An account with <strong>Transaction mappings</strong> stays listed until you delete them.</p>`,
    },
    {
      id: 'settingsCategories',
      title: 'Categories',
      text: `
        <p>Categories sort your payments. Each one for spending belongs to a group, which your figures and reports use.</p>
        <h2>The three groups</h2>
        <ul>
          <li><strong>Flexible</strong>: what changes from day to day, such as groceries.</li>
          <li><strong>Fixed</strong>: what comes back regularly, such as rent, utilities and council tax.</li>
          <li><strong>Irregular</strong>: what comes now and then, such as gifts and repairs.</li>
        </ul>
        <h2>Add a category, move it or delete it</h2>
        <p>Choose its group below the lists, type its name and press <strong>Add Category</strong>. Drag a category to move it to another group. If you delete one, payments that have it keep it.</p>
        <h2>Rename a category</h2>
        <p>Add it under its new name and give it the payments of the old one with <a href="#docs/bulkEdit">Bulk Edit</a>. Then choose it in the settings of your budgets, too: they count nothing of it until you do.</p>
        <h2>Categories for income</h2>
        <p>Choose <strong>Income</strong> at the top to see them.</p>`,
    },
    {
      id: 'settingsInterface',
      title: 'Interface',
      text: `
        <p>Choose light mode, dark mode, or the appearance of your computer, and what Lumeto shows.</p>
        <h2>Change the theme</h2>
        <p>Choose one under <strong>Appearance</strong>.</p>
        <h2>Turn off a panel</h2>
        <p>Switch off whatever you don’t use, from budgets to tooltips.</p>`,
    },
    {
      id: 'settingsShortcuts',
      title: 'Keyboard Shortcuts',
      text: `
        <p>Most of Lumeto can be reached from the keyboard. Hold <kbd>Ctrl</kbd>, on a Mac <kbd>Command</kbd>, and press the other keys of the shortcut.</p>
        <h2>Add something</h2>
        <ul>
          <li><kbd>Ctrl</kbd> <kbd>T</kbd>: spending</li>
          <li><kbd>Ctrl</kbd> <kbd>I</kbd>: income</li>
          <li><kbd>Ctrl</kbd> <kbd>U</kbd>: a credit card repayment</li>
          <li><kbd>Ctrl</kbd> <kbd>G</kbd>: a loan repayment</li>
          <li><kbd>Ctrl</kbd> <kbd>R</kbd>: money for your reserve</li>
        </ul>
        <h2>Find something</h2>
        <ul>
          <li><kbd>Ctrl</kbd> <kbd>F</kbd>: search</li>
          <li><kbd>Ctrl</kbd> <kbd>Shift</kbd> <kbd>F</kbd>: filters</li>
          <li><kbd>Ctrl</kbd> and <kbd>1</kbd> to <kbd>12</kbd>: a month, and <kbd>0</kbd> for all of them</li>
        </ul>
        <h2>See them all</h2>
        <p>Open Settings, then <strong>Shortcuts</strong>. The list holds those for planning, too, and names only keys that work in your workspace.</p>`,
    },
    {
      id: 'helpCentre',
      title: 'Help Centre',
      text: `
        <p>If these guides don’t answer your question, contact support: <strong>Open Mailer</strong> begins a message.</p>
        <h2>Be shown around</h2>
        <p>Choose a <a href="#docs/productTour">tour</a> of all of Lumeto, or of one part of it.</p>`,
    },
    {
      id: 'bugReport',
      title: 'Report a Bug',
      text: `
        <p>Tell us about an error, a crash or another problem: what went wrong, and what you did before it happened.</p>
        <h2>Try this first</h2>
        <p>Save what you have begun, then right-click anywhere and choose <strong>Reload App</strong>.</p>
        <h2>What is sent</h2>
        <p>Your title and description are sent as you type them, so leave out names and amounts. Lumeto adds technical details that help us find the cause, without exact amounts.</p>`,
    },
    {
      id: 'settingsReview',
      title: 'Review Lumeto',
      text: `
        <p>Rate Lumeto with one to five stars and say what you think of it. You can change your review at any time.</p>
        <h2>Who can read it</h2>
        <p>Your review may stand on our website, under the name “Lumeto member”. Leave out everything personal.</p>`,
    },
    {
      id: 'changelog',
      title: 'What’s New',
      text: `
        <p>See the new features of each version of Lumeto. Click the version number in Settings to open it.</p>`,
    },
  ],
};
