import { afterEach, expect, test, vi } from 'vitest';
import { watchSleep } from './sleep.ts';

afterEach(() => vi.useRealTimers());

test('a resume is told once, and a slow moment is none', () => {
  vi.useFakeTimers();
  const resumed = vi.fn();
  watchSleep(resumed);
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(Date.now() + 10_000);
  vi.advanceTimersByTime(5000);
  expect(resumed).not.toHaveBeenCalled();

  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(30_000);
  expect(resumed).toHaveBeenCalledTimes(1);
});
