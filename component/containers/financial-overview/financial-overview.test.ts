import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { applyLedgerTotals } from '#core/ledger/ledgerTotals';
import { applyFinancialSummary, FinancialState } from '#core/state/financialState';
import { clearStorageExcept } from '#core/state/storage';
import { forgetRead, noteApplied } from '#core/state/storeVersions';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { FinancialSummary } from '#domain/summary';
import '../../../ui/styles/main.css';
import { FinancialOverview } from './financial-overview';
import { MainAccount } from './main-account/main-account';
import { NetWorth } from './net-worth/net-worth';
import { Portfolio } from './portfolio/portfolio';
import { RestEasy } from './rest-easy/rest-easy';

const summary: FinancialSummary = {
  disposable: 6482.19,
  mainConfirmationRequired: false,
  netWorth: 48216.4,
  netWorthDelta: 2.4,
  breakdown: { assets: 61340.12, liabilities: 13123.72 },
};
const reserve = {
  entries: [{ id: 1, name: 'Emergency Fund', amount: 250, date: '14/03/2024' }],
  totals: { emergency: 250, interest: 0, reserve: 250 },
  principal: 0,
  interestByMonth: Array.from({ length: 12 }, () => 0),
};
const portfolio = {
  currencyCode: 'GBP',
  investments: {
    currentValue: 20320.06,
    totalCost: 17634.19,
    unrealizedProfitLoss: 2685.87,
    costBasisUnavailable: false,
    costBasisEstimated: false,
  },
  cash: { availableToTrade: 412.08 },
  accounting: { capitalConfirmationRequired: false },
};

/** Replies by path; one that is missing is refused. */
let replies: Record<string, object | undefined>;
const requests: string[] = [];
const asked = (path: string) => requests.filter((request) => request.startsWith(path)).length;
const SUMMARY = '/api/financial/summary';

const textOf = (element: HTMLElement) => (element.checkVisibility() ? element.innerText.trim() : '');
const text = (id: string) => textOf(document.getElementById(id)!);
const texts = () =>
  Object.fromEntries(
    [...document.querySelectorAll<HTMLElement>('#financialOverview [id]')].map((element) => [element.id, textOf(element)]),
  );

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  document.body.classList.add('inWorkspace');
  await page.viewport(1440, 900);
  clearStorageExcept();
  replies = { [SUMMARY]: summary, '/restEasy/engine': reserve, '/api/snaptrade/connections': { connections: [{}] } };
  answerRequests((path) => {
    requests.push(path);
    const reply = replies[path.split('?')[0]];
    return { body: reply ? { success: true, ...reply } : { success: false, message: 'Not now' } };
  });
  applyFinancialSummary(summary);
  noteApplied(['sinkingFunds'], {});
  applyLedgerTotals({ fixed: 907.8, spent: 0, all: 0, credit: 0, repaid: 0, income: 0, baseline: 0 });
  FinancialState.SINKING_FUND.DEPOSITS = { Holiday: 100, Car: 50 };
  FinancialState.INVESTMENT.SUMMARY = portfolio;
  const children = [RestEasy, NetWorth, Portfolio, MainAccount].map((container) => ({ container }));
  document.body.insertAdjacentHTML('beforeend', '<financial-overview-container></financial-overview-container>');
  expect(await loadContainers([{ container: FinancialOverview, children }])).toBe(true);
});

afterAll(removeHost);

test('headlines wait for the workspace to be revealed, then count up', async () => {
  await expect.poll(texts).toMatchObject({
    fixed: '£907.80',
    netWorthAssets: '£61,340.12',
    emergencyFund: '£250.00',
    returnsValue: '£2,685.87',
    returnsRoi: '15.23%',
  });
  const headlines = ['netWorthValue', 'disposableValue', 'portfolioValue', 'restEasyReserveValue'];
  expect(headlines.map(text)).toEqual(['0.00', '0.00', '0.00', '0.00']);
  EventBus.emit('Loader:RevealStart', { startsAt: 0, startsAtPerformance: 0 });
  await expect.poll(texts).toMatchObject({
    netWorthValue: '48,216.40',
    disposableValue: '6,482.19',
    portfolioValue: '20,732.14',
    restEasyReserveValue: '400.00',
  });
  expect(FinancialState.REST_EASY.PRINCIPAL).toBe(250);
  await vi.waitFor(() => expect(asked(SUMMARY)).toBe(1));
});

test.each([
  [-3.5, 'icon-arrow-down', '3.50%'],
  [0, undefined, '0.00%'],
  [null, undefined, '—'],
  [12, 'icon-arrow-up', '12.00%'],
])('a change of %s since last month', async (netWorthDelta, icon, shown) => {
  applyFinancialSummary({ ...summary, netWorthDelta });
  EventBus.emit('Financial:ServerSummaryUpdated');
  await expect.poll(texts).toMatchObject({ netWorthDeltaValue: shown });
  expect(document.querySelector('#netWorthDeltaDirection > i')?.className).toBe(icon);
});

