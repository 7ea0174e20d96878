/*
 * Runs the retries on a fake clock and records the second at which each one happens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Retry } from './retry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a failed read is tried again ever later, until it succeeds', () => {
  const start = Date.now();
  const tries: number[] = [];
  const retry = new Retry(() => {
    tries.push((Date.now() - start) / 1000);
    retry.note(tries.length < 6);
  });
  retry.note(true);
  vi.advanceTimersByTime(600_000);
  // The waits are 5, 10, 20, 40, 60 and 60 seconds; the sixth try succeeds, so no seventh follows.
  expect(tries).toEqual([5, 15, 35, 75, 135, 195]);
  // After a success the waiting starts over at 5 seconds.
  retry.note(true);
  vi.advanceTimersByTime(5000);
  expect(tries).toHaveLength(7);
});
