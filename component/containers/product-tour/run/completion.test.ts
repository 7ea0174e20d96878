import { afterEach, expect, test, vi } from 'vitest';
import { UserState } from '#core/state/userState';
import { Completion } from './completion';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('lets the user go on while the server says nothing, and asks it again until it has noted', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  UserState.HAS_SEEN_INTRO = false;
  let refuse = (_reason: Error) => {};
  const markIntroSeen = vi
    .fn()
    .mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)))
    .mockResolvedValueOnce({ success: false })
    .mockResolvedValue({ success: true });
  const saving = new Completion({ markIntroSeen }).save();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await saving).toBe(true);
  refuse(new Error('too late'));
  await vi.advanceTimersByTimeAsync(30_000);
  expect([markIntroSeen.mock.calls.length, UserState.HAS_SEEN_INTRO]).toEqual([2, false]);
  await vi.advanceTimersByTimeAsync(90_000);
  expect([markIntroSeen.mock.calls.length, UserState.HAS_SEEN_INTRO]).toEqual([3, true]);
});
