import { createServer } from 'node:http';
import { expect, test, vi } from 'vitest';
import { leadHere } from '#server/testing/jsonService';
import { playSnapTrade, position, told, type StandIn } from '#server/testing/standInSnapTrade';
import { openTestApp, type TestUser } from '#server/testing/testApp';
import { BrokerageLinks } from '../links';
import { BrokerageSandbox } from '../sandbox/sandbox';
import { findKeys, SnapTradeClient } from './client';
import { readHistory } from './history';
import { SnapTrade } from './snapTrade';

/** Somebody with £5,000, and an account as people have them. */
async function openUser() {
  const world = await playSnapTrade();
  let time = Date.UTC(2026, 3, 20, 12);
  process.env.LUMETO_BROKERAGE_KEYS = `${world.keys.clientId} ${world.keys.consumerKey}`;
  const app = openTestApp({ now: () => new Date(time) });
  const user = app.addUser();
  await user.post('/onboarded', {
    region: 'United Kingdom',
    baseline: '5000.00',
    reserve: '0.00',
    cards: { DEBIT: ['Monzo'], CREDIT: [] },
  });
  const links = new BrokerageLinks(app.context, new SnapTrade(app.context, world.keys));
  return {
    world,
    app,
    user,
    links,
    pass: (days: number) => void (time += days * 86_400_000),
    states: async () => (await user.get('/api/snaptrade/connections')).connections.map(({ state }: { state: string }) => state),
    /** Comes back from the portal, as any browser does. */
    comeBack: (answer: string) => fetch(`${world.portals.at(-1)!.customRedirect}?${answer}`).then((reply) => reply.text()),
    figures: async () => {
      const { disposable, netWorth } = await user.get('/api/financial/summary');
      return [disposable, netWorth];
    },
  };
}

function isa(): StandIn['connections'][number] {
  const synced = { initial_sync_completed: true, last_successful_sync: '2026-04-19' };
  const account = { name: 'ISA', institution_name: 'Questrade', balance: { total: { currency: 'GBP' } }, is_paper: false };
  const told = { balances: [], positions: [], activities: [] };
  return {
    id: 'c1',
    disabled: false,
    brokerage: { slug: 'QUESTRADE', name: 'Questrade' },
    accounts: [
      {
        id: 'a1',
        ...account,
        sync_status: { holdings: { initial_sync_completed: true }, transactions: synced },
        balances: [
          { currency: { code: 'GBP' }, cash: 500 },
          { currency: { code: 'USD' }, cash: 100 },
        ],
        positions: [
          position('AAPL', 'stock', 'USD', ['10', '200', '150']),
          position('VWRL', 'etf', 'GBP', ['20', '100', '90']),
          position('SHEL', 'stock', 'GBX', ['5', '2731', null]),
          position('BTC', 'crypto', 'GBP', ['0.00012345', '60000', '50000']),
          position('AAPL  261218C00240000', 'option', 'USD', ['1', '2.5', '2'], { multiplier: '100' }),
          position('ESZ26', 'future', 'USD', ['1', '6000', '5900'], { multiplier: '50' }),
          { ...position('SWEEP', 'mutualfund', 'GBP', ['500', '1', '1']), cash_equivalent: true },
        ],
        activities: [],
      },
      { id: 'a2', ...account, ...told, sync_status: {}, is_paper: true },
      { id: 'a3', ...account, ...told, sync_status: {}, account_category: 'DEPOSIT' },
    ],
  };
}

