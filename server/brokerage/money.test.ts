import { expect, test } from 'vitest';
import type { BrokerageActivityItem, CapitalAccount, HeldAtOpening } from '#domain/brokerages';
import { dayOf, formatIsoDay } from '#domain/dates';
import { isBaselineIncome, type LedgerEntry } from '#domain/ledger/entry';
import { fromPence } from '#domain/money';
import { randomFrom } from '#server/bankPayments/testing/year/life';
import { readCountedDay } from '#server/ledger/opening';
import { playSnapTrade, position, told } from '#server/testing/standInSnapTrade';
import { openTestApp, type TestApp, type TestReply } from '#server/testing/testApp';
import type { BrokerageActivity, GrantedAccount } from './aggregator';
import { BrokerageLinks } from './links';
import { explainGains, gainOn } from './portfolio';
import { BrokerageSandbox } from './sandbox/sandbox';
import { SnapTrade } from './snapTrade/snapTrade';

/** A brokerage whose accounts are what a test says. */
interface Played {
  app: TestApp;
  links: BrokerageLinks;
  /** Shows its accounts as they are now. */
  show(accounts: readonly GrantedAccount[]): void;
  approve(portalUrl: string): Promise<unknown>;
  lose(): Promise<unknown>;
}

/** Tells everything at once. */
async function playSandbox(open: () => TestApp): Promise<Played> {
  const app = open();
  const sandbox = new BrokerageSandbox(app.context);
  const shown: { portal?: string; accounts: GrantedAccount[] } = { accounts: [] };
  const show = () => shown.portal && sandbox.keep(shown.portal, shown.accounts);
  return {
    app,
    links: new BrokerageLinks(app.context, sandbox),
    show(accounts) {
      shown.accounts = [...accounts];
      show();
    },
    async approve(portalUrl) {
      shown.portal = portalUrl.split('/').at(-1)!;
      show();
      const headers = { 'content-type': 'application/x-www-form-urlencoded' };
      await app.server.inject({ method: 'POST', url: new URL(portalUrl).pathname, payload: 'answer=approve&brokerage=ALPACA', headers });
    },
    lose: () => sandbox.endAccess(shown.portal!),
  };
}

const words: Record<string, string> = { deposit: 'CONTRIBUTION', withdrawal: 'WITHDRAWAL', dividend: 'DIVIDEND', fee: 'FEE' };

/** Tells of what has happened a day after the accounts have changed, and gives them new ids when they are connected anew. */
async function playService(open: () => TestApp): Promise<Played> {
  const world = await playSnapTrade();
  process.env.LUMETO_BROKERAGE_KEYS = `${world.keys.clientId} ${world.keys.consumerKey}`;
  const app = open();
  const brokerage = { slug: 'QUESTRADE', name: 'Questrade' };
  const sync = { initial_sync_completed: true, last_successful_sync: null };
  const latest = { accounts: [] as readonly GrantedAccount[] };
  const show = () => {
    const connection = world.connections.at(-1);
    if (!connection) return;
    const today = formatIsoDay(dayOf(app.context.now()));
    connection.accounts = latest.accounts.map(({ id, cashPence, holdings, activities }) => ({
      id: `${id}-of-${connection.id}`,
      // Some brokerages have the one, and some the other.
      [id === 'isa' ? 'number' : 'institution_account_id']: id,
      name: id,
      institution_name: 'Questrade',
      balance: { total: { currency: 'GBP' } },
      is_paper: false,
      sync_status: { transactions: { ...sync, last_successful_sync: today } },
      balances: [{ currency: { code: 'GBP' }, cash: fromPence(cashPence) }],
      positions: holdings.map(({ quantity }) => position('SHARE', 'stock', 'GBP', [String(quantity), '1', '0.9'])),
      activities: activities
        .map(({ id: name, type, day, pence }) => told(name, words[type], formatIsoDay(day), fromPence(pence)))
        .filter(({ trade_date: day }) => day!.slice(0, 10) < today)
        .toReversed(),
    }));
  };
  return {
    app,
    links: new BrokerageLinks(app.context, new SnapTrade(app.context, world.keys)),
    show(accounts) {
      latest.accounts = accounts;
      show();
    },
    async approve() {
      const { reconnect } = world.portals.at(-1)!;
      const lost = world.connections.find(({ id }) => id === reconnect);
      if (lost) lost.disabled = false;
      else world.connections.push({ id: `connection-${world.portals.length}`, disabled: false, brokerage, accounts: [] });
      show();
    },
    lose: async () => void (world.connections.at(-1)!.disabled = true),
  };
}

