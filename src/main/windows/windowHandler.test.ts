import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { memoryStore } from '../testing/memoryStore.ts';
import { windows } from './windowHandler.ts';
import { isWindowSaveSuspended } from './windowMode.ts';

const workArea = { x: 0, y: 0, width: 1920, height: 1040 };
const loginBounds = { x: 770, y: 270, width: 380, height: 500 };
const savedBounds = { x: 100, y: 100, width: 1200, height: 800 };

const open = (saved: Record<string, unknown> = {}) => {
  const platform = new FakePlatform();
  const window = new FakeWindow();
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
  windows(platform, memoryStore(saved));
  const replies: string[] = [];
  const resize = (options: unknown, name = '') =>
    platform.bridge.invoke(window, 'resize-window', options).then((reply) => {
      replies.push(name);
      return reply;
    });
  return { window, resize, replies };
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers().restoreAllMocks());

test('grows from the login window to the saved place in 400 ms, about a gliding centre', async () => {
  const { window, resize } = open({ 'mainWindow.bounds': savedBounds });
  const frames = vi.spyOn(window, 'setBounds');
  const reply = resize({ animate: true });
  await vi.advanceTimersByTimeAsync(200);
  // Three quarters of the way at half the time.
  expect(frames.mock.lastCall?.[0]).toEqual({ x: 268, y: 143, width: 995, height: 725 });
  expect(isWindowSaveSuspended(window)).toBe(true);
  await vi.advanceTimersByTimeAsync(200);
  expect(await reply).toBeUndefined();
  expect(window.bounds).toEqual(savedBounds);
  expect(window.resizable && window.isMaximisable()).toBe(true);
  expect(isWindowSaveSuspended(window)).toBe(false);
});

test('lets only the newest of two requests touch the window', async () => {
  const { window, resize, replies } = open({ 'mainWindow.bounds': savedBounds });
  const first = resize({ animate: true }, 'main');
  await vi.advanceTimersByTimeAsync(100);
  const second = resize({ animate: true, isLogin: true }, 'login');
  await vi.advanceTimersByTimeAsync(20);
  expect(replies).toEqual(['main']);
  expect(isWindowSaveSuspended(window)).toBe(true);
  await vi.advanceTimersByTimeAsync(400);
  await Promise.all([first, second]);
  expect(window.bounds).toEqual(loginBounds);
  expect([window.resizable, window.isMaximisable(), isWindowSaveSuspended(window)]).toEqual([false, false, false]);
});

test('keeps the login window at its one size, whatever height is asked for', async () => {
  const { window, resize } = open();
  window.bounds = savedBounds;
  await resize({ isLogin: true, width: 380, height: 540 });
  expect(window.bounds).toEqual(loginBounds);
  expect(window.smallest).toEqual([380, 500]);
  expect(window.largest).toEqual([380, 500]);
});

test('fills the work area at first, and maximises a window that was left maximised', async () => {
  const first = open();
  await first.resize({});
  expect([first.window.bounds, first.window.maximised]).toEqual([workArea, false]);
  const later = open({ 'mainWindow.bounds': savedBounds, 'mainWindow.isMaximized': true });
  await later.resize({});
  expect([later.window.bounds, later.window.maximised]).toEqual([workArea, true]);
  later.window.unmaximise();
  expect(later.window.bounds).toEqual(savedBounds);
});

test('leaves a window alone that is where it belongs already, as after a reload', async () => {
  const { window, resize } = open({ 'mainWindow.bounds': savedBounds, 'mainWindow.isMaximized': true });
  await resize({});
  const frames = vi.spyOn(window, 'setBounds');
  await resize({ animate: true });
  expect([frames.mock.calls, window.maximised]).toEqual([[], true]);
});

test('leaves fullscreen first and shrinks from the whole work area', async () => {
  const { window, resize } = open();
  window.fullscreen = true;
  const frames = vi.spyOn(window, 'setBounds');
  const reply = resize({ animate: true, isLogin: true });
  await vi.advanceTimersByTimeAsync(79);
  expect([window.fullscreen, frames.mock.calls.length]).toEqual([false, 0]);
  await vi.advanceTimersByTimeAsync(1);
  expect(frames.mock.calls).toEqual([[workArea], [workArea]]);
  await vi.advanceTimersByTimeAsync(400);
  await reply;
  expect(window.bounds).toEqual(loginBounds);
});

test('answers a bad request like a good one, logs it and stops a running animation', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { window, resize } = open({ 'mainWindow.bounds': savedBounds });
  void resize({ animate: true });
  await vi.advanceTimersByTimeAsync(100);
  const { bounds } = window;
  expect(await resize({ height: 299 })).toBeUndefined();
  await vi.advanceTimersByTimeAsync(400);
  expect(window.bounds).toEqual(bounds);
  expect(log).toHaveBeenCalledWith('resize-window failed:', new Error('Resize height is invalid'));
});

test('ends quietly when the window closes on the way', async () => {
  const log = vi.spyOn(console, 'error');
  const { window, resize } = open();
  const reply = resize({ animate: true });
  await vi.advanceTimersByTimeAsync(50);
  window.close();
  await vi.advanceTimersByTimeAsync(20);
  expect(await reply).toBeUndefined();
  expect(log).not.toHaveBeenCalled();
});
