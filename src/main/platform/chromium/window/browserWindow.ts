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

/** How long a window manager may take to maximise a window or undo it. Some never do. */
const LONGEST_CHANGE_MS = 1500;
const TELL_AGAIN_MS = 100;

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

  /**
   * The browser only passes it on: seen before it is done, the window would seem to have been changed back by its user.
   * One that is just leaving fullscreen hears nothing else, and is told again.
   */
  async sendState(windowState: WindowState): Promise<void> {
    await this.send({ windowState });
    if (windowState !== 'normal' && windowState !== 'maximized') return;
    const end = performance.now() + LONGEST_CHANGE_MS;
    while ((await this.see()).windowState !== windowState && performance.now() < end) {
      await pause(TELL_AGAIN_MS);
      await this.send({ windowState });
    }
  }

  private find(): Promise<{ windowId: number; bounds: BrowserBounds }> {
    return this.page.ask('Browser.getWindowForTarget');
  }
}
