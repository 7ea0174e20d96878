import { html, optionMarkup, type Markup } from '#core/markup';
import type { BankAccount, BankConnection, BankRecovery } from '#domain/banks';
import { connectionIcon } from '../connectionIcon';

/** An account with everything about it in words. */
export interface ShownAccount extends BankAccount {
  accountLabel: string;
  logo: string;
  /** Of its connection, for requests about that. */
  bank: string;
  /** Empty once the bank is disconnected: only the account's mappings are left. */
  connectionId: string;
  name: string;
  lastSyncedLabel: string;
  connectionEndsLabel: string;
  nextSyncLabel: string;
  recovery?: BankRecovery;
  isOpen: boolean;
}

interface Row {
  logo: string;
  name: string;
  note: string;
  /** Why there is nothing new. */
  trouble?: string | undefined;
  /** For screen readers only where the note says it already. */
  status: Markup;
  actions: Markup;
}

export const accountKey = (accountId: string): string => `bank-account:${accountId}`;
const keyOf = ({ connectionId, bank, name }: BankConnection): string => `bank:${connectionId || bank || name || ''}`;

function row({ logo, name, note, trouble, status, actions }: Row): Markup {
  return html`<div class="serviceConnectionRow">${connectionIcon(logo, name)}
<div class="serviceConnectionMeta"><p><b class="truncate">${name}</b>${status}</p><p class="caption">${note}</p>${trouble ? html`<p class="caption">${trouble}</p>` : ''}</div>
<div class="serviceConnectionActions">${actions}</div></div>`;
}

function connectionData({ bank = '', connectionId = '', name = '' }: Partial<BankConnection>): Markup {
  return html`data-bank="${bank}" data-connection-id="${connectionId}" data-name="${name}"`;
}

export function bankConnections(logo: string, connection: BankConnection): Markup {
  const { name = 'Connected bank' } = connection;
  return html`<article class="serviceConnectionCard" data-settings-connection-key="${keyOf(connection)}" aria-label="${name}">${row({
    logo,
    name,
    note: 'Open banking link is active and syncing.',
    status: html`<span class="serviceConnectionStatus isSilent">Connected</span>`,
    actions: html`<button class="control revokeConnection revokeBankConnection" type="button" ${connectionData(connection)}>Revoke</button>`,
  })}</article>`;
}

export function pendingConnections(logo: string, connection: BankConnection): Markup {
  const { name = 'Bank', link = '', copyLink = link } = connection;
  return html`<article class="serviceConnectionCard" data-settings-connection-key="${keyOf(connection)}" aria-label="${name}">${row({
    logo,
    name,
    note: 'Awaiting approval from the secure bank handoff.',
    status: html`<span class="serviceConnectionStatus serviceConnectionStatusPending">Pending</span>`,
    actions: html`<button class="control copyPendingConnection" type="button" data-link="${copyLink}">Copy Link</button>
<button class="control cancelPendingConnection" type="button" ${connectionData(connection)}>Cancel</button>`,
  })}</article>`;
}

export function attentionConnections(logo: string, connection: BankConnection): Markup {
  const { name = 'Bank', status, renewalPending } = connection;
  const isExpired = status === 'expired';
  return html`<article class="serviceConnectionCard" data-settings-connection-key="${keyOf(connection)}" aria-label="${name}">${row({
    logo,
    name,
    note: isExpired ? 'Connection expired. Reconnect bank to continue syncing.' : 'Reconnect this bank to start syncing again.',
    status: html`<span class="serviceConnectionStatus serviceConnectionStatusAttention">${
      renewalPending ? 'Renewal pending' : isExpired ? 'Access expired' : 'Reconnect required'
    }</span>`,
    actions: html`<button class="control reconnectConnection" type="button" ${connectionData(connection)}${renewalPending ? ' disabled' : ''}>Reconnect</button>
<button class="control revokeConnection revokeBankConnection" type="button" ${connectionData(connection)}>Remove</button>`,
  })}</article>`;
}

function cardMarkup(card: string | null): Markup {
  if (!card) return html`<p class="bankSyncCard caption">Select a card before automatic spending imports</p>`;
  return html`<div class="bankSyncCard"><span class="caption">Lumeto card</span><span class="truncate">${card}</span></div>`;
}

