import type { Guide } from '../guide';

export const linkedBanks: Guide = {
  id: 'linkedBankWorkspace',
  title: 'Bank Activity',
  text: `
    <p>Bank Activity shows what your linked banks report. You decide here about every payment that Lumeto can’t place by itself.</p>
    <h2>Open it</h2>
    <p>Choose <strong>Bank activity</strong> under <strong>Reconciliation</strong> above the ledger, or press <kbd>Ctrl</kbd> <kbd>Shift</kbd> <kbd>G</kbd>. To link a bank, open Settings, then <a href="#docs/settingsServices">Connections</a>.</p>`,
  topics: [
    {
      id: 'linkedBankControls',
      title: 'Account and Balance',
      text: `
        <p>Choose one account to see its balance and its payments, or all cards together.</p>
        <h2>Why a balance can differ</h2>
        <p>Banks report different things: one counts the credit you may still use, another what you owe. Choose a single account to see what its bank says.</p>`,
    },
    {
      id: 'linkedBankSyncWindow',
      title: 'Needs Review and History',
      text: `
        <p><strong>Needs Review</strong> holds the payments that wait for you, <strong>History</strong> those that are settled. Look there to see what became of a payment, or to restore one that you ignored.</p>`,
    },
    {
      id: 'linkedBankResults',
      title: 'Review a Payment',
      text: `
        <p>Open a payment to see what the bank says about it, and what Lumeto suggests.</p>
        <h2>What you can do</h2>
        <ul>
          <li><strong>Add to ledger</strong> records it with the details above the button. Change them first if they are wrong.</li>
          <li><strong>Match payment</strong> links it to an entry that you have already, so that it counts once.</li>
          <li><strong>Keep separate</strong> says that it only looks like another payment.</li>
          <li><strong>Ignore transaction</strong> leaves it out. You can restore it from <strong>History</strong>.</li>
        </ul>`,
    },
    {
      id: 'linkedBankEmptyState',
      title: 'Nothing to Review',
      text: `
        <p>Nothing here waits for you. Payments that Lumeto isn’t sure about, or that your bank has changed, appear by themselves.</p>`,
    },
    {
      id: 'linkedBankFetch',
      title: 'When News Can’t Be Read',
      text: `
        <p>If Bank Activity can’t be brought up to date, you see what was read last. Press <strong>Retry</strong> to ask again.</p>`,
    },
  ],
};
