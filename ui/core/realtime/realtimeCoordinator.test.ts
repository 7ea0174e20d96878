/*
 * Plays the server to the realtime coordinator: a fake host stream delivers events, fake replies
 * answer the refetches, and the tests compare the requested paths and the events emitted on the
 * bus. Most of them turn on version numbers, that is, whether an announced version is newer than
 * the one the stores are noted to hold. News from the stream are gathered for a moment before
 * anything is fetched, so the tests move the fake clock to see requests. Stores, bus and local
 * storage are shared, hence the long setup.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DeliveredStreamEvent } from '#bridge/surface';
import { EventBus } from '#core/eventBus';
import { RealtimeCoordinator } from '#core/realtime/realtimeCoordinator';
import { normaliseFinancialSummary } from '#core/realtime/resourceEvents';
import { FinancialState } from '#core/state/financialState';
import { forgetApplied, getAppliedVersion, noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { RESOURCE_NAMES } from '#domain/resources';

/**
 * Paths that aren't listed get a plain success with a disposable of 5.
 */
const replies: Record<string, object> = {
  '/api/cards': { cards: { CREDIT: [], DEBIT: ['Monzo'] } },
  '/api/transactions/bootstrap': { transaction: [], years: [] },
};

let coordinator: RealtimeCoordinator;
let send: ReturnType<typeof answerRequests>;
/**
 * Replaced each time a stream is opened, so it reaches the newest one.
 */
let stream: (event: DeliveredStreamEvent) => void;
let connect: (state: 'open' | 'retrying') => void;
let removers: (() => void)[] = [];
let heard: [string, unknown][] = [];

/**
 * Sorted, because the order in which parallel requests go out is not part of what is tested.
 */
const paths = () => send.mock.calls.map(([{ url }]) => new URL(url).pathname).sort();

function tell(event: string, resourceVersions: Record<string, number>, more: object = {}) {
  // `more` is spread last, so a test can replace `resources` or `schemaVersion` as well as add
  // fields.
  const data = JSON.stringify({ schemaVersion: 1, resources: Object.keys(resourceVersions), resourceVersions, ...more });
  stream({ event, data, lastEventId: '' });
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  forgetApplied();
  FinancialState.SERVER_DISPOSABLE = 1;
  // The starting point of all tests: cards at 8 and transactions at 40, also noted as applied. A
  // snapshot with these numbers is no news.
  UserState.RESOURCE_VERSIONS = { cards: 8, transactions: 40 };
  noteApplied(RESOURCE_NAMES, UserState.RESOURCE_VERSIONS);
  send = answerRequests((path) => ({ body: { success: true, disposable: 5, ...replies[path] } }));
  // Must be in place before the coordinator is built and polled below; it captures the callbacks
  // through which the tests speak as the server.
  window.network!.openLumetoEventStream = (_url, onEvent, onState) => {
    stream = onEvent;
    connect = (state) => onState!({ state, statusCode: 200 });
    return { close() {}, ready: Promise.resolve({ started: true }) };
  };
  coordinator = new RealtimeCoordinator();
  coordinator.onPoll();
  heard = [];
  const topics = [
    'Financial:SpendingList',
    'Transaction:RefreshCreditBalances',
    'Realtime:ResourcesChanged',
    'Portfolio:Invalidated',
    'Loans:Change',
    'RestEasy:Change',
  ] as const;
  // Subscribed after the first poll, so that nothing emitted while starting is counted.
  removers = topics.map((topic) => EventBus.subscribe(topic, (payload) => heard.push([topic, payload])));
});

afterEach(() => {
  coordinator.stop();
  removers.forEach((remove) => remove());
  removeHost();
  vi.useRealTimers();
});

test('a change is fetched once, and only what changed; then the containers hear of it', async () => {
  tell('resources-changed', { cards: 8, transactions: 42 });
  await vi.advanceTimersByTimeAsync(100);
  // The second event joins the wait of the first and doesn't restart it: both are fetched before
  // 200 ms, in one request for each path.
  tell('resources-changed', { transactions: 43 });
  expect(paths()).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  // Cards are read although version 8 is already held: an event that names a resource as changed
  // counts by itself, unlike a snapshot.
  expect(paths()).toEqual(['/api/cards', '/api/financial/summary', '/api/transactions/bootstrap']);
  expect(heard).toEqual([
    ['Financial:SpendingList', { rowsWait: false, source: 'realtime' }],
    ['Transaction:RefreshCreditBalances', undefined],
    ['Realtime:ResourcesChanged', { resources: ['cards', 'transactions'], source: 'server' }],
  ]);
  expect([UserState.CARDS.DEBIT, UserState.RESOURCE_VERSIONS.transactions]).toEqual([['Monzo'], 43]);
});

