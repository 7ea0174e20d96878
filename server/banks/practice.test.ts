import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp, type TestApp } from '#server/testing/testApp';
import { dayOf } from '#domain/dates';

/** Says yes on the page that a practice bank shows. */
async function approve({ server }: TestApp, link: string): Promise<void> {
  const url = new URL(link).pathname;
  const [account = ''] = /(?<=name="account" value=")[^"]+/.exec((await server.inject(url)).body) ?? [];
  const payload = String(new URLSearchParams({ answer: 'approve', account }));
  await server.inject({ method: 'POST', url, payload, headers: { 'content-type': 'application/x-www-form-urlencoded' } });
}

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

test('practice banks are where real ones can be linked; elsewhere nobody is sent for a key', async () => {
  const user = openTestApp().addUser();
  const offer = (region: string) => user.get(`/goCardless/institutions?region=${region}`);
  expect(await offer('Norway')).toMatchObject({ supported: true, note: expect.stringContaining('key') });
  expect(await offer('USA')).toMatchObject({ supported: false, institutions: [], note: expect.stringContaining('import their files') });
});

test('a made-up bank that looked real ends at the next start, and so does all practice once there are keys', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-practice-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const start = (isStage = false) => openTestApp({ databaseFile: join(folder, 'lumeto.db'), isStage });
  const before = start(true);
  const user = before.addUser();
  const tick = ({ context }: TestApp) =>
    context.store.exec(`
      INSERT OR IGNORE INTO bank_mappings (id, user_id, account_id, payee_key, payee, direction, outcome, choices)
      SELECT id, user_id, id, 'tea', 'Tea', -1, 'import', '{}' FROM bank_accounts`);
  for (const bank of ['MONZO_MONZGB2L', 'BARCLAYS_BUKBGB22'])
    await approve(before, (await user.post('/goCardless/createRequisition', { bank })).link);
  before.context.store.exec(`
    INSERT INTO ledger_entries (id, user_id, ledger, day, name) VALUES (7, ${user.id}, 'Spending', 20260520, 'Tea');
    INSERT INTO ledger_imports SELECT 7, user_id, import_id, '', 'automatic', '', '' FROM bank_records
    WHERE account_id IN (SELECT id FROM bank_accounts WHERE institution_id = 'MONZO_MONZGB2L') LIMIT 1`);
  tick(before);
  await before.close();

  const read = async (app: TestApp) => {
    const ada = app.signIn('ada');
    const { entries } = await ada.get('/api/notifications');
    const { connected, attention } = await ada.get('/goCardless/getBanks');
    const { accounts } = await ada.get('/api/bank-sync/status');
    return {
      connected,
      attention,
      accounts,
      told: entries.map(({ message }: { message: string }) => message.split(' was a made-up bank,')[0]).sort(),
    };
  };
  const own = start();
  const told = ['Barclays Personal', 'Monzo Bank Limited'];
  expect(await read(own)).toEqual({ connected: [], attention: [], accounts: [], told });
  const { entries } = await own.signIn('ada').get('/api/notifications');
  expect(entries.map(({ message }: { message: string }) => message).toSorted()).toEqual([
    expect.stringContaining('none of its payments is in your ledger'),
    expect.stringContaining('in your ledger (1) stay until you delete them: each says “Imported from Monzo Bank Limited”'),
  ]);
  const practice = await own.signIn('ada').post('/goCardless/createRequisition', { bank: 'PRACTICE_BANK' });
  await approve(own, practice.link);
  const ada = own.signIn('ada');
  const card = await ada.post('/goCardless/createRequisition', { bank: 'PRACTICE_CARD' });
  await approve(own, card.link);
  const today = dayOf(new Date());
  const tea = { id: '1', status: 'booked', bookedOn: today, valuedOn: today, amount: -300, counterparty: 'Tea', reference: '' } as const;
  await syncAccounts(own.context, async () => ({ balance: 0, transactions: [tea] }));
  own.context.store.exec("UPDATE bank_records SET import_state = 'ignored'");
  tick(own);
  await ada.post('/goCardless/revoke', { connectionId: card.connectionId });
  await own.close();

  const again = start();
  expect(await read(again)).toMatchObject({ connected: [{ name: 'Practice Bank' }], accounts: [{ institutionId: 'PRACTICE_BANK' }], told });
  await again.close();
  process.env.LUMETO_BANK_KEYS = `c2e7b0c7-5b6a-4f6a-9d3b-2f1f6d1c0a11 ${'ab'.repeat(64)}`;
  const real = start();
  expect(await read(real)).toMatchObject({ connected: [], accounts: [], told: [...told, 'Practice Bank'] });
  expect(real.context.store.prepare('SELECT count(*) FROM bank_records').pluck().get(), 'nor what was disconnected before').toBe(0);
});

test('whoever has put keys there that are none gets no made-up banks, but hears why', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumeto-keys-'));
  onTestFinished(() => {
    log.mockRestore();
    rmSync(dataFolder, { recursive: true });
  });
  writeFileSync(join(dataFolder, 'my key.pem'), '-----BEGIN PRIVATE KEY-----\nsecret\n-----END PRIVATE KEY-----\n');
  const user = openTestApp({ dataFolder }).addUser();
  const reply = await user.get('/goCardless/institutions');
  expect(reply).toMatchObject({ success: false, message: expect.stringContaining('no keys in “my key.pem”') });
  expect(JSON.stringify([reply, log.mock.calls])).not.toContain('secret');
});
