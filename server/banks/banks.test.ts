import { expect, test } from 'vitest';
import { openTestApp, pressed, type TestReply, type TestUser } from '#server/testing/testApp';

const MONZO = { bank: 'MONZO_MONZGB2L', name: 'Monzo Bank Limited' };
const DAY = 24 * 3_600_000;

async function openBanks() {
  let time = Date.UTC(2026, 4, 20, 18);
  // What the made-up accounts show hangs on it: now and then they have no payment for days.
  const app = openTestApp({ now: () => new Date(time), secret: Buffer.alloc(32), isStage: true });
  const user = app.addUser();
  await user.post('/insert/config', { feature_flag: { region: 'United Kingdom' } });
  const answer = async (link: string, decision: string) => {
    const { pathname } = new URL(link);
    const page = (await app.server.inject(pathname)).body;
    const [account = ''] = /(?<=name="account" value=")[^"]+/.exec(page) ?? [];
    const payload = new URLSearchParams({ answer: decision, account }).toString();
    await app.server.inject({ method: 'POST', url: pathname, payload, headers: { 'content-type': 'application/x-www-form-urlencoded' } });
  };
  return { app, user, answer, pass: (days: number) => void (time += days * DAY) };
}

/** Where a connection stands, as a client reads it from the three lists. */
async function standing(user: TestUser, { connectionId }: Partial<TestReply>): Promise<string> {
  const lists = await user.get('/goCardless/getBanks');
  const found = ['connected', 'pending', 'attention'].filter((list) =>
    lists[list].some((bank: TestReply) => bank.connectionId === connectionId),
  );
  return found.join(' and ') || 'gone';
}

