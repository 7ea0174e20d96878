/*
 * Drives the service against a fake host and checks when a read is served from localStorage, what
 * each call sends, and which saves are refused. The counted requests are the evidence: a reply
 * taken from the cache never reaches the host. Resource versions steer the cache, so tests raise
 * them to make kept replies stale. One service instance serves all the tests, which works because
 * the kept replies and versions live in localStorage and `UserState`, and both are set anew before
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDate } from '#core/dates';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { keepCachesOnlyFor, removeRepliesOfOtherDays } from '#core/service/serviceCache';
import { noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';

const service = new LumetoService();
const query = { month: [0] } as Parameters<LumetoService['processTransactions']>[0];

/**
 * Signatures are built from the stored versions and fall back to `UserState` when those can't be
 * read, so both copies have to agree.
 */
function setVersions(versions: Record<string, number>) {
  UserState.RESOURCE_VERSIONS = versions;
  localStorage.setItem('dataResourceVersions', JSON.stringify(versions));
}

beforeEach(() => {
  localStorage.clear();
  // This has to follow the clearing, which would wipe the stored versions again.
  setVersions({ transactions: 41, config: 3, cards: 7 });
});

afterEach(() => {
  removeHost();
  vi.restoreAllMocks();
});

test('a read is answered from the cache until one of its resources changes', async () => {
  const send = answerRequests(() => ({ body: { success: true, data: ['row'] } }));
  await service.processTransactions(query);
  // A second instance finds the reply as well, since it is kept in localStorage and not in the
  // object.
  expect(await new LumetoService().processTransactions(query)).toEqual({ success: true, data: ['row'] });
  expect(send).toHaveBeenCalledTimes(1);

  // Only the cards version moves, from 7 to 8. That alone changes the signature of the
  // transactions read, so the kept rows no longer count.
  setVersions({ transactions: 41, config: 3, cards: 8 });
  await service.processTransactions(query);
  expect(send).toHaveBeenCalledTimes(2);
});

// The first reply is stored under cards:7, the version from before the request, while the page
// moves on to 8. The second call therefore misses and stores its reply under cards:8, and the
// third is served from there: two requests for three calls.
test('a reply that raises its own version is not kept under the new one', async () => {
  const send = answerRequests(() => ({ body: { success: true, cards: {}, resourceVersions: { cards: 8 } } }));
  await service.getBootCards();
  await service.getBootCards();
  await service.getBootCards();
  expect(send).toHaveBeenCalledTimes(2);
});

test('a refusal is handed on and leaves the kept reply alone', async () => {
  answerRequests(() => ({ body: { success: true, cards: 'kept' } }));
  await service.getBootCards();
  const kept = localStorage.getItem('cache.bootstrap.cards');
  // The raised version makes the kept reply stale, so the next call really reaches the host and
  // meets the refusal.
  setVersions({ cards: 8 });
  answerRequests(() => ({ body: { success: false, message: 'No' } }));
  expect(await service.getBootCards()).toEqual({ success: false, message: 'No' });
  // Only a reply with `success: true` is written, so the old text must still be there, character
  // for character.
  expect(localStorage.getItem('cache.bootstrap.cards')).toBe(kept);
});

test('a full store costs the cache, never the reply', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  answerRequests(() => ({ body: { success: true, data: [] } }));
  expect(await service.processTransactions(query)).toEqual({ success: true, data: [] });
});

test('replies of earlier days make room, and all others stay', async () => {
  answerRequests(() => ({ body: { success: true, data: [], config: {} } }));
  // Only `Date` is faked. Real timers keep running, so whatever the requests wait for still comes
  // to pass.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 1) });
  await service.processTransactions(query);
  await service.getBootConfig();
  vi.setSystemTime(new Date(2026, 2, 2));
  // Another month gives another key. With the same query, the second reply would overwrite the
  // first and only two entries would exist.
  await service.processTransactions({ ...query, month: [3] });
  const kept = () => Object.keys(localStorage).filter((key) => key.startsWith('cache.'));
  expect(kept()).toHaveLength(3);
  // The transactions reply of 1 March carries an earlier day in its signature and goes. The one of
  // 2 March stays, and so does the config reply, whose signature names no day.
  removeRepliesOfOtherDays();
  expect(kept()).toHaveLength(2);
  expect(kept()).toContain('cache.bootstrap.config');
  vi.useRealTimers();
});

