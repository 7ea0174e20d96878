import type { Display, Point } from '../types.ts';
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
}

export class Screen {
  private known: Display[] = [];
  private pointer: Point = { x: 0, y: 0 };

  displays = (): Display[] => this.known;
  cursor = (): Point => this.pointer;

  moveCursor(point: Point): void {
    this.pointer = point;
  }

  async look(page: Page): Promise<void> {
    const { screenInfos } = await page.ask<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }));
    if (screenInfos.length > 0) this.known = screenInfos.map(toDisplay);
  }
}

function toDisplay(info: ScreenInfo): Display {
  return {
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    primary: info.isPrimary,
  };
}
