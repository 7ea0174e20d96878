import type { NativeWindow, Size, WindowStyle } from '../nativeWindow.ts';
import type { Point, Rectangle } from '../types.ts';
import { XConnection, type PointerState } from './connection.ts';
import { Cover } from './cover.ts';
import { scaleOf } from './scale.ts';
import { X11Window } from './x11Window.ts';

const SMALLEST_WINDOW = 100;
const LONGEST_WAIT_MS = 3000;

/** The part of the desktop that the X server offers: the window's frame, its limits, and the pointer. */
export class X11Desktop {
  private constructor(
    private readonly connection: XConnection,
    /** Of the screen's pixels to the browser's units, as far as it can be known before there is a window. */
    readonly pixelRatio: number,
  ) {}

  static async open(): Promise<X11Desktop | null> {
    const connection = process.env.DISPLAY ? await XConnection.open().catch(() => null) : null;
    return connection && new X11Desktop(connection, scaleOf(await connection.settings()));
  }

  /** The middle of the monitor that the pointer is on, in pixels. */
  async centre({ width, height }: Size): Promise<Rectangle> {
    const [monitors, pointer] = await Promise.all([this.connection.monitors(), this.connection.pointer()]);
    const monitor = monitors.find((each) => contains(each, pointer)) ?? monitors[0] ?? { x: 0, y: 0, width, height };
    const middle = (start: number, room: number, size: number): number => start + Math.max(0, Math.round((room - size) / 2));
    return { x: middle(monitor.x, monitor.width, width), y: middle(monitor.y, monitor.height, height), width, height };
  }

  /** Shows the window's own colour in its place until its page has painted. */
  cover(bounds: Rectangle, colour: number): Cover {
    return new Cover(this.connection, bounds, colour);
  }

  /**
   * Finds the next window of a browser, as a rule before it appears: by the number of its process, or by its windows' class. A
   * browser may take long to start, but its window comes just before its page.
   */
  nextWindow(browser: number | string, style: WindowStyle, cover: Cover | null, page: Promise<unknown>): Promise<NativeWindow | null> {
    const { connection } = this;
    const candidates = new Set<number>();
    const mark = typeof browser === 'string' ? 'WM_CLASS' : '_NET_WM_PID';
    return new Promise((resolve) => {
      let isFound = false;
      const finish = (window: NativeWindow | null): void => {
        isFound = true;
        clearTimeout(timer);
        stop();
        candidates.forEach((wid) => connection.ignore(wid));
        candidates.clear();
        resolve(window);
      };
      let timer: NodeJS.Timeout | undefined;
      const giveUp = (): void => {
        cover?.lift();
        finish(null);
      };
      page.then(() => {
        if (isFound) return;
        timer = setTimeout(giveUp, LONGEST_WAIT_MS);
        // When this process was held up, the window came before anybody looked out for it.
        void connection.tellOfWindows();
      }, giveUp);
      const examine = async (wid: number): Promise<void> => {
        const [value, owner] = await Promise.all([connection.read(wid, mark), connection.read(wid, '_LUMETO_HOST')]);
        const isMeant = typeof browser === 'string' ? value.toString().endsWith(`\0${browser}\0`) : value.equals(numberOf(browser));
        // The browser's earlier windows bear the same mark, and in a sandbox another Lumeto's do, too.
        if (!isMeant || owner.length > 0 || !candidates.delete(wid)) return;
        connection.write(wid, '_LUMETO_HOST', 'CARDINAL', [process.pid]);
        finish(new X11Window(connection, wid, style, cover));
      };
      const stop = connection.on('event', ({ name, wid, width = 0, overrideRedirect, atom }) => {
        if (name === 'CreateNotify' && width >= SMALLEST_WINDOW && !overrideRedirect) {
          candidates.add(wid);
          connection.watch(wid);
          void examine(wid);
        } else if (name === 'PropertyNotify' && atom === connection.atoms[mark] && candidates.has(wid)) void examine(wid);
      });
    });
  }

  pointer(): Promise<PointerState> {
    return this.connection.pointer();
  }
}

function numberOf(processId: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(processId);
  return bytes;
}

function contains({ x, y, width, height }: Rectangle, point: Point): boolean {
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
}
