import { readFileSync } from 'node:fs';
import type { NativeWindow, SizeLimits } from '../nativeWindow.ts';
import type { Cover } from './cover.ts';
import type { AtomName, XConnection } from './connection.ts';
import { windowIcon } from './icon.ts';

const SMALLEST_SIZE = 1 << 4;
const LARGEST_SIZE = 1 << 5;
const NORMAL_HINTS_LENGTH = 18;
const WITHOUT_DECORATIONS = [2, 0, 0, 0, 0];
/** A frame that is wider above than this holds a title bar. */
const WIDEST_BORDER = 10;

/** The browser's window as the window manager sees it. */
export class X11Window implements NativeWindow {
  hasTitleBar: boolean;
  private readonly listeners: (() => void)[] = [];
  private limits: SizeLimits | null = null;
  private icon: number[] | null = null;

  constructor(
    private readonly connection: XConnection,
    readonly id: number,
    private readonly style: { frameless: boolean; background: number },
    private readonly cover: Cover | null,
  ) {
    this.hasTitleBar = !style.frameless;
    this.setBackground(style.background);
    this.holdFrame();
    connection.on('event', ({ wid, name, atom }) => {
      if (wid !== id) return;
      if (name === 'PropertyNotify') this.propertyChanged(atom);
      else if (name === 'ConfigureNotify') this.changed();
    });
  }

  reveal(): void {
    this.cover?.lift();
  }

  setBackground(colour: number): void {
    this.connection.setBackground(this.id, colour);
  }

  limitSize(limits: SizeLimits): void {
    this.limits = limits;
    void this.holdSize();
  }

  setIcon(file: string): void {
    this.icon = windowIcon(readFileSync(file));
    void this.hold('_NET_WM_ICON', 'CARDINAL', this.icon);
  }

  activate(): void {
    const FROM_THE_USER = 2;
    this.connection.tellManager(this.id, '_NET_ACTIVE_WINDOW', [FROM_THE_USER, 0, 0, 0, 0]);
  }

  onChange(listener: () => void): void {
    this.listeners.push(listener);
  }

  private changed(): void {
    this.listeners.forEach((listener) => listener());
  }

  /** The browser writes its own idea of some of these now and then. */
  private propertyChanged(atom: number | undefined): void {
    const { atoms } = this.connection;
    if (atom === atoms._MOTIF_WM_HINTS) this.holdFrame();
    else if (atom === atoms.WM_NORMAL_HINTS) void this.holdSize();
    else if (atom === atoms._NET_WM_ICON && this.icon) void this.hold('_NET_WM_ICON', 'CARDINAL', this.icon);
    else if (atom === atoms._NET_FRAME_EXTENTS) void this.measureFrame();
    else if (atom === atoms._NET_WM_STATE || atom === atoms.WM_STATE) this.changed();
  }

  private holdFrame(): void {
    if (this.style.frameless) void this.hold('_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', WITHOUT_DECORATIONS);
  }

  /** Some window managers keep their title bar whatever a window asks for. */
  private async measureFrame(): Promise<void> {
    const [, , top = 0] = toNumbers(await this.connection.read(this.id, '_NET_FRAME_EXTENTS'));
    this.hasTitleBar = top > WIDEST_BORDER;
  }

  private async holdSize(): Promise<void> {
    if (!this.limits) return;
    const { smallest, largest } = this.limits;
    const hints = toNumbers(await this.connection.read(this.id, 'WM_NORMAL_HINTS'));
    while (hints.length < NORMAL_HINTS_LENGTH) hints.push(0);
    const limited = [(smallest.width && SMALLEST_SIZE) | (largest.width && LARGEST_SIZE), smallest.width, smallest.height, largest.width, largest.height];
    hints[0] = ((hints[0] ?? 0) & ~(SMALLEST_SIZE | LARGEST_SIZE)) | (limited[0] ?? 0);
    hints.splice(5, 4, ...limited.slice(1));
    await this.hold('WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  private async hold(property: AtomName, type: AtomName, values: readonly number[]): Promise<void> {
    const written = toNumbers(await this.connection.read(this.id, property));
    if (values.some((value, index) => value !== written[index])) this.connection.write(this.id, property, type, values);
  }
}

function toNumbers(words: Buffer): number[] {
  return Array.from({ length: words.length >> 2 }, (_, index) => words.readUInt32LE(index * 4));
}
