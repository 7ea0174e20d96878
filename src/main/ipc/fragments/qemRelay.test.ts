import { describe, expect, test } from 'vitest';
import { normaliseQemRequest } from '#bridge/checks/qemRequest';
import { apiOrigin, settings } from '#settings';
import { startHttpsServer } from '../../testing/httpsServer.ts';
import { requestQem } from './qemRelay.ts';
import { HttpsTransport } from './transport.ts';

const url = `${apiOrigin}/qem/events/batch`;
const headers = { Authorization: 'Bearer a-1.b_2.c' };
const transport = { requestHttps: async () => ({ statusCode: 200, statusMessage: '', headers: {}, body: '' }) };

describe.each([
  ['bridge', async (options: unknown) => void normaliseQemRequest(options)],
  ['host', async (options: unknown) => void (await requestQem(transport, options))],
])('the check on the %s', (_side, check) => {
  test.each([
    ['passes', { url, headers }],
    ['passes', { url: `${apiOrigin}:443/qem/events/batch#top`, method: 'post', headers, body: 'x'.repeat(40_960) }],
    ['QEM body exceeded size limit', { url, headers, body: `${'x'.repeat(40_959)}é` }],
    ['QEM body must be a string', { url, headers, body: {} }],
    ['QEM method is not allowed', { url, headers, method: 'GET' }],
    ['QEM options contains an unsupported key', { url, headers, timeout: 5 }],
    ['QEM URL is not allowed', { url: `${url}?day=1`, headers }],
    ['QEM URL is not allowed', { url: `${url}/`, headers }],
    ['QEM URL is not allowed', { url: `${apiOrigin}:8443/qem/events/batch`, headers }],
    ['QEM URL is not allowed', { url: 'http://localhost/qem/events/batch', headers }],
    ['QEM URL is not allowed', { url: 'https://127.0.0.1:3002/qem/events/batch', headers }],
    ['QEM headers contain an unsupported key', { url, headers: { ...headers, Accept: '*/*' } }],
    ['QEM header values must be strings', { url, headers: { authorization: ['a'] } }],
    ['QEM authorization header is required', { url, headers: { 'Content-Type': 'application/json' } }],
    ['QEM authorization header is required', { url }],
    ...['', 'bearer a.b.c', 'Bearer  a.b.c', 'Bearer a.b', `Bearer a.b.${'c'.repeat(4086)}`].map((Authorization): [string, unknown] => [
      'QEM authorization header is invalid',
      { url, headers: { Authorization } },
    ]),
  ])('%s: %o', async (answer, options) => {
    expect(
      await check(options).then(
        () => 'passes',
        (error: Error) => error.message,
      ),
    ).toBe(answer);
  });
});

test('lets a collector on this computer listen on its one port', () => {
  const local = { url: 'http://localhost:3002/qem/events/batch', headers };
  expect(normaliseQemRequest(local)).toMatchObject({ url: local.url, method: 'POST' });
});

test('sends a batch without cookies, and answers any status', async () => {
  const server = await startHttpsServer(settings.apiHost, (request, reply) => reply.writeHead(401).end(JSON.stringify(request.headers)));
  const reply = await requestQem(new HttpsTransport(server.locateServer), { url, headers, body: '{}' });
  await server.close();
  expect(reply.statusCode).toBe(401);
  expect(JSON.parse(reply.body)).toEqual({
    accept: 'application/json',
    authorization: headers.Authorization,
    connection: 'keep-alive',
    'content-length': '2',
    host: settings.apiHost,
    origin: 'lumeto://app',
  });
});
