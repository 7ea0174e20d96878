/*
 * Creates the workspace window, hands it to the appearance and the trusted-renderer record, and
 * ties the application's life to it: once it closes, the application quits. The other methods act
 * on the window only while it is alive.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Appearance } from '../appearance.ts';
import type { Platform, PlatformWindow } from '../platform/types.ts';
import { clearTrustedRendererWindow, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { LOGIN_SIZE } from './windowHandler.ts';

/** The one window that shows the workspace. */
export class MainWindow {
  private window: PlatformWindow | null = null;

  constructor(private readonly platform: Platform) {}

  get current(): PlatformWindow | null {
    // Both no window and a destroyed one give null, since `undefined === false` is false too.
    return this.window?.isDestroyed() === false ? this.window : null;
  }

  async createWindow(appearance: Appearance): Promise<PlatformWindow> {
    const window = await this.platform.createWindow({
      ...LOGIN_SIZE,
      backgroundColour: appearance.getAppearanceBackground(),
      resizable: false,
      frameless: true,
      bridgeScript: await this.readBridgeScript(),
    });
    this.window = window;
    window.setMaximisable(false);
    window.setFullscreenable(false);
    appearance.attachAppearanceWindow(window);
    setTrustedRendererWindow(window);
    window.once('closed', () => {
      clearTrustedRendererWindow(window);
      this.platform.quit();
    });
    return window;
  }

  focusExistingWindow(): boolean {
    // Falls back to any other living window; false tells the caller that there was none to focus.
    const window = this.current ?? this.platform.windows().find((each) => !each.isDestroyed());
    if (window) bringForward(window);
    return Boolean(window);
  }

  refreshLumeto(): void {
    this.current?.page.reload();
  }

  private async readBridgeScript(): Promise<string> {
    const script = await readFile(join(this.platform.appPath, 'bridge.js'), 'utf8');
    // Put ahead of the script so that `hostSystem` is defined before its first line runs.
    return `const hostSystem = ${JSON.stringify({ arch: process.arch, platform: process.platform })};\n${script}`;
  }
}

/**
 * Restores and shows before focusing, so that the focus goes to a window that can be seen.
 */
export function bringForward(window: PlatformWindow): void {
  if (window.isMinimised()) window.restore();
  if (!window.isVisible()) window.show();
  window.focus();
}
