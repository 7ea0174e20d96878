import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { DialogOwner, NativeWindow, Size, SizeLimits, WindowStyle } from '../nativeWindow.ts';
import type { Rectangle, Unsubscribe } from '../types.ts';
import type { Cover } from './cover.ts';
import type { AtomName, XConnection } from './connection.ts';
import { windowIcon } from './icon.ts';
import { tieWindows } from './ownedWindows.ts';

const SMALLEST_SIZE = 1 << 4;
const LARGEST_SIZE = 1 << 5;
const NORMAL_HINTS_LENGTH = 18;
const WITHOUT_DECORATIONS = [2, 0, 0, 0, 0];
/** Until then the browser shows the page's own icon, and the start has better things to do. */
const ICON_DELAY_MS = 1000;
/** As long as a window manager may take to forget a window. */
const HIDDEN_MS = 100;
/** For a window manager that says nothing when nothing changes. */
const LONGEST_STEP_MS = 500;
/** A frame that is wider above than this holds a title bar. */
const WIDEST_BORDER = 10;

/** The browser's window as the window manager sees it. */
export class X11Window implements NativeWindow {
  hasTitleBar: boolean;
  isFullscreen = false;
  private readonly listeners: (() => void)[] = [];
  private limits: SizeLimits | null = null;
  private background = 0;
  private iconFile = '';
  private icon: number[] | null = null;
  private changes: Promise<void> = Promise.resolve();
  private tellPlaced = (): void => {};
  private readonly stop: Unsubscribe;

  constructor(
    private readonly connection: XConnection,
    readonly id: number,
    private readonly style: WindowStyle,
    private readonly cover: Cover | null,
  ) {
    this.hasTitleBar = !style.frameless;
    this.setBackground(style.background);
    // Before the window appears, the window manager takes its place for granted.
    if (cover) connection.place(id, cover.bounds);
    this.holdFrame();
    this.stop = connection.on('event', ({ wid, name, atom }) => {
      if (wid !== id) return;
      if (name === 'PropertyNotify') this.propertyChanged(atom);
      else if (name === 'ConfigureNotify') {
        this.tellPlaced();
        this.changed();
      }
    });
  }

  reveal(): void {
    this.cover?.lift();
    this.askFor('_NET_WM_STATE_ABOVE', this.style.alwaysOnTop);
    setTimeout(() => this.showIcon(), ICON_DELAY_MS).unref();
  }

  async appearAnew(): Promise<void> {
    this.connection.hide(this.id);
    await pause(HIDDEN_MS);
    this.connection.show(this.id);
  }

  /** A slow window manager carries out every step of an animation one by one, long after it should have ended: it gets one at a time. */
  async setBounds({ x, y, width, height }: Rectangle, pixelRatio: number): Promise<boolean> {
    const place = { x: Math.round(x * pixelRatio), y: Math.round(y * pixelRatio), ...inPixels({ width, height }, pixelRatio) };
    // The browser puts its own colour back now and then; it shows where the window grows faster than its page.
    this.connection.setBackground(this.id, this.background);
    const placed = new Promise<void>((resolve) => (this.tellPlaced = resolve));
    this.connection.place(this.id, place);
    await Promise.race([placed, pause(LONGEST_STEP_MS)]);
    return true;
  }

  setBackground(colour: number): void {
    this.background = colour;
    this.connection.setBackground(this.id, colour);
  }

  async limitSize({ smallest, largest }: SizeLimits, pixelRatio: number): Promise<void> {
    this.limits = { smallest: inPixels(smallest, pixelRatio), largest: inPixels(largest, pixelRatio) };
    await this.holdSize();
  }

  setIcon(file: string): void {
    if (file === this.iconFile) return;
    this.iconFile = file;
    if (this.icon) this.showIcon();
  }

  activate(): void {
    const FROM_THE_USER = 2;
    this.connection.tellManager(this.id, '_NET_ACTIVE_WINDOW', [FROM_THE_USER, 0, 0, 0, 0]);
  }

  unminimise(): boolean {
    this.connection.show(this.id);
    return true;
  }

