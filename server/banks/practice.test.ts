import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { BankConnections } from './connections';
import { endPractice } from './practice';
import { BankSandbox, practiceBanks } from './sandbox/sandbox';

test('in somebody’s own ledger made-up banks say what they are', async () => {
  const { server, addUser } = openTestApp();
  const user = addUser();
  const { institutions } = await user.get('/goCardless/institutions');
  expect(institutions.length).toBeGreaterThan(1);
  for (const { label, value } of institutions) {
    expect(label).toMatch(/^Practice /);
    const { link } = await user.post('/goCardless/createRequisition', { bank: value, name: label });
    expect((await server.inject(new URL(link).pathname)).body).toContain('made up, and will stand in your ledger');
  }
  expect(await user.post('/goCardless/createRequisition', { bank: 'MONZO_MONZGB2L', name: 'Monzo' })).toMatchObject({ success: false });
});

test('a made-up bank that looked real ends, and so does all practice once there are real ones', async () => {
  const { context, addUser } = openTestApp({ isStage: true });
  const user = addUser();
  const connections = new BankConnections(context, new BankSandbox(context));
  for (const bank of ['MONZO_MONZGB2L', 'BARCLAYS_BUKBGB22']) await user.post('/goCardless/createRequisition', { bank });
  context.store.prepare("UPDATE bank_connections SET institution_id = 'PRACTICE_BANK' WHERE institution_id = 'MONZO_MONZGB2L'").run();
  for (const [offered, left] of [
    [practiceBanks, 1],
    [practiceBanks, 1],
    [[], 0],
  ] as const) {
    await endPractice(context, connections, offered);
    expect((await user.get('/goCardless/getBanks')).pending).toHaveLength(left);
    expect((await user.get('/api/notifications')).entries).toHaveLength(2 - left);
  }
  expect((await user.get('/api/notifications')).entries[1].message).toMatch(/^Barclays Personal was a made-up bank/);
});