const DAY_MS = 86_400_000;

/** Shares for £0.90 that are worth £1.00, which is too little for the sandbox to move it. */
function holding(quantity: number): GrantedAccount['holdings'][number] {
  const share = {
    instrumentId: 's',
    ticker: 'SHARE',
    exchange: 'XLON',
    mic: 'XLON',
    market: 'UK',
    currency: 'GBP',
    type: 'equity',
  } as const;
  return { ...share, quantity, price: 1, exchangeRate: 1, costPence: quantity * 90 };
}

/** Somebody with £5,000 in the main account, and what they can do. */
async function openSaver(play: (open: () => TestApp) => Promise<Played>) {
  let time = Date.UTC(2026, 2, 10, 12);
  const now = () => new Date(time);
  const { app, links, show, approve, lose } = await play(() => openTestApp({ now, isStage: play === playSandbox }));
  const user = app.addUser();
  const cards = { DEBIT: ['Monzo'], CREDIT: [] };
  await user.post('/onboarded', { region: 'United Kingdom', baseline: '5000.00', reserve: '0.00', cards });
  let accounts: GrantedAccount[] = [];
  const change = (next: GrantedAccount[]) => show((accounts = next));
  const changeOne = (id: string, byPence: number, activities: (all: readonly BrokerageActivity[]) => readonly BrokerageActivity[]) =>
    change(
      accounts.map((each) =>
        each.id === id ? { ...each, cashPence: each.cashPence + byPence, activities: activities(each.activities) } : each,
      ),
    );
  const connect = async (portal: Promise<TestReply>) => {
    await approve((await portal).portalUrl);
    await links.settleReserved();
  };
  const connection = async () => (await user.get('/api/snaptrade/connections')).connections[0].id as string;
  return {
    open: (id: string, cashPence: number, shares: number, paidIn: number | null, currency = 'GBP') => {
      const history: BrokerageActivity[] = paidIn ? [{ id: 'first', type: 'deposit', day: 20250107, pence: paidIn, symbol: '' }] : [];
      const holdings = shares ? [holding(shares)] : [];
      const account = { id, label: id, currency, cashPence, holdings, isHistoryComplete: paidIn !== null, activities: history };
      change([...accounts, account]);
    },
    close: (id: string) => change(accounts.filter((each) => each.id !== id)),
    happen: (account: string, type: BrokerageActivity['type'], pence: number) =>
      changeOne(account, pence, (all) => [...all, { id: `${type} ${all.length}`, type, day: dayOf(now()), pence, symbol: '' }]),
    /** The last thing that has happened is told of no more. */
    cancel: (account: string, back: number) => changeOne(account, back, (all) => all.slice(0, -1)),
    correct: (account: string, type: BrokerageActivity['type'], by: number) =>
      changeOne(account, by, (all) => {
        const last = all.findLast((each) => each.type === type);
        return all.map((each) => (each === last ? { ...each, pence: each.pence + by } : each));
      }),
    connect: () => connect(user.post('/api/snaptrade/connections/portal', {})),
    reconnect: async () => connect(user.post(`/api/snaptrade/connections/${await connection()}/reconnect`)),
    disconnect: async () => user.delete(`/api/snaptrade/connections/${await connection()}`),
    lose,
    /** Confirms these amounts, and what is proposed for accounts that ask. */
    async confirm(amounts: Record<string, string> = {}) {
      for (const account of (await user.get('/api/snaptrade/capital')).accounts as CapitalAccount[]) {
        const amount = amounts[account.label] ?? (account.confirmationRequired && account.amount);
        if (amount) expect(await user.post('/api/snaptrade/capital', { ...account, amount })).toMatchObject({ success: true });
      }
    },
    /** Saves all reviews as they are proposed. */
    async review() {
      for (const item of (await user.get('/api/snaptrade/activity')).activities as BrokerageActivityItem[])
        expect(await user.post(`/api/snaptrade/activity/${item.id}/review`, { ...item })).toMatchObject({ success: true });
    },
    async deleteEarnings() {
      for (const { id, ledger, category } of (await user.get('/api/transactions/bootstrap')).transaction as LedgerEntry[])
        if (category !== 'baseline')
          expect(await user.post(`/delete/${ledger.toLowerCase()}`, { db_id: id })).toMatchObject({ success: true });
    },
    read: () => links.readLinked(),
    sleep: () => void (time += DAY_MS),
    async nextDay() {
      await links.readLinked();
      time += DAY_MS;
      change(accounts);
      await links.readLinked();
      await links.readLinked();
    },
    async openWith(amount: number) {
      const [{ id }] = (await user.get('/api/transactions/bootstrap')).transaction.filter(isBaselineIncome);
      await user.post('/insert/edit', { id, tag: 'Income', updates: { amount } });
    },
    countedOn: () => readCountedDay(app.context.store, user.id),
    atOpening: async () => ((await user.get('/api/snaptrade/capital')).atOpening as HeldAtOpening[]).map(({ amount }) => amount),
    /** Main account, portfolio, what that has gained, and net worth. */
    async figures() {
      const { disposable, netWorth } = await user.get('/api/financial/summary');
      const capital = (await user.get('/api/snaptrade/capital')).accounts as CapitalAccount[];
      const sum = (amounts: unknown[]) => amounts.reduce<number>((all, each) => all + Number(each), 0);
      const portfolio = sum(capital.map(({ reportedValue }) => reportedValue!.amount));
      return [disposable, portfolio, portfolio - sum(capital.map(({ appliedAmount }) => appliedAmount)), netWorth];
    },
  };
}

