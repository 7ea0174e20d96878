import { expect, test, vi } from 'vitest';
import { seedDemo } from '#server/demo/seed';
import { openTestApp } from '#server/testing/testApp';
import { hashPassword } from './credentials';
import { addTrust } from './trustedDevices';

const PASSWORD = 'Countess1815';
const SAME = { username: 'ada', email: 'ada@example.org', currentPassword: '', newPassword: '' };

async function openProfile(verifiesEmail = false) {
  const app = openTestApp({ verifiesEmail });
  const ada = app.addUser('ada');
  app.context.store.prepare('UPDATE users SET password_hash = ?').run(await hashPassword(PASSWORD, 4));
  return { app, ada, bob: app.addUser('bob') };
}

test('each change of the account needs its proof', async () => {
  const { ada } = await openProfile();
  const refused: [string, object, string][] = [
    ['a taken address', { email: 'BOB@example.org' }, 'That email address is already in use.'],
    ['a taken name', { username: 'Bob' }, 'That username is already in use.'],
    ['an address nobody proved', { email: 'new@example.org', currentPassword: PASSWORD }, 'Verify this email address'],
    ['a new password without the old', { newPassword: 'Newer1815' }, 'current password'],
    ['a weak new password', { newPassword: 'newer1815', currentPassword: PASSWORD }, 'uppercase'],
    ['the same password again', { newPassword: PASSWORD, currentPassword: PASSWORD }, 'differs'],
  ];
  for (const [what, change, message] of refused)
    expect(await ada.post('/account', { ...SAME, ...change }), what).toMatchObject({
      success: false,
      message: expect.stringContaining(message),
    });
  expect(await ada.post('/account', { ...SAME, username: 'Ada_L', email: 'Ada@example.org' })).toMatchObject({
    success: true,
    username: 'Ada_L',
    email: 'Ada@example.org',
  });
});

test('a new password undoes no name that another device has changed', async () => {
  const { ada } = await openProfile();
  const before = { username: 'ada', email: 'ada@example.org' };
  await ada.post('/account', { ...SAME, username: 'Ada_L', before });
  expect(await ada.post('/account', { ...SAME, currentPassword: PASSWORD, newPassword: 'Newer1815', before })).toMatchObject({
    success: true,
    username: 'Ada_L',
  });
});

test('of two new passwords at once only the first counts', async () => {
  const { ada } = await openProfile();
  const change = (newPassword: string) => ada.post('/account', { ...SAME, currentPassword: PASSWORD, newPassword });
  const replies = await Promise.all([change('Newer1815'), change('Newest1815')]);
  expect(replies.filter(({ success }) => success)).toHaveLength(1);
});

test('a new password saved again, as the answer was lost, is in force', async () => {
  const { app, ada } = await openProfile();
  const change = { ...SAME, currentPassword: PASSWORD, newPassword: 'Newer1815' };
  expect(await Promise.all([ada.post('/account', change), ada.post('/account', change)])).toMatchObject([
    { success: true },
    { success: true },
  ]);
  expect(await ada.post('/account', { ...change, username: 'Ada_L' })).toMatchObject({ success: true, username: 'Ada_L' });
  const guess = (newPassword: string) => ada.post('/account', { ...SAME, currentPassword: 'Wrong1815', newPassword });
  for (let tries = 0; tries < 5; tries += 1)
    expect(await guess('Guess1815')).toMatchObject({ message: 'The current password is not correct.' });
  expect(await guess('Newer1815'), 'each of them was a try').toMatchObject({ message: expect.stringContaining('Too many attempts') });
  expect((await app.server.inject({ method: 'POST', url: '/auth', payload: { ...SAME, password: 'Newer1815' } })).json().success).toBe(
    true,
  );
});

test('a new address is proven by the code sent to it, for one change', async () => {
  const { app, ada } = await openProfile(true);
  const email = 'new@example.org';
  expect(await ada.post('/account/email-verification', { email: 'bob@example.org' })).toMatchObject({
    message: 'That email address is already in use.',
  });
  expect(await ada.post('/account/email-verification', { email })).toMatchObject({ emailVerified: false, requiresEmailVerification: true });
  expect(app.mails[0]?.to).toBe(email);
  const code = /^\d{5}$/m.exec(app.mails[0]?.text ?? '')?.[0];
  expect(await ada.post('/account/email-verification/verify', { email: 'other@example.org', code })).toMatchObject({ success: false });
  for (const time of ['first', 'second, as the answer was lost'])
    expect(await ada.post('/account/email-verification/verify', { email, code }), time).toMatchObject({
      success: true,
      emailVerified: true,
    });
  expect(await ada.post('/account', { ...SAME, email })).toMatchObject({
    success: false,
    message: expect.stringContaining('current password'),
  });
  expect(await ada.post('/account', { ...SAME, email, currentPassword: PASSWORD })).toMatchObject({ success: true, email });
  await ada.post('/account', { ...SAME, email: 'ada@example.org', currentPassword: PASSWORD });
  expect(await ada.get('/account')).toMatchObject({ email });
});

