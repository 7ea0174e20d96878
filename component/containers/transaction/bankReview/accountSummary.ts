import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { write } from '#core/elements/write';
import { html, optionMarkup } from '#core/markup';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { countReview, RESERVE, type BankAccount } from '#domain/banks';
import { currencyOfRegion } from '#domain/currencies';
import type { BankActivity } from './records/bankActivity';
import { accountBalance, accountName, syncHealth } from './records/recordWords';

/** Above the list: which account it is about, and how that stands. */
export function renderAccountSummary(activity: BankActivity): void {
  const { accounts, chosenAccounts, accountId } = activity;
  renderCardNotice(activity);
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

/** Only then do its payments need nobody to say what they came to. */
function isInOwnCurrency({ balance }: BankAccount): boolean {
  const { CODE } = currencyOfRegion(UserState.REGION);
  return balance.balances.every(({ balanceAmount }) => balanceAmount.currency === CODE);
}

/** Whether there is a reserve, and no linked account that tells of it. */
export function isReserveUnlinked(accounts: readonly BankAccount[]): boolean {
  return Number(FinancialState.REST_EASY.TOTALS.reserve) > 0 && !accounts.some(({ configuredCard }) => configuredCard === RESERVE);
}

/** Nothing of it is added by itself, and something waits, or it may be the reserve's. The card that it had may have left the settings. */
export function findAccountWithoutCard({ accounts, chosenAccounts }: BankActivity): BankAccount | undefined {
  const cards = [...UserState.CARDS.DEBIT, ...UserState.CARDS.CREDIT, RESERVE];
  const lacksCard = (each: BankAccount) => each.connectionActive && !cards.includes(each.configuredCard ?? '') && isInOwnCurrency(each);
  const mayBeReserve = isReserveUnlinked(accounts);
  return chosenAccounts.find((each) => lacksCard(each) && (mayBeReserve || countReview([each]) > 0));
}

/** Only the settings have an account's card. */
function renderCardNotice(activity: BankActivity): void {
  const { accounts, filter } = activity;
  const account = findAccountWithoutCard(activity);
  const notice = document.getElementById('bankCardNotice');
  if (notice) notice.hidden = !account || filter === 'history';
  if (!account) return;
  const name = accountName(account, accounts);
  write(
    'bankCardNoticeText',
    `Choose the card of ${name}, or ${RESERVE} if your reserve is there. Then its payments are added by themselves.`,
  );
}

export function renderTabCounts(activity: BankActivity): void {
  write('bankSyncReviewTabCount', activity.count('needs_review'));
  write('bankSyncHistoryTabCount', activity.count('history'));
}
