import { afterEach, expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';

afterEach(() => void vi.useRealTimers());

test('new prices come by themselves, at the very time that was told', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: Date.UTC(2026, 4, 20, 10, 5) });
  const app = openTestApp();
  const user = app.addUser();
  expect((await user.get('/api/snaptrade/sync?view=estimate')).estimate).toMatchObject({ status: 'unavailable' });
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  await app.server.inject({ method: 'POST', url: new URL(portalUrl).pathname, payload: 'answer=approve', headers });
  const price = async () => (await user.get('/api/portfolio')).portfolio.asset_holdings[0].currentPrice;
  const published = vi.spyOn(app.context.streams, 'publishChange');

  const { estimate } = await user.get('/api/snaptrade/sync?view=estimate');
  vi.advanceTimersByTime(Date.parse(estimate.expectedAt) - Date.parse(estimate.serverTime) - 1);
  const before = await price();
  expect(published).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  const moved = await price();
  expect(moved).not.toBe(before);
  expect(Math.abs(moved / before - 1)).toBeLessThan(0.006);
  expect(published.mock.lastCall).toMatchObject([user.id, { portfolio: expect.any(Number) }, 'snaptrade']);
});
