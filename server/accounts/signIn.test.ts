import type { LightMyRequestResponse } from 'fastify';
import { expect, test, vi } from 'vitest';
import type { AppOptions } from '#server/core/app';
import { openTestApp, type TestApp } from '#server/testing/testApp';

const ADA = { username: 'Ada', email: 'Ada@Example.org', password: 'Countess1815', hwid: 'machine-1' };

/** A client as the host is one: a cookie jar and the newest CSRF token. */
function client(app: TestApp) {
  const jar = new Map<string, string>();
  let csrfToken = '';
  const keep = (reply: LightMyRequestResponse) => {
    for (const { name, value, maxAge } of reply.cookies)
      if (maxAge === 0) jar.delete(name);
      else jar.set(name, value);
    csrfToken = reply.json().csrfToken ?? csrfToken;
    return reply.json();
  };
  const headers = () => ({ cookie: [...jar].map(([name, value]) => `${name}=${value}`).join('; '), 'x-csrf-token': csrfToken });
  return {
    jar,
    get: async (url: string) => keep(await app.server.inject({ url, headers: headers() })),
    post: async (url: string, payload: object) => keep(await app.server.inject({ method: 'POST', url, payload, headers: headers() })),
  };
}

function codeIn(app: TestApp): string {
  return /^\d{5}$/m.exec(app.mails.at(-1)?.text ?? '')?.[0] ?? '';
}

function clock(options: Partial<AppOptions> = {}) {
  let time = Date.UTC(2026, 2, 1, 12);
  const app = openTestApp({ now: () => new Date(time), ...options });
  return { app, pass: (minutes: number) => void (time += minutes * 60_000) };
}

test('a sign-up names the field it refuses', async () => {
  const app = openTestApp();
  const page = client(app);
  await page.post('/create', ADA);
  const refused: [string, object, object][] = [
    ['an address without a dot', { email: 'ada@example' }, { code: 1 }],
    ['a password without a digit', { password: 'Countesses' }, { code: 2 }],
    ['a password without a capital', { password: 'countess1815' }, { code: 2 }],
    ['a password of seven characters', { password: 'Count15' }, { code: 2 }],
    ['an address in use', { username: 'Bob', email: 'ADA@example.org' }, { code: 3 }],
    ['a name in use', { username: 'ADA', email: 'bob@example.org' }, { code: 4 }],
    ['a name with a blank', { username: 'A da', email: 'bob@example.org' }, { message: expect.stringContaining('3-30') }],
  ];
  for (const [what, change, refusal] of refused)
    expect(await page.post('/create', { ...ADA, ...change }), what).toMatchObject({ success: false, ...refusal });
});

test('signing up without a mail server signs in, once as a first login', async () => {
  const page = client(openTestApp());
  const signedUp = await page.post('/create', ADA);
  expect(signedUp).toMatchObject({ success: true, username: 'Ada', hasOnboarded: false, hasSeenIntro: false, firstLogin: true });
  expect(signedUp.telemetryUserHash).toMatch(/^[0-9a-f]{64}$/);
  expect(Object.keys(signedUp.resourceVersions)).toHaveLength(15);
  expect(await page.get('/account')).toMatchObject({ email: 'Ada@Example.org', userId: signedUp.userId, csrfToken: signedUp.csrfToken });
  expect(await page.post('/auth', { email: 'ada@example.org', password: ADA.password })).toMatchObject({
    success: true,
    firstLogin: false,
  });
});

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
  expect(await page.post('/verify-email', { email: ADA.email, code: codeIn(app) })).toMatchObject({ success: true });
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
  expect(await page.post('/reset-password', reset)).toMatchObject({ success: true });
  expect(await page.post('/reset-password', reset)).toMatchObject({ success: false });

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

test('attempts noted while the clock was ahead keep nobody out', async () => {
  const { app, pass } = clock();
  const page = client(app);
  await page.post('/create', ADA);
  pass(60 * 24 * 365);
  for (let tries = 0; tries < 10; tries += 1) await page.post('/auth', { email: ADA.email, password: 'Wrong1234' });
  pass(-60 * 24 * 365);
  expect(await page.post('/auth', ADA)).toMatchObject({ success: true });
});

test('guessing a password is slowed down for everybody but the other addresses', async () => {
  const { app, pass } = clock();
  const page = client(app);
  await page.post('/create', ADA);
  for (let tries = 0; tries < 10; tries += 1) await page.post('/auth', { email: ADA.email, password: 'Wrong1234' });
  expect(await page.post('/auth', ADA)).toMatchObject({ success: false, message: expect.stringContaining('Too many') });
  expect(await page.post('/auth', { email: 'bob@example.org', password: 'x' })).toMatchObject({ message: 'Access denied' });
  pass(16);
  expect(await page.post('/auth', ADA)).toMatchObject({ success: true });
});

