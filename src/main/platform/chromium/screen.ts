import type { Display, Point } from '../types.ts';
import type { X11Desktop } from '../x11/x11Desktop.ts';
import type { Page } from './page.ts';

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

  /** A page tells where the pointer is, but not exactly so while its window moves. */
  pointerHeld([x, y]: [number, number], x11: X11Desktop | null): void {
    if (!x11?.isFollowing) this.pointer = { x, y };
    x11?.followPointer((place) => (this.pointer = { x: place.x / this.pixelRatio, y: place.y / this.pixelRatio }));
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
