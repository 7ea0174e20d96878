import { isDeepStrictEqual } from 'node:util';
import { normaliseResizeOptions } from '#bridge/checks/resizeOptions';
import type { Platform, PlatformWindow, Rectangle } from '../platform/types.ts';
import { getTrustedRendererWindow, registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';
import { wait } from '../utils/wait.ts';
import { displayMatching } from './displays.ts';
import { getMainWindowState } from './memoriseWindow.ts';
import { animateToCentered } from './resizeAnimation.ts';
import { lockSize, prepareResizing } from './sizeControls.ts';
import { setWindowMode, suspendWindowSave } from './windowMode.ts';

export const LOGIN_SIZE = { width: 380, height: 500 };
const FULLSCREEN_SETTLE_MS = 80;

type Desktop = Pick<Platform, 'bridge' | 'screen'>;

/** Each window's newest request: the only one that may still touch the window. */
const newestRequests = new WeakMap<PlatformWindow, symbol>();

export function windows(platform: Desktop, store: SettingsStore): void {
  registerPrivilegedIpcHandler(platform.bridge, 'resize-window', async (event, options) => {
    const window = getTrustedRendererWindow();
    if (!window || window.page !== event.page) return;
    const request = Symbol('resize');
    newestRequests.set(window, request);
    suspendWindowSave(window, true);
    const isNewest = (): boolean => newestRequests.get(window) === request;
    try {
      await resizeWindow(platform, store, window, options, () => isNewest() && !window.isDestroyed());
    } catch (error) {
      console.error('resize-window failed:', error);
    } finally {
      if (isNewest()) suspendWindowSave(window, false);
    }
  });
}

async function resizeWindow(
  { screen }: Desktop,
  store: SettingsStore,
  window: PlatformWindow,
  options: unknown,
  isWanted: () => boolean,
): Promise<void> {
  const { animate, isLogin } = normaliseResizeOptions(options);
  window.page.setZoomFactor(1);
  const { workArea } = displayMatching(screen.displays(), window.getBounds());
  setWindowMode(window, isLogin ? 'login' : 'main');
  const { bounds, isMaximized } = isLogin
    ? { bounds: centreWithin(workArea, LOGIN_SIZE), isMaximized: false }
    : getMainWindowState(store, screen.displays(), workArea, workArea);
  const target = isMaximized ? workArea : bounds;
  // As after a reload: sent there again, a maximised window would shrink and grow before the person's eyes.
  const isThere = (): boolean => (isMaximized ? window.isMaximised() : isDeepStrictEqual(window.getBounds(), target));

  if (window.isFullscreen()) {
    await leaveFullscreen(window);
    if (!isWanted()) return;
    if (isLogin) window.setBounds(workArea);
  }
  prepareResizing(window);
  if (window.isMaximised() && !isMaximized) window.unmaximise();

  if (animate && !isThere()) {
    await animateToCentered(window, window.getBounds(), target, isWanted);
    if (!isWanted()) return;
  }
  if (isLogin) lockSize(window, LOGIN_SIZE.width, LOGIN_SIZE.height);
  else prepareResizing(window);
  if (!animate && !isThere()) window.setBounds(target);
  if (isMaximized && !window.isMaximised()) {
    window.maximise();
    // It has grown to the whole screen by now, which is not the size to go back to.
    window.once('unmaximise', () => window.setBounds(bounds));
  }
}

function centreWithin(area: Rectangle, { width, height }: typeof LOGIN_SIZE): Rectangle {
  return { x: Math.round(area.x + (area.width - width) / 2), y: Math.round(area.y + (area.height - height) / 2), width, height };
}

async function leaveFullscreen(window: PlatformWindow): Promise<void> {
  const left = new Promise<void>((resolve) => {
    window.once('leave-fullscreen', () => resolve());
    window.once('closed', () => resolve());
  });
  window.setFullscreen(false);
  await left;
  await wait(FULLSCREEN_SETTLE_MS);
}
