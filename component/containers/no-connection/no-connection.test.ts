/*
 * Runs the real container against its page, with a stubbed host whose answers each test changes
 * through reachable and outage. The clock is fake, so passing time drives the checks: 5000 ms to
 * the first check or to confirm a loss, 2500 ms between retries and 220 ms until the cover is
 * gone. Each test gets a fresh container, destroyed afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { removeHost } from '#core/testing/fakeHost';
import '../../../ui/styles/main.css';
import { NoConnection } from './no-connection';

const announced: string[] = [];
for (const topic of ['Network:Offline', 'Network:Restored'] as const) EventBus.subscribe(topic, () => announced.push(topic));

const closeWindow = vi.fn(async () => true);
const isCovered = () => getComputedStyle(document.getElementById('noConnectionBlocker')!).display !== 'none';
const pass = (duration: number) => vi.advanceTimersByTimeAsync(duration);
let reachable = true;
let outage = '';
let sibling: HTMLElement;
let container: NoConnection;

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  announced.length = 0;
  reachable = true;
  outage = '';
  window.network = { checkOnline: async () => reachable, explainOutage: async () => outage } as typeof window.network;
  window.win = { close: closeWindow } as unknown as typeof window.win;
  sibling = document.body.appendChild(document.createElement('button'));
  sibling.ariaHidden = 'false';
  // The page alone: the container itself starts on the test's clock.
  await loadContainers([{ container: class {}, name: 'NoConnection' }]);
  // Has to come before onInit, which sets the first timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame'] });
  container = new NoConnection(document.querySelector<HTMLElement>('no-connection-container')!);
  container.onInit();
});

afterEach(() => {
  // First, while the clock that holds its timers is still in place.
  container.onDestroy();
  vi.useRealTimers();
  document.querySelector('no-connection-container')?.remove();
  sibling.remove();
  removeHost();
  delete document.body.dataset.network_status;
});

test('covers the window once a loss is confirmed, and frees it when the network is back', async () => {
  await pass(5000);
  expect(document.body.dataset.network_status).toBe('online');

  sibling.focus();
  reachable = false;
  window.dispatchEvent(new Event('offline'));
  await pass(4999);
  expect(isCovered()).toBe(false);
  await pass(1);
  expect(isCovered()).toBe(true);
  expect(document.body.dataset.network_status).toBe('offline');
  expect(sibling.inert).toBe(true);

  reachable = true;
  // The retry pace applies now. The page is free at once, while the cover gets 180 ms to fade and
  // 40 more before it is taken away.
  await pass(2500);
  expect(sibling.inert).toBe(false);
  expect(sibling.ariaHidden).toBe('false');
  expect(document.activeElement).toBe(sibling);
  await pass(220);
  expect(isCovered()).toBe(false);
  // The first check counts as a change from null, hence the leading Network:Restored.
  expect(announced).toEqual(['Network:Restored', 'Network:Offline', 'Network:Restored']);
});

test('leads back beside the place that is gone by the time the cover goes', async () => {
  const row = document.body.appendChild(document.createElement('div'));
  row.innerHTML = '<button>Menu</button><input>';
  const [menu, field] = row.children as unknown as HTMLElement[];
  menu.focus();
  reachable = false;
  // The check blocks at 5000, and the other 20 let the animation frame run that moves the focus.
  await pass(5020);
  // A hidden button can't take the focus back, so the field next to it has to.
  menu.hidden = true;
  reachable = true;
  await pass(2500);
  expect(document.activeElement).toBe(field);
  row.remove();
});

test('names the trouble of Lumeto’s own server instead of blaming the network', async () => {
  const text = () => document.getElementById('noConnectionMessage')!.textContent;
  reachable = false;
  await pass(5000);
  expect(text()).toContain('Wi-Fi');
  outage = 'The disk is full.';
  // The text is written at each failed check, so it changes while the cover stays up.
  await pass(2500);
  expect(text()).toBe(outage);
});

test('a short interruption shows nothing', async () => {
  await pass(5000);
  window.dispatchEvent(new Event('offline'));
  await pass(5000);
  expect(isCovered()).toBe(false);
});

test('leaves nothing to do but to close the window, which nobody does by going on typing', async () => {
  reachable = false;
  await pass(5020);
  const button = document.getElementById('noConnectionClose')!;
  const cover = document.getElementById('noConnectionBlocker')!;
  // dispatchEvent returns false when a handler prevented the default, so true here means that the
  // key was swallowed.
  const isTaken = (key: string, repeat = false) =>
    !document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }));
  const added = document.body.appendChild(document.createElement('input'));
  added.focus();
  // The next failed check locks the page again and so reaches the input added since.
  await pass(2500);
  expect(added.inert).toBe(true);
  for (const key of ['a', 'Enter', ' ', 'Escape']) expect([isTaken(key), document.activeElement]).toEqual([true, cover]);

  expect([isTaken('Tab'), document.activeElement]).toEqual([true, button]);
  await pass(2500);
  // The button keeps the focus through another check. A held Enter is swallowed, a fresh one gets
  // through.
  expect([isTaken('Enter', true), isTaken('Enter'), document.activeElement]).toEqual([true, false, button]);
  added.remove();
  button.click();
  expect(closeWindow).toHaveBeenCalled();
});
