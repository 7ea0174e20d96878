import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import { refreshFigures, showFiguresOfNews } from '#core/ledger/figures';
import { FinancialState } from '#core/state/financialState';
import { isChanging } from '#core/state/fresh';
import { clearResourceCaches } from '#core/state/storage';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { UserState } from '#core/state/userState';
import { splitAmount } from '#domain/instalments';
import { BASELINE, type LedgerEntry, type RestEasyMovement } from '#domain/ledger/entry';
import { isUpToOpening } from '#domain/ledger/openingBalance';
import { fromPence, toPence } from '#domain/money';
import type { ApiReply } from '#domain/reply';
import { bindBook } from '#server/ledger/book';
import { cardBalances } from '#server/ledger/engines/cards';
import { financialSummary } from '#server/ledger/engines/summary';

const warn = { title: 'Not Saved', message: 'It was not saved.' };
const cards = { CREDIT: ['Amex', 'Barclaycard'], DEBIT: ['Monzo'] };

const row = (id: number | undefined, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: '10/03/2026',
  amount: 10.1,
  name: 'Tesco',
  category: 'Groceries',
  card: 'Monzo',
  ...fields,
});

let requests: unknown[];
let warnings: string[];
let summary: () => unknown;
const stops: (() => void)[] = [];

beforeEach(() => {
  Object.assign(UserState.CARDS, structuredClone(cards));
  FinancialState.TRANSACTION.LIST = [];
  FinancialState.REST_EASY.ENTRY = [];
  FinancialState.CREDIT.CARD_BALANCES = [];
  FinancialState.SINKING_FUND.DEPOSITS = {};
  Object.assign(FinancialState, { SERVER_DISPOSABLE: 0, SERVER_ASSETS: 0, SERVER_LIABILITIES: 0, SERVER_NET_WORTH: 0 });
  [requests, warnings] = [[], []];
  summary = () => ({ success: false });
  answerRequests(async () => ({ body: await summary() }));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  stops.push(
    EventBus.subscribe('Realtime:HydrateRequested', (request) => requests.push(request)),
    EventBus.subscribe('Notification:Show', ({ title, message }) => warnings.push(`${title}: ${message}`)),
  );
});
afterEach(async () => {
  await vi.waitFor(() => expect(isChanging(['transactions', 'restEasy'])).toBe(false));
  await nextTask();
  for (const stop of stops.splice(0)) stop();
  removeHost();
  vi.restoreAllMocks();
});

const nextTask = () => new Promise((resolve) => setTimeout(resolve));

/** The same for the same seed. */
function randomNumbers(seed: number): (below: number) => number {
  return (below) => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((seed / 2_147_483_648) * below);
  };
}

/** The figures that the server's own engine gets from the rows on the page. */
function expectFiguresOfServer(): void {
  const { TRANSACTION, REST_EASY, SINKING_FUND, CREDIT } = FinancialState;
  const book = bindBook(TRANSACTION.LIST);
  const { disposable, netWorth, breakdown } = financialSummary({
    book,
    cards,
    formerCredit: [],
    reserve: REST_EASY.ENTRY.map(({ id = 0, amount, name = '' }) => ({ id, day: 20260310, pence: toPence(amount), name })),
    fundsHeld: toPence(SINKING_FUND.TOTAL_DEPOSITS),
    loans: [],
    portfolio: { value: 0, applied: 0, confirmationRequired: false },
    lastMonthsGain: null,
    today: 20260310,
  });
  expect([FinancialState.SERVER_DISPOSABLE, FinancialState.SERVER_NET_WORTH]).toEqual([disposable, netWorth]);
  expect([FinancialState.SERVER_ASSETS, FinancialState.SERVER_LIABILITIES]).toEqual([breakdown.assets, breakdown.liabilities]);
  if (CREDIT.CARD_BALANCES.length > 0) expect(CREDIT.CARD_BALANCES).toEqual(cardBalances(book, cards));
}

/** Stands in for the server: it keeps what it accepts, in its own order. */
class Books {
  entries: LedgerEntry[] = [];
  movements: RestEasyMovement[] = [];
  deposit = 5000;
  #lastId = 0;

