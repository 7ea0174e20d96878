export interface Size {
  width: number;
  height: number;
}

export interface SizeLimits {
  /** Zero by zero: no limit. */
  smallest: Size;
  largest: Size;
  maximisable: boolean;
}

/** What the browser can't do for its own window, and the window system can. */
export interface NativeWindow {
  readonly hasTitleBar: boolean;
  /** A new window stays unseen until its page has something to show. */
  reveal(): void;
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
  reveal() {},
  setBackground() {},
  limitSize() {},
  setIcon() {},
  activate() {},
  onChange(listener) {
    setInterval(listener, LOOK_AGAIN_MS).unref();
  },
};