test('debts stand with their minus, and the opening balance is no income', async () => {
  applyFinancialSummary({ ...summary, breakdown: { assets: -20732.59, liabilities: 13123.72 } });
  applyLedgerTotals({ fixed: 907.8, spent: 0, all: 0, credit: 0, repaid: 0, income: 1800.1, baseline: 1000 });
  EventBus.emit('Financial:ServerSummaryUpdated');
  await expect.poll(texts).toMatchObject({ netWorthAssets: '-£20,732.59', monthly: '£800.10' });
});

test('amounts that hang on an unconfirmed brokerage are withheld, debts are not', async () => {
  applyFinancialSummary({ ...summary, mainConfirmationRequired: true, netWorth: null, breakdown: { assets: null, liabilities: 5 } });
  EventBus.emit('Financial:ServerSummaryUpdated');
  await expect.poll(texts).toMatchObject({
    netWorthValue: '—',
    netWorthCurrency: '',
    netWorthAssets: '—',
    netWorthLiabilities: '£5.00',
    disposableValue: '—',
    mainAccountNote: 'Confirmation needed',
  });
  applyFinancialSummary(summary);
  EventBus.emit('BrokerageCapital:Status', { confirmationRequired: true });
  EventBus.emit('Financial:ServerSummaryUpdated');
  await expect.poll(texts).toMatchObject({ netWorthValue: '48,216.40', disposableValue: '—' });
  EventBus.set('ProductTour:Connections', {});
  EventBus.emit('MainAccount:Change');
  await expect.poll(texts).toMatchObject({ disposableValue: '6,482.19', mainAccountNote: '' });
  EventBus.set('ProductTour:Connections', null);
  EventBus.emit('MainAccount:Change');
  await expect.poll(texts).toMatchObject({ disposableValue: '—' });
  EventBus.emit('BrokerageCapital:Status', { confirmationRequired: false });
  await expect.poll(texts).toMatchObject({ disposableValue: '6,482.19', disposableCurrency: '£' });
});

test('a burst of changes asks the server once; a change of its own shows at once and waits for the server’s word', async () => {
  for (let change = 0; change < 3; change += 1) EventBus.emit('Financial:TotalsUpdated');
  FinancialState.SERVER_NET_WORTH = 48000;
  EventBus.emit('Financial:TotalsUpdated', { localOnly: true });
  await expect.poll(texts).toMatchObject({ netWorthValue: '48,000.00' });
  await new Promise((resolve) => setTimeout(resolve, 1100));
  expect(asked(SUMMARY)).toBe(1);
  replies[SUMMARY] = { ...summary, netWorth: 47999.99 };
  clearStorageExcept();
  for (let change = 0; change < 3; change += 1) EventBus.emit('Financial:TotalsUpdated');
  await expect.poll(texts).toMatchObject({ netWorthValue: '47,999.99' });
  expect(asked(SUMMARY)).toBe(2);
});

test('movements of the reserve count before the server has confirmed them', async () => {
  FinancialState.REST_EASY.ENTRY = [
    { id: 1, name: 'Interest', amount: 5, date: '15/03/2024' },
    { id: 2, name: 'Emergency Fund', amount: 100, date: '01/02/2024' },
  ];
  EventBus.emit('RestEasy:Change', { localOnly: true });
  await expect
    .poll(texts)
    .toMatchObject({ interestEarned: '£5.00', emergencyFund: '£100.00', sinkingFundTotal: '£150.00', restEasyReserveValue: '255.00' });
  expect([FinancialState.REST_EASY.PRINCIPAL, FinancialState.REST_EASY.INTEREST[2]]).toEqual([100, 5]);
});

test('what can’t be read keeps its last figures, says so, and is asked for again', async () => {
  const known = replies;
  replies = {};
  clearStorageExcept();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  EventBus.emit('RestEasy:Change');
  EventBus.set('Portfolio:Stale', true);
  await expect.poll(texts).toMatchObject({
    restEasyNote: 'Not updated',
    netWorthNote: 'Not updated',
    mainAccountNote: 'Not updated',
    portfolioNote: 'Not updated',
  });
  await expect.poll(texts).toMatchObject({
    restEasyReserveValue: '255.00',
    netWorthValue: '47,999.99',
    disposableValue: '6,482.19',
    portfolioValue: '20,732.14',
  });
  replies = known;
  for (const id of ['restEasyNote', 'mainAccountNote']) document.getElementById(id)!.click();
  await expect.poll(texts).toMatchObject({ restEasyNote: '', netWorthNote: '', mainAccountNote: '', restEasyReserveValue: '400.00' });
  EventBus.set('Portfolio:Stale', false);
  await expect.poll(texts).toMatchObject({ portfolioNote: '' });
});