test('a real brokerage is linked, counts to the penny, and tells of yesterday today', async () => {
  const { world, user, links, pass, states, comeBack, figures } = await openUser();
  expect(await user.get('/api/snaptrade/brokerages')).toMatchObject({ brokerages: [{ name: 'Questrade', slug: 'QUESTRADE' }] });
  // Connected long ago in the service's own pages: whoever connects it again comes back with the same.
  const connection = isa();
  const [account] = connection.accounts;
  world.connections = [connection];
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
  expect(portalUrl).toMatch('https://app.snaptrade.com/');
  expect(world.portals).toMatchObject([{ broker: 'QUESTRADE', connectionType: 'read' }]);
  await links.settleReserved();
  expect(await states(), 'nobody has answered yet').toEqual([]);

  account.sync_status.holdings!.initial_sync_completed = false;
  expect(await comeBack('status=SUCCESS&connection_id=c1')).toContain('Back to Lumeto');
  await links.settleReserved();
  expect(await states()).toEqual([]);
  account.sync_status.holdings!.initial_sync_completed = true;
  await links.settleReserved();
  expect(await states()).toEqual(['connected']);

  const { accounts } = await user.get('/api/snaptrade/capital');
  expect(accounts).toMatchObject([{ label: 'ISA', currency: 'GBP', amount: '3882.72', confirmationRequired: true }]);
  expect(accounts[0].reportedValue).toEqual({ amount: '4523.96', currency: 'GBP' });
  await user.post('/api/snaptrade/capital', accounts[0]);
  expect(await figures()).toEqual([1117.28, 5641.24]);

  // Paid in before the amount was confirmed, so it is part of it; told of only now.
  pass(1);
  account.activities = [told('d1', 'CONTRIBUTION', '2026-04-20', 300)];
  await links.readLinked();
  expect(await figures()).toEqual([1117.28, 5641.24]);

  pass(1);
  account.balances[0].cash! += 1003.5;
  account.activities = [
    told('i1', 'DIVIDEND', '2026-04-21', 3.5, { symbol: { id: 'id of VWRL', symbol: 'VWRL' }, units: 20 }),
    told('d2', 'CONTRIBUTION', '2026-04-21', 1000),
    ...account.activities,
  ];
  await links.readLinked();
  await links.readLinked();
  expect(await figures()).toEqual([117.28, 5644.74]);
  expect((await user.get('/api/snaptrade/activity')).activities).toMatchObject([{ symbol: 'VWRL', amount: '3.50', category: 'Dividends' }]);

  // Read anew by the service, under other ids.
  pass(1);
  account.activities = account.activities.map((each) => ({ ...each, id: `${each.id} again` }));
  await links.readLinked();
  expect(await figures()).toEqual([117.28, 5644.74]);
  expect(await user.get('/api/snaptrade/activity')).toMatchObject({ total: 1 });
});

test('a lost connection is repaired and not made anew, one that is declined frees its place, and ending it ends it there', async () => {
  const { world, user, links, states, comeBack } = await openUser();
  const open = () => user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
  await open();
  expect(await comeBack('status=ABANDONED')).toContain('Back to Lumeto');
  await vi.waitFor(async () => expect(await user.get('/api/snaptrade/connections')).toMatchObject({ reserved: 0 }));
  expect(await comeBack('status=SUCCESS&connection_id=c1')).toContain('Back to Lumeto');

  // Whoever closes the portal too early is found by what is new.
  await open();
  world.connections = [isa()];
  await links.settleReserved();
  expect(await states()).toEqual(['connected']);

  world.connections[0].disabled = true;
  await links.readLinked();
  expect(await states()).toEqual(['attention']);
  const [{ id }] = (await user.get('/api/snaptrade/connections')).connections;
  await user.post(`/api/snaptrade/connections/${id}/reconnect`);
  expect(world.portals.at(-1)).toMatchObject({ reconnect: 'c1' });
  await links.settleReserved();
  expect(await states()).toEqual(['attention']);
  world.connections[0].disabled = false;
  await links.settleReserved();
  expect(await states()).toEqual(['connected']);
  expect((await user.get('/api/snaptrade/capital')).accounts).toHaveLength(1);

  const [repaired] = (await user.get('/api/snaptrade/connections')).connections;
  expect(await user.delete(`/api/snaptrade/connections/${repaired.id}`)).toMatchObject({ success: true });
  expect(world.connections).toEqual([]);
  expect(await user.get('/api/portfolio')).toMatchObject({ portfolio: null });
});

