/*
 * Drives the portfolio coordinator through the event bus with a fake host and fake timers, and
 * records which of the two requests went out. The tests cover the half-minute spacing of the
 * summary, demands that cut it short, retries after failures and the pause during the product
 * tour. The bus and `FinancialState` are shared by all tests, so part of their state outlives each
 * one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { PortfolioRealtimeCoordinator } from '#core/realtime/portfolioRealtimeCoordinator';
import { FinancialState } from '#core/state/financialState';
import { type ServerAnswer, answerRequests, removeHost } from '#core/testing/fakeHost';

const holdings = { success: true, portfolio: { account: { currencyCode: 'GBP' }, asset_holdings: [{}] } };
const figures = {
  disposable: 7,
  mainConfirmationRequired: false,
  netWorth: 1,
  netWorthDelta: null,
  breakdown: { assets: 2, liabilities: 1 },
};

let coordinator: PortfolioRealtimeCoordinator;
let portfolioAnswer: () => ServerAnswer | Promise<ServerAnswer>;
let asked: string[];

/** What was asked since the last call. */
const takeAsked = () => asked.splice(0).join(' ');

// The timers are faked before the coordinator is built, as it notes the time in a field when it is
// created.
beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  portfolioAnswer = () => ({ body: holdings });
  answerRequests((path) => {
    const isPortfolio = path === '/api/portfolio';
    asked.push(isPortfolio ? 'portfolio' : 'summary');
    return isPortfolio ? portfolioAnswer() : { body: { success: true, disposable: 3 } };
  });
  FinancialState.SERVER_DISPOSABLE = null;
  coordinator = new PortfolioRealtimeCoordinator();
});

afterEach(() => {
  coordinator.stop();
  // The bus outlives the test, and the next coordinator would read the tour as still active.
  EventBus.set('ProductTour:Active', false);
  removeHost();
  vi.useRealTimers();
});

test('figures that come with the news are applied without asking for them', async () => {
  await coordinator.onInit();
  expect(takeAsked()).toBe('portfolio');
  EventBus.emit('Portfolio:Invalidated', { financialSummary: figures });
  // A whole minute is twice the summary interval, so a fallback question would have shown up by
  // now.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([takeAsked(), FinancialState.DISPOSABLE, FinancialState.INVESTMENT.PORTFOLIO.length]).toEqual(['portfolio', 7, 1]);
});

test('missing figures are asked for once half a minute has passed, or at once on demand', async () => {
  await coordinator.onInit();
  // The half minute runs from the creation of the coordinator. News at 10 s fetch the portfolio at
  // once but leave 20 s to wait for the summary: nothing more at 29 s, both requests by 30.1 s.
  await vi.advanceTimersByTimeAsync(10_000);
  takeAsked();
  EventBus.emit('Portfolio:Invalidated', undefined);
  await vi.advanceTimersByTimeAsync(19_000);
  expect(takeAsked()).toBe('portfolio');
  await vi.advanceTimersByTimeAsync(1100);
  expect(takeAsked()).toBe('portfolio summary');
  // The last summary is only just over a second old here, yet the demand doesn't wait.
  EventBus.emit('Portfolio:Invalidated', { refreshFinancialSummary: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(takeAsked()).toBe('portfolio summary');
});

test('figures that come after a demand for them settle it', async () => {
  EventBus.emit('Portfolio:Invalidated', { refreshFinancialSummary: true });
  // Both events come before any timer has run, so they share one refresh, and the figures cancel
  // the demand for a summary. The later news find the half minute not yet over and fetch the
  // portfolio alone.
  EventBus.emit('Portfolio:Invalidated', { financialSummary: figures });
  await vi.advanceTimersByTimeAsync(0);
  EventBus.emit('Portfolio:Invalidated', undefined);
  await vi.advanceTimersByTimeAsync(0);
  expect(takeAsked()).toBe('portfolio portfolio');
});

test('a clock that is put back holds nothing up', async () => {
  await coordinator.onInit();
  // Only the date goes back by a day. The coordinator measures with `performance.now()`, so the
  // summary still comes after 30 s.
  vi.setSystemTime(Date.now() - 86_400_000);
  EventBus.emit('Portfolio:Invalidated', undefined);
  await vi.advanceTimersByTimeAsync(31_000);
  expect(takeAsked()).toContain('summary');
});

test('a demand overtakes the refresh under way', async () => {
  const waiting: ((answer: ServerAnswer) => void)[] = [];
  // Each reply is held back until the test resolves it, which lets the demand arrive while the
  // first is still open.
  portfolioAnswer = () => new Promise((resolve) => waiting.push(resolve));
  void coordinator.onInit();
  await vi.advanceTimersByTimeAsync(0);
  EventBus.emit('Portfolio:Invalidated', { refreshFinancialSummary: true });
  waiting[0]({ body: { success: true, portfolio: { account: {}, asset_holdings: [{}, {}] } } });
  await vi.advanceTimersByTimeAsync(0);
  // The first reply has two holdings, but it was asked for before the demand and is dropped; the
  // store keeps the one holding it had from earlier tests. A second request is already out.
  expect([waiting.length, FinancialState.INVESTMENT.PORTFOLIO.length]).toEqual([2, 1]);
  // A null portfolio is a valid answer and empties the list, unlike the malformed one in the next
  // test.
  waiting[1]({ body: { success: true, portfolio: null } });
  await vi.advanceTimersByTimeAsync(0);
  expect([FinancialState.INVESTMENT.PORTFOLIO, FinancialState.DISPOSABLE]).toEqual([[], 3]);
});

test('failures wait longer and longer, and keep the figures that came along', async () => {
  // An empty array has no account, so every reply counts as a failure although it says success.
  portfolioAnswer = () => ({ body: { success: true, portfolio: [] } });
  const start = Date.now();
  const times: number[] = [];
  EventBus.emit('Portfolio:Invalidated', { financialSummary: figures });
  while (times.length < 6) {
    await vi.advanceTimersToNextTimerAsync();
    if (takeAsked()) times.push((Date.now() - start) / 1000);
  }
  // The waits between the attempts are 5, 10, 20, 40 and 60 seconds.
  expect(times).toEqual([0, 5, 15, 35, 75, 135]);
  portfolioAnswer = () => ({ body: holdings });
  await vi.advanceTimersByTimeAsync(60_000);
  // The news had brought the figures, so the retries ask for the portfolio alone and 7 isn't
  // replaced by the 3 of the summary.
  expect(FinancialState.DISPOSABLE).toBe(7);
});

test('the product tour is left alone, and the real figures return after it', async () => {
  EventBus.set('ProductTour:Active', true);
  EventBus.emit('Portfolio:Invalidated', { financialSummary: figures });
  await coordinator.onInit();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(takeAsked()).toBe('');
  EventBus.set('ProductTour:Active', false);
  await vi.advanceTimersByTimeAsync(0);
  // The end of the tour makes the summary due at once, without the half minute.
  expect(takeAsked()).toBe('portfolio summary');
});
