import { expect, test } from 'vitest';
import { addEntry } from '#server/ledger/entries';
import { openTestApp, pressed, type TestApp, type TestUser } from '#server/testing/testApp';
import type { GrantedAccount } from './aggregator';
import { BrokerageLinks } from './links';
import { BrokerageSandbox } from './sandbox/sandbox';

async function openUser(
  now = () => new Date(),
  { region = 'United Kingdom', isStage = false } = {},
): Promise<{ app: TestApp; user: TestUser }> {
  const app = openTestApp({ now, isStage });
  const user = app.addUser();
  const setup = { region, baseline: '5000.00', reserve: '0.00', cards: { DEBIT: ['Monzo'], CREDIT: [] } };
  await user.post('/onboarded', setup);
  return { app, user };
}

/** Looks into all brokerages, as every half hour does. */
function read({ context }: TestApp): Promise<void> {
  return new BrokerageLinks(context, new BrokerageSandbox(context)).readLinked();
}

async function answer(app: TestApp, portalUrl: string, fields: Record<string, string>): Promise<void> {
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  await app.server.inject({ method: 'POST', url: new URL(portalUrl).pathname, payload: new URLSearchParams(fields).toString(), headers });
}

test('confirmed capital leaves the main account with the brokerage and returns when it is disconnected', async () => {
  const { app, user } = await openUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', {});
  expect(await user.get('/api/snaptrade/connections')).toMatchObject({ connections: [], reserved: 1, limit: 5 });
  await answer(app, portalUrl, { answer: 'approve', brokerage: 'PRACTICE', lastYearOnly: 'on' });
  const { connections, reserved } = await user.get('/api/snaptrade/connections');
  expect([connections, reserved]).toMatchObject([[{ brokerageName: 'Practice brokerage', state: 'connected', disabled: false }], 0]);
  expect(await user.get('/api/financial/summary')).toMatchObject({ mainConfirmationRequired: true, netWorth: null, disposable: 5000 });

  const [account] = (await user.get('/api/snaptrade/capital')).accounts;
  expect(account).toMatchObject({ connectionId: connections[0].id, confirmationRequired: true, source: 'history', ready: true });
  const { accountId, fingerprint, currency } = account;
  const refused: [string, object][] = [
    ['an old fingerprint', { fingerprint: 'old', amount: '5' }],
    ['another currency', { currency: 'USD', amount: '5' }],
    ['an amount with a comma', { amount: '1,000' }],
    ['an account of nobody', { accountId: 'x', amount: '5' }],
  ];
  for (const [what, change] of refused)
    expect(await user.post('/api/snaptrade/capital', { accountId, fingerprint, currency, ...change }), what).toMatchObject({
      success: false,
    });
  expect(await user.post('/api/snaptrade/capital', { accountId, fingerprint, currency, amount: '1000.5' })).toMatchObject({
    success: true,
  });
  expect(await user.get('/api/financial/summary')).toMatchObject({ mainConfirmationRequired: false, disposable: 3999.5 });

  const bob = app.addUser('bob');
  expect(await bob.delete(`/api/snaptrade/connections/${connections[0].id}`)).toMatchObject({ success: false });
  expect(await user.delete(`/api/snaptrade/connections/${connections[0].id}`)).toMatchObject({ success: true });
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 5000, netWorth: 5000 });
  expect(await user.get('/api/portfolio')).toMatchObject({ portfolio: null });
});

test('a brokerage linked during the first set-up counts in the currency that the user then chooses', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', {});
  await answer(app, portalUrl, { answer: 'approve', brokerage: 'ALPACA' });
  const inPounds = (await user.get('/api/portfolio')).portfolio.account.investments.currentValue;
  await user.post('/onboarded', { region: 'Japan', baseline: '900000.00', reserve: '0.00', cards: { DEBIT: ['Monzo'], CREDIT: [] } });

  const { currencyCode, investments, cash } = (await user.get('/api/portfolio')).portfolio.account;
  expect(currencyCode).toBe('JPY');
  expect(investments.currentValue * 0.0052).toBeCloseTo(inPounds, 1);
  const { disposable } = await user.get('/api/financial/summary');
  expect(disposable).toBeCloseTo(900_000 - investments.totalCost - cash.availableToTrade, 2);
  const { atOpening } = await user.get('/api/snaptrade/capital');
  expect(atOpening, 'the set-up has told them to count it in').toEqual([]);
});

test('what a brokerage’s own history tells leaves the main account without a question', async () => {
  const { app, user } = await openUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const { investments, cash } = (await user.get('/api/portfolio')).portfolio.account;
  const paidIn = investments.totalCost + cash.availableToTrade;
  expect(await user.get('/api/snaptrade/capital')).toMatchObject({
    accounts: [{ confirmationRequired: false, source: 'history', appliedAmount: paidIn.toFixed(2) }],
    // Nobody ever had what is made up.
    atOpening: [],
  });
  expect(await user.get('/api/financial/summary')).toMatchObject({
    mainConfirmationRequired: false,
    disposable: 5000 - paidIn,
    netWorth: 5000 + investments.unrealizedProfitLoss,
  });
});