test('a snapshot brings only what is newer than the stores', async () => {
  tell('resources-snapshot', { cards: 8, transactions: 42 });
  await vi.advanceTimersByTimeAsync(200);
  expect(paths()).toEqual(['/api/financial/summary', '/api/transactions/bootstrap']);
  // The first snapshot brought transactions to 42, so its repetition leaves the count at two
  // requests.
  tell('resources-snapshot', { cards: 8, transactions: 42 });
  await vi.advanceTimersByTimeAsync(200);
  expect(send).toHaveBeenCalledTimes(2);
});

test('a version that rises while its data is being read is still news', async () => {
  send = answerRequests((path) => {
    // Raises the announced version to 41 while the data for 40 is on its way. The empty
    // `resources` names nothing as changed.
    if (path === '/api/transactions/bootstrap') tell('resources-snapshot', { transactions: 41 }, { resources: [] });
    return { body: { success: true, ...replies[path] } };
  });
  tell('resources-changed', { transactions: 40 });
  await vi.advanceTimersByTimeAsync(200);
  // Recording 41 here would hide the change, as the reply may have been read before it. With 40 on
  // record, the next snapshot leads to a second read.
  expect(getAppliedVersion('transactions')).toBe(40);
  tell('resources-snapshot', { transactions: 41 });
  await vi.advanceTimersByTimeAsync(200);
  expect(paths().filter((path) => path === '/api/transactions/bootstrap')).toHaveLength(2);
});

/** The answer to a change that the page shows already. */
function acknowledge(transactions: number) {
  // `appliedResources` names what the page already shows; `resources`, used in a later test, asks
  // for a fetch.
  EventBus.emit('Realtime:HydrateRequested', {
    appliedResources: ['transactions'],
    resourceVersions: { transactions },
    source: 'ledger_mutation',
  });
}

/**
 * The stores hold transactions at 40. In the last case 42 is answered first and leaves 41 open,
 * and the answer for 41 closes the gap, so nothing is missing in the end.
 */
const orders = [
  { name: 'its news come first', own: [() => tell('resources-changed', { transactions: 41 }), () => acknowledge(41)] },
  { name: 'its answer comes first', own: [() => acknowledge(41), () => tell('resources-changed', { transactions: 41 })] },
  {
    name: 'two are answered in the wrong order',
    own: [() => acknowledge(42), () => acknowledge(41), () => tell('resources-changed', { transactions: 42 })],
  },
];

test.each(orders)('an own change that is already shown fetches nothing when $name', async ({ own }) => {
  own.forEach((step) => step());
  await vi.advanceTimersByTimeAsync(1000);
  // A snapshot of exactly the applied version must not set off a fetch either.
  tell('resources-snapshot', { transactions: getAppliedVersion('transactions') });
  await vi.advanceTimersByTimeAsync(1000);
  expect(paths()).toEqual([]);
});

/**
 * In each case one version between 40 and 42 was never shown here. In the first, 41 is news and 42
 * the own change; in the second it is the other way round; in the third, the jump from 40 to 42
 * alone gives 41 away.
 */
const neighbours = [
  { name: 'just before', events: [() => tell('resources-changed', { transactions: 41 }), () => acknowledge(42)] },
  { name: 'just after', events: [() => tell('resources-changed', { transactions: 42 }), () => acknowledge(41)] },
  { name: 'before, without news of it', events: [() => acknowledge(42)] },
];

test.each(neighbours)('a change made elsewhere $name an own one is fetched', async ({ events }) => {
  events.forEach((step) => step());
  await vi.advanceTimersByTimeAsync(1000);
  expect(paths()).toEqual(['/api/financial/summary', '/api/transactions/bootstrap']);
  // The fetch covers the foreign and the own change together, so the applied version ends at 42.
  expect(getAppliedVersion('transactions')).toBe(42);
});

test('an own change during a refetch is not lost with the reply that was already under way', async () => {
  const versions = { transactions: 41 };
  send = answerRequests((path) => {
    // The mock has already recorded the call it is answering, so a count of one means the first
    // read.
    const isFirst = path === '/api/transactions/bootstrap' && paths().filter((asked) => asked === path).length === 1;
    // The own change lands while the first read is open, and that reply, an empty list, doesn't
    // contain it. Only a second read brings the one row expected below.
    if (isFirst) EventBus.emit('Realtime:HydrateRequested', { appliedResources: ['transactions'], resourceVersions: versions });
    return { body: { success: true, transaction: isFirst ? [] : [{ id: 1 }], years: [] } };
  });
  tell('resources-changed', { transactions: 40 });
  await vi.advanceTimersByTimeAsync(500);
  expect(FinancialState.TRANSACTION.LIST).toHaveLength(1);
});