test('a figure below zero has its sign before the currency, and one that nobody has told is a dash', async () => {
  applyFinancialSummary({ ...summary, disposable: -1471.54, netWorth: -0.001 });
  EventBus.emit('Financial:ServerSummaryUpdated');
  await expect
    .poll(texts)
    .toMatchObject({ disposableCurrency: '-£', disposableValue: '1,471.54', netWorthCurrency: '£', netWorthValue: '0.00' });
  applyFinancialSummary({});
  forgetRead('sinkingFunds');
  EventBus.emit('Financial:SpendingList');
  EventBus.emit('Financial:ServerSummaryUpdated');
  const dash = '—';
  await expect.poll(texts).toMatchObject({
    disposableValue: dash,
    netWorthLiabilities: dash,
    sinkingFundTotal: dash,
    restEasyReserveValue: dash,
    restEasyNote: 'Not updated',
    emergencyFund: '£250.00',
  });
  applyFinancialSummary(summary);
  noteApplied(['sinkingFunds'], {});
  EventBus.emit('Financial:SpendingList');
  EventBus.emit('Financial:ServerSummaryUpdated');
});

test('a figure of ten millions gives all four its size, and lets it go again', async () => {
  const sizes = () => [...document.querySelectorAll('.overviewHeadline')].map((each) => getComputedStyle(each).fontSize);
  const show = (netWorth: number) => {
    applyFinancialSummary({ ...summary, netWorth });
    EventBus.emit('Financial:ServerSummaryUpdated');
  };
  show(-123_456_789.01);
  expect(new Set(sizes()).size).toBe(1);
  expect(parseFloat(sizes()[0]!)).toBeLessThan(28);
  show(summary.netWorth!);
  expect(new Set(sizes())).toEqual(new Set(['28px']));
});

test('without holdings the portfolio says why', async () => {
  FinancialState.INVESTMENT.SUMMARY = {};
  const line = async (connections: unknown, words: string) => {
    EventBus.set('SnapTrade:Connections', connections as null);
    await vi.waitFor(() => expect(text('portfolioState')).toContain(words));
  };
  await line([], 'Connect a brokerage');
  await line([{}], 'being imported');
  await line(null, 'can’t be reached');
  expect(document.getElementById('portfolioStats')!.checkVisibility()).toBe(false);
  FinancialState.INVESTMENT.SUMMARY = portfolio;
  EventBus.emit('Portfolio:Change');
  await expect.poll(texts).toMatchObject({ portfolioState: '', portfolioValue: '20,732.14' });
});

test('small figures go below each other when they don’t fit side by side, and come back', async () => {
  const overview = document.getElementById('financialOverview')!;
  expect(overview.dataset.layout).toBeUndefined();
  const spend = (SPENT: number) => {
    FinancialState.TOTALS = { SPENT, FIXED: SPENT };
    EventBus.emit('MainAccount:Change');
  };
  spend(1_234_567_890_123.45);
  await vi.waitFor(() => expect(overview.dataset.layout).toBe('rows'));
  spend(1302.44);
  await vi.waitFor(() => expect(overview.dataset.layout).toBeUndefined());
});

test('a gain of nine digits leaves its percentage out of a narrow panel', async () => {
  await page.viewport(900, 600);
  FinancialState.INVESTMENT.SUMMARY = { ...portfolio, investments: { ...portfolio.investments, unrealizedProfitLoss: 123_456_789.01 } };
  EventBus.emit('Portfolio:Change');
  const stats = document.getElementById('portfolioStats')!;
  await vi.waitFor(() => expect(stats.closest<HTMLElement>('[data-layout]')?.dataset.layout).toBe('rows'));
  expect(stats.scrollWidth).toBeLessThanOrEqual(stats.clientWidth);
  const bottom = (id: string) => document.getElementById(id)!.getBoundingClientRect().bottom;
  expect([bottom('returnsValue') <= bottom('returns'), bottom('returnsRoi') <= bottom('returns')]).toEqual([true, false]);
});

test('a rising number of items to review is a warning', () => {
  const titles: (string | undefined)[] = [];
  const stop = EventBus.subscribe('Notification:Show', ({ title }) => titles.push(title));
  const count = (needsReview: number) => EventBus.set('BankSync:Summary', { needsReview, reviewKey: 'key' });
  for (const needsReview of [0, 3, 2, 4]) count(needsReview);
  EventBus.set('ProductTour:Active', true);
  count(9);
  EventBus.set('ProductTour:Active', false);
  for (const needsReview of [0, 1]) count(needsReview);
  expect(titles).toEqual(['3 items need review', '4 items need review', '1 item needs review']);
  stop();
});
