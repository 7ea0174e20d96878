/*
 * Drives the event stream bridge from end to end: a start call on a fake bridge leads to a real
 * HTTPS request to a test server, and what the bridge sends to the fake page comes back as
 * notices. Both sides emit into one EventEmitter whose async iterators queue what arrives, so a
 * test can await the next connection or notice without losing one that came early. Reconnect waits
 * run on a fake clock that the tests advance by hand, while the network traffic runs in real time.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter, on } from 'node:events';
import type { ClientRequest, IncomingMessage, ServerResponse } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { apiOrigin, settings } from '#settings';
import { setTrustedRendererWindow } from '../../../security/trustedRenderer.ts';
import { FakeBridge, FakeWindow } from '../../../testing/fakePlatform.ts';
import { startHttpsServer, type TestServer } from '../../../testing/httpsServer.ts';
import { MemoryJar } from '../../../testing/memoryJar.ts';
import { ApiCookies } from '../apiCookies.ts';
import { HttpsTransport } from '../transport.ts';
import { LumetoEventStreamBridge } from './eventStreamBridge.ts';

const url = `${apiOrigin}/api/events`;

let server: TestServer;
let bridge: FakeBridge;
let window: FakeWindow;
let streams: LumetoEventStreamBridge;
let jar: MemoryJar;
let requests: ClientRequest[];
/** Connections as the server sees them, and notices as the page gets them, each in order. */
let connections: AsyncIterator<[IncomingMessage, ServerResponse]>;
let notices: AsyncIterator<unknown[]>;

beforeEach(async () => {
  // Nothing but these two is faked, so promises and sockets go on working. The count from
  // `vi.getTimerCount()` then shows whether a reconnect is waiting.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const events = new EventEmitter();
  // `on` buffers from the moment it is called, so both iterators have to exist before the server
  // or the page can emit.
  connections = on(events, 'connection') as never;
  notices = on(events, 'notice') as never;
  server = await startHttpsServer(settings.apiHost, (request, reply) => events.emit('connection', request, reply));
  window = new FakeWindow();
  // The iterator yields the argument list, so a notice reads as an array of channel and payload.
  window.page.send = (...values) => void events.emit('notice', ...values);
  setTrustedRendererWindow(window);
  bridge = new FakeBridge();
  jar = new MemoryJar();
  const transport = new HttpsTransport(server.locateServer);
  // Bound before the property is replaced below; the wrapper would call itself otherwise.
  const open = transport.open.bind(transport);
  requests = [];
  // Keeps every request, so that a test can count connection attempts or emit a timeout on one.
  transport.open = (request) => {
    requests.push(open(request));
    return requests.at(-1)!;
  };
  streams = new LumetoEventStreamBridge(transport, new ApiCookies(jar));
  streams.register(bridge);
});

afterEach(async () => {
  // Registering anew closes all streams that the test left behind, with their reconnect timers and
  // connections. It comes before the real timers return, so the fake timers are cleared by the
  // fake `clearTimeout`.
  streams.register(new FakeBridge());
  setTrustedRendererWindow(null);
  vi.useRealTimers();
  await server.close();
});

const start = (streamId = randomUUID() as string) => bridge.invoke(window, 'network:lumeto-stream:start', { streamId, url });
const nextConnection = async () => (await connections.next()).value as [IncomingMessage, ServerResponse];
const nextNotice = async () => (await notices.next()).value as unknown[];
/**
 * Flushing sends the headers without a body, which is enough for the stream to report that it is
 * open. That notice is consumed here, so the next one a test awaits is about something later.
 */
const accept = async () => {
  const [request, reply] = await nextConnection();
  reply.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' }).flushHeaders();
  return { request, reply, notice: await nextNotice() };
};
/**
 * Looks at `closed` first, because a `close` event that has already fired would never come again.
 */
const ended = (reply: ServerResponse) => reply.closed || new Promise((resolve) => reply.once('close', resolve));
/**
 * Status 0 stands for a connection that broke or ended, as opposed to one that was refused.
 */
const retrying = (statusCode: number, streamId: string) => ['network:lumeto-stream:state', { state: 'retrying', statusCode, streamId }];

test('opens with the cookies of the moment and forwards what the page can use', async () => {
  const streamId = randomUUID();
  await jar.set({
    name: 'lumeto_auth',
    value: '1',
    domain: settings.apiHost,
    path: '/',
    hostOnly: true,
    secure: true,
    httpOnly: true,
    sameSite: 'none',
  });
  expect(await start(streamId)).toEqual({ started: true });
  const { request, reply, notice } = await accept();
  expect(request.headers).toMatchObject({
    accept: 'text/event-stream',
    'accept-encoding': 'identity',
    cookie: 'lumeto_auth=1',
    origin: 'lumeto://app',
  });
  expect(notice).toEqual(['network:lumeto-stream:state', { state: 'open', statusCode: 200, streamId }]);
  reply.write('event: ping\ndata: {}\n\nevent: resources-changed\nid: 4\ndata: {"schemaVersion":1}\n\n');
  expect(await nextNotice()).toEqual([
    'network:lumeto-stream:event',
    { data: '{"schemaVersion":1}', event: 'resources-changed', lastEventId: '4', streamId },
  ]);
});

