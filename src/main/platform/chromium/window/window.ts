import { Emitter } from '../../emitter.ts';
import type { DialogOwner, NativeWindow, Size, WindowStyle } from '../../nativeWindow.ts';
import type { PlatformWindow, Point, Rectangle, WindowEvents, WindowOptions } from '../../types.ts';
import type { FromPage } from '../../wire.ts';
import type { Page } from '../pages/page.ts';
import { BrowserWindow, type WindowState } from './browserWindow.ts';
import type { Screen } from './screen.ts';
import { stretch } from './stretch.ts';
import { WindowOrders } from './windowOrders.ts';

type Stretch = Extract<FromPage, { kind: 'stretch' }>;

const NO_LIMITS = { smallest: { width: 0, height: 0 }, largest: { width: 0, height: 0 } };

let lastId = 0;

export class Window extends Emitter<WindowEvents> implements PlatformWindow {
  readonly id = ++lastId;
  private state: WindowState = 'normal';
  private beforeMinimised: WindowState = 'normal';
  /** Fullscreen and minimising leave it as it is: the window comes back to it. */
  private maximisedBelow = false;
  private bounds: Rectangle;
  private normalBounds: Rectangle;
  private focused = true;
  private destroyed = false;
  private resizable: boolean;
  private isAmongTiles = false;
  icon = '';
  private maximisable = true;
  private fullscreenable = true;
  private smallest = { width: 0, height: 0 };
  private largest = { width: 0, height: 0 };
  private readonly browserWindow: BrowserWindow;
  private readonly orders = new WindowOrders({
    begin: () => this.native.limitSize(NO_LIMITS, this.screen.pixelRatio),
    settled: () => {
      this.limitSize();
      void this.look().then(() => this.insist());
    },
  });
  private nextBounds: Rectangle | null = null;
  private readonly steps: Rectangle[] = [];
  givesWay = false;
  /** What the window was when its edge was taken hold of. */
  private stretched: Rectangle | null = null;
  private stretches: Promise<void> = Promise.resolve();

  constructor(
    readonly page: Page,
    bounds: Rectangle,
    { backgroundColour, resizable = true }: WindowOptions,
    private readonly native: NativeWindow,
    private readonly screen: Screen,
  ) {
    super();
    this.browserWindow = new BrowserWindow(page);
    this.bounds = bounds;
    this.normalBounds = bounds;
    this.resizable = resizable;
    this.setBackgroundColour(backgroundColour);
    this.limitSize();
    page.on('resized', () => void this.look());
    page.on('loaded', () => this.tellEdges());
    page.on('message', ({ message }) => this.told(message));
    page.once('painted', () => void this.reveal(bounds));
    page.once('destroyed', () => this.destroy());
    native.onChange(() => void this.look());
    page.once(
      'destroyed',
      screen.on('scaled', () => this.limitSize()),
    );
  }

  get hasSystemTitleBar(): boolean {
    return this.native.hasTitleBar;
  }

  get asOwner(): DialogOwner | undefined {
    return this.native.asOwner;
  }

  isDestroyed = (): boolean => this.destroyed;
  isVisible = (): boolean => !this.destroyed && this.state !== 'minimized';
  isFocused = (): boolean => this.isVisible() && this.focused;
  isMinimised = (): boolean => this.state === 'minimized';
  isMaximised = (): boolean => this.state === 'maximized';
  isFullscreen = (): boolean => this.state === 'fullscreen';
  isMaximisable = (): boolean => this.maximisable;
  isFullscreenable = (): boolean => this.fullscreenable;
  getTitle = (): string => this.page.title;
  getBounds = (): Rectangle => ({ ...this.bounds });

  setBounds(bounds: Rectangle): void {
    this.setState('normal');
    const isWaiting = this.nextBounds !== null;
    this.nextBounds = { ...bounds };
    this.steps.push(this.nextBounds);
    this.adopt(bounds, 'normal');
    // An animation may be faster than the window manager: only its newest frame is worth sending.
    if (!isWaiting) this.orders.add(() => this.sendBounds());
  }