/** Leads back to a choice that was put off. */
function recoverButton(connectionId: string): Markup {
  return html`<button class="control recoverBankActivity" type="button" data-connection-id="${connectionId}">Recover missed days</button>`;
}

function disconnectSetting(connection: Partial<BankConnection>): Markup {
  return html`<div class="accountSetting"><span>Connection</span><button class="control revokeConnection revokeBankConnection" type="button" ${connectionData(connection)}>Disconnect</button></div>`;
}

/** One synced account: a row, and below it what can be chosen for it. */
export function bankSyncAccount(account: ShownAccount, cards: readonly string[]): Markup {
  const { accountId, accountLabel, configuredCard, recovery, connectionId, isOpen } = account;
  const isInactive = account.connectionActive === false;
  const status = isInactive ? 'Reconnect required' : 'Connected';
  const off = isInactive ? ' disabled' : '';
  const { timeZone: own } = Intl.DateTimeFormat().resolvedOptions();
  const zones = [...new Set([account.timezone, own, 'Europe/London', 'UTC'])].filter(Boolean);
  const trouble = isInactive ? undefined : account.latestSync?.trouble;
  return html`<article class="serviceConnectionCard bankSyncAccountCard" data-settings-connection-key="${accountKey(accountId)}"
aria-label="${accountLabel}">${row({
    logo: account.logo,
    name: accountLabel,
    // Once it is disconnected, nobody knows any more when that was.
    note: isInactive && !account.quotas?.transactions?.lastSuccessAt ? status : `${status} · Last synced ${account.lastSyncedLabel}`,
    trouble,
    status: html`<span class="serviceConnectionStatus isSilent">${status}</span>`,
    actions: html`${recovery ? recoverButton(connectionId) : cardMarkup(configuredCard)}
<button class="control bankSyncAccountManage" type="button" aria-expanded="${isOpen}" data-bank_sync_account="${accountId}" data-bank_sync_manage_button="${accountId}">${isOpen ? 'Done' : 'Manage'}</button>`,
  })}
<div class="bankSyncAccountSettings${isOpen ? ' is-open' : ''}" data-bank_sync_settings="${accountId}"${isOpen ? '' : ' inert'}><div>
${account.accountName ? html`<div class="accountSetting"><span>Account</span><span>${account.accountName}</span></div>` : ''}
<div class="accountSetting"><span>Lumeto card</span><custom-select class="control" aria-label="Lumeto card of ${accountLabel}" data-bank_sync_card="${accountId}" value="${configuredCard ?? 'none'}"${off}>
${optionMarkup({ value: 'none', label: 'No card selected', selected: !configuredCard })}
${cards.map((card) => optionMarkup({ value: card, label: card, selected: card === configuredCard }))}</custom-select></div>
${configuredCard || isInactive ? '' : html`<p class="caption">A new card? Add it under Finance first, and save.</p>`}
<label class="accountSetting">Automatic sync<input class="switch" type="checkbox" role="switch" data-bank_sync_auto_sync="${accountId}"${account.autoSyncEnabled ? ' checked' : ''}${off}></label>
<label class="accountSetting">Automatic import<input class="switch" type="checkbox" role="switch" data-bank_sync_auto_import="${accountId}"${account.autoImportEnabled ? ' checked' : ''}${off}></label>
<div class="accountSetting"><span>Timezone</span><custom-select class="control" aria-label="Timezone of ${accountLabel}" data-bank_sync_timezone="${accountId}" value="${account.timezone}"${off}>
${zones.map((zone) => optionMarkup({ value: zone, label: zone, selected: zone === account.timezone }))}</custom-select></div>
<div class="accountSetting"><span>Next sync</span><span>${account.nextSyncLabel}</span></div>
<div class="accountSetting"><span>Connection ends</span><span>${account.connectionEndsLabel}</span></div>
<div class="accountSetting"><span>Transaction mappings</span><button class="control bankSyncMappings" type="button" aria-label="View transaction mappings of ${accountLabel}" data-bank_sync_account="${accountId}">View</button></div>
${connectionId ? disconnectSetting({ bank: account.bank, connectionId, name: account.name }) : ''}
</div></div></article>`;
}
