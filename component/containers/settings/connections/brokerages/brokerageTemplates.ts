import { html, type Markup } from '#core/markup';
import type { BrokerageConnection, CapitalAccount } from '#domain/brokerages';
import { connectionIcon } from '../connectionIcon';

/** The user's own day: that of UTC would be tomorrow on an American evening. */
export function connectedDate(value: string | null | undefined): string {
  const time = new Date(value?.trim() || NaN);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric' });
}

/** What the account's button says. Nothing is verified while something waits. */
function actionOf({ confirmationRequired, ready, source, reviewRequired }: CapitalAccount, isUpToDate: boolean): string {
  if (reviewRequired) return 'Review in Bank Activity';
  if (!ready) return 'Verifying';
  if (confirmationRequired) return 'Confirm amount';
  return source === 'history' && isUpToDate ? 'Verified automatically' : 'Correct amount';
}

export function capitalAccount(account: CapitalAccount, isUpToDate: boolean): Markup {
  const { accountId, label, confirmationRequired, currency, appliedAmount, ready, reviewRequired } = account;
  const leadsTo = reviewRequired ? 'settingsActivityReview' : 'settingsCapitalEdit';
  return html`<div class="capitalAccount"><div class="accountSetting"><span class="truncate">${label || 'Brokerage account'}</span>
<button class="control ${leadsTo}" type="button" data-account-id="${accountId}"${ready ? '' : ' disabled'}>${actionOf(account, isUpToDate)}</button></div>
<p class="caption">Invested + cash</p>
<p class="caption${confirmationRequired ? ' isWanted' : ''}">${
    confirmationRequired ? 'Confirmation needed' : `Deducted from Main: ${currency} ${appliedAmount || '0'}`
  }</p></div>`;
}

export function brokerageConnection(connection: BrokerageConnection, accounts: readonly CapitalAccount[], isOpen: boolean): Markup {
  const { id, brokerageName, brokerageLogoUrl, connectedAt } = connection;
  const name = brokerageName || 'Brokerage connection';
  const needsAttention = connection.disabled || connection.state === 'attention';
  return html`<article class="serviceConnectionCard" data-settings-connection-key="brokerage:${id}" aria-label="${name}" data-state="${needsAttention ? 'attention' : 'connected'}">
<div class="serviceConnectionRow">${connectionIcon(brokerageLogoUrl, name)}
<div class="serviceConnectionMeta"><p><b class="truncate">${name}</b>
<span class="serviceConnectionStatus ${needsAttention ? 'serviceConnectionStatusAttention' : 'isSilent'}">${needsAttention ? 'Needs Attention' : 'Connected'}</span></p>
<p class="caption">Read-only brokerage connection.</p>
<p class="caption">Connected on ${connectedDate(connectedAt) || 'Unavailable'}</p></div>
<div class="serviceConnectionActions">
${needsAttention ? html`<button class="control snaptradeReconnect" type="button" data-connection-id="${id}">Reconnect</button>` : null}
<button class="control snaptradeConnectionManage" type="button" aria-expanded="${isOpen}" data-connection-id="${id}" data-snaptrade_manage_button="${id}">${isOpen ? 'Done' : 'Manage'}</button>
</div></div>
<div class="bankSyncAccountSettings${isOpen ? ' is-open' : ''}" data-snaptrade_settings="${id}"${isOpen ? '' : ' inert'}><div>
<div data-snaptrade-capital-accounts="${id}" aria-live="polite">${accounts.map((account) => capitalAccount(account, !needsAttention))}</div>
<div class="accountSetting"><span>Connection</span><button class="control snaptradeDisconnect" type="button" data-connection-id="${id}">Disconnect</button></div>
</div></div></article>`;
}
