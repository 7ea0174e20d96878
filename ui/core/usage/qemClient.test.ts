import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { normaliseLoginPayload } from '#domain/session';
import type { QemEvent } from '#domain/usage';
import { EventBus } from '../eventBus';
import { ApiClient } from '../service/apiClient';
import { UserState } from '../state/userState';
import { answerRequests, removeHost } from '../testing/fakeHost';
import { QemClient } from './qemClient';

const ada = 'a'.repeat(64);
const received: QemEvent[] = [];
let beforeAnswer = async () => {};

async function delivered(): Promise<QemEvent[]> {
  await QemClient.flush();
  return received.splice(0);
}
const signIn = (reply: object) => EventBus.emit('Login:Success', normaliseLoginPayload({ success: true, ...reply }));
const names = async () => (await delivered()).map((event) => event.event_name);
const queued = () => localStorage.getItem('qem.queue.v1');

const click = (x: number, target: Element = document.body) =>
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: x, clientY: 10 }));

beforeAll(() => {
  localStorage.clear();
  vi.useFakeTimers({ toFake: ['Date'] });
  ApiClient.csrfToken = 'csrf';
  answerRequests(() => ({ body: { success: true, token: 'a.b.c', expiresIn: 300 } }));
  window.network!.qemRequest = async ({ body }) => {
    await beforeAnswer();
    received.push(...JSON.parse(body!).events);
    return { statusCode: 200, statusMessage: '', body: '' };
  };
});

afterEach(() => {
  vi.advanceTimersByTime(60_000);
});

afterAll(() => {
  vi.useRealTimers();
  ApiClient.csrfToken = '';
  localStorage.clear();
  removeHost();
});

test('nothing is told before the start, which happens once', async () => {
  expect(QemClient.capture('early')).toBe(false);
  QemClient.boot();
  QemClient.boot();
  expect(QemClient.capture('_private')).toBe(false);
  const events = await delivered();
  expect(events.map((event) => event.event_name)).toEqual(['app_opened', 'session_started']);
  const installHash = localStorage.getItem('qem.installHash.v1');
  expect(installHash).toMatch(/^[0-9a-f]{64}$/);
  expect(events[0]).toMatchObject({
    container: 'unknown',
    environment: 'production',
    platform: 'web',
    properties: { data_mode: 'manual', source: 'system' },
    user_id_hash: installHash,
  });
});

test('what came before a sign-in becomes the user’s', async () => {
  QemClient.capture('tour_started', { source: 'Tool Bar', amount: 12 });
  signIn({ telemetryUserHash: ada.toUpperCase(), firstLogin: true });
  const events = await delivered();
  expect(events.map((event) => [event.event_name, event.user_id_hash])).toEqual(
    ['tour_started', 'first_login', 'container_viewed'].map((name) => [name, ada]),
  );
  expect(events[0].properties).toEqual({ source: 'tool_bar', data_mode: 'manual' });
  expect(events[2].properties).toMatchObject({ container_id: 'main_account' });
});

test('a click tells its place, and the name of a control that has one', async () => {
  document.body.innerHTML = '<button data-qem-key="Save Plan"><i>Ada’s rent</i></button>';
  click(100, document.querySelector('i')!);
  const [screen, element] = await delivered();
  expect([screen.event_name, element.event_name, element.properties]).toEqual(['screen_click', 'element_click', screen.properties]);
  const start = Math.floor(innerWidth / 200) * 200;
  expect(screen.properties).toMatchObject({
    element_key: 'save_plan',
    x_percent: expect.closeTo(10_000 / innerWidth, 1),
    viewport_width_bucket: `${start}-${start + 200}`,
  });
  document.body.replaceChildren();
});

test.each([
  ['three on one spot', [0, 0, 0], 300, 1],
  ['a fourth starts anew', [0, 0, 0, 0], 200, 1],
  ['too far apart', [0, 41, 82], 300, 0],
  ['too slow', [0, 0, 0], 351, 0],
])('rage clicks: %s', async (_case, places, pause, expected) => {
  for (const x of places) {
    click(x);
    vi.advanceTimersByTime(pause);
  }
  expect((await names()).filter((name) => name === 'rage_click_detected')).toHaveLength(expected);
});

test('areas of the workspace tell how long they were looked at', async () => {
  UserState.BANKS.CONNECTED = [{}] as typeof UserState.BANKS.CONNECTED;
  EventBus.emit('Docs:Open', { docsKey: 'Getting Started' });
  EventBus.emit('Docs:Open', { docsKey: 'Getting Started' });
  EventBus.emit('Settings:OpenTab', { tab: 'cards' });
  vi.advanceTimersByTime(5000);
  EventBus.emit('Loans:ToolbarAction', { action: 'refinance' });
  UserState.BANKS.CONNECTED = [];
  const told = (await delivered()).map(({ event_name, container, properties }) => [event_name, container, properties]);
  const bank = { data_mode: 'bank' };
  const article = ['help_article_opened', 'docs_help_centre', { article_id: 'getting_started', source: 'docs', ...bank }];
  expect(told.slice(2)).toEqual([
    ['container_viewed', 'docs_help_centre', { container_id: 'docs_help_centre', source: 'docs', ...bank }],
    article,
    article,
    ['container_hidden', 'docs_help_centre', { container_id: 'docs_help_centre', source: 'system', ...bank }],
    ['container_dwell_time', 'docs_help_centre', { container_id: 'docs_help_centre', source: 'system', dwell_ms: 5000, ...bank }],
    ['container_viewed', 'loans', { action_id: 'refinance', container_id: 'loans', source: 'toolbar', ...bank }],
  ]);
});

test('five moves in two seconds are noticed once', async () => {
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f']) {
    QemClient.setContainer(name);
    vi.advanceTimersByTime(400);
  }
  expect((await names()).filter((name) => name === 'rapid_navigation_detected')).toHaveLength(1);
});

test('an account on its way out leaves nothing behind, not even what is being sent', async () => {
  let arrive = () => {};
  const isUnderWay = new Promise<void>((begin) => {
    beforeAnswer = () =>
      new Promise((answer) => {
        arrive = answer;
        begin();
      });
  });
  QemClient.capture('help_article_opened');
  void QemClient.flush();
  await isUnderWay;
  let isReady = false;
  const ready = QemClient.prepareForAccountDeletion().then(() => (isReady = true));
  await new Promise((resolve) => setTimeout(resolve));
  expect([isReady, QemClient.capture('late'), queued()]).toEqual([false, false, null]);
  arrive();
  await ready;
  beforeAnswer = async () => {};
  click(0);
  expect([await QemClient.flush(), queued()]).toEqual([false, null]);

  received.length = 0;
  signIn({});
  expect((await delivered()).every((event) => event.user_id_hash === localStorage.getItem('qem.installHash.v1'))).toBe(true);
});

test('the last events of a session are saved before the page goes', async () => {
  QemClient.setContainer('budgets');
  await delivered();
  vi.advanceTimersByTime(1000);
  beforeAnswer = () => new Promise(() => {});
  window.dispatchEvent(new Event('pagehide'));
  const last: QemEvent[] = JSON.parse(queued()!);
  expect(last.map((event) => event.event_name)).toEqual(['container_hidden', 'container_dwell_time', 'session_ended', 'app_closed']);
  expect(last[2].properties).toMatchObject({ idle_duration_ms: 0 });
});
