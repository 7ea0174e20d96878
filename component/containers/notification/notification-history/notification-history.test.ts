import { afterEach, beforeEach, expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import type { NotificationEntry, NotificationHistoryState } from '../notificationRecords';
import { NotificationHistory } from './notification-history';
import page from './notification-history.html?raw';

let container: NotificationHistory;
let state: NotificationHistoryState;
let removeVisibility: () => void;

const element = (id: string) => document.getElementById(id)!;
const titles = (selector: string) => [...document.querySelectorAll(`${selector} h3`)].map((title) => title.textContent);
const newTitles = () => titles('ol[aria-label]');
const olderTitles = () => titles('ol[aria-labelledby]');

function entry(title: string, fields: Partial<NotificationEntry> = {}): NotificationEntry {
  return { id: title, createdAt: '2025-01-05T14:03:09', tone: 'info', eyebrow: 'info', title, message: 'a\nb', unread: false, sourceKey: '', destination: '', ...fields };
}

function publish(change: Partial<NotificationHistoryState>) {
  state = { ...state, ...change };
  EventBus.set('Notification:HistoryChanged', state);
}

beforeEach(() => {
  document.body.innerHTML = `<button id="openNotifications"></button><main></main>${page}`;
  state = { entries: [], unreadCount: 0, open: false, nextCursor: '', loading: true, historyLoaded: false, syncError: '', clearing: false };
  publish({});
  container = new NotificationHistory(document.body);
  container.onInit();
  // The store marks everything read as soon as the panel opens.
  removeVisibility = EventBus.subscribe('Notification:HistoryVisibility', (open) => {
    if (open) publish({ entries: state.entries.map((one) => ({ ...one, unread: false })) });
  });
});

afterEach(() => {
  container.onDestroy();
  removeVisibility();
});

test('what was new when the panel opened stays new until it closes', () => {
  publish({ historyLoaded: true, loading: false, entries: [entry('c', { unread: true }), entry('b'), entry('a')] });
  expect([newTitles(), olderTitles(), element('notificationHistoryTitle').textContent]).toEqual([['c'], ['b', 'a'], '3 notifications']);
  EventBus.emit('Notification:OpenHistory');
  publish({ entries: [entry('d', { unread: true }), ...state.entries] });
  expect([newTitles(), olderTitles()]).toEqual([['d', 'c'], ['b', 'a']]);
  EventBus.emit('Notification:CloseHistory');
  publish({ entries: state.entries.map((one) => ({ ...one, unread: false })) });
  expect(olderTitles()).toHaveLength(4);
});

test('loading, failed and empty each have their own words', () => {
  const shown = () => ['notificationHistoryStatus', 'retryNotificationHistory', 'notificationHistoryEmpty'].map((id) => !element(id).hidden);
  expect([shown(), element('notificationHistoryStatusMessage').textContent]).toEqual([[true, false, false], 'Loading notifications…']);
  publish({ loading: false, syncError: 'Could not sync.' });
  expect([shown(), element('notificationHistoryStatusMessage').textContent]).toEqual([[true, true, false], 'Could not sync.']);
  publish({ syncError: '', historyLoaded: true });
  expect(shown()).toEqual([false, false, true]);
});

test('entries show what they say, never run it', () => {
  publish({ entries: [entry('<img src=x>', { eyebrow: 'Bank', destination: 'connections' })] });
  const item = document.querySelector('#notificationHistoryEntries li')!;
  expect([item.querySelector('img'), item.querySelector('time')?.textContent]).toEqual([null, '5 Jan 2025, 14:03:09']);
  expect(item.querySelector('button')?.getAttribute('aria-label')).toBe('Open: <img src=x>');
});

test('a click elsewhere and Escape close the panel; only the key takes the focus back', () => {
  const panel = element('notificationHistory');
  EventBus.emit('Notification:ToggleHistory');
  expect([panel.inert, document.activeElement?.id]).toEqual([false, 'closeNotificationHistory']);
  element('openNotifications').click();
  panel.click();
  expect(panel.inert).toBe(false);
  document.querySelector('main')!.click();
  expect(document.activeElement?.id).not.toBe('openNotifications');
  expect(panel.inert).toBe(true);

  EventBus.emit('Notification:ToggleHistory');
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect([panel.inert, document.activeElement?.id]).toEqual([true, 'openNotifications']);
});
