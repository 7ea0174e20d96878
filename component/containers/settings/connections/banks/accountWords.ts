import type { BankAccount } from '#domain/banks';

function format(value: string | null | undefined, timeZone: string, options: Intl.DateTimeFormatOptions): string {
  const time = Date.parse(value ?? '');
  if (Number.isNaN(time)) return '';
  try {
    return new Intl.DateTimeFormat('en-GB', { ...options, timeZone }).format(time);
  } catch {
    return new Intl.DateTimeFormat('en-GB', { ...options, timeZone: 'UTC' }).format(time);
  }
}

const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

export function formatDateTime(value: string | null | undefined, timeZone = 'UTC'): string {
  return format(value, timeZone, { day: 'numeric', month: 'short', ...clock }) || 'Not yet';
}

export function formatDate(value: string | null | undefined, timeZone = 'UTC'): string {
  return format(value, timeZone, { day: 'numeric', month: 'long', year: 'numeric' }) || 'Unavailable';
}

export function formatNextSync({ autoSyncEnabled, connectionActive, nextSyncAt, timezone }: BankAccount): string {
  if (!autoSyncEnabled) return 'Automatic sync is off';
  if (!connectionActive) return 'Unavailable';
  return format(nextSyncAt, timezone || 'UTC', clock) || 'Being scheduled';
}

/** Accounts of one bank are told apart by their number. */
export function getAccountLabel({ accountId, institutionId, institutionName }: BankAccount, accounts: readonly BankAccount[]): string {
  const name = institutionName.trim();
  const siblings = accounts.filter((account) => account.institutionId === institutionId);
  if (siblings.length < 2) return name ? `${name} account` : 'Connected account';
  return `${name || 'Connected account'} ${siblings.findIndex((account) => account.accountId === accountId) + 1}`;
}