  accept(gone: readonly { id?: number }[], come: readonly LedgerEntry[], list: 'entries' | 'movements'): LedgerEntry[] {
    const ids = new Set(gone.map(({ id }) => id));
    const stored = come.map(({ optimistic: _optimistic, ...entry }) => ({ ...entry, id: entry.id ?? (this.#lastId += 1) }));
    const leaving = list === 'entries' ? this.entries.filter(({ id }) => ids.has(id)) : [];
    for (const { amount, sinkingFund } of leaving) if (sinkingFund) this.deposit += amount;
    for (const { amount, sinkingFund } of stored) if (sinkingFund) this.deposit -= amount;
    const rows = [...this[list].filter(({ id }) => !ids.has(id)), ...stored];
    const day = ({ date }: { date: string }) => date.split('/').toReversed().join('');
    const order = list === 'entries' ? 1 : -1;
    rows.sort((first, second) => day(second).localeCompare(day(first)) || (first.id! - second.id!) * order);
    this[list] = rows as LedgerEntry[];
    return stored;
  }
}

test.each([1, 2, 3, 4, 5])(
  'whatever changes overlap, and however they end, rows and figures are always those of the server (%i)',
  async (seed) => {
    const random = randomNumbers(seed);
    const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)];
    const books = new Books();
    const underWay: { answer: (reply: ApiReply | Error) => void; accept: () => LedgerEntry[] }[] = [];
    const opening = row(0, { ledger: 'Income', name: BASELINE, category: BASELINE, amount: 0, date: '01/04/2026' });
    const touched = new Set<object>([opening]);
    books.entries = FinancialState.TRANSACTION.LIST = [opening];
    FinancialState.SINKING_FUND.DEPOSITS = { Holiday: 5000 };
    FinancialState.SERVER_DISPOSABLE = -5000;

    const kinds: (() => Partial<LedgerEntry>)[] = [
      () => ({ card: pick(['Monzo', 'Amex', 'Barclaycard', 'Gone']) }),
      () => ({ sinkingFund: 'Holiday' }),
      () => ({ ledger: 'Income', card: pick([undefined, 'Amex', 'Gone']) }),
      () => ({ ledger: 'CreditRepay', card: pick(['Amex', 'Barclaycard', 'Gone']), action: pick(['repayment', 'cash_advance']) }),
      () => ({ ledger: 'LoanRepay', card: undefined }),
    ];
    const balance = () => ({ ...kinds[3](), category: BASELINE });
    const someRow = (id?: number, offered = [...kinds, balance]) => {
      const date = `${10 + random(15)}/0${1 + random(5)}/2026`;
      const fields = pick(offered)();
      // What was owed on a card that has gone since is a matter of the server.
      const isHeld = fields.card !== 'Gone' && isUpToOpening(date, 20260401) && random(2) === 0;
      return row(id, { date, amount: fromPence(1 + random(30_000)), ...(isHeld && { inOpening: 'holds' }), optimistic: true, ...fields });
    };
    const spread = () => {
      const purchase = someRow(undefined, kinds);
      const dpa = { isDpa: true, installments: 3, start: purchase.date, end: purchase.date, total: purchase.amount, parentId: 0 };
      return splitAmount(purchase.amount, 3)!.map((amount, index) => ({
        ...purchase,
        amount: Number(amount),
        dpa: { ...dpa, specific: index + 1 },
      }));
    };

    const begin = (): void => {
      const isReserve = random(5) === 0;
      const list = isReserve ? FinancialState.REST_EASY.ENTRY : FinancialState.TRANSACTION.LIST;
      const free = (list as LedgerEntry[]).filter((entry) => !entry.optimistic && !touched.has(entry));
      const one = free.length > 0 && random(2) > 0 ? pick(free) : null;
      // A purchase goes with all its instalments.
      const take = free.filter((entry) => entry === one || (entry.dpa && entry.dpa.total === one?.dpa?.total));
      const movement = () => ({
        name: pick(['Interest', 'Emergency Fund']),
        amount: fromPence(random(20_000) - 9000),
        date: '11/03/2026',
        optimistic: true,
      });
      let put: LedgerEntry[] = [];
      if (isReserve) put = take.length > 0 ? [] : [movement() as LedgerEntry];
      else if (take.length === 0) put = random(4) === 0 ? spread() : [someRow()];
      else if (random(2) === 0) put = [someRow(take[0].id)];
      take.forEach((entry) => touched.add(entry));
      const send = () =>
        new Promise<ApiReply>((resolve, reject) =>
          underWay.push({
            answer: (reply) => (reply instanceof Error ? reject(reply) : resolve(reply)),
            accept: () => books.accept(take, put, isReserve ? 'movements' : 'entries'),
          }),
        );
      const change = { take, put, send, warn };
      void changeLedger(isReserve ? { ...change, in: 'restEasy' } : change).then(() => take.forEach((entry) => touched.delete(entry)));
    };
    const end = (): void => {
      const [{ answer, accept }] = underWay.splice(random(underWay.length), 1);
      if (random(4) === 0) return answer(random(2) === 0 ? { success: false } : new Error('connection lost'));
      const stored = accept();
      const reply = { success: true, rowId: stored[0]?.id, stored };
      answer(reply);
    };

    for (let step = 0; step < 250; step += 1) {
      if (underWay.length > 0 && random(2) === 0) end();
      else begin();
      if (random(3) === 0) await nextTask();
      expectFiguresOfServer();
    }
    while (underWay.length > 0) end();
    await nextTask();
    expect(FinancialState.TRANSACTION.LIST.length).toBeGreaterThan(10);
    expectFiguresOfServer();
    expect(FinancialState.TRANSACTION.LIST).toEqual(books.entries);
    expect(FinancialState.REST_EASY.ENTRY).toEqual(books.movements);
    expect(FinancialState.SINKING_FUND.DEPOSITS.Holiday).toBeCloseTo(books.deposit, 5);
  },
);

test('a new row stands at its place at once, learns its id without a visible change, and counts as known', async () => {
  FinancialState.TRANSACTION.LIST = [row(7, { date: '11/03/2026' }), row(3), row(5), row(1, { date: '09/03/2026' })];
  const known: unknown[] = [];
  stops.push(EventBus.subscribe('Transaction:OrderIdentityConfirmed', (entry) => known.push(entry.id)));
  const records: unknown[] = [];
  stops.push(EventBus.subscribe('RecentChanges:Record', (record) => records.push(record)));
  const fresh = row(undefined, { name: 'Pret', optimistic: true });
  const change = changeLedger({
    put: [fresh],
    send: async () => ({ success: true, rowId: 9, resourceVersions: { transactions: 4 } }),
    warn,
    record: { title: 'Added spending: Pret', amount: 10.1, details: ['Manual entry', '', 'Monzo', null] },
  });
  expect(FinancialState.TRANSACTION.LIST.map(({ id }) => id)).toEqual([7, 3, 5, undefined, 1]);
  await change;
  expect(FinancialState.TRANSACTION.LIST[3]).toEqual(row(9, { name: 'Pret' }));
  expect(known).toEqual([9]);
  expect(requests).toEqual([
    { appliedResources: ['transactions'], resourceVersions: { transactions: 4 }, resources: [], source: 'ledger_mutation' },
  ]);
  expect(records).toEqual([{ title: 'Added spending: Pret', amount: 10.1, meta: 'Manual entry - Monzo' }]);
});

test('the first payment of a year makes the year one to choose, unless it is refused', async () => {
  const thisYear = String(new Date().getFullYear());
  const add = (success: boolean) =>
    changeLedger({ put: [row(undefined, { date: '05/03/2019' })], send: async () => ({ success, rowId: 9 }), warn });
  const refused = add(false);
  expect(FinancialState.YEARS).toEqual([thisYear, '2019']);
  await refused;
  expect(FinancialState.YEARS).toEqual([thisYear]);
  await add(true);
  expect(FinancialState.YEARS).toEqual([thisYear, '2019']);
});

test('rows that the reply doesn’t name are read again, and so is what the server alone works out', async () => {
  const parts = [row(undefined, { amount: 5.05 }), row(undefined, { amount: 5.05, date: '10/04/2026' })];
  await changeLedger({ put: parts, send: async () => ({ success: true, rowId: 9 }), warn });
  await changeLedger({ reads: ['loans', 'transactions'], source: 'loan', send: async () => ({ success: true }), warn });
  expect(requests).toMatchObject([
    { appliedResources: [], resources: ['transactions'] },
    { appliedResources: [], resources: ['loans', 'transactions'], source: 'loan' },
  ]);
});

test('an entry that was read back after its answer got lost is listed once when it is sent again', async () => {
  FinancialState.TRANSACTION.LIST = [row(9), row(3)];
  await changeLedger({ put: [row(undefined)], send: async () => ({ success: true, rowId: 9, stored: [row(9)] }), warn });
  expect(FinancialState.TRANSACTION.LIST).toEqual([row(3), row(9)]);
  expect(FinancialState.SERVER_DISPOSABLE).toBe(0);
});

test('a row that another day keeps from counting twice is no longer taken for one that does', async () => {
  const before = row(9, { inOpening: 'twice' });
  FinancialState.TRANSACTION.LIST = [before];
  const now = { ...before, date: '11/03/2026' };
  await changeLedger({ take: [before], put: [now], send: async () => ({ success: true, stored: [row(9, { date: now.date })] }), warn });
  expect(FinancialState.TRANSACTION.LIST[0].inOpening).toBeUndefined();
});

test('what only seems to be saved is taken back, and the person reads why', async () => {
  const send = (reply: object) => async () => reply as ApiReply & { alreadyImported?: boolean };
  const put = () => [row(undefined)];
  await changeLedger({ put: put(), send: send({ success: false, message: 'This card was removed.' }), warn });
  await changeLedger({
    put: put(),
    send: send({ success: true, alreadyImported: true }),
    isRefused: (reply) => reply.alreadyImported === true,
    warn,
  });
  await changeLedger({ put: put(), send: () => Promise.reject(new Error('connection lost')), warn });
  expect(warnings).toEqual([
    'Not Saved: This card was removed.',
    'Not Saved: It was not saved.',
    expect.stringMatching(/^Change Not Confirmed: No answer came/),
  ]);
  expect([FinancialState.TRANSACTION.LIST, FinancialState.SERVER_NET_WORTH]).toEqual([[], 0]);
  expect(requests).toMatchObject(Array.from({ length: 3 }, () => ({ source: 'ledger_rollback', resources: ['transactions'] })));
});

test('an answer that comes too late is no answer, but what it did is read', async () => {
  vi.useFakeTimers();
  let answer = (_reply: ApiReply): void => {};
  const change = changeLedger({ put: [row(undefined)], send: () => new Promise<ApiReply>((resolve) => (answer = resolve)), warn });
  await vi.advanceTimersByTimeAsync(15_000);
  await change;
  expect([FinancialState.TRANSACTION.LIST.length, warnings.length, requests.length]).toEqual([0, 1, 1]);
  answer({ success: true });
  await vi.advanceTimersByTimeAsync(1);
  expect(requests).toHaveLength(2);
  vi.useRealTimers();
});

test('figures that the server keeps to itself stay unknown', async () => {
  Object.assign(FinancialState, { SERVER_ASSETS: null, SERVER_NET_WORTH: null });
  await changeLedger({ put: [row(undefined, { card: 'Amex' }), row(undefined)], send: async () => ({ success: true }), warn });
  const { SERVER_DISPOSABLE, SERVER_ASSETS, SERVER_LIABILITIES, SERVER_NET_WORTH } = FinancialState;
  expect([SERVER_DISPOSABLE, SERVER_ASSETS, SERVER_LIABILITIES, SERVER_NET_WORTH]).toEqual([-10.1, null, 10.1, null]);
});

test('no word on the figures from before a change replaces them, whether it was asked for or came with news', async () => {
  const word = (disposable: number) => ({
    disposable,
    mainConfirmationRequired: false,
    netWorth: 0,
    netWorthDelta: 0,
    breakdown: { assets: 0, liabilities: 0 },
  });
  const answers: ((reply: object) => void)[] = [];
  summary = () => new Promise((resolve) => answers.push((reply) => resolve({ success: true, ...reply })));
  FinancialState.SERVER_DISPOSABLE = 100;
  FinancialState.TRANSACTION.LIST = [row(1, { amount: 40 })];
  const early = refreshFigures();
  await vi.waitFor(() => expect(answers).toHaveLength(1));

  let confirm = (_reply: ApiReply): void => {};
  const change = changeLedger({
    take: FinancialState.TRANSACTION.LIST,
    send: () => new Promise<ApiReply>((resolve) => (confirm = resolve)),
    warn,
  });
  answers[0](word(100));
  expect(showFiguresOfNews(word(101))).toBe(false);
  await nextTask();
  expect([FinancialState.SERVER_DISPOSABLE, answers.length]).toEqual([140, 1]);

  // As the versions in a real reply do.
  clearResourceCaches();
  confirm({ success: true });
  await change;
  await vi.waitFor(() => expect(answers.length).toBeGreaterThan(1));
  for (const answer of answers.slice(1)) answer(word(140.5));
  await early;
  expect(FinancialState.SERVER_DISPOSABLE).toBe(140.5);
  expect(showFiguresOfNews(word(141))).toBe(true);
  expect(FinancialState.SERVER_DISPOSABLE).toBe(141);
});
