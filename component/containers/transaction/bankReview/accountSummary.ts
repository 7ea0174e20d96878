import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { write } from '#core/elements/write';
import { html, optionMarkup } from '#core/markup';
import type { BankActivity } from './records/bankActivity';
import { accountBalance, accountName, syncHealth } from './records/recordWords';

/** Above the list: which account it is about, and how that stands. */
export function renderAccountSummary({ accounts, chosenAccounts, accountId }: BankActivity): void {
  write('bankSyncAccountEyebrow', accounts.length > 1 ? 'Accounts' : 'Account');
  write('bankSyncHealth', syncHealth(chosenAccounts));
  const balance = accountBalance(chosenAccounts);
  const words = html`<span class="bankSyncNoBalance">${typeof balance === 'string' ? balance : ''}</span>`;
  write(
    'bankSyncAccountBalance',
    typeof balance === 'string' ? words : html`<span class="currency">${balance.currency}</span>${balance.amount}`,
  );
  const select = document.getElementById('bankSyncAccountSelect') as CustomSelect | null;
  if (!select) return;
  const options = accounts.map((account) => ({ value: account.accountId, label: accountName(account, accounts) }));
  const markup = html`${[{ value: '', label: 'All Cards' }, ...options].map(optionMarkup)}`;
  if (select.dataset.written !== markup.text) {
    write('bankSyncAccountSelect', markup);
    select.dataset.written = markup.text;
    select.parseOptions();
  }
  select.value = accountId;
}

export function renderTabCounts(activity: BankActivity): void {
  write('bankSyncReviewTabCount', activity.count('needs_review'));
  write('bankSyncHistoryTabCount', activity.count('history'));
}
