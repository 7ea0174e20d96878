import type { Rectangle } from '../types.ts';
import type { XConnection } from './connection.ts';

const LONGEST_MS = 10_000;

/** Keeps a window's place in the window's own colour while the browser still shows its own. */
export class Cover {
  private readonly id: number;
  private readonly stop: () => void;
  private readonly timer: NodeJS.Timeout;

  constructor(
    private readonly connection: XConnection,
    bounds: Rectangle,
    colour: number,
  ) {
    this.id = connection.createCover(bounds, colour);
    this.stop = connection.on('event', ({ name, wid }) => {
      if (wid !== this.id && (name === 'MapNotify' || name === 'ConfigureNotify')) connection.raise(this.id);
    });
    this.timer = setTimeout(() => this.lift(), LONGEST_MS);
  }

  lift(): void {
    clearTimeout(this.timer);
    this.stop();
    this.connection.destroy(this.id);
  }
}
