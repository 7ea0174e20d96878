import { notifyPage } from '../ipc/notifyPage.ts';
import type { Platform, PlatformWindow, Unsubscribe } from '../platform/types.ts';
import { getTrustedRendererWindow } from '../security/trustedRenderer.ts';

interface Watch {
  publish(): void;
  end(): void;
}

/** macOS: keeps the workspace's header and the system's own title bar from standing above each other. */
export class FullscreenWatch {
  private readonly watches = new WeakMap<PlatformWindow, Watch>();

  constructor(private readonly platform: Pick<Platform, 'windowChrome'>) {}

  /** Tells the page the present state, and every later one. */
  start(window: PlatformWindow): void {
    const watch = this.watches.get(window) ?? this.open(window);
    watch.publish();
  }

  stop(window: PlatformWindow): void {
    const watch = this.watches.get(window);
    if (!watch) return;
    this.watches.delete(window);
    watch.end();
    if (window.isDestroyed()) return;
    this.hideTitlebar(window, false);
    window.setSystemButtonsVisible(true);
  }

  private open(window: PlatformWindow): Watch {
    const publish = (): void => {
      if (!isTrusted(window)) return;
      const isFullscreen = window.isFullscreen();
      if (isFullscreen) {
        // The system builds its fullscreen title bar only after it has reported fullscreen.
        setImmediate(() => {
          if (isTrusted(window) && this.watches.get(window) === watch && window.isFullscreen()) this.hideTitlebar(window, true);
        });
      } else {
        this.hideTitlebar(window, false);
      }
      window.setSystemButtonsVisible(false);
      notifyPage(window.page, 'win:fullscreen', isFullscreen);
    };
    const subscriptions: Unsubscribe[] = [
      window.on('enter-fullscreen', publish),
      window.on('leave-fullscreen', publish),
      window.page.on('navigating', () => this.stop(window)),
    ];
    const watch: Watch = { publish, end: () => subscriptions.forEach((unsubscribe) => unsubscribe()) };
    this.watches.set(window, watch);
    return watch;
  }

  private hideTitlebar(window: PlatformWindow, isHidden: boolean): void {
    const { windowChrome } = this.platform;
    if (!windowChrome) return;
    try {
      if (windowChrome.setFullscreenTitlebarHidden(window, isHidden)) return;
    } catch {
      // Said below, as for an answer of false.
    }
    console.warn('Unable to update the macOS fullscreen title bar.');
  }
}

function isTrusted(window: PlatformWindow): boolean {
  return window === getTrustedRendererWindow();
}