type Saver = Awaited<ReturnType<typeof openSaver>>;
type Step = [what: string, act: (saver: Saver) => unknown, main: number, portfolio: number, gained: number, netWorth: number | null];

const steps: Step[] = [
  ['an account with its whole history', (ada) => (ada.open('isa', 200_00, 1000, 1100_00), ada.connect()), 3900, 1200, 100, 5100],
  ['a deposit', (ada) => ada.happen('isa', 'deposit', 300_00), 3600, 1500, 100, 5100],
  ['a dividend', (ada) => ada.happen('isa', 'dividend', 20_00), 3600, 1520, 120, 5120],
  ['which is income now', (ada) => ada.review(), 3600, 1520, 100, 5120],
  ['a fee', (ada) => ada.happen('isa', 'fee', -5_00), 3600, 1515, 95, 5115],
  ['which is spending now', (ada) => ada.review(), 3600, 1515, 100, 5115],
  ['a withdrawal', (ada) => ada.happen('isa', 'withdrawal', -50_00), 3650, 1465, 100, 5115],
  ['which was £60', (ada) => ada.correct('isa', 'withdrawal', -10_00), 3660, 1455, 100, 5115],
  ['another one', (ada) => ada.happen('isa', 'withdrawal', -30_00), 3690, 1425, 100, 5115],
  ['which comes to nothing', (ada) => ada.cancel('isa', 30_00), 3660, 1455, 100, 5115],
  ['the dividend was £22', (ada) => ada.correct('isa', 'dividend', 2_00), 3660, 1457, 102, 5117],
  ['and is so in the ledger', (ada) => ada.review(), 3660, 1457, 100, 5117],
  ['£40 less were paid in', (ada) => ada.confirm({ isa: '1317.00' }), 3700, 1457, 140, 5157],
  ['no access', (ada) => ada.lose(), 3700, 1457, 140, 5157],
  ['a deposit that nobody sees', (ada) => ada.happen('isa', 'deposit', 100_00), 3700, 1457, 140, 5157],
  ['access again', async (ada) => (await ada.reconnect(), ada.confirm()), 3600, 1557, 140, 5157],
  ['connected once more', (ada) => ada.connect(), 3600, 1557, 140, 5157],
  [
    'no access, and connected anew',
    async (ada) => (await ada.lose(), await ada.nextDay(), await ada.connect(), ada.confirm()),
    3600,
    1557,
    140,
    5157,
  ],
  ['another account, with a year’s history', (ada) => ada.open('sipp', 500_00, 0, null), 3600, 2057, 640, null],
  ['a deposit before its amount is confirmed', (ada) => ada.happen('sipp', 'deposit', 50_00), 3600, 2107, 690, null],
  ['and a dividend', (ada) => ada.happen('sipp', 'dividend', 10_00), 3600, 2117, 700, null],
  ['and a fee', (ada) => ada.happen('sipp', 'fee', -2_00), 3600, 2115, 698, null],
  [
    'its amount is confirmed before a deposit of the last days was read',
    async (ada) => {
      ada.sleep();
      ada.happen('sipp', 'deposit', 10_00);
      ada.sleep();
      await ada.confirm();
    },
    3040,
    2125,
    148,
    5165,
  ],
  ['a deposit after that', (ada) => ada.happen('sipp', 'deposit', 15_00), 3025, 2140, 148, 5165],
  [
    'its statement is copied between two deposits of one day, and another comes before they are told of',
    async (ada) => {
      ada.happen('sipp', 'deposit', 50_00);
      await ada.read();
      await ada.confirm({ sipp: '633.00' });
      ada.happen('sipp', 'deposit', 25_00);
      ada.sleep();
      ada.happen('sipp', 'deposit', 1000_00);
    },
    1950,
    3215,
    148,
    5165,
  ],
  ['dividend and fee are in the ledger', (ada) => ada.review(), 1950, 3215, 140, 5165],
  ['the brokerage closes it', (ada) => ada.close('sipp'), 3608, 1557, 140, 5165],
  ['disconnected', (ada) => ada.disconnect(), 5025, 0, 0, 5025],
  ['what it earned is taken out of the ledger', (ada) => ada.deleteEarnings(), 5000, 0, 0, 5000],
];

