/*
 * Sends requests through the proxy to a test HTTPS server and checks what arrives there, what the
 * caller gets back and what the cookie jar holds afterwards. Each test sets the server's behaviour
 * through `answer` and may change it between requests. Several tests are about order: cookies
 * being replaced while others read them, and replies that overlap with a sign-out.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { apiOrigin, settings } from '#settings';
import type { Cookie } from '../../platform/types.ts';
import { startHttpsServer, type TestServer } from '../../testing/httpsServer.ts';
import { MemoryJar } from '../../testing/memoryJar.ts';
import { ApiCookies, isPreferredCookie } from './apiCookies.ts';
import { LumetoProxy } from './lumetoProxy.ts';
import { HttpsTransport } from './transport.ts';

let server: TestServer;
let jar: MemoryJar;
let proxy: LumetoProxy;
let answer: (request: IncomingMessage, reply: ServerResponse) => void;

beforeEach(async () => {
  // By default the server echoes the request's headers as JSON, which `receivedHeaders` relies on.
  answer = (request, reply) => reply.end(JSON.stringify(request.headers));
  // The wrapper looks up `answer` for each request; passing the function itself would fix the
  // first one for good.
  server = await startHttpsServer(settings.apiHost, (request, reply) => answer(request, reply));
  jar = new MemoryJar();
  proxy = new LumetoProxy(new HttpsTransport(server.locateServer), new ApiCookies(jar));
});
afterEach(() => server.close());

const request = (path: string, options = {}) => proxy.requestLumeto({ url: apiOrigin + path, ...options });
const receivedHeaders = async (path: string, options = {}) => JSON.parse((await request(path, options)).body) as Record<string, string>;

test('adds the standard headers, of which the page can replace Accept alone', async () => {
  // `£` is one character but two bytes in UTF-8, so the expected length of 2 shows that bytes are
  // counted.
  expect(
    await receivedHeaders('/api/config', { method: 'POST', body: '£', headers: { accept: 'text/plain', 'X-CSRF-Token': 'token' } }),
  ).toMatchObject({
    host: settings.apiHost,
    accept: 'text/plain',
    'accept-encoding': 'gzip, deflate, br',
    origin: 'lumeto://app',
    'content-length': '2',
    'x-csrf-token': 'token',
  });
});

test('hands back status, text and two headers', async () => {
  // `X-Other` must not reach the caller, and the missing `etag` is reported as an empty string.
  answer = (_request, reply) => reply.writeHead(429, 'Slow down', { 'Retry-After': 3, 'X-Other': 'hidden' }).end('{}');
  expect(await request('/api/config')).toEqual({
    body: '{}',
    statusCode: 429,
    statusMessage: 'Slow down',
    headers: { etag: '', 'retry-after': '3' },
  });
});

test('keeps the sign-in cookies, tells only that they are there, and loses them all at sign-out', async () => {
  const names = ['lumeto_auth', 'lumeto_trust_token', 'lumeto_trust_user'];
  answer = (_request, reply) =>
    reply
      .setHeader(
        'Set-Cookie',
        names.map((name) => `${name}=1; Max-Age=99; HttpOnly`),
      )
      .end();
  await request('/auth', { method: 'POST' });
  expect(await proxy.getLumetoTrustState()).toEqual({ hasAuth: true, hasTrustToken: true, hasTrustUser: true });

  answer = (incoming, reply) => reply.end(JSON.stringify(incoming.headers));
  expect((await receivedHeaders('/api/config')).cookie).toBe(names.map((name) => `${name}=1`).join('; '));

  // Whatever the server says, or doesn't.
  answer = (_request, reply) => reply.destroy();
  // The server drops the connection, so the request fails, yet the cookies are removed because
  // that happens in a `finally`.
  await expect(request('/delete/logout', { method: 'POST' })).rejects.toThrow();
  expect(await proxy.getLumetoTrustState()).toEqual({ hasAuth: false, hasTrustToken: false, hasTrustUser: false });
});

test('reads the documentation without cookies', async () => {
  // This cookie is valid for the whole host, so only the documentation path keeps it from being
  // sent. The jar still holds one cookie afterwards because `visitor` isn't stored either.
  await jar.set(cookie({}));
  answer = (incoming, reply) => reply.setHeader('Set-Cookie', 'visitor=1').end(JSON.stringify(incoming.headers));
  expect((await receivedHeaders('/api/docs/manifest?since=1')).cookie).toBeUndefined();
  expect(jar.cookies).toHaveLength(1);
});

test('applies the cookies of one reply in their order', async () => {
  // The first header removes an `a` that isn't there, `a=2` replaces `a=1`, and `b` is set and
  // removed again, which leaves `a2`. Any other order could end differently.
  answer = (_request, reply) => reply.setHeader('Set-Cookie', ['a=; Max-Age=0', 'a=1', 'b=1', 'a=2', 'b=; Max-Age=0']).end();
  await request('/auth');
  expect(jar.cookies.map(({ name, value }) => name + value)).toEqual(['a2']);
});

test('never sends a request without the cookie that another reply is just replacing', async () => {
  await jar.set(cookie({ name: 'lumeto_auth' }));
  answer = (incoming, reply) => reply.setHeader('Set-Cookie', 'lumeto_auth=renewed').end(incoming.headers.cookie ?? 'nothing');
  const received = await Promise.all(
    Array.from({ length: 40 }, async (_, index) => {
      // Request number `index` starts that many turns of the event loop later, so the 40 requests
      // read the jar at different moments while earlier replies are being stored. A read between
      // the removal and the new value would send no cookie, and the server would answer `nothing`.
      for (let turn = index; turn > 0; turn -= 1) await new Promise(setImmediate);
      return (await request('/api/config')).body;
    }),
  );
  expect(received.filter((text) => !text.startsWith('lumeto_auth='))).toEqual([]);
});

test('a reply that was under way during the sign-out does not bring the session back', async () => {
  let finishSlowReply = () => {};
  const arrived = new Promise<void>((resolve) => {
    // The sign-out is answered at once, while the other request is held until the test calls
    // `finishSlowReply`.
    answer = (incoming, reply) => {
      if (incoming.url === '/delete/logout') return reply.setHeader('Set-Cookie', 'lumeto_auth=; Max-Age=0').end();
      finishSlowReply = () => reply.setHeader('Set-Cookie', 'lumeto_auth=renewed').end();
      return resolve();
    };
  });
  const slow = request('/api/config');
  // The slow request has noted the number of sign-outs by the time it reaches the server, so the
  // sign-out below surely comes after that.
  await arrived;
  await request('/delete/logout', { method: 'POST' });
  // The late reply carries a renewed cookie, but the count has gone from 0 to 1 since its request
  // began, so the cookie isn't stored.
  finishSlowReply();
  await slow;
  expect(jar.cookies).toEqual([]);
});

test('reports a sign-out whose cookies the jar would not give up', async () => {
  // The server's reply is fine here. The rejection comes from the removal after it and takes the
  // reply's place, so the caller learns that the user may still be signed in.
  jar.remove = () => Promise.reject(new Error('The jar is locked'));
  answer = (_request, reply) => reply.setHeader('Set-Cookie', 'lumeto_auth=; Max-Age=0').end();
  await expect(request('/delete/logout', { method: 'POST' })).rejects.toThrow('The jar is locked');
});

test.each([
  ['the longer path', { path: '/auth' }, { expires: 9 }],
  ['the later expiry', { expires: 9 }, { hostOnly: true }],
  ['the one for this host alone', { hostOnly: true }, {}],
])('of two cookies with one name prefers %s', (_rule, preferred, other) => {
  // In the first two rows the other cookie wins by the next rule, which shows that the earlier
  // rule outranks it. Asking both ways round also catches a comparison that prefers whichever
  // comes first.
  expect(isPreferredCookie(cookie(preferred), cookie(other))).toBe(true);
  expect(isPreferredCookie(cookie(other), cookie(preferred))).toBe(false);
});

/**
 * The defaults have the shortest path, no expiry and no host restriction, so a test names only the
 * details that matter to it.
 */
function cookie(details: Partial<Cookie>): Cookie {
  return {
    name: 'a',
    value: '1',
    domain: settings.apiHost,
    path: '/',
    hostOnly: false,
    secure: true,
    httpOnly: false,
    sameSite: 'none',
    ...details,
  };
}