  setMinimumSize(width: number, height: number): void {
    this.smallest = { width, height };
    this.limitSize();
  }

  setMaximumSize(width: number, height: number): void {
    this.largest = { width, height };
    this.limitSize();
  }

  setResizable(resizable: boolean): void {
    if (this.isAmongTiles && resizable !== this.resizable) this.appearAnew(resizable ? null : this.bounds);
    this.resizable = resizable;
    this.limitSize();
    this.tellEdges();
  }

  setMaximisable(maximisable: boolean): void {
    this.maximisable = maximisable;
  }

  setFullscreenable(fullscreenable: boolean): void {
    this.fullscreenable = fullscreenable;
  }

  setFullscreen(fullscreen: boolean): void {
    if (fullscreen !== this.isFullscreen()) this.setState(fullscreen ? 'fullscreen' : 'normal');
  }

  /** Shows where the page has painted nothing yet. */
  setBackgroundColour(colour: string): void {
    const value = readColour(colour);
    this.page.order('Emulation.setDefaultBackgroundColorOverride', {
      color: { r: value >> 16, g: (value >> 8) & 255, b: value & 255, a: 1 },
    });
    this.native.setBackground(value);
  }

  setIcon(file: string): void {
    this.icon = file;
    this.native.setIcon(file);
  }

  setSystemButtonsVisible(): void {}

  show(): void {
    if (this.isMinimised()) this.restore();
  }

  focus(): void {
    this.page.order('Page.bringToFront');
    this.native.activate();
  }

  minimise(): void {
    this.setState('minimized');
  }

  restore(): void {
    if (!this.isMinimised()) return this.setState('normal');
    const state = this.beforeMinimised;
    this.orders.add(() => this.unminimise(state));
    this.adopt(state === 'normal' ? this.normalBounds : this.bounds, state);
  }

  maximise(): void {
    this.setState('maximized');
  }

  unmaximise(): void {
    if (this.isMaximised()) this.setState('normal');
  }

  close(): void {
    if (this.destroyed) return;
    this.emit('closing');
    this.page.order('Page.close');
  }

  giveWay(): void {
    this.givesWay = true;
  }

  private async reveal(size: Size): Promise<void> {
    await this.page.showsFrame();
    // Asked afterwards: by the answer the window may be growing to the workspace.
    this.isAmongTiles = (await this.isTiled(size)) && !this.resizable;
    if (this.isAmongTiles) this.appearAnew(size);
    this.native.reveal();
  }

  /** A window manager that tiles looks at a window's limits only as it appears: one that can't be resized is left as it is. */
  private appearAnew(fixed: Size | null): void {
    this.orders.add(async () => {
      if (fixed) await this.native.limitSize({ smallest: fixed, largest: fixed }, this.screen.pixelRatio);
      await this.native.appearAnew();
    });
  }

  /** The window manager has given a window of one size all the room there is. */
  private async isTiled({ width, height }: Size): Promise<boolean> {
    const seen = await this.browserWindow.see().catch(() => null);
    return seen !== null && Math.max(Math.abs(seen.width - width), Math.abs(seen.height - height)) > this.screen.rounding;
  }

  /** For the window that takes this one's place. */
  passOn(style: WindowStyle): NativeWindow {
    return this.native.passOn(style);
  }

  /** Its page has gone, and the window with it; what was last known of it can still be read in `closing`. */
  private destroy(): void {
    if (this.destroyed) return;
    this.orders.end();
    this.native.release();
    this.emit('closing');
    this.destroyed = true;
    this.emit('closed');
  }

  private told(message: FromPage): void {
    if (message.kind === 'focus') this.focused = message.focused;
    else if (message.kind === 'stretch') {
      const [from, to] = [this.screen.pressed(), this.screen.cursor()];
      const moved = { x: to.x - from.x, y: to.y - from.y };
      this.stretches = this.stretches.then(() => this.stretch(message, moved));
    }
  }

