import { createServer, type ServerResponse } from 'node:http';
import { createServer as createMuteServer, type AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { brotliCompressSync, deflateSync, gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startHttpsServer, type TestServer } from '../../testing/httpsServer.ts';
import { HttpsTransport, requestHttp } from './transport.ts';

const HOST = 'api.example.test';
const LIMIT = 5 * 1024 * 1024;
const text = 'Fish & chips, £9.50 – paid';

const replies: Record<string, (reply: ServerResponse) => unknown> = {
  '/brotli': (reply) => reply.setHeader('Content-Encoding', 'BR').end(brotliCompressSync(text)),
  '/gzip': (reply) => reply.setHeader('Content-Encoding', 'x-gzip').end(gzipSync(text)),
  '/deflate': (reply) => reply.setHeader('Content-Encoding', 'deflate').end(deflateSync(text)),
  '/identity': (reply) => reply.setHeader('Content-Encoding', 'identity').end(text),
  '/compress': (reply) => reply.setHeader('Content-Encoding', 'Compress').end(text),
  '/broken': (reply) => reply.setHeader('Content-Encoding', 'gzip').end(text),
  '/unchanged': (reply) => reply.writeHead(304, { ETag: '"7"', 'Content-Encoding': 'gzip' }).end(),
  '/elsewhere': (reply) => reply.writeHead(302, { Location: '/identity' }).end('moved'),
  '/limit': (reply) => reply.end(Buffer.alloc(LIMIT, 'x')),
  '/over-limit': (reply) => reply.end(Buffer.alloc(LIMIT + 1, 'x')),
  '/silent': () => {},
  '/falls-silent': (reply) => reply.write('half'),
  // It says that no more comes, and leaves the connection to the client: whoever drops it may take back what was sent.
  '/breaks-off': (reply) => reply.writeHead(200, { 'Content-Length': 100 }).write('half', () => reply.socket!.end()),
  async '/trickle'(reply) {
    for (const letter of 'trickles') {
      reply.write(letter);
      await pause(100);
    }
    reply.end();
  },
};

let server: TestServer;
let transport: HttpsTransport;
beforeAll(async () => {
  server = await startHttpsServer(HOST, (request, reply) => replies[request.url!]!(reply));
  transport = new HttpsTransport(server.locateServer);
});
afterAll(() => server.close());

const get = (path: string, timeout?: number) => transport.requestHttps({ hostname: HOST, path, timeout });

test.each(['/brotli', '/gzip', '/deflate', '/identity'])('reads %s replies', async (path) => {
  expect(await get(path)).toMatchObject({ statusCode: 200, statusMessage: 'OK', body: text });
});

test('answers any status, and follows no redirect', async () => {
  expect(await get('/unchanged')).toMatchObject({ statusCode: 304, headers: { etag: '"7"' }, body: '' });
  expect(await get('/elsewhere')).toMatchObject({ statusCode: 302, body: 'moved' });
});

test('reads up to 5 MiB and not a byte more', async () => {
  expect((await get('/limit')).body).toHaveLength(LIMIT);
  await expect(get('/over-limit')).rejects.toThrow('Response exceeded size limit');
});

test('counts silence, not the time of the whole request', async () => {
  // A computer that stands still for half a second makes a silence of its own.
  await vi.waitFor(async () => expect((await get('/trickle', 500)).body).toBe('trickles'));
  await expect(get('/silent', 200)).rejects.toThrow('HTTPS request timed out');
  await expect(get('/falls-silent', 200)).rejects.toThrow('HTTPS request timed out');
});

test('does not wait longer for a server that accepts the connection and says nothing', async () => {
  const mute = createMuteServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => mute.once('listening', resolve));
  const { port } = mute.address() as AddressInfo;
  const misled = new HttpsTransport((name) => ({ ...server.locateServer(name)!, port }));
  const request = misled.requestHttps({ hostname: HOST, path: '/', timeout: 500 });
  // Of two timers the shorter one ends first, however busy the computer is.
  await expect(Promise.race([request, pause(950)])).rejects.toThrow('HTTPS request timed out');
  mute.close();
});

test.each([
  ['/compress', 'Unsupported content encoding: Compress'],
  ['/broken', 'incorrect header check'],
  ['/breaks-off', 'aborted'],
])('fails for %s', async (path, message) => {
  await expect(get(path)).rejects.toThrow(message);
});

test('trusts a local server for its own name only, and only with its own certificate', async () => {
  await expect(transport.requestHttps({ hostname: 'other.example.test', path: '/identity' })).rejects.toThrow(/altnames/);
  const stranger = await startHttpsServer(HOST, (_request, reply) => reply.end(text));
  const misled = new HttpsTransport((name) => ({ ...server.locateServer(name)!, port: stranger.locateServer(name)!.port }));
  await expect(misled.requestHttps({ hostname: HOST, path: '/identity' })).rejects.toThrow(/certificate/);
  await stranger.close();
});

test('sends a body over plain HTTP to the given port', async () => {
  const plain = createServer((request, reply) => request.pipe(reply)).listen(0, '127.0.0.1');
  await new Promise((resolve) => plain.once('listening', resolve));
  const { port } = plain.address() as AddressInfo;
  const reply = await requestHttp({ hostname: '127.0.0.1', port, path: '/', method: 'POST', body: text });
  plain.close();
  expect(reply.body).toBe(text);
});
