import { Emitter } from '../../emitter.ts';
import type { Display, Point } from '../../types.ts';
import type { HeldPointer } from '../../wire.ts';
import type { X11Desktop } from '../../x11/x11Desktop.ts';
import type { Page } from '../pages/page.ts';

/** Nobody lets go and takes hold of something else as fast as this. */
const SAME_HOLD_MS = 150;

interface ScreenInfo {
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  isPrimary: boolean;
  devicePixelRatio: number;
}

export class Screen extends Emitter<{ scaled: void }> {
  private known: Display[] = [];
  private pointer: Point = { x: 0, y: 0 };
  private press: Point = { x: 0, y: 0 };
  /** Of the system's pixels to screen units. */
  private ratio = 1;

  get pixelRatio(): number {
    return this.ratio;
  }

  set pixelRatio(ratio: number) {
    if (ratio === this.ratio) return;
    this.ratio = ratio;
    this.emit('scaled');
  }

  /** How far the browser's word of a window's place may be from where it was put: at 125 %, few units end on a pixel. */
  get rounding(): number {
    return Number.isInteger(this.ratio) ? 0 : 2;
  }

  displays = (): Display[] => this.known;
  cursor = (): Point => this.pointer;
  pressed = (): Point => this.press;

  /**
   * Once a window follows the pointer, its page no longer knows exactly where that is; the window system does.
   * But on a busy computer the pointer may have let go by now and be about something else.
   */
  async pointerHeld({ x, y, at, pressed }: HeldPointer, x11: X11Desktop | null): Promise<void> {
    const now = await x11?.pointer().catch(() => null);
    const isSameHold = now?.isHeld && Date.now() - at < SAME_HOLD_MS;
    this.press = pressed;
    this.pointer = isSameHold ? { x: now.x / this.pixelRatio, y: now.y / this.pixelRatio } : { x, y };
  }

  async look(page: Page): Promise<void> {
    const { screenInfos } = await page.ask<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }));
    if (screenInfos.length === 0) return;
    this.known = screenInfos.map(toDisplay);
    this.pixelRatio = screenInfos[0]?.devicePixelRatio ?? 1;
  }
}

/** To some window managers a window without a frame that fills a monitor exactly is in fullscreen, where nobody can move it. */
function toDisplay(info: ScreenInfo): Display {
  const bounds = { x: info.left, y: info.top, width: info.width, height: info.height };
  const isWhole = info.availWidth === info.width && info.availHeight === info.height;
  return {
    bounds,
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight - Number(isWhole) },
    primary: info.isPrimary,
  };
}
