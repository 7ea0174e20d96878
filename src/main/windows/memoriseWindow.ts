import { isPlainRecord } from '#bridge/checks/plainRecord';
import type { Display, PlatformWindow, Rectangle } from '../platform/types.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';
import { overlaps, primaryDisplay } from './displays.ts';
import { isInMainMode, isWindowSaveSuspended } from './windowMode.ts';

const BOUNDS_KEY = 'mainWindow.bounds';
const MAXIMISED_KEY = 'mainWindow.isMaximized';
const SAVE_DELAY_MS = 150;
const SMALLEST_SIZE = { width: 380, height: 500 };
const FALLBACK_BOUNDS = { x: 0, y: 0, width: 1200, height: 800 };
const OFF_SCREEN_OFFSET = 40;
/** The login size of 380 by 540 with a tolerance of 40: such bounds were never a workspace's. */
const LOGIN_SIZED = { width: 420, height: 580 };

interface MainWindowState {
  bounds: Rectangle;
  isMaximized: boolean;
}

/** Where the workspace window belongs: its last place, brought back onto a screen that exists. */
export function getMainWindowState(
  store: SettingsStore,
  displays: Display[],
  fallbackBounds: Partial<Rectangle>,
  workArea?: Rectangle,
): MainWindowState {
  const fallback = readBounds(fallbackBounds, FALLBACK_BOUNDS);
  const stored = store.get(BOUNDS_KEY);
  const saved = isPlainRecord(stored) ? bringOntoScreen(readBounds(stored, fallback), displays) : fallback;
  const wanted = isLoginSized(saved) ? fallback : saved;
  const bounds = withSmallestSize(workArea ? holdWithin(wanted, workArea) : wanted, fallback);
  return { bounds, isMaximized: Boolean(store.get(MAXIMISED_KEY)) };
}

function readBounds(source: { [Side in keyof Rectangle]?: unknown }, fallback: Rectangle): Rectangle {
  const read = (side: keyof Rectangle): number => {
    const value = source[side];
    return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : fallback[side];
  };
  return { x: read('x'), y: read('y'), width: read('width'), height: read('height') };
}

function bringOntoScreen(bounds: Rectangle, displays: Display[]): Rectangle {
  if (displays.some(({ workArea }) => overlaps(bounds, workArea))) return bounds;
  const { workArea } = primaryDisplay(displays);
  return {
    x: workArea.x + OFF_SCREEN_OFFSET,
    y: workArea.y + OFF_SCREEN_OFFSET,
    width: Math.min(bounds.width || FALLBACK_BOUNDS.width, workArea.width),
    height: Math.min(bounds.height || FALLBACK_BOUNDS.height, workArea.height),
  };
}

function isLoginSized({ width, height }: Rectangle): boolean {
  return width <= LOGIN_SIZED.width && height <= LOGIN_SIZED.height;
}

function holdWithin(bounds: Rectangle, area: Rectangle): Rectangle {
  const width = Math.min(bounds.width, area.width);
  const height = Math.min(bounds.height, area.height);
  return {
    x: Math.max(area.x, Math.min(bounds.x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(bounds.y, area.y + area.height - height)),
    width,
    height,
  };
}

function withSmallestSize(bounds: Rectangle, fallback: Rectangle): Rectangle {
  return {
    ...bounds,
    width: Math.max(SMALLEST_SIZE.width, bounds.width || fallback.width),
    height: Math.max(SMALLEST_SIZE.height, bounds.height || fallback.height),
  };
}

/** Remembers the workspace window's place; the login window's is nobody's wish. */
export function wireWindowState(window: PlatformWindow, store: SettingsStore): void {
  let saveTimer: NodeJS.Timeout | undefined;

  const save = (key: string, value: unknown): void => {
    try {
      store.set(key, value);
    } catch (error) {
      console.warn('Failed to remember the window:', error);
    }
  };
  const isSaving = (): boolean => !window.isDestroyed() && !isWindowSaveSuspended(window) && isInMainMode(window);
  const saveBounds = (): void => {
    clearTimeout(saveTimer);
    if (isSaving() && !window.isMinimised() && !window.isMaximised() && !window.isFullscreen()) save(BOUNDS_KEY, window.getBounds());
  };
  const saveMaximised = (): void => {
    if (isSaving() && !window.isMinimised() && !window.isFullscreen()) save(MAXIMISED_KEY, window.isMaximised());
  };
  const saveBoundsSoon = (): void => {
    clearTimeout(saveTimer);
    saveTimer = setTimeout(saveBounds, SAVE_DELAY_MS);
  };

  window.on('move', saveBoundsSoon);
  window.on('resize', saveBoundsSoon);
  window.on('maximise', saveMaximised);
  window.on('unmaximise', saveMaximised);
  window.once('closing', () => {
    saveMaximised();
    saveBounds();
  });
}
