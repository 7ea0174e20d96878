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
        <p>Change your name, your e-mail address, your password and your usual region, and choose what Lumeto tells you about.</p>
        <h2>Change your password</h2>
        <p>Enter the current one, then the new one twice. It needs at least 8 characters, with a capital letter and a number.</p>
        <h2>Delete your account</h2>
        <p>This removes your ledger, your plans and your linked accounts for good. Lumeto asks for your password first.</p>`,
    },
    {
      id: 'settingsFinance',
      title: 'Finance',
      text: `
        <p>These are your debit and credit cards. You choose one of them with every payment.</p>
        <h2>Add a card</h2>
        <p>Choose whether it is a credit or a debit card, enter the bank’s name, and press <strong>Add Bank Account</strong>.</p>`,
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
        </ol>
        <h2>Choose what is imported</h2>
        <p><strong>Automatic sync</strong> asks the bank for news by itself. <strong>Automatic import</strong> also adds what is clear to your ledger; the rest waits in <a href="#docs/linkedBankWorkspace">Bank Activity</a>.</p>`,
    },
    {
      id: 'settingsCategories',
      title: 'Categories',
      text: `
        <p>Categories sort your payments. Each one for spending belongs to a group, which your figures and reports use.</p>
        <h2>The three groups</h2>
        <ul>
          <li><strong>Flexible</strong>: what changes from day to day, such as groceries.</li>
          <li><strong>Fixed</strong>: what comes back regularly, such as rent.</li>
          <li><strong>Irregular</strong>: what comes now and then, such as gifts and repairs.</li>
        </ul>`,
    },
    {
      id: 'settingsInterface',
      title: 'Interface',
      text: `
        <p>Choose a light or dark look, or let Lumeto follow your computer. Switch off whatever you don’t use.</p>`,
    },
    {
      id: 'helpCentre',
      title: 'Help Centre',
      text: `
        <p>If these guides don’t answer your question, write to us: <strong>Open Mailer</strong> begins a message to our support.</p>
        <h2>Be shown around</h2>
        <p>Choose a <a href="#docs/productTour">tour</a> of all of Lumeto, or of one part of it.</p>`,
    },
    {
      id: 'bugReport',
      title: 'Report a Bug',
      text: `
        <p>Tell us what went wrong, and what you did before it happened.</p>
        <h2>What is sent</h2>
        <p>Your title and description are sent as you type them, so leave out names and amounts. Lumeto adds technical details that help us find the cause, without exact amounts.</p>`,
    },
    {
      id: 'changelog',
      title: 'What’s New',
      text: `
        <p>See what has changed in each version of Lumeto. Click the version number in Settings to open it.</p>`,
    },
  ],
};
