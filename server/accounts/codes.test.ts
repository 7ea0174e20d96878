import { expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { ADA, client, clock, codeIn } from './testing/client';

test('an unproven address needs the code from its mail, also later', async () => {
  const { app, pass } = clock({ verifiesEmail: true });
  const page = client(app);
  expect(await page.post('/create', ADA)).toMatchObject({ success: true, requiresEmailVerification: true, email: 'Ada@Example.org' });
  expect(page.jar.size).toBe(0);
  expect(await page.post('/auth', { email: ADA.email, password: 'Wrong1234' })).toMatchObject({ success: false, message: 'Access denied' });
  expect(await page.post('/auth', ADA)).toMatchObject({ success: false, code: 'EMAIL_NOT_VERIFIED', email: 'Ada@Example.org' });
  expect(app.mails).toHaveLength(1);

  const code = codeIn(app);
  pass(16);
  expect(await page.post('/verify-email', { email: ADA.email, code })).toMatchObject({ success: false });
  await page.post('/verify-email/resend', { email: ADA.email });
  for (const time of ['first', 'second, as the answer was lost'])
    expect(await page.post('/verify-email', { email: ADA.email, code: codeIn(app) }), time).toMatchObject({ success: true });
  expect(await page.post('/auth', ADA)).toMatchObject({ success: true });
  expect(await page.post('/verify-email/resend', { email: ADA.email })).toMatchObject({ success: true, emailVerified: true });
});

test('a code dies after five wrong tries, and new ones are rationed', async () => {
  const { app, pass } = clock();
  const page = client(app);
  await page.post('/create', ADA);
  await page.post('/forgot-password', { email: ADA.email });
  const code = codeIn(app);
  const wrong = code === '00000' ? '00001' : '00000';
  for (let tries = 0; tries < 5; tries += 1)
    expect(
      await page.post(tries % 2 ? '/forgot-password/verify' : '/reset-password', { email: ADA.email, code: wrong, password: 'Newer1815' }),
    ).toMatchObject({
      success: false,
    });
  expect(await page.post('/forgot-password/verify', { email: ADA.email, code })).toMatchObject({ success: false });

  expect(await page.post('/forgot-password', { email: ADA.email })).toMatchObject({ success: false });
  for (let sent = 2; sent <= 5; sent += 1) {
    pass(2);
    expect(await page.post('/forgot-password', { email: ADA.email })).toMatchObject({ success: true });
  }
  pass(2);
  expect(await page.post('/forgot-password', { email: ADA.email })).toMatchObject({ success: false });
  expect(app.mails).toHaveLength(5);
});

test('a new password ends every session and trusted device', async () => {
  const app = openTestApp();
  const [page, other] = [client(app), client(app)];
  await page.post('/create', ADA);
  await other.post('/auth', { ...ADA, hwid: 'machine-2', isTrustedDevice: true });
  await page.post('/forgot-password', { email: ADA.email });
  const reset = { email: ADA.email, code: codeIn(app), password: 'Newer1815' };
  expect(await page.post('/forgot-password/verify', reset)).toMatchObject({ success: true });
  expect(await page.post('/reset-password', { ...reset, password: 'weak' })).toMatchObject({ success: false });
  const replies = await Promise.all([page.post('/reset-password', reset), page.post('/reset-password', reset)]);
  expect(replies, 'sent a second time before the first was through').toMatchObject([{ success: true }, { success: true }]);
  expect(await page.post('/reset-password', reset), 'its answer was lost').toMatchObject({ success: true });
  expect(await page.post('/reset-password', { ...reset, password: 'Other1815' }), 'a used code').toMatchObject({ success: false });
  expect(await page.post('/forgot-password/verify', reset)).toMatchObject({ success: false });

  expect(await other.get('/account')).toMatchObject({ success: false, message: 'Unauthorized' });
  expect(await other.post('/auth', { hwid: 'machine-2', isTrustedCookieResume: true })).toMatchObject({ success: false });
  expect(await page.post('/auth', ADA)).toMatchObject({ success: false });
  expect(await page.post('/auth', { ...ADA, password: 'Newer1815' })).toMatchObject({ success: true });
});

test('an address without an account looks like any other', async () => {
  const app = openTestApp();
  const page = client(app);
  const asked = { email: 'nobody@example.org' };
  expect(await page.post('/forgot-password', asked)).toEqual({ success: true, email: 'nobody@example.org' });
  expect(await page.post('/forgot-password', asked)).toMatchObject({ success: false, message: expect.stringContaining('in 60 seconds') });
  expect(app.mails).toEqual([]);
});

test('a code goes to the address of the account, not to one that only looks like it', async () => {
  const app = openTestApp();
  const page = client(app);
  await page.post('/create', { ...ADA, email: 'mike@example.org' });
  await page.post('/forgot-password', { email: 'mi\u212Ae@example.org' });
  expect(app.mails.map(({ to }) => to)).toEqual(['mike@example.org']);
  expect(await page.post('/forgot-password', { email: 'a1<mike@example.org' })).toMatchObject({
    success: false,
    message: expect.stringContaining('valid email'),
  });
});

test('a mail that fails is told, known address or not, and costs none of the codes one may ask for', async () => {
  const mails: string[] = [];
  let isDown = true;
  const check = async () => {
    if (isDown) throw new Error('no route');
  };
  const app = openTestApp({ verifiesEmail: true, mail: { check, send: (mail) => check().then(() => void mails.push(mail.text)) } });
  const page = client(app);
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  const failed = { message: expect.stringContaining('could not be sent') };
  expect(await page.post('/create', ADA)).toMatchObject({ success: true, isCodeMailed: false, ...failed });
  expect(await page.post('/auth', ADA)).toMatchObject({ code: 'EMAIL_NOT_VERIFIED', isCodeMailed: false, ...failed });
  for (const email of [ADA.email, 'nobody@example.org'])
    expect(await page.post('/forgot-password', { email }), email).toMatchObject({ success: false, ...failed });
  silent.mockRestore();
  isDown = false;
  expect(await page.post('/verify-email/resend', ADA)).toEqual({ success: true, email: ADA.email });
  expect(mails).toHaveLength(1);
});

test('a mail server that refuses each mail does not tell who has an account', async () => {
  const { app, pass } = clock({ mail: { check: async () => {}, send: () => Promise.reject(new Error('refused')) } });
  const page = client(app);
  await page.post('/create', ADA);
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  const [known, unknown] = [
    await page.post('/forgot-password', { email: ADA.email }),
    await page.post('/forgot-password', { email: 'nobody@example.org' }),
  ];
  silent.mockRestore();
  expect(unknown).toEqual(known);
  pass(11);
  expect(await page.post('/forgot-password', { email: 'nobody@example.org' })).toMatchObject({ success: true });
});

test('a sign-up can be sent again, and a mistyped address costs nobody their name', async () => {
  const app = openTestApp({ verifiesEmail: true });
  const page = client(app);
  const asksForCode = { success: true, requiresEmailVerification: true };
  const mistyped = { ...ADA, email: 'ada@exmaple.org' };
  for (const attempt of [mistyped, mistyped, ADA, ADA]) expect(await page.post('/create', attempt)).toMatchObject(asksForCode);
  expect(app.mails.map(({ to }) => to)).toEqual([mistyped.email, ADA.email]);
  expect(await page.post('/create', { ...ADA, password: 'Other1815' })).toMatchObject({ success: false, code: 3 });

  await page.post('/verify-email', { email: ADA.email, code: codeIn(app) });
  expect(await page.post('/create', mistyped), 'a proven account keeps its name').toMatchObject({ success: false, code: 4 });
  expect(await page.post('/create', ADA)).toMatchObject({ success: true, username: 'Ada' });
});