  private async stretch({ edge, isLast }: Stretch, moved: Point): Promise<void> {
    // Its page hears late of what has become of the window.
    if (!this.stretched) await this.look();
    const start = this.stretched ?? this.bounds;
    this.stretched = isLast ? null : start;
    if (!this.destroyed && this.resizable && this.state === 'normal') this.setBounds(stretch(start, edge, moved, this.smallest));
  }

  private tellEdges(): void {
    const isResizable = this.resizable && this.state === 'normal' && !this.native.hasTitleBar;
    this.page.post({ kind: 'edges', isResizable });
  }

  private setState(state: WindowState): void {
    if (state === this.state) return;
    if (this.isFullscreen()) this.native.leaveFullscreen();
    // Before anybody hears of it, as listeners may give orders of their own.
    this.orders.add(() => this.browserWindow.sendState(state));
    this.adopt(state === 'normal' ? this.normalBounds : this.bounds, state);
  }

  private async unminimise(state: WindowState): Promise<void> {
    if (this.native.unminimise()) return;
    await this.browserWindow.send({ windowState: 'normal' });
    if (state !== 'normal') await this.browserWindow.send({ windowState: state });
  }

  private async sendBounds(): Promise<void> {
    const bounds = this.nextBounds;
    this.nextBounds = null;
    if (bounds && !(await this.native.setBounds(bounds, this.screen.pixelRatio)))
      await this.browserWindow.send({ left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height });
  }

  /** A busy window manager may lose the last of many steps: a window that stands at an earlier one is sent on. */
  private insist(): void {
    const [last, ...earlier] = this.steps.splice(0).reverse();
    if (!last || this.orders.isChanging || this.state !== 'normal' || isSame(last, this.bounds)) return;
    if (earlier.some((step) => isSame(step, this.bounds))) this.setBounds(last);
  }

  private async look(): Promise<void> {
    if (this.orders.isChanging || this.destroyed) return;
    const seen = await this.browserWindow.see().catch(() => null);
    if (!seen || this.orders.isChanging || this.destroyed) return;
    const { left: x, top: y, width, height, windowState } = seen;
    const bounds = { x, y, width, height };
    const state = this.native.isFullscreen ? 'fullscreen' : windowState;
    this.adopt(isSame(bounds, this.bounds, this.screen.rounding) ? this.bounds : bounds, state);
  }

  private adopt(bounds: Rectangle, state: WindowState): void {
    const before = { ...this.bounds, state: this.state };
    this.bounds = { ...bounds };
    this.state = state;
    if (state === 'minimized' && before.state !== 'minimized') this.beforeMinimised = before.state;
    if (state === 'normal') this.normalBounds = this.bounds;
    if (bounds.x !== before.x || bounds.y !== before.y) this.emit('move');
    if (bounds.width !== before.width || bounds.height !== before.height) this.emit('resize');
    if (state === before.state) return;
    this.tellEdges();
    if (state === 'minimized') return;
    if (before.state === 'fullscreen') this.emit('leave-fullscreen');
    if (state === 'fullscreen') return this.emit('enter-fullscreen');
    if (this.isMaximised() === this.maximisedBelow) return;
    this.maximisedBelow = this.isMaximised();
    this.emit(this.maximisedBelow ? 'maximise' : 'unmaximise');
  }

  /** Window managers hold an application to its own limits, so they rest while it changes the window itself. */
  private limitSize(): void {
    if (this.orders.isChanging) return;
    const fixed = this.resizable || this.smallest.width > 0 ? null : this.normalBounds;
    void this.native.limitSize({ smallest: fixed ?? this.smallest, largest: fixed ?? this.largest }, this.screen.pixelRatio);
  }
}

function isSame(left: Rectangle, right: Rectangle, rounding = 0): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(left[side] - right[side]) <= rounding);
}

/** "#rrggbb" as a number. */
export function readColour(colour: string): number {
  return parseInt(/^#([0-9a-f]{6})$/i.exec(colour)?.[1] ?? '0', 16);
}
