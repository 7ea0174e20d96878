import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SnapTradeService } from '#core/service/snapTradeService';
import type { SyncEstimate } from '#domain/brokerages';
import { PortfolioSyncPolling } from './portfolioSyncPolling';
import { describeSyncEstimate, readSyncEstimate } from './syncEstimate';

const minutes = (count: number) => count * 60_000;
const noon = new Date(2026, 0, 14, 11);
const estimate = (expectedIn: number, status: SyncEstimate['status'] = 'estimated'): SyncEstimate => ({
  status,
  serverTime: noon.toISOString(),
  expectedAt: new Date(noon.getTime() + expectedIn).toISOString(),
});

beforeEach(() => void vi.useFakeTimers({ now: noon }));
afterEach(() => void vi.useRealTimers());

test.each<[string, SyncEstimate | undefined, number, string]>([
  ['today', estimate(30_000), 0, 'Around 11:00'],
  ['tomorrow', estimate(minutes(14 * 60)), 0, 'Tomorrow 01:00'],
  ['in two days', estimate(minutes(46 * 60 + 30)), 0, 'Friday 09:30'],
  ['when its time has passed since it was read', estimate(30_000), 30_000, 'Waiting for brokerage'],
  ['while it is due', estimate(30_000, 'waiting'), 0, 'Waiting for brokerage'],
  ['without a time', { status: 'estimated', serverTime: noon.toISOString() }, 0, 'Time unavailable'],
  ['that nobody gave', undefined, 0, 'Time unavailable'],
])('an update %s', (_when, given, elapsedMs, title) => {
  expect(describeSyncEstimate(readSyncEstimate(given), { elapsedMs }).title).toBe(title);
});

test('the estimate is asked for every five minutes and right after the update, and never twice at a time', async () => {
  let answer = (_reply: object | null) => {};
  const getSyncEstimate = vi.fn(
    () => new Promise((resolve, reject) => (answer = (reply) => (reply ? resolve(reply) : reject(new Error('Lost'))))),
  );
  const heard: unknown[] = [];
  const polling = new PortfolioSyncPolling(
    { getSyncEstimate } as unknown as SnapTradeService,
    (status) => {
      heard.push(status?.status ?? status);
      polling.scheduleNext(status);
    },
    (isLoading) => heard.push(isLoading),
  );
  void polling.onPoll();
  void polling.onPoll();
  answer({ success: true, estimate: estimate(30_000) });
  await vi.advanceTimersByTimeAsync(30_999);
  expect(getSyncEstimate).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(getSyncEstimate).toHaveBeenCalledTimes(2);
  answer(null);
  await vi.advanceTimersByTimeAsync(minutes(5));
  expect(getSyncEstimate).toHaveBeenCalledTimes(3);
  expect(heard).toEqual([true, 'estimated', false, true, null, false, true]);
  polling.stop();
  answer({ success: true, estimate: estimate(0) });
  await vi.advanceTimersByTimeAsync(minutes(10));
  expect([heard.length, getSyncEstimate.mock.calls.length]).toEqual([7, 3]);
});
