import type { Display, Point } from '../../types.ts';
import type { HeldPointer } from '../../wire.ts';
import type { X11Desktop } from '../../x11/x11Desktop.ts';
import type { Page } from '../pages/page.ts';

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

export class Screen {
  private known: Display[] = [];
  private pointer: Point = { x: 0, y: 0 };
  pixelRatio = 1;

  displays = (): Display[] => this.known;
  cursor = (): Point => this.pointer;

  /** Once a window follows the pointer, its page no longer knows exactly where that is; the window system does. */
  async pointerHeld({ x, y, isFirst }: HeldPointer, x11: X11Desktop | null): Promise<void> {
    const place = isFirst ? null : await x11?.pointer().catch(() => null);
    this.pointer = place ? { x: place.x / this.pixelRatio, y: place.y / this.pixelRatio } : { x, y };
  }

  async look(page: Page): Promise<void> {
    const { screenInfos } = await page.ask<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }));
    if (screenInfos.length === 0) return;
    this.known = screenInfos.map(toDisplay);
    this.pixelRatio = screenInfos[0]?.devicePixelRatio ?? 1;
  }
}

function toDisplay(info: ScreenInfo): Display {
  return {
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    primary: info.isPrimary,
  };
}
