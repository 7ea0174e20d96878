import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { NotificationEntry } from '#domain/notifications';
import { Notification } from './notification';
import { type ToastRequest, compareEntries, normalisePayload } from './notificationRecords';

/** A history that behaves as the server's does. */
class Server {
  entries: NotificationEntry[] = [];
  clearedCount = 0;
  refusedTitle = '';
  isDown = false;
  requests: string[] = [];
  private readonly told = new Set<string>();

  answer(path: string, body: Record<string, unknown>): object {
    if (this.isDown) throw new Error('The server is away.');
    this.requests.push(path);
    const unreadCount = () => this.entries.filter((entry) => entry.unread).length;
    if (path.endsWith('/read')) {
      for (const entry of this.entries) if ((body.ids as string[]).includes(entry.id)) entry.unread = false;
      return { success: true, unreadCount: unreadCount() };
    }
    if (path.endsWith('/clear')) {
      const isKept = (entry: NotificationEntry) =>
        entry.unread || (body.keepIds as string[]).includes(entry.id) || BigInt(entry.sequence!) > BigInt(String(body.through));
      const kept = this.entries.filter(isKept);
      this.clearedCount += this.entries.length - kept.length;
      this.entries = kept;
      return { success: true, keptIds: kept.map(({ id }) => id) };
    }
    if (body.id) return this.save(body as unknown as NotificationEntry);
    const before = new URLSearchParams(path.split('?')[1]).get('before');
    const page = this.entries.filter((entry) => !before || BigInt(entry.sequence!) < BigInt(before)).slice(0, 3);
    const nextCursor = page.at(-1) !== this.entries.at(-1) ? page.at(-1)?.sequence : '';
    return { success: true, entries: page, nextCursor, unreadCount: unreadCount(), clearedCount: this.clearedCount };
  }

  save(entry: NotificationEntry): object {
    if (entry.title === this.refusedTitle) return { success: false, message: 'No' };
    if (entry.sourceKey && this.told.has(entry.sourceKey)) return { success: true, created: false };
    if (entry.sourceKey) this.told.add(entry.sourceKey);
    return { success: true, created: true, entry: this.add(entry) };
  }

  add(fields: Partial<NotificationEntry>): NotificationEntry {
    const sequence = String(9_007_199_254_740_993n + BigInt(this.requests.length * 100 + this.entries.length));
    const entry = {
      id: sequence,
      createdAt: '2025-01-01T10:00:00Z',
      tone: 'info',
      eyebrow: '',
      title: sequence,
      message: '',
      unread: true,
      sourceKey: '',
      destination: '',
      ...fields,
      sequence,
    } as NotificationEntry;
    this.entries = [entry, ...this.entries];
    return entry;
  }
}

let server: Server;
let store: Notification | undefined;
let toasts: ToastRequest[];
let removeToasts: () => void;

const state = () => EventBus.get('Notification:HistoryChanged')!;
const titles = () => state().entries.map(({ title }) => title);
const atRest = () => vi.waitFor(() => expect(state().loading).toBe(false));

async function start(): Promise<void> {
  store = new Notification(document.body);
  store.onInit();
  await atRest();
}

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('userId', '1');
  server = new Server();
  answerRequests((path, { body }) => ({ body: server.answer(path, body ? JSON.parse(body) : {}) }));
  toasts = [];
  removeToasts = EventBus.subscribe('Notification:Toast', (toast) => toasts.push(toast));
});

afterEach(() => {
  EventBus.emit('Notification:HistoryVisibility', false);
  store?.onDestroy();
  removeToasts();
  removeHost();
});

test('requests are completed before anyone sees them', () => {
  expect(normalisePayload(null)).toMatchObject({
    tone: 'warning',
    eyebrow: 'warning',
    title: 'Check this setting',
    duration: 5200,
    destination: '',
  });
  expect(normalisePayload({ tone: 'ERROR', eyebrow: ' ', title: 'x'.repeat(300), duration: 0 })).toMatchObject({
    tone: 'error',
    eyebrow: 'error',
    title: 'x'.repeat(200),
    duration: 0,
  });
  expect(['0', -5, Number.NaN].map((duration) => normalisePayload({ duration }).duration)).toEqual([5200, 5200, 5200]);
  expect(normalisePayload({ action: { event: 'BrokerageCapital:Review' } })).toMatchObject({
    destination: 'brokerage-capital',
    actionLabel: 'Continue',
  });
});

