import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/financialState';
import type { SnapTradeService } from '#core/snapTradeService';
import type { SyncEstimate } from '#domain/brokerages';
import type { PortfolioMarketStatus } from '#domain/markets/sessions';
import { getPortfolioMetrics } from './portfolioMetrics';
import { PortfolioSessionCoordinator } from './portfolioSessionCoordinator';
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
  const getSyncEstimate = vi.fn(() => new Promise((resolve, reject) => (answer = (reply) => (reply ? resolve(reply) : reject(new Error('Lost'))))));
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

test('the word about the markets changes when they open, is announced once, and is right again soon after the computer slept', async () => {
  document.body.insertAdjacentHTML('beforeend', '<span id="ageOfFetch"></span>');
  const label = document.getElementById('ageOfFetch')!;
  const announced: PortfolioMarketStatus[] = [];
  const stop = EventBus.subscribe('Portfolio:SessionChange', (status) => announced.push(status));
  const show = () => [label.textContent, label.dataset.session, label.dataset.active];

  const coordinator = new PortfolioSessionCoordinator();
  coordinator.onPoll();
  expect([show(), vi.getTimerCount()]).toEqual([['Market Closed', 'closed', 'false'], 0]);

  vi.setSystemTime('2026-01-14T07:59:59.900Z');
  FinancialState.INVESTMENT.PORTFOLIO = [{ market: 'UK' }] as typeof FinancialState.INVESTMENT.PORTFOLIO;
  EventBus.emit('Portfolio:Change');
  EventBus.emit('Portfolio:Change');
  expect(show()).toEqual(['Before Market Open', 'closed', 'false']);
  await vi.advanceTimersByTimeAsync(250);
  expect(show()).toEqual(['Regular Hours', 'ukRegular', 'true']);
  vi.setSystemTime('2026-01-14T20:00:00Z');
  await vi.advanceTimersByTimeAsync(minutes(1));
  expect(announced.map(({ label: word }) => word)).toEqual(['Market Closed', 'Before Market Open', 'Regular Hours', 'Market Closed']);
  coordinator.stop();
  expect(vi.getTimerCount()).toBe(0);
  stop();
  label.remove();
  FinancialState.INVESTMENT.PORTFOLIO = [];
});

test.each([
  ['nothing', {}, { isEmpty: true, currentInvestment: 0, roi: '0.00', costBasisUnavailable: false }],
  ['a profit without cost', { investments: { currentValue: 10, totalCost: 0, unrealizedProfitLoss: 10 } }, { currentInvestment: 10, roi: '0.00', costBasisUnavailable: false }],
  ['an estimated cost', { investments: { currentValue: 10, totalCost: 8, costBasisEstimated: true } }, { costBasisUnavailable: true, invested: 8 }],
  ['cash beside holdings', { investments: { currentValue: 10, totalCost: 8, unrealizedProfitLoss: 2 }, cash: { availableToTrade: 2.5 } }, { currentInvestment: 12.5, free: 2.5, roi: '25.00' }],
  ['cash alone', { cash: { availableToTrade: 2.5 } }, { currentInvestment: 0, free: 2.5, costBasisUnavailable: true }],
])('the figures of a portfolio with %s', (_what, summary, metrics) => {
  expect(getPortfolioMetrics(summary)).toMatchObject(metrics);
});