test('foreign money follows the day’s rates, and without network the last ones, also after a start', async () => {
  const { world, app, user, links, pass } = await openUser();
  await user.post('/api/snaptrade/connections/portal', {});
  const connection = isa();
  Object.assign(connection.accounts[0], { balances: [{ currency: { code: 'USD' }, cash: 1000 }], positions: [] });
  world.connections = [connection];
  await links.settleReserved();
  const worth = async () => (await user.get('/api/portfolio')).portfolio.account.cash.availableToTrade;
  expect(await worth()).toBe(800);
  pass(1);
  world.rates = { USD: '1.25', GBP: '0.80' };
  await links.readLinked();
  expect(await worth()).toBe(640);
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  world.rates = null;
  await new BrokerageLinks(app.context, new SnapTrade(app.context, world.keys)).readLinked();
  expect([await worth(), said.mock.lastCall?.[0]]).toEqual([640, 'Exchange rates could not be read; the last ones go on:']);
});

test('money paid in on the day of linking is deducted once, though exchange rates move as much meanwhile', async () => {
  const { world, user, links, pass, figures } = await openUser();
  await user.post('/api/snaptrade/connections/portal', {});
  const connection = isa();
  const [account] = connection.accounts;
  account.positions = [position('AAPL', 'stock', 'USD', ['30', '200', '200'])];
  world.connections = [connection];
  await links.settleReserved();
  await user.post('/api/snaptrade/capital', (await user.get('/api/snaptrade/capital')).accounts[0]);
  const [main] = await figures();
  pass(1);
  world.rates = { USD: '0.9965', GBP: '0.80' };
  account.activities = [told('d', 'CONTRIBUTION', '2026-04-20', 20)];
  await links.readLinked();
  expect((await figures())[0]).toBe(main);
});

