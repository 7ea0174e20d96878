/*
 * Plays a sleep by letting a hand-kept uptime grow while the fake timers stand still.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { watchSleep } from './sleep.ts';

afterEach(() => vi.useRealTimers());

test('a resume is told once, and neither a slow moment nor a corrected clock is one', () => {
  vi.useFakeTimers();
  const resumed = vi.fn();
  let uptime = 1000;
  const pass = (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      uptime++;
      vi.advanceTimersByTime(1000);
    }
  };
  watchSleep(resumed, () => uptime);
  pass(60);
  // The next look then comes 10 seconds late, which is below the 20 that count as sleep.
  uptime += 10;
  vi.setSystemTime(Date.now() + 3_600_000);
  pass(5);
  expect(resumed).not.toHaveBeenCalled();

  uptime += 8 * 3600;
  pass(30);
  expect(resumed).toHaveBeenCalledTimes(1);
});