test('unsaved entries come first, then the newest of the server, however large its numbers', () => {
  const entry = (title: string, createdAt: string, sequence?: string) => ({ title, createdAt, sequence }) as NotificationEntry;
  const list = [
    entry('d', '', '9'),
    entry('c', '', '10'),
    entry('a', '2025-01-02'),
    entry('b', '2025-01-01'),
    entry('e', '', '9007199254740993'),
  ];
  expect(
    list
      .sort(compareEntries)
      .map(({ title }) => title)
      .join(''),
  ).toBe('abecd');
});

test('a notification shows at once and is kept on the server', async () => {
  await start();
  EventBus.emit('Notification:Show', { title: 'Saved' });
  expect(toasts.map(({ title }) => title)).toEqual(['Saved']);
  expect(state().unreadCount).toBe(1);
  await vi.waitFor(() => expect(server.entries).toHaveLength(1));
  await atRest();
  expect([titles(), state().unreadCount, state().entries[0].id]).toEqual([['Saved'], 1, toasts[0].id]);
});

test('what the user has been told of stays quiet, also after a restart and after clearing', async () => {
  await start();
  const renewal = { title: 'Renew', sourceKey: 'bank-renewal:1' };
  EventBus.emit('Notification:Show', renewal);
  EventBus.emit('Notification:Show', renewal);
  expect(toasts).toEqual([]);
  await vi.waitFor(() => expect(toasts).toHaveLength(1));
  store?.onDestroy();
  server.entries = [];
  await start();
  EventBus.emit('Notification:Show', renewal);
  await atRest();
  expect([toasts.length, titles()]).toEqual([1, []]);
});

test('one refused entry holds up neither the others nor the history', async () => {
  server.add({ title: 'Old' });
  server.refusedTitle = 'Refused';
  await start();
  EventBus.emit('Notification:Show', { title: 'Refused' });
  EventBus.emit('Notification:Show', { title: 'Accepted' });
  await vi.waitFor(() => expect(server.entries.map(({ title }) => title)).toEqual(['Accepted', 'Old']));
  await atRest();
  expect([titles(), state().syncError !== '']).toEqual([['Refused', 'Accepted', 'Old'], true]);
  server.refusedTitle = '';
  await EventBus.emitAsync('Notification:Refresh');
  expect([server.entries.length, state().syncError]).toEqual([3, '']);
});

test('what happens without a connection is caught up later', async () => {
  server.isDown = true;
  await start();
  EventBus.emit('Notification:Show', { title: 'Offline' });
  await atRest();
  EventBus.emit('Notification:DismissEntry', toasts[0].id!);
  await atRest();
  expect(state()).toMatchObject({ syncError: 'Notifications could not sync. Retry when connected.', unreadCount: 0 });
  server.isDown = false;
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(server.entries[0]?.unread).toBe(false));
});

test('older pages follow, and reading everything is reported in batches', async () => {
  for (let index = 0; index < 250; index += 1) server.add({ id: `n${index}` });
  await start();
  while (state().nextCursor) await EventBus.emitAsync('Notification:LoadMore');
  expect([state().entries.length, state().unreadCount]).toEqual([250, 250]);
  EventBus.emit('Notification:HistoryVisibility', true);
  await vi.waitFor(() => expect(server.entries.some(({ unread }) => unread)).toBe(false));
  expect(server.requests.filter((path) => path.endsWith('/read'))).toHaveLength(3);
});

test('clearing takes what was read, here and on other devices', async () => {
  server.add({ title: 'Read', unread: false });
  const kept = server.add({ title: 'Shown as new', unread: false });
  server.add({ title: 'Unread' });
  await start();
  await EventBus.emitAsync('Notification:ClearOlder', [kept.id]);
  expect([titles(), server.clearedCount]).toEqual([['Unread', 'Shown as new'], 1]);

  server.answer('/clear', { through: server.entries[0].sequence, keepIds: [] });
  await EventBus.emitAsync('Notification:Refresh');
  expect(titles()).toEqual(['Unread']);
});

test('another user sees nothing of the one before, whatever is still under way', async () => {
  server.add({ title: 'Private' });
  await start();
  const refresh = EventBus.emitAsync('Notification:Refresh');
  localStorage.setItem('userId', '2');
  server.entries = [];
  await refresh;
  EventBus.emit('Login:Success', {} as never);
  await atRest();
  expect(titles()).toEqual([]);
});