test('the service is asked no more than it takes, and a portal opens though it leads nowhere back', async () => {
  const { world, user, links, states } = await openUser();
  world.refusesRedirects = true;
  for (const id of ['c1', 'c2']) {
    expect(await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' })).toMatchObject({ success: true });
    const [account] = isa().accounts;
    world.connections.push({ ...isa(), id, accounts: [{ ...account, id: `account-of-${id}` }] });
    await links.settleReserved();
  }
  expect(await states()).toEqual(['connected', 'connected']);
  expect(world.requests.filter((request) => request.endsWith('partners'))).toHaveLength(1);
  world.requests = [];
  await links.readLinked();
  const ofOne = (id: string) => [
    `/authorizations/${id}/accounts`,
    `/accounts/account-of-${id}/balances`,
    `/accounts/account-of-${id}/positions/all`,
  ];
  expect(world.requests).toEqual(['/authorizations', ...ofOne('c1'), ...ofOne('c2')].map((path) => `GET ${path}`));
});

test('a brokerage that never tells what has happened is linked all the same', async () => {
  const { world, user, links, pass, states } = await openUser();
  await user.post('/api/snaptrade/connections/portal', {});
  world.connections = [isa()];
  world.connections[0].accounts[0].sync_status.transactions = { initial_sync_completed: false };
  await links.settleReserved();
  expect(await states()).toEqual([]);
  pass(1);
  await links.settleReserved();
  expect(await states()).toEqual(['connected']);
  expect((await user.get('/api/snaptrade/capital')).accounts).toMatchObject([{ label: 'ISA', confirmationRequired: true }]);
});

test.each([
  ['told as pounds', 2731],
  ['in pounds', 27.31],
])('a share in London %s is worth what the whole account says', async (_what, price) => {
  const { world, user, links } = await openUser();
  await user.post('/api/snaptrade/connections/portal', {});
  const connection = isa();
  const shares = position('SHEL', 'stock', 'GBP', ['5', String(price), String(price)], { exchange: 'XLON' });
  const balance = { total: { amount: 156.55, currency: 'GBP' } };
  Object.assign(connection.accounts[0], { balance, balances: [{ currency: { code: 'GBP' }, cash: 20 }], positions: [shares] });
  world.connections = [connection];
  await links.settleReserved();
  const worth = async () => (await user.get('/api/portfolio')).portfolio.account.investments.currentValue;
  expect(await worth()).toBe(136.55);
  connection.accounts[0].balances[0].cash = 120;
  await links.readLinked();
  expect(await worth(), 'the total doesn’t hold a deposit yet').toBe(136.55);
});

/** With cash alone, all of which was paid in. */
function savings(id: string, accounts: Record<string, number>): StandIn['connections'][number] {
  const [account] = isa().accounts;
  const sync = { initial_sync_completed: true };
  return {
    ...isa(),
    id,
    accounts: Object.entries(accounts).map(([name, cash]) => ({
      ...account,
      id: `${name}-${id}`,
      name,
      number: name,
      sync_status: { holdings: sync, transactions: sync },
      balances: [{ currency: { code: 'GBP' }, cash }],
      positions: [],
      activities: [told(`${name}-${id}`, 'CONTRIBUTION', '2026-01-05', cash)],
    })),
  };
}

test.each([
  ['doesn’t hold it yet', 1000, '900.00', 4100],
  ['holds it already', 1300, '1200.00', 3800],
])('yesterday’s deposit leaves the main account once, though an amount is confirmed today that %s', async (_what, cash, amount, main) => {
  const { world, user, links, pass, figures } = await openUser();
  await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
  world.connections = [savings('c1', { isa: 1000 })];
  const [account] = world.connections[0].accounts;
  await links.settleReserved();
  pass(1);
  account.balances[0].cash = cash;
  await links.readLinked();
  const { accounts } = await user.get('/api/snaptrade/capital');
  await user.post('/api/snaptrade/capital', { ...accounts[0], amount });
  expect(await figures()).toEqual([main, main + cash]);
  pass(1);
  account.balances[0].cash = 1300;
  account.activities.unshift(told('d', 'CONTRIBUTION', '2026-04-20', 300));
  await links.readLinked();
  expect(await figures()).toEqual([3800, 5100]);
});

async function connectionOf(user: Pick<TestUser, 'get'>, wanted: string): Promise<string> {
  const { accounts } = await user.get('/api/snaptrade/capital');
  return accounts.find(({ label }: { label: string }) => label === wanted).connectionId;
}

test.each([
  ['mine', 4090],
  ['hers', 4000],
])('a joint account stays as it was confirmed when one of its holders’ logins goes: %s', async (leaving, left) => {
  const { world, user, links, figures } = await openUser();
  for (const connection of [savings('c1', { mine: 100, joint: 1000 }), savings('c2', { joint: 1000, hers: 10 })]) {
    await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
    world.connections.push(connection);
    await links.settleReserved();
    const { accounts } = await user.get('/api/snaptrade/capital');
    await user.post('/api/snaptrade/capital', { ...accounts.find(({ label }: { label: string }) => label === 'joint'), amount: '900.00' });
  }
  const lost = world.connections.map(({ id }) => id);
  if (leaving === 'hers') lost.reverse();
  for (const [what, ...ids] of [
    ['both work'],
    ['one is lost', lost[0]],
    ['the other instead', lost[1]],
    ['both', ...lost],
    ['none'],
    ['one', lost[1]],
  ]) {
    for (const connection of world.connections) connection.disabled = ids.includes(connection.id);
    await links.readLinked();
    expect(await figures(), what).toEqual([3990, 5100]);
  }
  await user.delete(`/api/snaptrade/connections/${await connectionOf(user, leaving)}`);
  expect(await figures()).toEqual([left, 5100]);
});

test.each([
  ['to another brokerage', 'EXTERNAL_ASSET_TRANSFER', '2026-04-21', false],
  ['within one', 'TRANSFER', '2026-04-21', false],
  ['on the day of linking', 'TRANSFER', '2026-04-20', false],
  ['while nobody could read it', 'TRANSFER', '2026-04-21', true],
])('what was paid in is asked again once shares have moved %s', async (_when, word, day, isLost) => {
  const { world, user, links, pass, figures } = await openUser();
  const share = { symbol: { id: 'id of VWRL', symbol: 'VWRL' } };
  const [old, next] = [savings('c1', { old: 200 }), savings('c2', { next: 50 })];
  const holding = position('VWRL', 'etf', 'GBP', ['2', '110', '100']);
  old.accounts[0].balances[0].cash = 0;
  old.accounts[0].positions = [holding];
  for (const connection of [old, next]) {
    await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
    world.connections.push(connection);
    await links.settleReserved();
  }
  expect(await figures()).toEqual([4750, 5020]);
  pass(2);
  old.disabled = isLost;
  await links.readLinked();
  old.accounts[0].positions = [];
  old.accounts[0].activities.unshift(told('out', `${word}_OUT`, day, 0, { ...share, units: -2 }));
  next.accounts[0].positions = [holding];
  next.accounts[0].activities.unshift(told('in', `${word}_IN`, day, 0, { ...share, units: 2 }));
  if (isLost) await user.post(`/api/snaptrade/connections/${await connectionOf(user, 'old')}/reconnect`);
  old.disabled = false;
  pass(1);
  await links.settleReserved();
  await links.readLinked();
  const gone = await connectionOf(user, 'old');
  const { accounts } = await user.get('/api/snaptrade/capital');
  expect(accounts).toMatchObject([
    { amount: '0.00', confirmationRequired: true },
    { amount: '250.00', confirmationRequired: true },
  ]);
  for (const account of accounts) await user.post('/api/snaptrade/capital', account);
  expect(await figures()).toEqual([4750, 5020]);
  world.connections.shift();
  await user.delete(`/api/snaptrade/connections/${gone}`);
  expect(await figures()).toEqual([4750, 5020]);
});

test('who leaves a portal open gets nothing that another user grants', async () => {
  const { world, app, user, links, pass, states } = await openUser();
  const other = app.addUser('ben');
  const open = async () => {
    for (const each of [user, other]) {
      await each.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
      pass(0.01);
    }
  };
  await open();
  world.connections = [isa()];
  for (let look = 0; look < 5; look += 1) {
    await links.settleReserved();
    pass(0.01);
  }
  expect([await states(), (await other.get('/api/snaptrade/connections')).connections], 'nor once the other portal has run out').toEqual([
    [],
    [],
  ]);
  world.connections = [];
  await open();
  world.connections = [isa()];
  await links.settleReserved();
  await fetch(`${world.portals.at(-1)!.customRedirect}?status=SUCCESS&connection_id=c1`);
  await links.settleReserved();
  expect(await states()).toEqual([]);
  expect((await other.get('/api/snaptrade/connections')).connections).toMatchObject([{ state: 'connected' }]);
  await user.post('/api/snaptrade/connections/portal', { broker: 'QUESTRADE' });
  await fetch(`${world.portals.at(-1)!.customRedirect}?status=SUCCESS&connection_id=c1`);
  await links.settleReserved();
  await links.readLinked();
  expect([await states(), (await other.get('/api/snaptrade/connections')).connections[0].state], 'one login for both').toEqual([
    ['connected'],
    'connected',
  ]);
});

test('while the service is away everything stays, and nobody reads a key', async () => {
  const { world, user, links, states } = await openUser();
  await user.post('/api/snaptrade/connections/portal', {});
  world.connections = [isa()];
  await links.settleReserved();
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  const replies: unknown[] = [];
  for (const [trouble, words] of [
    [{ isDown: true }, 'can’t be reached'],
    [{ isDown: false, keys: { ...world.keys, consumerKey: 'another' } }, 'doesn’t accept the keys'],
  ] as const) {
    Object.assign(world, { isDown: trouble.isDown });
    const keys = 'keys' in trouble ? trouble.keys : world.keys;
    const read = new BrokerageLinks(links['context'], new SnapTrade(links['context'], keys));
    await read.readLinked();
    expect(String(said.mock.lastCall?.[1])).toContain(words);
  }
  world.isDown = true;
  const [{ id }] = (await user.get('/api/snaptrade/connections')).connections;
  replies.push(await user.delete(`/api/snaptrade/connections/${id}`), await user.post('/api/snaptrade/connections/portal', {}));
  expect(replies).toMatchObject([{ success: false, message: expect.stringContaining('can’t be reached') }, { success: false }]);
  expect(await states(), 'the keys were refused last').toEqual(['attention']);
  world.isDown = false;
  await new BrokerageLinks(links['context'], new SnapTrade(links['context'], { ...world.keys, consumerKey: 'another' })).remove(
    user.id,
    id,
  );
  expect([await states(), world.connections.length]).toEqual([[], 1]);
  const told = (await user.get('/api/notifications')).entries.map(({ title }: { title: string }) => title);
  expect(told).toEqual(['Questrade is disconnected from Lumeto alone', 'Questrade can’t be read any more']);
  const everything = JSON.stringify([
    replies,
    said.mock.calls.map((call) => call.map((each) => (each instanceof Error ? [each.stack, each.cause] : each))),
  ]);
  expect(everything).not.toMatch(/ada-c|ADA-C|another/);
});

test('practice ends in plain words once there are keys, and never looks real before', async () => {
  const { app, user, links } = await openUser();
  const { context } = app;
  const portal = new BrokerageSandbox(context).host('PRACTICE', []);
  context.store
    .prepare(
      "INSERT INTO brokerage_links (id, user_id, portal_id, state, slug, name, at) VALUES ('l', ?, ?, 'connected', 'PRACTICE', 'x', '')",
    )
    .run(user.id, portal);
  links.endPractice(['PRACTICE']);
  expect((await user.get('/api/snaptrade/connections')).connections).toHaveLength(1);
  links.endPractice([]);
  links.endPractice([]);
  expect(await user.get('/api/snaptrade/connections')).toMatchObject({ connections: [], reserved: 0 });
  expect((await user.get('/api/notifications')).entries).toMatchObject([{ title: 'A practice brokerage was removed' }]);

  const beginner = openTestApp();
  const ada = beginner.addUser();
  expect((await ada.get('/api/snaptrade/brokerages')).brokerages).toEqual([{ name: 'Practice brokerage', slug: 'PRACTICE' }]);
  const { portalUrl } = await ada.post('/api/snaptrade/connections/portal', {});
  expect((await beginner.server.inject(new URL(portalUrl).pathname)).body).toContain(
    'paid from your main account until you disconnect the brokerage',
  );
});

test('a sale earns what it brings beyond the average cost, where that is known', () => {
  const share = { symbol: { id: 's', symbol: 'VWRL' } };
  const history = [
    told('1', 'BUY', '2026-01-05', -1000, { ...share, units: 10 }),
    told('2', 'BUY', '2026-01-06', -2000, { ...share, units: 10 }),
    told('3', 'SPLIT', '2026-01-07', 0, { ...share, units: 20 }),
    told('4', 'SELL', '2026-01-08', 900, { ...share, units: -10 }),
    told('5', 'EXTERNAL_ASSET_TRANSFER_IN', '2026-01-09', null, { ...share, units: 5 }),
    told('6', 'SELL', '2026-01-10', 900, { ...share, units: -10 }),
    told('7', 'FEE', '2026-01-11', -2),
    told('8', 'TRANSFER', '2026-01-12', -50),
    told('9', 'FXT', '2026-01-12', -50),
    told('10', 'SELL', '2026-01-13', 700, { units: -3 }),
    told('11', 'CONTRIBUTION', '2026-01-14', 700, { currency: { code: 'DOGE' } }),
    told('12', 'CONTRIBUTION', '2026-01-15', 20, { currency: { code: 'USDC' } }),
  ];
  expect(readHistory(history.toReversed()).map(({ id, type, pence }) => [id, type, pence])).toEqual([
    ['4', 'sale', 15_000],
    ['5', 'shares', 0],
    ['7', 'fee', -200],
    ['8', 'withdrawal', -5000],
    ['12', 'deposit', 2000],
  ]);
});

test('requests are signed as the service’s own library signs them', async () => {
  expect(findKeys('\uFEFFME-1\r\ns3cret/Key+=\r\n')).toEqual({ clientId: 'ME-1', consumerKey: 's3cret/Key+=' });
  expect(findKeys('Client ID: ME-1\n\nConsumer key: s3cret/Key+=')).toEqual({ clientId: 'ME-1', consumerKey: 's3cret/Key+=' });
  expect(findKeys('ME-1')).toBeNull();
  let signature: unknown;
  const server = createServer((request, reply) => {
    ({ signature } = request.headers);
    reply.end('{}');
  });
  await leadHere(server, 'https://api.snaptrade.com');
  const client = new SnapTradeClient({ clientId: 'ME-1', consumerKey: 's3cret/Key+=' }, () => new Date(1_798_736_468_000));
  const customRedirect = 'http://localhost:3/consent/x?y=1';
  await client.post('/snapTrade/login', { immediateRedirect: true, customRedirect, broker: 'QUESTRADE' });
  expect(signature).toBe('DvjJJKQAZo14R/qNWni2ywHyC6LsRAaN5Y60cc4ww58=');
});
