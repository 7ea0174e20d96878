import type { Rectangle } from '../types.ts';
import type { XConnection } from './connection.ts';

const LONGEST_MS = 10_000;

/** Keeps a window's place in the window's own colour while the browser still shows its own. */
export class Cover {
  private readonly id: number;
  private readonly stop: () => void;
  private readonly timer: NodeJS.Timeout;
  private isLifted = false;

  constructor(
    private readonly connection: XConnection,
    readonly bounds: Rectangle,
    colour: number,
  ) {
    this.id = connection.createCover(bounds, colour);
    // Two covers that rise above each other would never come to an end, and keep the whole screen busy.
    this.stop = connection.on('event', ({ name, overrideRedirect }) => {
      if (!overrideRedirect && (name === 'MapNotify' || name === 'ConfigureNotify')) connection.raise(this.id);
    });
    this.timer = setTimeout(() => this.lift(), LONGEST_MS);
  }

  lift(): void {
    if (this.isLifted) return;
    this.isLifted = true;
    clearTimeout(this.timer);
    this.stop();
    this.connection.destroy(this.id);
  }
}
