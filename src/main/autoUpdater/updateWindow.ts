/*
 * Shows the update's status in a small window above the others. The status is kept here, so it can
 * be set before the window exists; `open` sends the latest one once the page has loaded. The
 * window refuses to close until `allowClosing` is called.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { appOrigin } from '#settings';
import type { Appearance } from '../appearance.ts';
import type { Platform, PlatformWindow } from '../platform/types.ts';
import { serveFolder } from '../security/appProtocol.ts';

const SIZE = { width: 460, height: 220 };

/** Tells how far an update is. It stays for as long as the gate wants it to. */
export class UpdateWindow {
  private mayClose = false;
  private status = '';
  private window: PlatformWindow | null = null;

  constructor(private readonly platform: Platform) {}

  async open(appearance: Appearance): Promise<void> {
    const { platform } = this;
    const folder = join(platform.appPath, 'autoUpdater');
    // Comes before the page is loaded, since the page lies in this folder.
    serveFolder(platform, folder);
    const window = await platform.createWindow({
      ...SIZE,
      backgroundColour: appearance.getAppearanceBackground(),
      resizable: false,
      frameless: true,
      alwaysOnTop: true,
      // A function, so that a later `allowClosing` still counts for a window already open.
      mayClose: () => this.mayClose,
      bridgeScript: await readFile(join(folder, 'bridge.js'), 'utf8'),
    });
    this.window = window;
    window.setMaximisable(false);
    window.setFullscreenable(false);
    appearance.attachAppearanceWindow(window);
    await window.page.load(appOrigin);
    // Makes up for what was set while there was no page to hear it.
    this.showStatus();
  }

  setStatus(text: string): void {
    // Progress comes with every chunk, but 41.2 and 41.4 percent round to the same text and are
    // sent once.
    if (text === this.status) return;
    this.status = text;
    this.showStatus();
  }

  allowClosing(): void {
    this.mayClose = true;
  }

  giveWay(): void {
    this.window?.giveWay();
  }

  private showStatus(): void {
    // Comparing with false also rules out a window that hasn't been opened, where the call gives
    // undefined.
    if (this.window?.isDestroyed() === false) this.window.page.send('updater:status', this.status);
  }
}
