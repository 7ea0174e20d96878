import type { Rectangle, Unsubscribe } from './types.ts';

export interface Size {
  width: number;
  height: number;
}

export interface WindowStyle {
  alwaysOnTop: boolean;
  frameless: boolean;
  background: number;
}

export interface SizeLimits {
  /** Zero by zero: no limit. */
  smallest: Size;
  largest: Size;
}

/** The window as another program can be told of it, so that its dialog belongs to it. */
export interface DialogOwner {
  /** The X server's number. */
  readonly id: number;
  /** Ties the windows of a process to this one. */
  tie(processId: number): Unsubscribe;
}

/** What the browser can't do for its own window, and the window system can. */
export interface NativeWindow {
  readonly hasTitleBar: boolean;
  /** A new window stays unseen until its page has something to show. */
  reveal(): void;
  /** For a window manager that goes by the size limits of a new window alone. */
  appearAnew(): Promise<void>;
  /** Resolves once it is done, with false where the browser has to do it; the ratio is that of the system's pixels to screen units. */
  setBounds(bounds: Rectangle, pixelRatio: number): Promise<boolean>;
  setBackground(colour: number): void;
  /** Resolves once the window system knows. */
  limitSize(limits: SizeLimits, pixelRatio: number): Promise<void>;
  setIcon(file: string): void;
  activate(): void;
  /** By the window manager's own keys, of which the browser hears nothing. */
  readonly isFullscreen: boolean;
  leaveFullscreen(): void;
  /** To the state that the window had before; false where the browser has to do it. */
  unminimise(): boolean;
  /** Undefined where a dialog can't belong to a window of another program. */
  readonly asOwner?: DialogOwner;
  onChange(listener: () => void): void;
  /** The window has gone. */
  release(): void;
  /** The same window for its next owner. */
  passOn(style: WindowStyle): NativeWindow;
}

const LOOK_AGAIN_MS = 1000;

/** Where the window system offers no way in: the browser's own frame stays, and moves are found by looking. */
export function plainWindow(hasTitleBar: boolean): NativeWindow {
  let looking: NodeJS.Timeout | undefined;
  return {
    hasTitleBar,
    reveal() {},
    async appearAnew() {},
    setBounds: async () => false,
    setBackground() {},
    async limitSize() {},
    setIcon() {},
    activate() {},
    isFullscreen: false,
    leaveFullscreen() {},
    unminimise: () => false,
    onChange(listener) {
      looking = setInterval(listener, LOOK_AGAIN_MS).unref();
    },
    release: () => clearInterval(looking),
    passOn: () => plainWindow(hasTitleBar),
  };
}
