import type { Shape, XClient, XDisplay, XEvent } from 'x11';
import { Emitter } from '../emitter.ts';
import type { Point, Rectangle } from '../types.ts';

const ATOMS = [
  'CARDINAL',
  'WINDOW',
  'WM_CLASS',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  'WM_TRANSIENT_FOR',
  '_LUMETO_HOST',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_FRAME_EXTENTS',
  '_NET_WM_ICON',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_XSETTINGS_S0',
  '_XSETTINGS_SETTINGS',
] as const;

const LONGEST_PROPERTY = 65_536;
/** Of a reply's keys and buttons. */
const ANY_BUTTON = 0x1f00;

/** Where the pointer is, and whether a button is down. */
export type PointerState = Point & { isHeld: boolean };

export type AtomName = (typeof ATOMS)[number];

/** This process's own connection to the X server, beside the browser's. */
export class XConnection extends Emitter<{ event: XEvent }> {
  readonly root: number;

  private constructor(
    private readonly client: XClient,
    private readonly display: XDisplay,
    readonly atoms: Record<AtomName, number>,
    private readonly shape: Shape | null,
    private readonly masks: typeof import('x11').default.eventMask,
  ) {
    super();
    this.root = display.screen[0]?.root ?? 0;
    client.on('event', (event) => this.emit('event', event));
    // A window may be gone before an order about it arrives.
    client.on('error', () => {});
    client.stream.unref();
    client.ChangeWindowAttributes(this.root, { eventMask: masks.SubstructureNotify });
  }

  static async open(): Promise<XConnection | null> {
    const { default: x11 } = await import('x11');
    const display = await new Promise<XDisplay | null>((resolve) => {
      x11.createClient({ disableBigRequests: true }, (error, ready) => resolve(error ? null : ready));
    });
    if (!display) return null;
    const { client } = display;
    const intern = (name: string) => new Promise<number>((resolve) => client.InternAtom(false, name, (_error, atom) => resolve(atom)));
    const [shape, ...atoms] = await Promise.all([
      new Promise<Shape | null>((resolve) => client.require('shape', (error, found) => resolve(error ? null : found))),
      ...ATOMS.map(intern),
    ]);
    const byName = Object.fromEntries(ATOMS.map((name, index) => [name, atoms[index]])) as Record<AtomName, number>;
    return new XConnection(client, display, byName, shape, x11.eventMask);
  }

  watch(window: number): void {
    this.client.ChangeWindowAttributes(window, { eventMask: this.masks.PropertyChange | this.masks.StructureNotify });
  }

  ignore(window: number): void {
    this.client.ChangeWindowAttributes(window, { eventMask: 0 });
  }

  /** Of all that are there already, as if each had just been made; the window manager may have put them into frames of its own. */
  async tellOfWindows(parent = this.root): Promise<void> {
    const windows = await new Promise<number[]>((resolve) =>
      this.client.QueryTree(parent, (error, found) => resolve(error ? [] : found.children)),
    );
    for (const wid of windows) {
      this.client.GetGeometry(wid, (error, place) => !error && this.emit('event', { name: 'CreateNotify', wid, width: place.width }));
      void this.tellOfWindows(wid);
    }
  }

  setBackground(window: number, backgroundPixel: number): void {
    this.client.ChangeWindowAttributes(window, { backgroundPixel });
  }

  /**
   * A plain window of one colour, outside the window manager's care. It leaves one pixel of
   * what it covers free: a browser paints nothing in a window that is hidden altogether.
   */
  createCover({ x, y, width, height }: Rectangle, backgroundPixel: number): number {
    const { client, shape } = this;
    const cover = client.AllocID();
    client.CreateWindow(cover, this.root, x, y, width, height, 0, 0, 0, 0, { backgroundPixel, overrideRedirect: 1 });
    const free = [
      [0, 0, width, height - 1],
      [0, height - 1, width - 1, 1],
    ];
    shape?.Rectangles(shape.Op.Set, shape.Kind.Bounding, cover, 0, 0, free);
    client.MapWindow(cover);
    return cover;
  }

  show(window: number): void {
    this.client.MapWindow(window);
  }

  hide(window: number): void {
    this.client.UnmapWindow(window);
  }

  raise(window: number): void {
    this.client.RaiseWindow(window);
  }

  place(window: number, { x, y, width, height }: Rectangle): void {
    this.client.MoveResizeWindow(window, x, y, width, height);
  }

  destroy(window: number): void {
    this.client.DestroyWindow(window);
  }

  read(window: number, property: AtomName): Promise<Buffer> {
    return new Promise((resolve) => {
      this.client.GetProperty(0, window, this.atoms[property], 0, 0, LONGEST_PROPERTY, (error, reply) =>
        resolve(error ? Buffer.alloc(0) : Buffer.from(reply.data)),
      );
    });
  }

  write(window: number, property: AtomName, type: AtomName, values: readonly number[]): void {
    this.client.ChangeProperty(0, window, this.atoms[property], this.atoms[type], 32, toWords(values));
  }

  /** The monitors, one after the other; without Xinerama the whole screen counts as one. */
  monitors(): Promise<Rectangle[]> {
    const { pixel_width: width = 0, pixel_height: height = 0 } = this.display.screen[0] ?? {};
    const whole = [{ x: 0, y: 0, width, height }];
    return new Promise((resolve) => {
      this.client.require('xinerama', (missing, xinerama) => {
        if (missing) return resolve(whole);
        xinerama.QueryScreens((error, monitors) => resolve(error ? whole : monitors));
      });
    });
  }

  /** What the desktop tells all its programs; empty where nothing manages that. */
  async settings(): Promise<Buffer> {
    const manager = await new Promise<number>((resolve) =>
      this.client.GetSelectionOwner(this.atoms._XSETTINGS_S0, (error, owner) => resolve(error ? 0 : owner)),
    );
    return manager ? this.read(manager, '_XSETTINGS_SETTINGS') : Buffer.alloc(0);
  }

  /** A request to the window manager about one window. */
  tellManager(window: number, message: AtomName, values: readonly number[]): void {
    const event = Buffer.alloc(32);
    event[0] = 33; // client message
    event[1] = 32; // of 32-bit values
    toWords([window, this.atoms[message], ...values]).copy(event, 4);
    this.client.SendEvent(this.root, false, this.masks.SubstructureNotify | this.masks.SubstructureRedirect, event);
  }

  pointer(): Promise<PointerState> {
    return new Promise((resolve, reject) => {
      this.client.QueryPointer(this.root, (error, place) =>
        error ? reject(error) : resolve({ x: place.rootX, y: place.rootY, isHeld: (place.keyMask & ANY_BUTTON) !== 0 }),
      );
    });
  }
}

function toWords(values: readonly number[]): Buffer {
  return Buffer.from(Uint32Array.from(values).buffer);
}
