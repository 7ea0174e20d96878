/*
 * Runs `hydrateState` against a fake host and checks what ends up in the shared stores, both when
 * reads succeed and when they fail. `startServer` answers from `replies`, except for paths in its
 * `failing` set, which a test can fill or empty midway to break or mend the server. Several tests
 * go on to save through `LumetoService` or let a `RealtimeCoordinator` repeat the reads that
 * failed. Stores and `localStorage` outlive a test, so both are reset before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { RealtimeCoordinator } from '#core/realtime/realtimeCoordinator';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { hydrateState } from '#core/state/hydration';
import { fillCards, fillConfig, fillSinkingFunds, fillTransactions } from '#core/state/storeFill';
import { forgetApplied, isUnread } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { type ServerAnswer, answerRequests, removeHost } from '#core/testing/fakeHost';

const replies: Record<string, object> = {
  '/api/config': {
    config: { region: 'Ireland', catIncome: ['Salary'], spendingBuckets: { fixed: ['Rent'], flexible: ['Food'] }, deskAppearance: 'dark' },
  },
  '/api/cards': { cards: { CREDIT: ['Amex'], DEBIT: ['Monzo'] } },
  '/api/budgets': { budgets: { 2025: { Food: { amount: 400 } } } },
  '/api/transactions/bootstrap': { transaction: [{ id: 1, ledger: 'Spending' }], transactionFilterOptions: {}, years: ['2025'] },
  '/api/sinking-funds': { sinkingFunds: { GOALS: { Car: 900 }, DEPOSITS: { Car: 100 }, COLOUR: {}, STATS: {} } },
  '/api/portfolio': { portfolio: null },
  '/api/merchant-icons/map': { merchantMap: { tesco: { name: 'Tesco' } } },
  '/goCardless/getBanks': { connected: [{ id: ['acc1'] }], pending: [], attention: [] },
  '/api/financial/summary': { disposable: 12.5, netWorth: 20, breakdown: { assets: 25, liabilities: 5 } },
};

type Failure = 'refused' | 'unreachable' | 'unreadable';

function fail(failure: Failure): ServerAnswer {
  if (failure === 'unreachable') throw new Error('Network request timed out.');
  // The unreadable answer has a body that isn't JSON, so it fails in parsing and not by its
  // status.
  return failure === 'refused' ? { status: 500, body: { success: false } } : { body: '<html>' };
}

/** A server that fails the named paths for as long as they stand in the set. */
function startServer(failing = new Set<string>(), failure: Failure = 'refused') {
  const send = answerRequests((path) => {
    // The reply is looked up without the query string, while `failing` is compared with the whole
    // path. A path that has no reply, such as an insert, gets a bare success.
    const reply = replies[path.split('?')[0]];
    return failing.has(path) ? fail(failure) : { body: { success: true, ...reply } };
  });
  return { failing, sentTo: (path: string) => send.mock.calls.filter(([{ url }]) => url.endsWith(path)).length };
}

beforeEach(() => {
  localStorage.clear();
  // Forgets which resources were read, or a resource read in one test would still count as read in
  // the next.
  forgetApplied();
  // Has to follow the clearing above; the first test expects these versions to be taken over.
  localStorage.setItem('dataResourceVersions', '{"cards":3}');
  fillConfig({});
  fillCards({});
  fillSinkingFunds({});
  fillTransactions({});
  UserState.BUDGET = {};
  UserState.BANKS.CONNECTED = [];
  UserState.RESOURCE_VERSIONS = {};
  FinancialState.SERVER_DISPOSABLE = null;
});

afterEach(() => {
  removeHost();
  vi.useRealTimers();
});

test('the stores are filled from the server', async () => {
  startServer();
  await hydrateState();
  // The euro follows from the region, as the reply names no currency.
  expect([UserState.CURRENCY, UserState.CARDS.ALL, UserState.CATEGORIES.SPENDING]).toEqual(['€', ['Amex', 'Monzo'], ['Food', 'Rent']]);
  expect([FinancialState.TRANSACTION.LIST.length, FinancialState.YEARS, FinancialState.SINKING_FUND.GOALS]).toEqual([
    1,
    ['2025'],
    { Car: 900 },
  ]);
  // The settings in the reply say nothing of tooltips, so true is what they fall back to.
  expect([UserState.BANKS.CONNECTED.length, FinancialState.DISPOSABLE, UserState.INTERFACE.TOOLTIPS]).toEqual([1, 12.5, true]);
  expect(UserState.RESOURCE_VERSIONS).toEqual({ cards: 3 });
});

type Insert = Parameters<LumetoService['insert']>;

/**
 * These bodies are nearly empty, like those of a page whose stores were never filled. Let through,
 * each would replace what the server holds with nothing.
 */
const wholeSaves: { name: string; path: string; kind: Insert[1]; body: Insert[0] }[] = [
  { name: 'cards', path: '/api/cards', kind: 'card', body: { cards: { CREDIT: [], DEBIT: ['New'] } } },
  {
    name: 'settings',
    path: '/api/config',
    kind: 'config',
    body: { feature_flag: { catIncome: [], spendingBuckets: { fixed: [], flexible: [], irregular: [] } } },
  },
  { name: 'budgets', path: '/api/budgets', kind: 'budget', body: { budgets: {} } },
  { name: 'sinking funds', path: '/api/sinking-funds', kind: 'sinkingFund', body: { funds: { GOALS: {}, DEPOSITS: {}, COLOUR: {} } } },
];