test('one user never finds what another left in the cache', async () => {
  const fill = () => localStorage.setItem('cache.bootstrap.cards', '{}');
  // Refills the cache, puts `stored` in place as the last user's id (null stands for none) and
  // tells whether the entry outlives the sign-in of `next`.
  const isKept = (stored: string | null, next: string) => {
    fill();
    if (stored === null) localStorage.removeItem('userId');
    else localStorage.setItem('userId', stored);
    keepCachesOnlyFor(next);
    return localStorage.getItem('cache.bootstrap.cards') !== null;
  };
  // Only the same id on both sides keeps the cache. A different id, no stored id and an empty new
  // id each clear it.
  expect([isKept('1', '1'), isKept('1', '2'), isKept(null, '1'), isKept('1', '')]).toEqual([true, false, false, false]);
});

test('banks are read live on request, and the demo bank is never taken from the cache', async () => {
  // Neither resource has a version here, so both count as 0 and this signature matches. Only the
  // check for the demo account keeps the entry from being served, and the blanks around the id
  // show that it is trimmed first.
  const demo = { version: 'banks:0|bankConnectionIdentityV1:0', data: { success: true, connected: [{ id: [' tour-current-account '] }] } };
  localStorage.setItem('cache.gocardless.banks', JSON.stringify(demo));
  const send = answerRequests(() => ({ body: { success: true, connected: [] } }));
  await service.getBanks();
  await service.getBanks();
  // The first call drops the demo entry and asks the host; the second is served from the reply
  // this left behind.
  expect(send).toHaveBeenCalledTimes(1);
  await service.getBanks(true);
  await service.getBanks({ bypassCache: true });
  expect(send).toHaveBeenCalledTimes(3);
});

// Each row holds a call, the address it must lead to and the body, if it has one. The calls differ
// in their cache keys, so none is answered by the reply to an earlier row and the last request is
// always the row's own.
test('every request asks for what its arguments mean', async () => {
  const send = answerRequests(() => ({}));
  const requests: [() => Promise<unknown>, string, unknown?][] = [
    [() => service.getBudgetInsights([3], [2025]), '/insights?months=3&years=2025&allYears=false&currency=%C2%A3'],
    [() => service.getBudgetInsights(), '/insights?allYears=false&currency=%C2%A3'],
    [() => service.getBudgetSubscriptionInsights('Cancelled'), '/api/budgets/subscription-insights?activeTab=active'],
    [() => service.getHeatmap([2025, 2024, 2025, 'x'], '£'), '/charts/heatmap', { viewYear: [2025, 2024, 2025, 'x'], currency: '£' }],
    [() => service.getComputedLoans(), '/loans/engine', { loanId: null }],
    [() => service.getFinancialActivity(0, -5), '/api/financial/activity?limit=50&offset=0'],
    [() => service.getFinancialActivity(500, 20), '/api/financial/activity?limit=100&offset=20'],
    [() => service.getBankSyncReview(), '/api/bank-sync/review?limit=100'],
    [
      () => service.getBankSyncReview({ accountId: 'acc-1', history: true, importState: 'new' }),
      '/api/bank-sync/review?accountId=acc-1&history=true&importState=new&limit=100',
    ],
    [() => service.getBankSyncStatus({ groupSettlements: true }), '/api/bank-sync/status?groupSettlements=true'],
    [
      () =>
        service.importBankSyncTransaction({ bankImportId: 'b/1', ledger: 'Spending', rememberMapping: false, expectedMatcherToken: 'm' }),
      '/api/bank-sync/review/b%2F1/import',
      { ledger: 'Spending', rememberMapping: false, expectedMatcherToken: 'm' },
    ],
    [
      () => service.restoreBankSyncTransaction({ bankImportId: 'b1', expectedMatcherToken: 'm' }),
      '/api/bank-sync/review/b1/restore',
      { expectedMatcherToken: 'm' },
    ],
    [() => service.delete({ hwid: 'x' }, 'logout'), '/delete/logout', { hwid: 'x' }],
  ];
  for (const [request, path, body] of requests) {
    await request();
    const sent = send.mock.lastCall![0];
    expect([sent.url.slice(new URL(sent.url).origin.length), sent.body && JSON.parse(sent.body)]).toEqual([path, body]);
  }
  // The keys are checked apart from the requests because they are tidied: the years 2025, 2024,
  // 2025 and 'x' travel as given but are kept as 2024-2025.
  const keys = Object.keys(localStorage);
  for (const key of [
    `budgetInsights.3.2025.scoped.£.${formatDate(undefined, 'YYYY-MM-DD')}`,
    'heatmap.2024-2025',
    'computedLoans.portfolio',
  ])
    expect(keys).toContain(`cache.${key}`);
});