test('shares are worth what they cost on their exchange, in the money the user counts in', async () => {
  const { app, user } = await openUser(undefined, { region: 'USA' });
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const { account, asset_holdings: holdings } = (await user.get('/api/portfolio')).portfolio;
  const apple = holdings.find(({ instrument }: { instrument: { ticker: string } }) => instrument.ticker === 'AAPL');
  expect(apple.walletImpact).toMatchObject({ currency: 'USD', currentValue: Number((apple.currentPrice * apple.quantity).toFixed(2)) });
  // Unconverted costs would look like a gain.
  expect(account.investments.unrealizedProfitLoss / account.investments.totalCost).toBeLessThan(0.2);
  expect((await user.get('/api/snaptrade/capital')).accounts).toMatchObject([{ currency: 'USD' }]);
});

test('what a brokerage had gained does not count into the monthly change once it is gone', async () => {
  let time = Date.UTC(2026, 3, 30, 6);
  const { app, user } = await openUser(() => new Date(time));
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const [{ accountId, fingerprint, currency }] = (await user.get('/api/snaptrade/capital')).accounts;
  await user.post('/api/snaptrade/capital', { accountId, fingerprint, currency, amount: '100' });
  time += 3_600_000;
  await read(app);
  time = Date.UTC(2026, 4, 20, 12);
  const [{ id }] = (await user.get('/api/snaptrade/connections')).connections;
  await user.delete(`/api/snaptrade/connections/${id}`);
  expect(await user.get('/api/financial/summary')).toMatchObject({ netWorth: 5000, netWorthDelta: 0 });
});

test('a repaired brokerage proposes the amount that was confirmed before', async () => {
  const { app, user } = await openUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const [{ accountId, fingerprint, currency }] = (await user.get('/api/snaptrade/capital')).accounts;
  await user.post('/api/snaptrade/capital', { accountId, fingerprint, currency, amount: '750' });
  await answer(app, portalUrl, { answer: 'decline' });
  expect((await user.get('/api/snaptrade/connections')).connections, 'an old tab ends nothing').toMatchObject([{ state: 'connected' }]);
  await answer(app, portalUrl, { answer: await pressed(app, portalUrl, 'End access now') });
  const [lost] = (await user.get('/api/snaptrade/connections')).connections;
  expect(lost).toMatchObject({ state: 'attention', disabled: true });

  const repair = await user.post(`/api/snaptrade/connections/${lost.id}/reconnect`);
  await answer(app, repair.portalUrl, { answer: 'approve' });
  expect((await user.get('/api/snaptrade/connections')).connections).toMatchObject([
    { brokerageName: 'Practice brokerage', state: 'connected' },
  ]);
  expect((await user.get('/api/snaptrade/capital')).accounts).toMatchObject([
    { reconnectionRequired: true, source: 'previous-confirmation', amount: '750.00', confirmationRequired: true },
  ]);
});

test('a brokerage that is connected once more is the same one', async () => {
  const { app, user } = await openUser();
  const figures: object[] = [];
  for (const _time of [1, 2]) {
    const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
    await answer(app, portalUrl, { answer: 'approve' });
    const { disposable, netWorth } = await user.get('/api/financial/summary');
    figures.push({ disposable, netWorth, links: (await user.get('/api/snaptrade/connections')).connections.length });
  }
  expect(figures[1]).toEqual(figures[0]);
});

test('an amount that is corrected was wrong last month already', async () => {
  let time = Date.UTC(2026, 3, 30, 12);
  const { app, user } = await openUser(() => new Date(time));
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  time = Date.UTC(2026, 4, 2, 12);
  const [account] = (await user.get('/api/snaptrade/capital')).accounts;
  const before = await user.get('/api/financial/summary');
  await user.post('/api/snaptrade/capital', { ...account, amount: (Number(account.amount) - 40).toFixed(2) });
  const after = await user.get('/api/financial/summary');
  expect(after.netWorth - before.netWorth).toBeCloseTo(40, 2);
  expect(after.netWorthDelta).toBeCloseTo(before.netWorthDelta, 4);
});