test('a bank is pending from the first moment, and linked once the customer approves', async () => {
  const { app, user, answer } = await openBanks();
  const started = await user.post('/goCardless/createRequisition', MONZO);
  expect(started).toMatchObject({ success: true, status: 'pending', connectionId: expect.stringMatching(/^[0-9a-f-]{14}4[0-9a-f-]{21}$/) });
  expect(started.link).toMatch(/^https:\/\//);
  expect(started).not.toHaveProperty('error');
  expect(Object.keys(started.resourceVersions).sort()).toEqual(['bankSync', 'banks']);
  expect(await standing(user, started)).toBe('pending');

  const events: unknown[] = [];
  app.context.streams.send = (...event) => void events.push(event);
  await answer(started.link, 'approve');
  const late = await user.post('/goCardless/cancel', { ...MONZO, connectionId: started.connectionId });
  expect([late.success, late.message]).toEqual([false, expect.stringContaining('approved a moment before')]);
  expect(await standing(user, started)).toBe('connected');
  expect(events).toContainEqual([
    user.id,
    'banks',
    'gocardless',
    expect.objectContaining({ connectionId: started.connectionId, status: 'connected' }),
  ]);
  const { connected } = await user.get('/goCardless/getBanks');
  const { accounts } = await user.get('/api/bank-sync/status');
  expect(accounts).toMatchObject([
    {
      accountId: connected[0].id[0],
      institutionId: MONZO.bank,
      connectionActive: true,
      configuredCard: null,
      latestSync: { status: 'success' },
    },
  ]);
  expect(accounts[0].accountId).toMatch(/^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/);
  expect(accounts[0].counts.baseline).toBeGreaterThan(20);
});

test('a declined, cancelled or late request leaves nothing behind', async () => {
  const { user, answer, pass } = await openBanks();
  const declined = await user.post('/goCardless/createRequisition', MONZO);
  await answer(declined.link, 'decline');
  expect(await standing(user, declined)).toBe('gone');
  const cancelled = await user.post('/goCardless/createRequisition', MONZO);
  expect(await user.post('/goCardless/cancel', { ...MONZO, connectionId: cancelled.connectionId.toUpperCase() })).toMatchObject({
    success: true,
  });
  await answer(cancelled.link, 'approve');
  expect(await standing(user, cancelled)).toBe('gone');
  const late = await user.post('/goCardless/createRequisition', MONZO);
  pass(2);
  await answer(late.link, 'approve');
  expect(await standing(user, late)).toBe('gone');
});

test('a lost bank keeps its place until its renewal succeeds, and then its account goes on', async () => {
  const { app, user, answer, pass } = await openBanks();
  const first = await user.post('/goCardless/createRequisition', MONZO);
  await answer(first.link, 'approve');
  const [account] = (await user.get('/api/bank-sync/status')).accounts;
  await user.post('/insert/card', { cards: { DEBIT: ['Monzo'], CREDIT: [] } });
  await user.post(`/api/bank-sync/accounts/${account.accountId}`, { configuredCard: 'Monzo' });
  await answer(first.link, 'decline');
  expect(await standing(user, first), 'an old tab ends nothing').toBe('connected');
  await answer(first.link, await pressed(app, first.link, 'End access now'));
  expect((await user.get('/goCardless/getBanks')).attention).toMatchObject([
    { connectionId: first.connectionId, status: 'expired', renewalPending: false },
  ]);
  expect((await user.get('/api/bank-sync/status')).accounts).toMatchObject([{ connectionActive: false }]);

  const refused = await user.post('/goCardless/createRequisition', { ...MONZO, connectionId: first.connectionId });
  expect((await user.get('/goCardless/getBanks')).attention).toMatchObject([{ renewalPending: true }]);
  await answer(refused.link, 'decline');
  expect((await user.get('/goCardless/getBanks')).attention).toMatchObject([{ connectionId: first.connectionId, renewalPending: false }]);

  pass(3);
  const renewal = await user.post('/goCardless/createRequisition', { ...MONZO, connectionId: first.connectionId });
  await answer(renewal.link, 'approve');
  expect(await user.get('/goCardless/getBanks')).toMatchObject({
    connected: [{ connectionId: renewal.connectionId }],
    attention: [],
    pending: [],
  });
  const [renewed, ...others] = (await user.get('/api/bank-sync/status')).accounts;
  expect(others).toEqual([]);
  expect(renewed).toMatchObject({ accountId: account.accountId, configuredCard: 'Monzo', connectionActive: true });

  const [{ connectionId, recovery }] = (await user.get('/goCardless/getBanks')).connected;
  expect(recovery).toEqual({ accountId: account.accountId, fromDate: expect.stringMatching(/^2026-05-2[0-3]$/) });
  const choose = (recoveryChoice: string) => user.post(`/api/bank-sync/accounts/${recovery.accountId}`, { connectionId, recoveryChoice });
  expect(await choose('later')).toMatchObject({ success: false });
  expect(renewed.counts).not.toHaveProperty('held');
  const reply = await choose('review');
  expect(reply).toMatchObject({ success: true, account: { counts: { needs_review: expect.any(Number) } } });
  expect(Object.keys(reply.resourceVersions).sort()).toEqual(['bankSync', 'banks']);
  expect(await choose('ignore')).toMatchObject({ success: true, account: reply.account });
  expect((await user.get('/goCardless/getBanks')).connected).toMatchObject([{ connectionId }]);
  expect((await user.get('/goCardless/getBanks')).connected[0]).not.toHaveProperty('recovery');
});

test('when two devices answer at once, one of them wins and nothing stays behind', async () => {
  const { app, user, answer } = await openBanks();
  for (let round = 0; round < 10; round += 1) {
    const { connectionId, link } = await user.post('/goCardless/createRequisition', MONZO);
    const approve = () => answer(link, 'approve');
    const cancel = () => user.post('/goCardless/cancel', { ...MONZO, connectionId });
    const [, cancelled] = round % 2 ? await Promise.all([approve(), cancel()]) : (await Promise.all([cancel(), approve()])).toReversed();
    const { accounts } = await user.get('/api/bank-sync/status');
    const consents = app.context.store.prepare("SELECT count(*) FROM sandbox_consents WHERE state = 'granted'").pluck().get();
    const isLinked = (await standing(user, { connectionId })) === 'connected';
    expect((cancelled as TestReply).success).toBe(!isLinked);
    expect([accounts.length, consents]).toEqual(isLinked ? [1, 1] : [0, 0]);
    if (isLinked) expect(await user.post('/goCardless/revoke', { ...MONZO, connectionId })).toMatchObject({ success: true });
  }
});

test('what may not be linked is refused with words of its own', async () => {
  const { app, user, answer } = await openBanks();
  const other = app.addUser('bob');
  const banks = (await user.get('/goCardless/institutions')).institutions;
  for (const { label, value } of banks.slice(0, 5)) {
    const { link } = await user.post('/goCardless/createRequisition', { bank: value, name: label });
    if (value === banks[0].value) await answer(link, 'approve');
  }
  const refusals: [string, TestUser, object][] = [
    ['a sixth bank', user, MONZO],
    ['an unknown bank', other, { bank: 'NONE', name: 'None' }],
    [
      'a connection of somebody else',
      other,
      { bank: banks[0].value, name: 'x', connectionId: (await user.get('/goCardless/getBanks')).connected[0].connectionId },
    ],
  ];
  for (const [what, who, body] of refusals)
    expect(await who.post('/goCardless/createRequisition', body), what).toMatchObject({
      success: false,
      message: expect.any(String),
    });
  expect(
    await other.post('/goCardless/revoke', { connectionId: (await user.get('/goCardless/getBanks')).connected[0].connectionId }),
  ).toMatchObject({
    success: false,
  });
  const [linked] = (await user.get('/goCardless/getBanks')).connected;
  expect(await user.post('/goCardless/revoke', { bank: linked.bank, name: linked.name, connectionId: '' })).toMatchObject({
    success: true,
  });
  expect((await user.get('/api/bank-sync/status')).accounts).toEqual([]);

  const named = async (region: string) => (await other.get(`/goCardless/institutions?region=${region}`)).institutions.length;
  expect(await named('Germany')).toBeLessThan(await named('United%20Kingdom'));
  await other.post('/insert/config', { feature_flag: { region: 'Japan' } });
  expect(await named('Germany')).toBe(0);
  expect(await other.get('/goCardless/institutions')).toMatchObject({ success: true, supported: false, institutions: [] });
});