test('a replaced read serves every instance and the service itself, until the kept one is put back', async () => {
  const send = answerRequests(() => ({}));
  // The originals are put back by hand further down, as restoring mocks doesn't undo a plain
  // assignment.
  const kept = { insights: LumetoService.reads.getBudgetInsights, status: LumetoService.reads.getBankSyncStatus };
  const demo = vi.fn(async () => ({ success: true, demo: true }));
  LumetoService.reads.getBudgetInsights = demo;
  LumetoService.reads.getBankSyncStatus = demo;
  expect(await service.getBankSyncStatus()).toHaveProperty('demo');
  await new LumetoService().prefetchDefaultBudgetCaches();
  // One call is the status read and the other comes from the prefetch, which reaches the insights
  // through the instance and so meets the replacement too.
  expect(demo).toHaveBeenCalledTimes(2);

  LumetoService.reads.getBudgetInsights = kept.insights;
  LumetoService.reads.getBankSyncStatus = kept.status;
  // The prefetch also asked the host for the subscription insights, which must not count below.
  send.mockClear();
  await service.getBankSyncStatus();
  expect(send).toHaveBeenCalledTimes(1);
});

test('what was never read cannot be saved whole, and the user hears why', async () => {
  const send = answerRequests(() => ({}));
  const warn = vi.fn();
  const remove = EventBus.subscribe('Notification:Show', warn);
  const saves: Parameters<LumetoService['insert']>[] = [
    [{ cards: { CREDIT: [], DEBIT: [] } }, 'card'],
    [{ budgets: {} }, 'budget'],
    [{ funds: { GOALS: {}, DEPOSITS: {}, COLOUR: {} } }, 'sinkingFund'],
    [{ feature_flag: { catIncome: [] } }, 'config'],
  ];
  for (const [body, kind] of saves) expect((await service.insert(body, kind)).success).toBe(false);
  // All four are stopped before a request is made, and each shows the user one notification.
  expect([send.mock.calls.length, warn.mock.calls.length]).toEqual([0, 4]);

  // These two go through although nothing was read: the first config change holds no list, and the
  // second adds a single entry.
  await service.insert({ feature_flag: { deskAppearance: 'dark' } }, 'config');
  await service.insert({ amount: 1, date: '01/05/2026', name: 'Interest', year: 2026 }, 'restEasy');
  // Once the cards count as read, the very save that was refused above is sent, as the third
  // request.
  noteApplied(['cards'], {});
  expect((await service.insert(...saves[0])).success).toBe(true);
  expect(send).toHaveBeenCalledTimes(3);
  remove();
});