test('what one’s brokerage tells of late is no loss of anybody else', () => {
  const { context, addUser } = openTestApp();
  const { store } = context;
  const [ada, grace] = ['ada', 'grace'].map((name) => addUser(name).id);
  for (const id of [ada, grace]) store.prepare('INSERT INTO portfolio_days VALUES (?, 20260310, 40000, 30000)').run(id);
  explainGains(store, ada, 300_00, 20260309);
  expect([ada, grace].map((id) => gainOn(store, id, 20260310))).toEqual([100_00, 400_00]);
});

const players = [
  ['at once', playSandbox],
  ['a day late', playService],
] as const;

test.each(players)('the money equals a sum made by hand after every step, with a brokerage that tells of it %s', async (_when, play) => {
  const ada = await openSaver(play);
  for (const [what, act, ...figures] of steps) {
    await act(ada);
    await ada.nextDay();
    expect(await ada.figures(), what).toEqual(figures);
  }
});

test.each(players)(
  'what leaves the main account is what was paid in, in any order, with a brokerage that tells of it %s',
  async (_when, play) => {
    const ada = await openSaver(play);
    ada.open('isa', 200_00, 1000, 1100_00);
    await ada.connect();
    const random = randomFrom(46);
    const story: string[] = [];
    let [main, isLost] = [3900, false];
    const acts: Record<string, (pounds: number) => unknown> = {
      deposit: (pounds) => ((main -= pounds), ada.happen('isa', 'deposit', pounds * 100)),
      withdrawal: (pounds) => ((main += pounds), ada.happen('isa', 'withdrawal', pounds * -100)),
      dividend: (pounds) => ada.happen('isa', 'dividend', pounds * 100),
      fee: (pounds) => ada.happen('isa', 'fee', pounds * -100),
      review: () => ada.review(),
      'access ends': () => ((isLost = true), ada.lose()),
      'connected anew': () => ((isLost = false), ada.connect()),
      reconnected: () => isLost && ((isLost = false), ada.reconnect()),
    };
    for (let day = 1; day <= 40; day += 1) {
      const [what, act] = Object.entries(acts)[Math.floor(random() * 8)];
      story.push(what);
      await act(1 + Math.floor(random() * 40));
      await ada.nextDay();
      if (isLost) continue;
      await ada.confirm();
      expect((await ada.figures())[0], story.join(', ')).toBe(main);
    }
  },
);

test('who links brokerage accounts after the set-up hears what was invested by then, whatever has happened since', async () => {
  const ada = await openSaver(playSandbox);
  ada.open('isa', 200_00, 1000, 1100_00);
  ada.open('sipp', 500_00, 0, null);
  ada.open('dollars', 1000_00, 0, 1000_00, 'USD');
  ada.happen('isa', 'deposit', 100_00);
  ada.sleep();
  for (const id of ['isa', 'sipp', 'dollars']) ada.happen(id, 'deposit', 300_00);
  await ada.connect();
  expect(await ada.atOpening(), 'nobody has confirmed the second').toEqual([]);
  await ada.confirm();
  ada.happen('isa', 'dividend', 20_00);
  ada.happen('sipp', 'withdrawal', -50_00);
  await ada.nextDay();
  await ada.review();
  expect(await ada.atOpening()).toEqual([1200 + 500 + 787]);
  await ada.openWith(7487);
  expect(await ada.atOpening(), 'it has them now').toEqual([]);
  expect(ada.countedOn(), 'what was paid since from a bank that is linked later isn’t in there').toBe(20260310);
});