test('waits twice as long after each failure, and starts over once connected', async () => {
  const streamId = randomUUID();
  await start(streamId);
  // The base of 5 seconds doubles with each failure: 5, 10, 20, 40, and then 80, which is cut to
  // 60. The sixth wait stays at 60.
  const delays = [5, 10, 20, 40, 60, 60];
  for (const seconds of delays) {
    (await nextConnection())[1].destroy();
    expect(await nextNotice()).toEqual(retrying(0, streamId));
    // One millisecond before the delay the timer is still pending, and the next one fires it,
    // which pins the delay exactly.
    vi.advanceTimersByTime(seconds * 1000 - 1);
    expect(vi.getTimerCount()).toBe(1);
    vi.advanceTimersByTime(1);
    expect(vi.getTimerCount()).toBe(0);
  }
  const { reply } = await accept();
  // Six failures came before, so a wait of only 5 seconds after this end shows that the accepted
  // connection has reset the count.
  reply.end();
  await nextNotice();
  vi.advanceTimersByTime(5000);
  await accept();
});

test.each([401, 403, 429])('waits a minute after a refusal with %i', async (status) => {
  const streamId = randomUUID();
  await start(streamId);
  // The content type is the right one, so the status alone causes the refusal. An ordinary first
  // failure would be retried after 5 seconds.
  (await nextConnection())[1].writeHead(status, { 'Content-Type': 'text/event-stream' }).end('{}');
  expect(await nextNotice()).toEqual(retrying(status, streamId));
  vi.advanceTimersByTime(59_999);
  expect(requests).toHaveLength(1);
  vi.advanceTimersByTime(1);
  await accept();
});

// The server's `retry` is held between 5 and 60 seconds: 1000 becomes 5000, 12000 stays, and 90000
// becomes 60000. In the last case `data: ` and 65,536 letters make 65,542 bytes without a block
// end, so the reader gives up although the server keeps the reply open.
test.each([
  ['a reply that is no event stream', 5, (reply: ServerResponse) => reply.writeHead(200, { 'Content-Type': 'application/json' }).end('{}')],
  ['a shorter wait than allowed', 5, (reply: ServerResponse) => reply.end('event: ping\nretry: 1000\n\n')],
  ['the wait the server asks for', 12, (reply: ServerResponse) => reply.end('event: ping\nretry: 12000\n\n')],
  ['a longer wait than allowed', 60, (reply: ServerResponse) => reply.end('event: ping\nretry: 90000\n\n')],
  ['more than the buffer holds', 5, (reply: ServerResponse) => reply.write(`data: ${'x'.repeat(65_536)}`)],
])('comes back after %s in %i seconds', async (_case, seconds, answer) => {
  await start();
  const [, reply] = await nextConnection();
  reply.setHeader('Content-Type', 'text/event-stream');
  answer(reply);
  let [, state] = (await nextNotice()) as [string, { state: string }];
  // Replies that are event streams are first reported as open; the JSON one goes straight to
  // retrying.
  if (state.state === 'open') [, state] = (await nextNotice()) as [string, { state: string }];
  expect(state.state).toBe('retrying');
  vi.advanceTimersByTime(seconds * 1000 - 1);
  expect(vi.getTimerCount()).toBe(1);
  vi.advanceTimersByTime(1);
  await accept();
});

test('drops a connection that has fallen silent', async () => {
  const streamId = randomUUID();
  await start(streamId);
  await accept();
  expect(requests[0]).toHaveProperty('timeout', 45_000);
  // The socket's timeout doesn't run on the fake clock, so the event is emitted by hand instead of
  // waiting 45 seconds.
  requests[0]!.emit('timeout');
  expect(await nextNotice()).toEqual(retrying(0, streamId));
});

test('a new stream takes the place of the old one, and a closed window ends it', async () => {
  await start();
  const { reply: first } = await accept();
  // Both streams have the same path, so this start closes the first one before it opens its own.
  await start();
  const { reply: second } = await accept();
  await ended(first);
  expect(second.closed).toBe(false);
  window.page.emit('destroyed');
  await ended(second);
  // A closed stream must not schedule a reconnect, or it would go on for a page that is gone.
  expect(vi.getTimerCount()).toBe(0);
});

test('a stop ends the stream it names, also while it waits', async () => {
  const streamId = randomUUID();
  await start(streamId);
  (await nextConnection())[1].destroy();
  await nextNotice();
  // An id that matches no stream of the page leaves the waiting reconnect in place; the right id
  // then clears it.
  bridge.notify(window, 'network:lumeto-stream:stop', 'another');
  expect(vi.getTimerCount()).toBe(1);
  bridge.notify(window, 'network:lumeto-stream:stop', streamId);
  expect(vi.getTimerCount()).toBe(0);
});
