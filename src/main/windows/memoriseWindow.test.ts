import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { memoryStore } from '../testing/memoryStore.ts';
import { getMainWindowState, wireWindowState } from './memoriseWindow.ts';
import { setWindowMode, suspendWindowSave } from './windowMode.ts';

const workArea = { x: 0, y: 0, width: 1920, height: 1040 };
const { displays } = new FakePlatform();

describe('the place of the workspace window', () => {
  test.each([
    ['nothing saved', undefined, workArea],
    ['a window saved before', { x: 100, y: 80, width: 1300, height: 900 }, { x: 100, y: 80, width: 1300, height: 900 }],
    ['a login-sized window', { x: 100, y: 80, width: 400, height: 560 }, workArea],
    ['a window just wider than that', { x: 100, y: 80, width: 421, height: 560 }, { x: 100, y: 80, width: 421, height: 560 }],
    ['a display that is gone', { x: 2500, y: 80, width: 2400, height: 900 }, { x: 0, y: 40, width: 1920, height: 900 }],
    ['a display that is gone, for a smaller window', { x: 5000, y: 0, width: 900, height: 700 }, { x: 40, y: 40, width: 900, height: 700 }],
    ['a window half off the screen', { x: 1800, y: -50, width: 1000, height: 700 }, { x: 920, y: 0, width: 1000, height: 700 }],
    ['sides that are no numbers', { x: 'left', y: null, width: 1000, height: 700 }, { x: 0, y: 0, width: 1000, height: 700 }],
  ])('with %s', (_case, saved, bounds) => {
    const store = memoryStore({ 'mainWindow.bounds': saved });
    expect(getMainWindowState(store, displays, workArea, workArea)).toEqual({ bounds, isMaximized: false });
  });
});

describe('saving', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  const open = () => {
    const window = new FakeWindow();
    const store = memoryStore();
    wireWindowState(window, store);
    return { window, store };
  };
  const bounds = { x: 10, y: 20, width: 1000, height: 700 };

  test('waits until the workspace window has come to rest', () => {
    const { window, store } = open();
    setWindowMode(window, 'main');
    window.setBounds({ ...bounds, x: 5 });
    vi.advanceTimersByTime(149);
    window.setBounds(bounds);
    vi.advanceTimersByTime(149);
    expect(store.values).toEqual({});
    vi.advanceTimersByTime(1);
    expect(store.values).toEqual({ 'mainWindow.bounds': bounds });
  });

  test('leaves out the login window and a window that the host is resizing', () => {
    const { window, store } = open();
    setWindowMode(window, 'login');
    window.setBounds(bounds);
    vi.advanceTimersByTime(150);
    setWindowMode(window, 'main');
    suspendWindowSave(window, true);
    window.setBounds(bounds);
    window.maximise();
    vi.advanceTimersByTime(150);
    window.close();
    expect(store.values).toEqual({});
  });

  test('keeps the normal place of a maximised window', () => {
    const { window, store } = open();
    setWindowMode(window, 'main');
    window.setBounds(bounds);
    vi.advanceTimersByTime(150);
    window.maximise();
    window.close();
    expect(store.values).toEqual({ 'mainWindow.bounds': bounds, 'mainWindow.isMaximized': true });
  });

  test('remembers a window that is closed in fullscreen as it was before', () => {
    const { window, store } = open();
    setWindowMode(window, 'main');
    window.maximise();
    window.setFullscreen(true);
    // As the browser says of a window in fullscreen.
    window.maximised = false;
    window.close();
    expect(store.values).toEqual({ 'mainWindow.isMaximized': true });
  });

  test('saves a move that the closing cuts short', () => {
    const { window, store } = open();
    setWindowMode(window, 'main');
    window.setBounds(bounds);
    window.close();
    expect(store.values).toEqual({ 'mainWindow.bounds': bounds, 'mainWindow.isMaximized': false });
  });
});
