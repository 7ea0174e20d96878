import { html, type Markup } from '#core/markup';
import type { NotificationEntry } from '#domain/notifications';

const time: Intl.DateTimeFormatOptions = {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hour12: false,
};

function localTime(createdAt: string): string {
  const date = new Date(createdAt);
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString('en-GB', time);
}

function entry({ id, createdAt, tone, eyebrow, title, message, destination }: NotificationEntry): Markup {
  return html`<li class="notificationEntry" data-entry="${id}" data-tone="${tone}">
    <div class="notificationEntryMeta">
      <span class="notificationTone">${tone}</span>
      <time datetime="${createdAt}">${localTime(createdAt)}</time>
    </div>
    ${eyebrow.toLowerCase() === tone ? null : html`<p class="notificationEntryEyebrow truncate">${eyebrow}</p>`}
    <h3 class="notificationEntryTitle">${title}</h3>
    <p class="notificationEntryMessage">${message}</p>
    ${destination && html`<button class="notificationEntryOpen" type="button" data-notification-id="${id}" aria-label="${destination === 'main-account' ? 'Correct Main Account' : 'Open'}: ${title}"></button>`}
  </li>`;
}

function groups(newEntries: readonly NotificationEntry[], olderEntries: readonly NotificationEntry[]): Markup {
  const newList = newEntries.length > 0 && html`<ol aria-label="Notifications">${newEntries.map(entry)}</ol>`;
  if (olderEntries.length === 0) return html`${newList || null}`;
  return html`${newList || null}
    <header class="notificationHistoryOlder">
      <h3 id="olderNotificationsTitle">Older Notifications</h3>
      <button id="clearOlderNotifications" class="link" type="button">Clear All</button>
    </header>
    <ol id="olderNotifications" aria-labelledby="olderNotificationsTitle">${olderEntries.map(entry)}</ol>`;
}

export const NotificationTemplates = { groups, entry };