test.each(wholeSaves)(
  '$name that could not be read are never wiped: saving waits until they have arrived',
  async ({ path, kind, body }) => {
    for (const failure of ['refused', 'unreachable', 'unreadable'] as const) {
      vi.useFakeTimers();
      // The pass before ended with the resource read, and that would let this pass save at once.
      forgetApplied();
      localStorage.clear();
      const server = startServer(new Set([path]), failure);
      await hydrateState();
      const coordinator = new RealtimeCoordinator();
      const service = new LumetoService();
      expect((await service.insert(body, kind)).code).toBe('NOT_LOADED');
      // The refusal comes from the page itself: no insert goes out.
      expect(server.sentTo(`/insert/${kind}`)).toBe(0);

      await vi.advanceTimersByTimeAsync(11_000);
      // One request is from `hydrateState`, so more than two means that the coordinator has asked
      // at least twice again, in vain.
      expect(server.sentTo(path)).toBeGreaterThan(2);
      expect((await service.insert(body, kind)).code).toBe('NOT_LOADED');

      server.failing.clear();
      // Long enough for the next repeat to come round, now that the path answers; only then may
      // the save pass.
      await vi.advanceTimersByTimeAsync(5500);
      expect((await service.insert(body, kind)).success).toBe(true);
      expect(server.sentTo(`/insert/${kind}`)).toBe(1);
      coordinator.stop();
      // Lets timers that are already due run while the clock is still the fake one.
      await vi.advanceTimersByTimeAsync(0);
      vi.useRealTimers();
    }
  },
);

test('a later failure leaves what the stores already hold', async () => {
  const server = startServer();
  await hydrateState();
  for (const path of Object.keys(replies)) server.failing.add(path);
  // With the stored copies gone, what is found afterwards can only have stayed in the stores.
  localStorage.clear();
  await hydrateState();
  expect([UserState.CARDS.ALL, UserState.CATEGORIES.INCOME, UserState.REGION]).toEqual([['Amex', 'Monzo'], ['Salary'], 'Ireland']);
  expect([FinancialState.SINKING_FUND.GOALS, Object.keys(UserState.BUDGET)]).toEqual([{ Car: 900 }, ['2025']]);
  // A resource read once still counts as read after a failed repeat, so it can be saved.
  expect(isUnread('cards')).toBe(false);
});

test('saved settings say what the page knew, so that they undo nothing that was changed elsewhere', async () => {
  const saved: { feature_flag: object; before: object }[] = [];
  answerRequests((path, { body }) => {
    // Keeps the body as sent, after JSON has dropped members that are undefined.
    if (path === '/insert/config') saved.push(JSON.parse(body!));
    return { body: { success: true, ...replies[path] } };
  });
  await hydrateState();
  const service = new LumetoService();
  await service.insert({ feature_flag: { catIncome: ['Salary', 'Rent'] } }, 'config');
  await service.insert({ feature_flag: { deskAppearance: 'dark' } }, 'config');
  // The second save already knows 'Rent' as an income category: what the first one sent counts as
  // known from then on. Otherwise it would look like a change made by this save.
  expect(saved.map(({ before }) => before)).toMatchObject([
    { region: 'Ireland', catIncome: ['Salary'], spendingBuckets: { flexible: ['Food'] } },
    { region: 'Ireland', catIncome: ['Salary', 'Rent'] },
  ]);
  // `getKnown` blanks the appearance. The server gave 'dark' and 'dark' is sent, so with it in
  // `before` the choice would look like no change.
  expect(saved[1].before).not.toHaveProperty('deskAppearance');
});

test('an own change does not make a ledger whole that was never read', async () => {
  vi.useFakeTimers();
  const server = startServer(new Set(['/api/transactions/bootstrap']));
  await hydrateState();
  const coordinator = new RealtimeCoordinator();
  // Reports the page's own change as already applied, at version 9. For a ledger that was read
  // this could do; here the store is still empty, so it must be read all the same.
  EventBus.emit('Realtime:HydrateRequested', { appliedResources: ['transactions'], resourceVersions: { transactions: 9 } });
  server.failing.clear();
  await vi.advanceTimersByTimeAsync(200);
  expect(FinancialState.TRANSACTION.LIST).toHaveLength(1);
  coordinator.stop();
});

test('the last known banks stand in for a failed read, but never the demo bank', async () => {
  // Writes the stored reply that `restoreBanks` falls back on, with a single connected bank.
  const keep = (id: string) =>
    localStorage.setItem('cache.gocardless.banks', JSON.stringify({ version: '', data: { success: true, connected: [{ id: [id] }] } }));
  startServer(new Set(['/goCardless/getBanks']));
  // This id marks the bank of the product tour, so the whole stored reply is passed over and the
  // list stays empty.
  keep('tour-current-account');
  await hydrateState();
  expect(UserState.BANKS.CONNECTED).toEqual([]);
  keep('acc1');
  await hydrateState();
  expect(UserState.BANKS.CONNECTED).toEqual([{ id: ['acc1'] }]);
});

test('amounts keep their currency when only the settings can not be read', async () => {
  const server = startServer();
  await hydrateState();
  localStorage.setItem('dataResourceVersions', '{"config":9}');
  forgetApplied();
  // Empties the settings in the store, so the euro expected below must come from the stored copy
  // of the first reading.
  fillConfig({});
  server.failing.add('/api/config');
  await hydrateState();
  // Restored settings serve for display only: config stays unread.
  expect([UserState.CURRENCY, isUnread('config')]).toEqual(['€', true]);
});
