/*
 * Follows what the watch tells the title bar and the page as a fake window enters and leaves
 * fullscreen or reloads. `hidden` records each title bar request in order.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { beforeEach, expect, test } from 'vitest';
import { setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakeWindow } from '../testing/fakePlatform.ts';
import { FullscreenWatch } from './fullscreenWatch.ts';

let window: FakeWindow;
let hidden: boolean[];
let watch: FullscreenWatch;

beforeEach(() => {
  window = new FakeWindow();
  // The watch publishes nothing for a window that isn't the trusted one.
  setTrustedRendererWindow(window);
  hidden = [];
  // `push` returns the new length, so this answers true and the watch sees a success.
  const setFullscreenTitlebarHidden = (_window: unknown, isHidden: boolean) => hidden.push(isHidden) > 0;
  watch = new FullscreenWatch({ windowChrome: { setFullscreenTitlebarHidden } });
});

const reload = () =>
  window.page.emit('navigating', { page: window.page, frame: window.page.mainFrame, isMainFrame: true, url: 'lumeto://app/' });

test('hides the system title bar in fullscreen, a turn after the system reports it', async () => {
  watch.start(window);
  window.setFullscreen(true);
  // The one `false` comes from `start`; hiding still waits in `setImmediate`. The test's own turn
  // is queued later and so resumes after it.
  expect(hidden).toEqual([false]);
  await nextTurn();
  expect(hidden).toEqual([false, true]);
  window.setFullscreen(false);
  expect(hidden).toEqual([false, true, false]);
  expect(window.page.sent).toEqual([false, true, false].map((isFullscreen) => ['win:fullscreen', isFullscreen]));
});

test('leaves the title bar when fullscreen has ended within that turn', async () => {
  watch.start(window);
  window.setFullscreen(true);
  window.setFullscreen(false);
  // The delayed step runs now, finds the window out of fullscreen and adds no `true`.
  await nextTurn();
  expect(hidden).toEqual([false, false]);
});

test('tells a reloaded page nothing until it asks again', () => {
  watch.start(window);
  // Navigation ends the watch, so the fullscreen event that follows sends nothing, and the next
  // `start` opens a new watch.
  reload();
  window.setFullscreen(true);
  expect(window.page.sent).toHaveLength(1);
  watch.start(window);
  expect(window.page.sent).toHaveLength(2);
});
