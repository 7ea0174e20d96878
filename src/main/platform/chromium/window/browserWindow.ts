import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from '../pages/page.ts';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface BrowserBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: WindowState;
}

/** How long a window manager may take to maximise a window. Some never do. */
const LONGEST_CHANGE_MS = 1500;
const LOOK_AGAIN_MS = 50;

/** A page's window as its browser knows it. */
export class BrowserWindow {
  constructor(private readonly page: Pick<Page, 'ask'>) {}

  async see(): Promise<BrowserBounds> {
    return (await this.find()).bounds;
  }

  async send(bounds: Partial<BrowserBounds>): Promise<void> {
    const { windowId } = await this.find();
    await this.page.ask('Browser.setWindowBounds', { windowId, bounds });
  }

  /** The browser only passes it on. Seen before it is done, the window would seem to have been changed back by its user. */
  async sendState(windowState: WindowState): Promise<void> {
    await this.send({ windowState });
    const end = performance.now() + LONGEST_CHANGE_MS;
    while (windowState === 'maximized' && (await this.see()).windowState !== windowState && performance.now() < end)
      await pause(LOOK_AGAIN_MS);
  }

  private find(): Promise<{ windowId: number; bounds: BrowserBounds }> {
    return this.page.ask('Browser.getWindowForTarget');
  }
}
