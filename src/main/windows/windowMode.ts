import type { PlatformWindow } from '../platform/types.ts';

type WindowMode = 'login' | 'main';

/** Kept on the window itself, so that they end with it. */
interface WindowMarks {
  __LUMETO_WIN_MODE?: WindowMode;
  __LUMETO_SUSPEND_SAVE?: boolean;
}

type MarkedWindow = PlatformWindow & WindowMarks;

export function setWindowMode(window: MarkedWindow | null, mode: WindowMode): void {
  if (window) window.__LUMETO_WIN_MODE = mode;
}

export function isInMainMode(window: MarkedWindow): boolean {
  return window.__LUMETO_WIN_MODE === 'main';
}

/** While suspended, nothing about the window is written to its memory. */
export function suspendWindowSave(window: MarkedWindow | null, isSuspended: boolean): void {
  if (window) window.__LUMETO_SUSPEND_SAVE = isSuspended;
}

export function isWindowSaveSuspended(window: MarkedWindow): boolean {
  return window.__LUMETO_SUSPEND_SAVE === true;
}
