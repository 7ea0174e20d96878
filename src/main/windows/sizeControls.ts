import type { PlatformWindow } from '../platform/types.ts';
import { isInMainMode } from './windowMode.ts';

const isMac = process.platform === 'darwin';

/** Free to take any size; the person may resize it in main mode only. */
export function prepareResizing(window: PlatformWindow): void {
  window.setMinimumSize(0, 0);
  window.setMaximumSize(0, 0);
  window.setResizable(isInMainMode(window));
  setNativeResizeControls(window, true);
}

export function lockSize(window: PlatformWindow, width: number, height: number): void {
  window.setMinimumSize(width, height);
  // macOS would also hold the system's own moves of the window to a maximum size.
  if (isMac) window.setMaximumSize(0, 0);
  else window.setMaximumSize(width, height);
  window.setResizable(false);
  setNativeResizeControls(window, false);
}

function setNativeResizeControls(window: PlatformWindow, isWanted: boolean): void {
  const isAllowed = isWanted && isInMainMode(window);
  window.setMaximisable(isAllowed);
  if (isMac) window.setFullscreenable(isAllowed);
}
