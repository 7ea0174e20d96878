import { beforeEach, describe, expect, test } from 'vitest';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { WindowManagementIcons } from './windowManagement.ts';
import { setWindowMode } from './windowMode.ts';

let platform: FakePlatform;
let window: FakeWindow;

beforeEach(() => {
  platform = new FakePlatform();
  window = new FakeWindow({ width: 1000, height: 700 });
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
  setWindowMode(window, 'main');
  WindowManagementIcons(platform);
});

const invoke = (channel: string) => platform.bridge.invoke(window, channel);
const moveCursor = (x: number, y: number) => void (platform.cursor = { x, y });

describe('buttons', () => {
  test('maximise and restore the workspace window, never the login window', async () => {
    platform.bridge.notify(window, 'win:watch-maximised');
    platform.bridge.notify(window, 'win:watch-maximised');
    expect([await invoke('win:max'), window.maximised]).toEqual([true, true]);
    expect([await invoke('win:max'), window.maximised]).toEqual([true, false]);
    setWindowMode(window, 'login');
    expect([await invoke('win:max'), window.maximised]).toEqual([false, false]);
    expect(window.page.sent).toEqual([false, false, true, false].map((isMaximised) => ['win:maximised', isMaximised]));
  });

  test('leave fullscreen alone off macOS', async () => {
    expect(await invoke('win:enter-fullscreen')).toBe(process.platform === 'darwin');
  });
});

describe('a drag', () => {
  test('moves the window by what the cursor moves', async () => {
    window.bounds = { x: 200, y: 100, width: 1000, height: 700 };
    moveCursor(300, 110);
    expect(await invoke('win:drag:start')).toBe(true);
    moveCursor(350, 100);
    platform.bridge.notify(window, 'win:drag:move');
    moveCursor(400, 160);
    platform.bridge.notify(window, 'win:drag:move');
    expect(window.bounds).toEqual({ x: 300, y: 150, width: 1000, height: 700 });
    platform.bridge.notify(window, 'win:drag:end');
    moveCursor(0, 0);
    platform.bridge.notify(window, 'win:drag:move');
    expect(window.bounds.x).toBe(300);
  });

  test('brings a maximised window back under the cursor', async () => {
    window.maximised = true;
    moveCursor(96, 0);
    await invoke('win:drag:start');
    // 15 % of 1000 to the left of the cursor, 8 above it.
    expect([window.maximised, window.bounds]).toEqual([false, { x: -54, y: -8, width: 1000, height: 700 }]);
  });

  test('is refused in login mode and in fullscreen', async () => {
    window.fullscreen = true;
    expect(await invoke('win:drag:start')).toBe(false);
    window.fullscreen = false;
    setWindowMode(window, 'login');
    expect(await invoke('win:drag:start')).toBe(false);
  });
});
