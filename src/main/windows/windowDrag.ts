import type { Platform, PlatformWindow, Point, Rectangle } from '../platform/types.ts';
import { displayNearest } from './displays.ts';

interface Drag {
  bounds: Rectangle;
  cursor: Point;
}

/** Moves a window with the cursor, by its own title bar. */
export class WindowDrag {
  private readonly drags = new WeakMap<PlatformWindow, Drag>();

  constructor(private readonly screen: Platform['screen']) {}

  start(window: PlatformWindow): void {
    // By the time a busy computer comes to it, the pointer may be far from the place that it has hold of.
    const cursor = this.screen.pressed();
    if (window.isMaximised()) this.restoreUnder(window, cursor);
    this.drags.set(window, { bounds: window.getBounds(), cursor });
  }

  move(window: PlatformWindow): void {
    const drag = this.drags.get(window);
    if (!drag) return;
    const cursor = this.screen.cursor();
    moveTo(window, { x: drag.bounds.x + cursor.x - drag.cursor.x, y: drag.bounds.y + cursor.y - drag.cursor.y });
  }

  end(window: PlatformWindow): void {
    this.drags.delete(window);
  }

  /** The cursor stays over the same part of the title bar, though the window shrinks. */
  private restoreUnder(window: PlatformWindow, cursor: Point): void {
    const { workArea } = displayNearest(this.screen.displays(), cursor);
    const share = clamp((cursor.x - workArea.x) / workArea.width, 0.15, 0.85);
    const offset = clamp(cursor.y - workArea.y, 8, 32);
    window.unmaximise();
    moveTo(window, { x: cursor.x - window.getBounds().width * share, y: cursor.y - offset });
  }
}

function moveTo(window: PlatformWindow, { x, y }: Point): void {
  window.setBounds({ ...window.getBounds(), x: Math.round(x), y: Math.round(y) });
}

function clamp(value: number, smallest: number, largest: number): number {
  return Math.min(largest, Math.max(smallest, value));
}