test('a request fetches at once what it names, and nothing unknown', async () => {
  EventBus.emit('Realtime:HydrateRequested', { resources: ['loans', 'portfolio', 'foo'], source: 'loan_delete' });
  // No time needs to pass: a request on the bus skips the wait that news from the stream have.
  await vi.advanceTimersByTimeAsync(0);
  // The portfolio was named too but is missing from this list, and "foo" is dropped. The source of
  // the request is passed on.
  expect(heard).toEqual([
    ['Loans:Change', { source: 'realtime' }],
    ['Realtime:ResourcesChanged', { resources: ['loans'], source: 'loan_delete' }],
  ]);
});

test('everything that shows the reserve hears when it has changed elsewhere', async () => {
  tell('resources-changed', { restEasy: 3 });
  await vi.advanceTimersByTimeAsync(200);
  // The reserve has no request of its own here; only the summary is read, and the rest is told
  // through events.
  expect(paths()).toEqual(['/api/financial/summary']);
  expect(heard).toEqual([
    ['RestEasy:Change', undefined],
    ['Realtime:ResourcesChanged', { resources: ['restEasy'], source: 'server' }],
  ]);
});

test('a failed refetch is tried again until it succeeds', async () => {
  let isDown = true;
  send = answerRequests((path) => {
    if (isDown) throw new Error('The server is away.');
    return { body: { success: true, ...replies[path] } };
  });
  tell('resources-changed', { cards: 9 });
  // The first attempt fails soon after the news. The next one is due between 5.1 and 5.2 seconds,
  // so the returning server is not noticed at once, and the containers hear nothing until the data
  // is there.
  await vi.advanceTimersByTimeAsync(5000);
  isDown = false;
  await vi.advanceTimersByTimeAsync(100);
  expect(heard).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  expect(heard.at(-1)).toEqual(['Realtime:ResourcesChanged', { resources: ['cards'], source: 'server' }]);
});

test('news of the portfolio go to its own coordinator, with the figures that came along unless the page knows more', () => {
  // The assets are missing on purpose: the net worth is then given as null although 9 was sent,
  // while the other figures are kept.
  const financialSummary = { disposable: 10, mainConfirmationRequired: true, netWorth: 9, breakdown: { liabilities: 5 } };
  tell('resources-changed', { portfolio: 3 }, { financialSummary, source: 'x'.repeat(100) });
  const figures = {
    disposable: 10,
    mainConfirmationRequired: true,
    netWorth: null,
    netWorthDelta: null,
    breakdown: { assets: null, liabilities: 5 },
  };
  // A source is cut to 64 characters. The event is passed on within the call, without any timer.
  expect(heard).toEqual([['Portfolio:Invalidated', { financialSummary: figures, source: 'x'.repeat(64) }]]);
  UserState.RESOURCE_VERSIONS = { transactions: 8 };
  // These figures were made with transactions at 7 while the page knows 8, so they are withheld.
  // The portfolio is still announced as changed.
  tell('resources-changed', { portfolio: 4 }, { financialSummary, figureVersions: { portfolio: 4, transactions: 7 } });
  expect(heard.at(-1)).toEqual(['Portfolio:Invalidated', { financialSummary: null, source: 'server' }]);
});

test('after midnight everything that follows the calendar is read again, once', async () => {
  vi.setSystemTime(new Date(2026, 11, 31, 23, 59));
  coordinator.stop();
  // Built anew so that it starts out on the last day of the year.
  coordinator = new RealtimeCoordinator();
  coordinator.onPoll();
  await vi.advanceTimersByTimeAsync(10);
  expect(paths()).toEqual([]);
  vi.setSystemTime(new Date(2027, 0, 1, 0, 1));
  // The second poll falls on the same new day and must add no requests.
  for (const _poll of [1, 2]) {
    coordinator.onPoll();
    await vi.advanceTimersByTimeAsync(10);
  }
  expect(paths()).toEqual(['/api/financial/summary', '/api/transactions/bootstrap']);
  // The loans are told to update without a request for them.
  expect(heard.map(([topic]) => topic)).toContain('Loans:Change');
});

