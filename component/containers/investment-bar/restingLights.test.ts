import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { restWhileUnattended } from './restingLights';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('lights rest once nobody has touched the window for a while, and wake with the pointer', () => {
  const lights = document.createElement('div');
  const stop = restWhileUnattended(lights);
  const isResting = () => lights.hasAttribute('data-resting');
  vi.advanceTimersByTime(15_000);
  window.dispatchEvent(new PointerEvent('pointermove'));
  vi.advanceTimersByTime(15_000);
  expect(isResting()).toBe(false);
  vi.advanceTimersByTime(5000);
  expect(isResting()).toBe(true);
  window.dispatchEvent(new PointerEvent('pointermove'));
  expect(isResting()).toBe(false);
  stop();
});
