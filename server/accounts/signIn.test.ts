import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { ADA, client, clock } from './testing/client';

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

test('signing out on a computer that two people share leaves the other one trusted there', async () => {
  const app = openTestApp();
  const [ada, ben] = [client(app), client(app)];
  for (const [page, person] of [
    [ada, ADA],
    [ben, { ...ADA, username: 'Ben', email: 'ben@example.org' }],
  ] as const) {
    await page.post('/create', person);
    await page.post('/auth', { ...person, isTrustedDevice: true });
  }
  await ben.post('/delete/logout', { hwid: ADA.hwid });
  expect(await ada.post('/auth', { hwid: ADA.hwid, isTrustedCookieResume: true })).toMatchObject({ success: true, username: 'Ada' });
});

test('a sign-out that cannot be written still takes the cookies, and is written as soon as it can', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const app = openTestApp();
  const page = client(app);
  await page.post('/create', ADA);
  await page.post('/auth', { ...ADA, isTrustedDevice: true });
  const killed = client(app);
  for (const [name, value] of page.jar) killed.jar.set(name, value);
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  app.context.store.pragma('query_only = ON');
  await page.post('/delete/logout', { hwid: ADA.hwid });
  expect(page.jar.size).toBe(0);
  await vi.advanceTimersByTimeAsync(5000);
  app.context.store.pragma('query_only = OFF');
  await vi.advanceTimersByTimeAsync(5000);
  silent.mockRestore();
  expect(await killed.get('/account')).toMatchObject({ message: 'Unauthorized' });
  expect(await killed.post('/auth', { hwid: ADA.hwid, isTrustedCookieResume: true })).toMatchObject({ success: false });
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