test('only the cookies of a trusted device on that device sign in without a password', async () => {
  const { app, pass } = clock();
  const page = client(app);
  const { userId } = await page.post('/create', ADA);
  await page.post('/auth', { ...ADA, isTrustedDevice: true });
  const trust = page.jar.get('lumeto_trust_token') as string;
  const resume = async (body: object, token = trust) => {
    const later = client(app);
    later.jar.set('lumeto_trust_token', token);
    const reply = await later.post('/auth', body);
    return { signedIn: reply.success, kept: later.jar.has('lumeto_trust_token') };
  };
  const yes = { signedIn: true, kept: true };
  const no = { signedIn: false, kept: false };
  expect(await resume({ hwid: 'machine-1', isTrustedCookieResume: true })).toEqual(yes);
  expect(await resume({ hwid: 'machine-1', username: 'Ada', userId: String(userId) })).toEqual(yes);
  pass(60 * 24 * 80);
  expect(await resume({ hwid: 'machine-1', isTrustedCookieResume: true })).toEqual(yes);
  pass(60 * 24 * 80);
  expect(await resume({ hwid: 'machine-1', isTrustedCookieResume: true }), 'use prolongs the trust').toEqual(yes);

  expect(await resume({ hwid: 'machine-1', username: 'Ada', userId }, 'guessed')).toEqual(no);
  expect(await resume({ hwid: 'machine-2', isTrustedCookieResume: true })).toEqual(no);
  await page.post('/auth', { ...ADA, hwid: 'browser-hwid', isTrustedDevice: true });
  expect(page.jar.has('lumeto_trust_token'), 'a page outside the application has no device').toBe(false);
});

test('signing out stays out, whatever state session and token are in', async () => {
  const { app, pass } = clock();
  const states: [string, (page: ReturnType<typeof client>) => void][] = [
    ['as it should be', () => {}],
    ['without the session cookie', (page) => page.jar.delete('lumeto_auth')],
    ['with an unknown session', (page) => page.jar.set('lumeto_auth', 'old')],
    ['after the session ran out', () => pass(60 * 24 * 31)],
  ];
  await client(app).post('/create', ADA);
  for (const [state, bring] of states) {
    const page = client(app);
    await page.post('/auth', { ...ADA, isTrustedDevice: true });
    const stolen = new Map(page.jar);
    bring(page);
    const reply = await app.server.inject({
      method: 'POST',
      url: '/delete/logout',
      payload: { hwid: 'machine-1' },
      headers: { cookie: [...page.jar].map(([name, value]) => `${name}=${value}`).join('; '), 'x-csrf-token': 'stale' },
    });
    expect(reply.json(), state).toEqual({ success: true });
    expect(reply.cookies.map(({ name, maxAge, path }) => [name, maxAge, path]).sort(), state).toEqual([
      ['lumeto_auth', 0, '/'],
      ['lumeto_trust_token', 0, '/'],
      ['lumeto_trust_user', 0, '/'],
    ]);
    const later = client(app);
    for (const [name, value] of stolen) later.jar.set(name, value);
    if (state === 'as it should be') expect(await later.get('/account'), state).toMatchObject({ message: 'Unauthorized' });
    expect(await later.post('/auth', { hwid: 'machine-1', isTrustedCookieResume: true }), state).toMatchObject({ success: false });
  }
});

test('a sign-out that cannot be written still takes the cookies', async () => {
  const app = openTestApp();
  const page = client(app);
  await page.post('/create', ADA);
  await page.post('/auth', { ...ADA, isTrustedDevice: true });
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  app.context.store.pragma('query_only = ON');
  await page.post('/delete/logout', { hwid: ADA.hwid });
  expect(page.jar.size).toBe(0);
  silent.mockRestore();
});

test('foreign pages and stale tokens change nothing', async () => {
  const app = openTestApp();
  const page = client(app);
  await page.post('/create', ADA);
  const cookie = `lumeto_auth=${page.jar.get('lumeto_auth')}`;
  const send = (url: string, headers: object) => app.server.inject({ method: 'POST', url, payload: ADA, headers: { cookie, ...headers } });
  const refused = (await send('/account', { 'x-csrf-token': 'stale' })).json();
  expect(refused).toMatchObject({ success: false, csrfToken: expect.any(String) });
  expect((await send('/account', { 'x-csrf-token': refused.csrfToken })).json()).toMatchObject({ success: true });
  expect((await send('/auth', { origin: 'https://evil.example' })).json()).toMatchObject({ success: false });
  expect((await send('/auth', { origin: 'lumeto://app' })).headers).toMatchObject({ 'access-control-allow-origin': 'lumeto://app' });
});
