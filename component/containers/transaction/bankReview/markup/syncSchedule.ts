import { html, type Markup } from '#core/markup';
import type { BankAccount } from '#domain/banks';

interface NextSync {
  /** A time of day, or why there is none. */
  label: string;
  dateTime: string;
}

function timeOfDay(moment: Date, timeZone: string): string {
  const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  try {
    return new Intl.DateTimeFormat('en-GB', { ...clock, timeZone: timeZone || 'UTC' }).format(moment);
  } catch {
    return new Intl.DateTimeFormat('en-GB', { ...clock, timeZone: 'UTC' }).format(moment);
  }
}

function nextSync({ connectionActive, autoSyncEnabled, nextSyncAt, timezone }: BankAccount): NextSync {
  const say = (label: string) => ({ label, dateTime: '' });
  if (connectionActive === false) return say('Reconnect to sync');
  if (autoSyncEnabled === false) return say('Automatic sync is off');
  if (nextSyncAt === null) return say('Syncing is not available');
  const moment = new Date(nextSyncAt ?? '');
  if (Number.isNaN(moment.getTime())) return say('Being scheduled');
  return { label: timeOfDay(moment, timezone), dateTime: moment.toISOString() };
}

/** When each account is read next. */
export function syncSchedule(accounts: readonly BankAccount[], nameOf: (account: BankAccount) => string): Markup | null {
  if (accounts.length === 0) return null;
  const entries = accounts.map((account) => {
    const { label, dateTime } = nextSync(account);
    const time = dateTime ? html`<time datetime="${dateTime}">${label}</time>` : html`<span>${label}</span>`;
    return html`<li><b>${account.configuredCard?.trim() || nameOf(account)}</b> ${time}</li>`;
  });
  return html`<aside class="bankReviewSyncSchedule" aria-label="Upcoming bank syncs"><span class="bankReviewSyncScheduleLabel">Next sync</span><ul>${entries}</ul></aside>`;
}
