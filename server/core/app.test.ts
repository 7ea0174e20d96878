import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { addSession } from '#server/accounts/sessions';
import { openTestApp, type TestUser } from '#server/testing/testApp';
import { repeat } from './repeat';

test('a stream opens with all versions, tells a change before the write is answered, and ends with its session', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const { token, session } = addSession(app.context, user.id);
  const headers = { cookie: `lumeto_auth=${token}`, 'x-csrf-token': session.csrfToken, origin: 'lumeto://app' };
  const address = await app.server.listen({ port: 0, host: '127.0.0.1' });
  const stream = await fetch(`${address}/api/events`, { headers });
  expect([stream.headers.get('content-type'), stream.headers.get('access-control-allow-origin')]).toEqual([
    'text/event-stream',
    'lumeto://app',
  ]);
  let text = '';
  const ended = (async () => {
    for await (const chunk of stream.body as unknown as AsyncIterable<Uint8Array>) text += Buffer.from(chunk).toString();
  })();
  const event = async (kind: string) => {
    await expect.poll(() => text).toContain(`event: ${kind}\n`);
    const [block = ''] = text.split(`event: ${kind}\ndata: `).slice(1);
    return JSON.parse(block.split('\n\n')[0] ?? '');
  };
  expect(await event('resources-snapshot')).toMatchObject({ schemaVersion: 1, resourceVersions: app.context.changes.versions(user.id) });

  const { resourceVersions } = await user.post('/insert/card', { cards: { DEBIT: ['Monzo'], CREDIT: [] } });
  expect(await event('resources-changed')).toEqual({ schemaVersion: 1, resources: ['cards'], resourceVersions });
  await fetch(`${address}/delete/logout`, { method: 'POST', headers });
  await ended;
  const refused = await fetch(`${address}/api/events`, { headers });
  expect([refused.status, await refused.json()]).toEqual([401, { success: false, message: 'Unauthorized' }]);
});

test('a window that stayed open while its session ran out learns it by its stream', async () => {
  let day = Date.UTC(2026, 2, 1, 12);
  const app = openTestApp({ now: () => new Date(day) });
  const address = await app.server.listen({ port: 0, host: '127.0.0.1' });
  app.addUser();
  const news: [string, (user: TestUser) => unknown][] = [
    ['the window asks for something', (user) => user.get('/api/cards')],
    ['somebody signs in elsewhere', () => app.signIn('ada')],
  ];
  for (const [what, happens] of news) {
    const user = app.signIn('ada');
    const stream = await fetch(`${address}/api/events`, { headers: user.headers, signal: AbortSignal.timeout(30_000) });
    day += 31 * 24 * 3600_000;
    await happens(user);
    expect(await stream.text(), what).toContain('resources-snapshot');
  }
});

test('a refused write leaves nothing behind, neither data nor versions', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const before = app.context.changes.versions(user.id);
  const funds = { GOALS: { Car: 1, Boat: 'x' }, DEPOSITS: {}, COLOUR: { Car: '#000000', Boat: '#000000' } };
  expect(await user.post('/insert/sinkingFund', { funds })).toMatchObject({ success: false });
  expect((await user.get('/api/sinking-funds')).sinkingFunds.GOALS).toEqual({});
  expect(app.context.changes.versions(user.id)).toEqual(before);
});

test('a request made by hand is refused, not failed', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const deep = `${'['.repeat(50_000)}${']'.repeat(50_000)}`;
  const requests: [path: string, body: string][] = [
    ['/insert/restEasy', '{"amount":{"toString":"x"}}'],
    ['/insert/loan/new', '{"name":"Car","amount":5,"duration":[{"valueOf":1,"toString":2}]}'],
    ['/insert/loan/new', `{"name":"Car","amount":5,"duration":${deep}}`],
    ['/api/transaction/filter-presets', `{"name":"A","filters":{"date":${deep}}}`],
  ];
  for (const [url, payload] of requests) {
    const headers = { ...user.headers, 'content-type': 'application/json' };
    const reply = await app.server.inject({ method: 'POST', url, payload, headers });
    expect([reply.statusCode < 500, reply.json().success], payload.slice(0, 50)).toEqual([true, false]);
  }
  const named = { budgets: { 2026: { toString: { amount: 5, categories: [], onPreview: true } } } };
  await user.post('/insert/budget', named);
  expect((await user.get('/api/budgets')).budgets, 'a name is a name').toEqual(named.budgets);
});

test('what can still be read is read on a full disk, also on a new day; a write says what is wrong', async () => {
  let day = Date.UTC(2026, 2, 1, 12);
  const app = openTestApp({ now: () => new Date(day) });
  const user = app.addUser();
  await user.get('/api/cards');
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  app.context.store.pragma('max_page_count = 1');
  app.context.store.pragma('query_only = ON');
  day += 2 * 24 * 3600_000;
  expect(await user.get('/api/cards')).toMatchObject({ success: true });
  app.context.store.pragma('query_only = OFF');
  const long = Array.from({ length: 4000 }, (_, index) => `A card with a name of some length ${index}`);
  expect(await user.post('/insert/card', { cards: { DEBIT: long, CREDIT: [] } })).toEqual({
    success: false,
    code: 'SERVER_TROUBLE',
    message: expect.stringContaining('The disk is full'),
  });
  silent.mockRestore();
});

test('large replies are compressed the way the client asks', async () => {
  const app = openTestApp();
  const text = 'ledger '.repeat(20_000);
  app.server.get('/large', () => ({ text }));
  const ask = (encoding: string) => app.server.inject({ url: '/large', headers: { 'accept-encoding': encoding } });
  const [brotli, gzip, plain] = [await ask('gzip, deflate, br'), await ask('gzip'), await ask('identity')];
  expect([brotli, gzip, plain].map(({ headers }) => headers['content-encoding'])).toEqual(['br', 'gzip', undefined]);
  for (const body of [brotliDecompressSync(brotli.rawPayload), gunzipSync(gzip.rawPayload), plain.rawPayload])
    expect(JSON.parse(body.toString())).toEqual({ text });
});

test('every answer is JSON, also to what makes no sense', async () => {
  const { server } = openTestApp();
  const json = { 'content-type': 'application/json' };
  const odd = [
    { url: '/nowhere' },
    { url: '/%zz' },
    { url: '/auth', method: 'GET' as const },
    { url: '/auth', method: 'POST' as const, payload: '{', headers: json },
    { url: '/auth', method: 'POST' as const, payload: '{"__proto__":{}}', headers: json },
    { url: '/auth', method: 'POST' as const, payload: '[]', headers: json },
    { url: '/intro/seen', method: 'POST' as const, headers: json },
  ];
  for (const request of odd)
    expect((await server.inject(request)).json(), JSON.stringify(request)).toMatchObject({ success: false, message: expect.any(String) });
});

test('work in the background that fails is tried again, and takes nothing down with it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  const work = vi.fn().mockRejectedValueOnce(new Error('disk full'));
  repeat(openTestApp().server, 1000, work);
  await vi.advanceTimersByTimeAsync(2500);
  expect(work).toHaveBeenCalledTimes(2);
  expect(silent).toHaveBeenCalledOnce();
  silent.mockRestore();
});
