import { notifyPage } from '../ipc/notifyPage.ts';
import type { BridgeEvent, Platform, PlatformWindow } from '../platform/types.ts';
import { getTrustedRendererWindow, registerPrivilegedIpcHandler, registerPrivilegedIpcListener } from '../security/trustedRenderer.ts';
import { FullscreenWatch } from './fullscreenWatch.ts';
import { WindowDrag } from './windowDrag.ts';
import { isInMainMode } from './windowMode.ts';

type Desktop = Pick<Platform, 'bridge' | 'screen' | 'windowChrome'>;

/** The host's half of the title bar that the workspace draws. */
export function WindowManagementIcons(platform: Desktop): void {
  const { bridge } = platform;
  const isMac = process.platform === 'darwin';
  const drag = new WindowDrag(platform.screen);
  if (isMac && !platform.windowChrome) console.warn('Native macOS window chrome is unavailable.');

  registerPrivilegedIpcHandler(bridge, 'win:close', (event) => act(event, always, (window) => window.close()));
  registerPrivilegedIpcHandler(bridge, 'win:min', (event) => act(event, always, (window) => window.minimise()));
  registerPrivilegedIpcHandler(bridge, 'win:has-title-bar', () => getTrustedRendererWindow()?.hasSystemTitleBar ?? false);
  registerPrivilegedIpcHandler(bridge, 'win:max', (event) =>
    act(
      event,
      (window) => isInMainMode(window) && window.isMaximisable(),
      (window) => (window.isMaximised() ? window.unmaximise() : window.maximise()),
    ),
  );
  registerPrivilegedIpcHandler(bridge, 'win:enter-fullscreen', (event) =>
    act(
      event,
      (window) => isMac && isInMainMode(window) && window.isFullscreenable() && !window.isFullscreen(),
      (window) => window.setFullscreen(true),
    ),
  );
  registerPrivilegedIpcHandler(bridge, 'win:exit-fullscreen', (event) =>
    act(
      event,
      (window) => isMac && window.isFullscreen(),
      (window) => window.setFullscreen(false),
    ),
  );

  registerPrivilegedIpcHandler(bridge, 'win:drag:start', (event) => act(event, isDraggable, (window) => drag.start(window)));
  registerPrivilegedIpcListener(bridge, 'win:drag:move', (event) => act(event, isDraggable, (window) => drag.move(window)));
  registerPrivilegedIpcListener(bridge, 'win:drag:end', (event) => act(event, always, (window) => drag.end(window)));

  registerPrivilegedIpcListener(bridge, 'win:watch-maximised', (event) => act(event, always, watchMaximised));
  if (!isMac) return;
  const fullscreen = new FullscreenWatch(platform);
  registerPrivilegedIpcListener(bridge, 'win:watch-fullscreen', (event) => act(event, always, (window) => fullscreen.start(window)));
  registerPrivilegedIpcListener(bridge, 'win:unwatch-fullscreen', (event) => act(event, always, (window) => fullscreen.stop(window)));
}

const always = (): boolean => true;

const isDraggable = (window: PlatformWindow): boolean => isInMainMode(window) && !window.isFullscreen();

/** Acts on the window of the sending page; false when there is none, or when its state forbids it. */
function act(event: BridgeEvent, isAllowed: (window: PlatformWindow) => boolean, action: (window: PlatformWindow) => void): boolean {
  const window = getTrustedRendererWindow();
  if (!window || window.page !== event.page || !isAllowed(window)) return false;
  action(window);
  return true;
}

const maximisedWatches = new WeakSet<PlatformWindow>();

function watchMaximised(window: PlatformWindow): void {
  const publish = (): void => {
    if (window === getTrustedRendererWindow()) notifyPage(window.page, 'win:maximised', window.isMaximised());
  };
  if (!maximisedWatches.has(window)) {
    maximisedWatches.add(window);
    window.on('maximise', publish);
    window.on('unmaximise', publish);
  }
  publish();
}
