import type { Guide } from '../guide';

export const linkedBanks: Guide = {
  id: 'linkedBankWorkspace',
  title: 'Bank Activity',
  text: `
    <p>Here you reconcile your linked banks with your ledger: you decide about every payment that Lumeto can’t place by itself.</p>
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
      title: 'What the Review Asks',
      text: `
        <p>Open a payment to see what the bank says about it, and what Lumeto suggests.</p>
        <h2>What you can do</h2>
        <ul>
          <li><strong>Add to ledger</strong> records it with the details above the button. Change them first if they are wrong.</li>
          <li><strong>Link entry</strong> and <strong>Match payment</strong> say that both are the same money, so that it counts once.</li>
          <li><strong>Keep separate</strong> says that it only looks like another payment.</li>
          <li><strong>Ignore</strong> leaves it out. You can restore it from <strong>History</strong>.</li>
        </ul>
        <h2>Transfers to or from savings that aren’t linked</h2>
        <p>Press <strong>Ignore</strong>, and enter a deposit or a withdrawal in <a href="#docs/restEasyReserve">Rava Devi</a>. If your main account includes these savings, enter nothing.</p>
        <h2>Money sent to a linked brokerage, or back</h2>
        <p>Choose <strong>Already represented by</strong> your brokerage: it counts there, and once. <strong>Keep</strong> is for another payment that only has the same sum.</p>
        <h2>When the bank takes a payment back</h2>
        <p>Choose <strong>Keep</strong> if you did pay, or <strong>Remove from ledger</strong> if you didn’t.</p>
        <h2>The next payment to the same payee</h2>
        <p>Lumeto remembers your choices and uses them by itself. To change that, open Settings, then <a href="#docs/settingsServices">Connections</a>, press <strong>Manage</strong> beside the account and look at its <strong>Transaction mappings</strong>.</p>`,
    },
    {
      id: 'linkedBankEmptyState',
      title: 'Nothing to Review',
      text: `
        <p>Nothing here waits for you.</p>
        <h2>Pending payments</h2>
        <p>They enter your ledger once the bank has booked them. Those that Lumeto isn’t sure about, or that your bank has changed, appear by themselves.</p>`,
    },
    {
      id: 'linkedBankFetch',
      title: 'When News Can’t Be Read',
      text: `
        <p>If Bank Activity can’t be brought up to date, you see what was read last. Press <strong>Retry</strong> to ask again.</p>`,
    },
  ],
};
