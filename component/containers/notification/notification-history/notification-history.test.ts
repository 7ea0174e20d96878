import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { nextFrame } from '#core/motion/motion';
import type { NotificationEntry } from '#domain/notifications';
import type { NotificationHistoryState } from '../notificationRecords';
import { NotificationHistory } from './notification-history';
import page from './notification-history.html?raw';
import { NotificationTemplates } from './notificationTemplates';

let container: NotificationHistory;
let state: NotificationHistoryState;
let removeVisibility: () => void;

const element = (id: string) => document.getElementById(id)!;
const titles = (selector: string) => [...document.querySelectorAll(`${selector} h3`)].map((title) => title.textContent);
const newTitles = () => titles('ol[aria-label]');
const olderTitles = () => titles('ol[aria-labelledby]');

function entry(title: string, fields: Partial<NotificationEntry> = {}): NotificationEntry {
  return {
    id: title,
    createdAt: '2025-01-05T14:03:09',
    tone: 'info',
    eyebrow: 'info',
    title,
    message: 'a\nb',
    unread: false,
    sourceKey: '',
    destination: '',
    ...fields,
  };
}

/** The panel follows within a frame. */
function publish(change: Partial<NotificationHistoryState>): Promise<void> {
  state = { ...state, ...change };
  EventBus.set('Notification:HistoryChanged', state);
  return nextFrame();
}

beforeEach(async () => {
  document.body.innerHTML = `<button id="openNotifications"></button><main></main>${page}`;
  state = { entries: [], unreadCount: 0, open: false, nextCursor: '', loading: true, historyLoaded: false, syncError: '', clearing: false };
  container = new NotificationHistory(document.body);
  container.onInit();
  await publish({});
  // The store marks everything read as soon as the panel opens.
  removeVisibility = EventBus.subscribe('Notification:HistoryVisibility', (open) => {
    if (open) void publish({ entries: state.entries.map((one) => ({ ...one, unread: false })) });
  });
});

afterEach(() => {
  container.onDestroy();
  removeVisibility();
});

test('what was new when the panel opened stays new until it closes', async () => {
  await publish({ historyLoaded: true, loading: false, entries: [entry('c', { unread: true }), entry('b'), entry('a')] });
  expect([newTitles(), olderTitles(), element('notificationHistoryTitle').textContent]).toEqual([['c'], ['b', 'a'], '3 notifications']);
  EventBus.emit('Notification:OpenHistory');
  await publish({ entries: [entry('d', { unread: true }), ...state.entries] });
  expect([newTitles(), olderTitles()]).toEqual([
    ['d', 'c'],
    ['b', 'a'],
  ]);
  EventBus.emit('Notification:CloseHistory');
  await publish({ entries: state.entries.map((one) => ({ ...one, unread: false })) });
  expect(olderTitles()).toHaveLength(4);
});

test('a burst of notifications is drawn once, and before anyone sees the list', () => {
  const groups = vi.spyOn(NotificationTemplates, 'groups');
  for (let count = 1; count <= 200; count += 1)
    void publish({ historyLoaded: true, loading: false, entries: [entry(`n${count}`, { unread: true }), ...state.entries] });
  EventBus.emit('Notification:OpenHistory');
  expect([newTitles().length, groups.mock.calls.length]).toEqual([200, 1]);
  groups.mockRestore();
});

test('loading, failed and empty each have their own words', async () => {
  const shown = () =>
    ['notificationHistoryStatus', 'retryNotificationHistory', 'notificationHistoryEmpty'].map((id) => !element(id).hidden);
  expect([shown(), element('notificationHistoryStatusMessage').textContent]).toEqual([[true, false, false], 'Loading notifications…']);
  await publish({ loading: false, syncError: 'Could not sync.' });
  expect([shown(), element('notificationHistoryStatusMessage').textContent]).toEqual([[true, true, false], 'Could not sync.']);
  await publish({ syncError: '', historyLoaded: true });
  expect(shown()).toEqual([false, false, true]);
});

test('entries show what they say, never run it', async () => {
  await publish({ entries: [entry('<img src=x>', { eyebrow: 'Bank', destination: 'connections' })] });
  const item = document.querySelector('#notificationHistoryEntries li')!;
  expect([item.querySelector('img'), item.querySelector('time')?.textContent]).toEqual([null, '5 Jan 2025, 14:03:09']);
  expect(item.querySelector('button')?.getAttribute('aria-label')).toBe('Open: <img src=x>');
});

test('the focus stays in the panel when its button is drawn anew or goes', async () => {
  await publish({ historyLoaded: true, loading: false, entries: [entry('a', { destination: 'connections' })] });
  EventBus.emit('Notification:OpenHistory');
  document.querySelector<HTMLElement>('[data-notification-id="a"]')!.focus();
  await publish({ entries: [entry('b', { unread: true }), ...state.entries] });
  expect(document.activeElement).toBe(document.querySelector('[data-notification-id="a"]'));
  element('clearOlderNotifications').focus();
  await publish({ clearing: true });
  expect(document.activeElement?.id).toBe('notificationHistoryScroll');
  await publish({ clearing: false, syncError: 'Could not be cleared.' });
  expect(document.activeElement?.id).toBe('clearOlderNotifications');

  await publish({ entries: [] });
  await publish({ entries: [entry('c')] });
  expect(document.activeElement?.id).toBe('notificationHistoryScroll');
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

  const editorBelow = vi.fn();
  document.addEventListener('keydown', editorBelow);
  EventBus.emit('Notification:ToggleHistory');
  const press = () => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  press();
  expect([panel.inert, document.activeElement?.id, editorBelow.mock.calls.length]).toEqual([true, 'openNotifications', 0]);
  press();
  expect(editorBelow).toHaveBeenCalledOnce();
  document.removeEventListener('keydown', editorBelow);
});

test('whoever opens an entry by keyboard is not left nowhere, and a focus elsewhere stays there', () => {
  document.body.appendChild(document.createElement('input')).id = 'field';
  for (const [focused, expected] of [
    ['closeNotificationHistory', 'openNotifications'],
    ['field', 'field'],
  ]) {
    EventBus.emit('Notification:OpenHistory');
    element(focused).focus();
    EventBus.emit('Notification:CloseHistory');
    expect(document.activeElement?.id).toBe(expected);
  }
});
