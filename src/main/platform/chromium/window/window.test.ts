import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Rectangle } from '../../types.ts';
import { Emitter } from '../../emitter.ts';
import { plainWindow } from '../../nativeWindow.ts';
import type { Page } from '../pages/page.ts';
import { Screen } from './screen.ts';
import { Window } from './window.ts';

const SCREEN = { x: 0, y: 0, width: 1600, height: 1000 };
const NORMAL = { x: 100, y: 80, width: 1100, height: 700 };
const SLOW_MS = 300;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open() {
  let seen = { ...NORMAL, windowState: 'normal' };
  const page = Object.assign(new Emitter<{ resized: void }>(), {
    async ask(method: string, { bounds }: { bounds?: Partial<typeof seen> } = {}) {
      if (method === 'Browser.setWindowBounds') setTimeout(() => (seen = { ...seen, ...bounds }), SLOW_MS);
      return { bounds: { ...seen, left: seen.x, top: seen.y } };
    },
    order() {},
    post() {},
  });
  const placed: number[] = [];
  const native = {
    ...plainWindow(false),
    async setBounds(bounds: Rectangle) {
      await new Promise((resolve) => setTimeout(resolve, SLOW_MS));
      seen = { ...bounds, windowState: 'normal' };
      placed.push(bounds.width);
      page.emit('resized');
      return true;
    },
  };
  const window = new Window(page as unknown as Page, NORMAL, { ...NORMAL, backgroundColour: '#000000' }, native, new Screen());
  const heard: string[] = [];
  for (const name of ['maximise', 'unmaximise', 'enter-fullscreen', 'leave-fullscreen'] as const) window.on(name, () => heard.push(name));
  const become = async (windowState: string) => {
    seen = { ...(windowState === 'normal' ? NORMAL : SCREEN), windowState };
    page.emit('resized');
    await vi.advanceTimersByTimeAsync(0);
    return heard.splice(0);
  };
  return { window, heard, placed, become };
}

test('a maximised window that is shown in fullscreen for a while has not been unmaximised', async () => {
  const { become } = open();
  expect(await become('maximized')).toEqual(['maximise']);
  expect(await become('fullscreen')).toEqual(['enter-fullscreen']);
  expect(await become('maximized')).toEqual(['leave-fullscreen']);
  expect(await become('fullscreen')).toEqual(['enter-fullscreen']);
  expect(await become('normal')).toEqual(['leave-fullscreen', 'unmaximise']);
});

test('a slow window manager is sent the newest step only, and what it shows meanwhile counts for nothing', async () => {
  const { window, heard, placed } = open();
  for (let width = 1101; width <= 1140; width += 1) {
    window.setBounds({ ...NORMAL, width });
    await vi.advanceTimersByTimeAsync(10);
  }
  window.maximise();
  await vi.advanceTimersByTimeAsync(3000);
  expect(placed).toEqual([1101, 1130, 1140]);
  expect([heard, window.isMaximised()]).toEqual([['maximise'], true]);
});
