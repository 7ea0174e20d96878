import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { stagePath } from '#server/consent/stage';

test('nobody can tell the banks what to do outside development and the demo', async () => {
  for (const isStage of [true, false]) {
    const { server, context } = openTestApp({ isStage });
    expect((await server.inject(stagePath(context, 'banks'))).statusCode).toBe(isStage ? 200 : 404);
    expect((await server.inject('/sandbox/guess/banks')).statusCode).toBe(404);
  }
});

test('a bank’s whims reach the account at once', async () => {
  const { server, context, addUser } = openTestApp({ isStage: true });
  const user = addUser();
  const send = (url: string, fields: Record<string, string>) =>
    server.inject({
      method: 'POST',
      url,
      payload: new URLSearchParams(fields).toString(),
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
    });
  const { link, copyLink } = await user.post('/goCardless/createRequisition', { bank: 'MONZO_MONZGB2L', name: 'Monzo' });
  const { pathname } = new URL(link);
  // What is copied opens in a browser that knows nothing of this server.
  const page = await (await fetch(copyLink)).text();
  expect(page).toContain('Share your Monzo');
  expect((await fetch(new URL('/account', copyLink))).status).toBe(404);
  const [account = ''] = /(?<=name="account" value=")[^"]+/.exec(page) ?? [];
  await send(pathname, { answer: 'approve', account });

  const stage = stagePath(context, 'banks');
  const status = async () => (await user.get('/api/bank-sync/status')).accounts[0];
  const first = (await status()).counts;
  await send(stage, { account, counterparty: 'CAFE', amount: '-4.20', isPending: 'on' });
  const paid = (await status()).counts;
  expect(paid).toEqual({ ...first, needs_review: 1 });
  await send(stage, { account, newIds: '1' });
  expect((await status()).counts).toEqual(paid);
  for (const [mood, latestSync] of [
    ['limited', 'quota_blocked'],
    ['unavailable', 'failed'],
    ['well', 'success'],
  ]) {
    await send(stage, { account, mood });
    expect((await status()).latestSync, mood).toMatchObject({ status: latestSync });
  }
  await send(stage, { account, mood: 'ended' });
  expect((await user.get('/goCardless/getBanks')).attention).toMatchObject([{ status: 'expired' }]);
});