test.each([
  ['before its last reading', true],
  ['after that', false],
])('a deposit on the last day of a month is no gain of that month, though it is told of a day later: %s', async (_when, isShown) => {
  let time = Date.UTC(2026, 3, 30, 10);
  const { app, user } = await openUser(() => new Date(time));
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  const sandbox = new BrokerageSandbox(app.context);
  const portal = portalUrl.split('/').at(-1)!;
  const [account] = sandbox.accounts(portal);
  const hold = async (cashPence: number, activities: GrantedAccount['activities']) => {
    sandbox.keep(portal, [{ ...account, holdings: [], cashPence, activities }]);
    await read(app);
  };
  await hold(100_000, []);
  await answer(app, portalUrl, { answer: 'approve' });
  const inTime = { id: 'a', type: 'deposit', day: 20260430, pence: 20_000, symbol: '' } as const;
  await hold(120_000, [inTime]);
  if (isShown) await hold(170_000, [inTime]);
  time = Date.UTC(2026, 4, 1, 12);
  await hold(170_000, [inTime, { ...inTime, id: 'd', pence: 50_000 }]);
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 3300, netWorth: 5000, netWorthDelta: 0 });
});

test('a deposit that stands in the ledger as well is told of once', async () => {
  const { app, user } = await openUser(() => new Date(Date.UTC(2026, 4, 10, 12)));
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const typed = { category: 'Savings', card: 'Monzo', region: 'United Kingdom', date: '08/05/2026', isDpa: '0', sinkingFund: null };
  for (const name of ['Practice brokerage', 'Tesco']) await user.post('/insert/spending', { ...typed, name, amount: 300 });
  const sandbox = new BrokerageSandbox(app.context);
  const portal = portalUrl.split('/').at(-1)!;
  const [account] = sandbox.accounts(portal);
  const deposit = { id: 'd', type: 'deposit', day: 20260510, pence: 300_00, symbol: '' } as const;
  const inAnotherLedger = { ...deposit, id: 'e', pence: 200_00 };
  const payee = { ledger: 'Spending', day: 20260508, pence: 200_00, name: 'Practice brokerage', category: 'Savings' } as const;
  addEntry(app.context.store, app.addUser('grace').id, payee);
  sandbox.keep(portal, [{ ...account, cashPence: account.cashPence + 500_00, activities: [deposit, inAnotherLedger] }]);
  await read(app);
  await read(app);
  expect((await user.get('/api/notifications')).entries).toMatchObject([
    {
      title: 'What you paid into Practice brokerage may count twice',
      message: expect.stringContaining('One of them stands'),
      destination: '',
    },
  ]);
});

test('an account that its brokerage closes is told of', async () => {
  const { app, user } = await openUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  new BrokerageSandbox(app.context).keep(portalUrl.split('/').at(-1)!, []);
  await read(app);
  await read(app);
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 5000 });
  expect((await user.get('/api/notifications')).entries).toMatchObject([
    { title: 'Practice brokerage has closed “Practice brokerage account”' },
  ]);
});

test('another currency takes a linked brokerage along', async () => {
  const { app, user } = await openUser();
  const { portalUrl } = await user.post('/api/snaptrade/connections/portal', { broker: 'PRACTICE' });
  await answer(app, portalUrl, { answer: 'approve' });
  const { netWorth } = await user.get('/api/financial/summary');
  const reply = await user.post('/insert/config', { feature_flag: { region: 'Germany' } });
  expect(Object.keys(reply.resourceVersions)).toContain('portfolio');
  const { currencyCode, investments, cash } = (await user.get('/api/portfolio')).portfolio.account;
  expect(currencyCode).toBe('EUR');
  expect((await user.get('/api/snaptrade/capital')).accounts).toMatchObject([
    { currency: 'EUR', appliedAmount: (investments.totalCost + cash.availableToTrade).toFixed(2), source: 'history' },
  ]);
  const inEuros = await user.get('/api/financial/summary');
  expect(inEuros.netWorth - 5000).toBeCloseTo((netWorth - 5000) / 0.8502, 0);
  await read(app);
  expect(await user.get('/api/financial/summary')).toMatchObject({ netWorth: inEuros.netWorth });
});

test('looking at the portal takes one place only, and a question that has run out says so', async () => {
  let time = Date.UTC(2026, 3, 30, 12);
  const { app, user } = await openUser(() => new Date(time), { isStage: true });
  const open = (broker?: string) => user.post('/api/snaptrade/connections/portal', broker ? { broker } : {});
  for (let look = 0; look < 7; look += 1) expect(await open()).toMatchObject({ success: true });
  expect(await user.get('/api/snaptrade/connections')).toMatchObject({ reserved: 1 });
  for (const slug of ['ALPACA', 'QUESTRADE', 'TRADING212', 'WEALTHSIMPLE', 'INTERACTIVE-BROKERS'])
    expect(await open(slug)).toMatchObject({ success: true });
  expect(await user.get('/api/snaptrade/connections')).toMatchObject({ reserved: 5 });

  const { portalUrl } = await open('ALPACA');
  time += 31 * 60_000;
  await answer(app, portalUrl, { answer: 'approve' });
  expect((await app.server.inject(new URL(portalUrl).pathname)).body).toContain('the question has run out');
  expect((await user.get('/api/snaptrade/connections')).connections).toEqual([]);
});
