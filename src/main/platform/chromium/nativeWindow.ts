export interface SizeLimits {
  /** Zero by zero: no limit. */
  smallest: { width: number; height: number };
  largest: { width: number; height: number };
  maximisable: boolean;
}

/** What the browser can't do for its own window, and the window system can. */
export interface NativeWindow {
  readonly hasTitleBar: boolean;
  setBackground(colour: number): void;
  limitSize(limits: SizeLimits): void;
  setIcon(file: string): void;
  activate(): void;
  onChange(listener: () => void): void;
}

const LOOK_AGAIN_MS = 1000;

/** Where the window system offers no way in: the browser's own frame stays, and moves are found by looking. */
export const plainWindow: NativeWindow = {
  hasTitleBar: true,
  setBackground() {},
  limitSize() {},
  setIcon() {},
  activate() {},
  onChange(listener) {
    setInterval(listener, LOOK_AGAIN_MS).unref();
  },
};