test.each<[string, ('Computer:Woken' | 'Network:Offline' | 'Network:Restored')[]]>([
  ['a sleep', ['Computer:Woken']],
  ['a while without a network', ['Network:Offline', 'Network:Restored']],
])('after %s the news are listened for anew, and what was missed is read', async (_, topics) => {
  const dead = stream;
  for (const topic of topics) EventBus.emit(topic);
  // A new stream replaces the captured callback, so a different function proves that the old
  // stream was not kept.
  expect(stream).not.toBe(dead);
  // The snapshot on the new stream shows what was missed: cards rose from 8 to 9.
  tell('resources-snapshot', { cards: 9, transactions: 40 });
  await vi.advanceTimersByTimeAsync(200);
  expect(paths()).toContain('/api/cards');
});

test('notifications that could not be saved are, as soon as the server is back', () => {
  const refresh = vi.fn();
  const remove = EventBus.subscribe('Notification:Refresh', refresh);
  connect('open');
  // The refresh depends on this sync error being on the bus when the connection opens again;
  // losing the connection is not enough to set it off.
  EventBus.set('Notification:HistoryChanged', { syncError: 'Could not sync.' } as never);
  connect('retrying');
  expect(refresh).not.toHaveBeenCalled();
  connect('open');
  expect(refresh).toHaveBeenCalledOnce();
  // The bus keeps the last value, so the error would otherwise be there for the tests that follow.
  EventBus.set('Notification:HistoryChanged', undefined as never);
  remove();
});

test('what is not an event of the known form changes nothing', async () => {
  // Five ways to be refused: an unknown schema version, resources that are no list, data that is
  // too long, an unknown event name and broken JSON. None of them may raise the known version
  // either, or a later real change to 9 could pass for old.
  tell('resources-changed', { cards: 9 }, { schemaVersion: 2 });
  tell('resources-changed', { cards: 9 }, { resources: 'cards' });
  tell('resources-changed', { cards: 9 }, { filler: 'x'.repeat(16_384) });
  tell('ping', { cards: 9 });
  stream({ event: 'resources-changed', data: '{', lastEventId: '' });
  await vi.advanceTimersByTimeAsync(200);
  expect([paths(), UserState.RESOURCE_VERSIONS.cards]).toEqual([[], 8]);
  const summary = { disposable: 1, netWorth: 2, breakdown: { assets: 3, liabilities: 1 } };
  expect(normaliseFinancialSummary(summary)).toMatchObject(summary);
  // A net worth that is missing, or an amount that is too large, discards the whole summary rather
  // than the one field.
  expect(
    [
      { ...summary, netWorth: undefined },
      { ...summary, disposable: 1.1e15 },
    ].map(normaliseFinancialSummary),
  ).toEqual([null, null]);
});

test('news wait until the product tour has given the stores back, also those that were being fetched as it began', async () => {
  UserState.CARDS.DEBIT = ['Own'];
  tell('resources-changed', { cards: 9 });
  // The news are gathered for 150 ms, so this stops 1 ms before the fetch and lets the reply be
  // swapped in time.
  await vi.advanceTimersByTimeAsync(149);
  // Applies to whichever request goes out first. The tour begins while it is being answered, and
  // the store then holds sample data that a late reply must not overwrite.
  send.mockImplementationOnce(async () => {
    EventBus.set('ProductTour:Active', true);
    UserState.CARDS.DEBIT = ['Sample'];
    return { statusCode: 200, statusMessage: '', headers: { etag: '', 'retry-after': '' }, body: '{"success":true}' };
  });
  await vi.advanceTimersByTimeAsync(1);
  tell('resources-changed', { transactions: 41 });
  await vi.advanceTimersByTimeAsync(60_000);
  // After a minute the sample is untouched, and the news that came during the tour have not even
  // raised the known version.
  expect([UserState.CARDS.DEBIT, UserState.RESOURCE_VERSIONS.transactions]).toEqual([['Sample'], 40]);

  // The user's own data goes back before the flag falls, because refetching starts again from that
  // moment.
  UserState.CARDS.DEBIT = ['Own'];
  EventBus.set('ProductTour:Active', false);
  await vi.advanceTimersByTimeAsync(200);
  // Both the interrupted fetch and the news held back are made up for, and announced in one event.
  expect([UserState.CARDS.DEBIT, UserState.RESOURCE_VERSIONS.transactions]).toEqual([['Monzo'], 41]);
  expect(heard.at(-1)).toEqual(['Realtime:ResourcesChanged', { resources: ['cards', 'transactions'], source: 'server' }]);
});