  get asOwner(): DialogOwner {
    return { id: this.id, tie: (processId) => tieWindows(this.connection, processId, this.id) };
  }

  onChange(listener: () => void): void {
    this.listeners.push(listener);
  }

  release(): void {
    this.stop();
    this.cover?.lift();
  }

  passOn(style: WindowStyle): NativeWindow {
    return new X11Window(this.connection, this.id, style, null);
  }

  leaveFullscreen(): void {
    if (this.isFullscreen) this.askFor('_NET_WM_STATE_FULLSCREEN', false);
  }

  private askFor(state: '_NET_WM_STATE_ABOVE' | '_NET_WM_STATE_FULLSCREEN', isWanted: boolean): void {
    const BY_THE_APPLICATION = 1;
    this.connection.tellManager(this.id, '_NET_WM_STATE', [Number(isWanted), this.connection.atoms[state], 0, BY_THE_APPLICATION]);
  }

  private showIcon(): void {
    if (!this.iconFile) return;
    try {
      this.icon = windowIcon(readFileSync(this.iconFile));
      this.holdIcon();
    } catch (error) {
      console.warn('The window keeps its icon:', (error as Error).message);
    }
  }

  private changed(): void {
    this.listeners.forEach((listener) => listener());
  }

  /** The browser writes its own idea of some of these now and then. */
  private propertyChanged(atom: number | undefined): void {
    const { atoms } = this.connection;
    if (atom === atoms._MOTIF_WM_HINTS) this.holdFrame();
    else if (atom === atoms.WM_NORMAL_HINTS) void this.holdSize();
    else if (atom === atoms._NET_WM_ICON) this.holdIcon();
    else if (atom === atoms._NET_FRAME_EXTENTS) void this.measureFrame();
    else if (atom === atoms._NET_WM_STATE) void this.readState();
    else if (atom === atoms.WM_STATE) this.changed();
  }

  private async readState(): Promise<void> {
    const states = toNumbers(await this.connection.read(this.id, '_NET_WM_STATE'));
    this.isFullscreen = states.includes(this.connection.atoms._NET_WM_STATE_FULLSCREEN);
    this.changed();
  }

  private holdFrame(): void {
    if (this.style.frameless) void this.hold('_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', () => WITHOUT_DECORATIONS);
  }

  private holdIcon(): void {
    void this.hold('_NET_WM_ICON', 'CARDINAL', (written) => this.icon ?? written);
  }

  /** Some window managers keep their title bar whatever a window asks for. */
  private async measureFrame(): Promise<void> {
    const [, , top = 0] = toNumbers(await this.connection.read(this.id, '_NET_FRAME_EXTENTS'));
    this.hasTitleBar = top > WIDEST_BORDER;
  }

  private holdSize(): Promise<void> {
    return this.hold('WM_NORMAL_HINTS', 'WM_SIZE_HINTS', (written) => {
      if (!this.limits) return written;
      const { smallest, largest } = this.limits;
      const [flags = 0, ...hints] = Array.from({ length: NORMAL_HINTS_LENGTH }, (_, index) => written[index] ?? 0);
      hints.splice(4, 4, smallest.width, smallest.height, largest.width, largest.height);
      return [(flags & ~(SMALLEST_SIZE | LARGEST_SIZE)) | (smallest.width && SMALLEST_SIZE) | (largest.width && LARGEST_SIZE), ...hints];
    });
  }

  /** One after the other, so that each sees what the one before it has written. */
  private hold(property: AtomName, type: AtomName, change: (written: number[]) => readonly number[]): Promise<void> {
    this.changes = this.changes.then(async () => {
      const written = toNumbers(await this.connection.read(this.id, property));
      const values = change(written);
      if (values.some((value, index) => value !== written[index])) this.connection.write(this.id, property, type, values);
    });
    return this.changes;
  }
}

function inPixels({ width, height }: Size, pixelRatio: number): Size {
  return { width: Math.round(width * pixelRatio), height: Math.round(height * pixelRatio) };
}

function toNumbers(words: Buffer): number[] {
  return Array.from({ length: words.length >> 2 }, (_, index) => words.readUInt32LE(index * 4));
}
