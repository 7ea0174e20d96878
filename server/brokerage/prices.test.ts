import { afterEach, expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { addAccount } from './portfolio';

afterEach(() => void vi.useRealTimers());

test('new prices come by themselves, at the very time that was told', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: Date.UTC(2026, 4, 20, 10, 5) });
  const app = openTestApp();
  const user = app.addUser();
  expect((await user.get('/api/snaptrade/sync?view=estimate')).estimate).toMatchObject({ status: 'unavailable' });
  const share = { instrumentId: 'x', ticker: 'X', exchange: 'LSE', mic: 'XLON', market: 'UK', currency: 'GBP', type: 'etf' } as const;
  const holdings = [{ ...share, quantity: 1, price: 800, exchangeRate: 1, costPence: 100 }];
  addAccount(app.context.store, user.id, { id: 'a', label: 'A', currency: 'GBP', cashPence: 0, appliedPence: 100, holdings });
  const price = async () => (await user.get('/api/portfolio')).portfolio.asset_holdings[0].currentPrice;
  const published = vi.spyOn(app.context.streams, 'publishChange');

  const { estimate } = await user.get('/api/snaptrade/sync?view=estimate');
  vi.advanceTimersByTime(Date.parse(estimate.expectedAt) - Date.parse(estimate.serverTime) - 1);
  expect([await price(), published.mock.calls.length]).toEqual([800, 0]);
  vi.advanceTimersByTime(1);
  const moved = await price();
  expect(moved).not.toBe(800);
  expect(Math.abs(moved / 800 - 1)).toBeLessThan(0.006);
  expect(published.mock.lastCall).toMatchObject([user.id, { portfolio: expect.any(Number) }, 'snaptrade']);
});
