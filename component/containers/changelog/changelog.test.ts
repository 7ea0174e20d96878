import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appVersion } from '#core/appVersion';
import { EventBus } from '#core/eventBus';
import { allAnswered, answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import { normaliseVersion } from '#domain/releaseNotes';
import { Changelog } from './changelog';
import page from './changelog.html?raw';

const running = normaliseVersion(appVersion);
const checking = 'Checking for the latest release notes…';
const release = (version: string) => {
  return { version, title: `About ${version}`, releasedAt: '2026-03-05', details: [{ text: `News of ${version}` }] };
};
const history = (...versions: string[]) => ({ body: { success: true, document: { schemaVersion: 1, entries: versions.map(release) } } });

const markSeen = vi.fn(async () => true);
let answer: () => ServerAnswer | Promise<ServerAnswer>;
let container: Changelog;

const element = (id: string) => document.getElementById(id)!;
const text = (id: string) => element(id).textContent?.trim();
const isOpen = () => element('changelogContainer').ariaHidden === 'false';
const isUsable = (id: string) => !element(id).matches(':disabled, [hidden]');
const answered = () => vi.waitFor(() => expect(text('changelogStatus')).not.toBe(checking));

function start(): void {
  document.body.innerHTML = `<button id="opener"></button>${page}`;
  container = new Changelog(document.body);
  container.onInit();
}

/** A server that takes its time; calling the result lets it answer. */
function holdAnswer(reply: ServerAnswer = history('99.0.0', running)): () => void {
  let letGo = () => {};
  const held = new Promise<ServerAnswer>((resolve) => (letGo = () => resolve(reply)));
  answer = () => held;
  return letGo;
}

beforeEach(() => {
  localStorage.clear();
  markSeen.mockClear();
  answer = () => history('0.9.0', running, '99.0.0');
  answerRequests(() => answer());
  window.changelogUpdate = { markSeen } as unknown as typeof window.changelogUpdate;
  start();
});

afterEach(() => {
  container.onDestroy();
  removeHost();
  delete window.changelogUpdate;
});

test('opens at the running version and pages through the others, with the focus where it can go on', async () => {
  element('opener').focus();
  EventBus.emit('Changelog:Open', { version: '5.5.5' });
  await answered();
  expect([text('changelogTitle'), text('changelogMeta')]).toEqual([`About ${running}`, `Version ${running} · 5 March 2026`]);
  expect(text('changelogPageStatus')).toBe(`Version ${running} · 2 of 3`);

  element('changelogNext').focus();
  element('changelogNext').click();
  expect([text('changelogBody'), isUsable('changelogNext'), document.activeElement?.id]).toEqual(['News of 0.9.0', false, 'changelogPrev']);
  element('changelogPrev').click();
  element('changelogPrev').click();
  expect([text('changelogBody'), isUsable('changelogPrev')]).toEqual(['News of 99.0.0', false]);

  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect([isOpen(), document.activeElement?.id]).toEqual([false, 'opener']);
});

test('shows what was downloaded before while the server is away, and says so', async () => {
  EventBus.emit('Changelog:Open');
  await answered();
  container.onDestroy();
  start();

  const refuse = holdAnswer({ body: { success: false } });
  EventBus.emit('Changelog:Open');
  expect([isOpen(), text('changelogStatus'), text('changelogTitle')]).toEqual([true, checking, `About ${running}`]);
  refuse();
  await answered();
  expect(text('changelogStatus')).toBe('Unable to refresh. Showing previously downloaded release notes.');
  answer = () => history(running);
  element('changelogRetry').click();
  await answered();
  expect([element('changelogNotice').hidden, text('changelogPageStatus')]).toEqual([true, `Version ${running} · 1 of 1`]);
});

test.each([
  ['no answer', () => Promise.reject(new Error('offline'))],
  ['an invalid document', () => history('1.0.0', 'v1.0.0')],
])('with %s and nothing downloaded there is a way to try again', async (_what, reply) => {
  answer = reply;
  EventBus.emit('Changelog:Open');
  expect([text('changelogBody'), isUsable('changelogRetry')]).toEqual(['Loading release history…', false]);
  await answered();
  expect(text('changelogStatus')).toBe('Release notes could not be loaded. Please try again.');
  expect([text('changelogBody'), isUsable('changelogRetry'), text('changelogPageStatus')]).toEqual([
    'No release notes are available yet.',
    true,
    'No versions',
  ]);
});

test('after an update its notes show once the workspace can be seen, and count as seen then', async () => {
  EventBus.set('Loader:Active', true);
  EventBus.emit('Changelog:Open', { auto: true, version: running });
  await allAnswered();
  expect([localStorage.length, isOpen(), markSeen.mock.calls]).toEqual([1, false, []]);

  EventBus.set('Loader:Active', false);
  await vi.waitFor(() => expect(markSeen).toHaveBeenCalledExactlyOnceWith(running));
  expect([isOpen(), text('changelogTitle')]).toEqual([true, `About ${running}`]);
});

test('an update without notes stays unseen, and so does one whose notes somebody opened first', async () => {
  EventBus.emit('Changelog:Open', { auto: true, version: '5.5.5' });
  await allAnswered();
  expect([localStorage.length, isOpen()]).toEqual([1, false]);

  const finish = holdAnswer();
  EventBus.emit('Changelog:Open', { auto: true, version: running });
  EventBus.emit('Changelog:Open', { version: '99.0.0' });
  expect(isOpen()).toBe(true);
  finish();
  await answered();
  expect([text('changelogTitle'), markSeen.mock.calls]).toEqual(['About 99.0.0', []]);
});

test('a closed dialog stays closed when the answer comes', async () => {
  const finish = holdAnswer();
  EventBus.emit('Changelog:Open');
  element('closeChangelog').click();
  finish();
  await allAnswered();
  expect([localStorage.length, isOpen()]).toEqual([1, false]);
});

test('a link leads out through the host, or nowhere', async () => {
  const openExternalUrl = vi.fn(async () => {});
  const openSupportEmail = vi.fn(async () => true);
  window.externalUrl = { openExternalUrl, openSupportEmail } as unknown as typeof window.externalUrl;
  const links = ['/guides', 'mailto:support@lumeto.localhost?subject=Notes', 'mailto:ada@example.com'];
  const details = links.map((href) => ({ tag: 'a', href, children: [{ text: href }] }));
  answer = () => ({ body: { success: true, document: { schemaVersion: 1, entries: [{ ...release(running), details }] } } });
  EventBus.emit('Changelog:Open');
  await answered();
  for (const link of element('changelogBody').querySelectorAll('a')) link.click();
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith('https://lumeto.localhost/guides');
  expect(openSupportEmail).toHaveBeenCalledOnce();
  delete window.externalUrl;
});