test('without a mail server a new address counts as proven', async () => {
  const { ada } = await openProfile();
  const email = 'new@example.org';
  expect(await ada.post('/account/email-verification', { email })).toMatchObject({ emailVerified: true, requiresEmailVerification: false });
  expect(await ada.post('/account', { ...SAME, email, currentPassword: PASSWORD })).toMatchObject({ success: true, email });
});

test('a deleted account is gone with everything in it, and others stay', async () => {
  const { app, ada, bob } = await openProfile();
  const tables = app.context.store
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%user_id%' AND name <> 'account_deletions'")
    .pluck()
    .all() as string[];
  const rowsOf = (id: number) =>
    tables.filter((table) => app.context.store.prepare(`SELECT 1 FROM ${table} WHERE user_id = ?`).get(id) !== undefined);
  seedDemo(app.context, ada.id);
  await bob.post('/onboarded', { region: 'United Kingdom', baseline: '5.00', reserve: '1.00', cards: { DEBIT: ['Monzo'], CREDIT: [] } });
  expect(rowsOf(ada.id).length).toBeGreaterThan(8);
  expect(await ada.post('/account/delete', { currentPassword: 'Wrong1234', confirmation: 'DELETE' })).toMatchObject({ success: false });
  expect(await ada.post('/account/delete', { currentPassword: PASSWORD, confirmation: 'delete' })).toMatchObject({ success: false });
  const kept = rowsOf(bob.id);
  const [otherDevice, trust] = [app.signIn('ada'), addTrust(app.context, ada.id, null)];
  await app.server.inject({ method: 'POST', url: '/auth', payload: { email: 'ada@example.org', password: 'Wrong1234', hwid: 'a' } });
  expect(await ada.post('/account/delete', { currentPassword: PASSWORD, confirmation: ' DELETE ' })).toMatchObject({ success: true });
  expect(rowsOf(ada.id)).toEqual([]);
  expect(app.context.store.serialize().includes('ada@example.org')).toBe(false);
  expect(rowsOf(bob.id)).toEqual(kept);
  // Other devices still hold the ledger: they learn why they are signed out.
  expect(await otherDevice.get('/account')).toMatchObject({ message: 'Unauthorized', code: 'ACCOUNT_DELETED' });
  const resume = { method: 'POST', url: '/auth', headers: { cookie: `lumeto_trust_token=${trust}` }, payload: { hwid: 'a' } } as const;
  expect((await app.server.inject(resume)).json()).toMatchObject({ success: false, code: 'ACCOUNT_DELETED' });
  // Whoever signs up there next must not hear the same at the next start.
  const newcomer = { username: 'cleo', email: 'cleo@example.org', password: PASSWORD, hwid: 'a' };
  const { cookies } = await app.server.inject({ ...resume, url: '/create', payload: newcomer });
  expect(cookies).toContainEqual(expect.objectContaining({ name: 'lumeto_trust_token', maxAge: 0 }));
});

test('a deletion goes on while a bank does not answer, and the receipt tells how far it is', async () => {
  const { app, ada } = await openProfile();
  const { farewells } = app.context;
  farewells.push(() => Promise.reject(new Error('no answer')));
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  const reply = await ada.post('/account/delete', { currentPassword: PASSWORD, confirmation: 'DELETE' });
  expect(reply).toMatchObject({ success: true, accountDeletionPending: true });
  silent.mockRestore();
  const signIn = { email: 'ada@example.org', password: PASSWORD };
  expect((await app.server.inject({ method: 'POST', url: '/auth', payload: signIn })).json()).toMatchObject({ success: false });
  const ask = async (deletionReceiptToken: string) =>
    (await app.server.inject({ method: 'POST', url: '/account/deletion-status', payload: { deletionReceiptToken } })).json();
  expect(await ask(reply.deletionReceiptToken)).toMatchObject({ success: true, message: expect.stringContaining('still being deleted') });
  expect(await ask('guessed')).toMatchObject({ success: false });
});
