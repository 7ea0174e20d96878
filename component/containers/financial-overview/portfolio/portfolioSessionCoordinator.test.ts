import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import type { PortfolioMarketStatus } from '#domain/markets/sessions';
import { PortfolioSessionCoordinator } from './portfolioSessionCoordinator';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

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
  await vi.advanceTimersByTimeAsync(60_000);
  expect(announced.map(({ label: word }) => word)).toEqual(['Market Closed', 'Before Market Open', 'Regular Hours', 'Market Closed']);
  coordinator.stop();
  expect(vi.getTimerCount()).toBe(0);
  stop();
  label.remove();
  FinancialState.INVESTMENT.PORTFOLIO = [];
});
