import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { X11Desktop } from '../../x11/x11Desktop.ts';
import { Screen } from './screen.ts';

const told = { x: 250, y: 120 };
const seen = { x: 640, y: 80 };

// A busy computer may take longer for one line than a hold lasts.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['still held', { isHeld: true, lateMs: 10 }, seen],
  ['let go meanwhile', { isHeld: false, lateMs: 10 }, told],
  ['about something else by now', { isHeld: true, lateMs: 400 }, told],
])('what is dragged follows a pointer that is %s', async (_case, { isHeld, lateMs }, wanted) => {
  const screen = new Screen();
  const x11 = { pointer: async () => ({ ...seen, isHeld }) } as unknown as X11Desktop;
  await screen.pointerHeld({ ...told, at: Date.now() - lateMs, pressed: { x: 200, y: 110 } }, x11);
  expect([screen.cursor(), screen.pressed()]).toEqual([wanted, { x: 200, y: 110 }]);
});
