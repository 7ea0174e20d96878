import { randomBytes } from 'node:crypto';
import { gunzipSync } from 'node:zlib';
import { afterEach, expect, it, vi } from 'vitest';
import { pageOrigin } from '../../address.ts';
import type { Browser } from '../browser/browser.ts';
import type { ProtocolEvent } from '../browser/protocol.ts';
import { readLargeReply } from '../../wire.ts';
import { Page } from './page.ts';
import { RequestGate } from './requests.ts';

interface Order {
  method: string;
  params: Record<string, unknown>;
}

afterEach(() => void vi.useRealTimers());

/** A page whose browser only notes what it is asked. */
function openPage(answer = async (_method: string): Promise<object> => ({})) {
  const orders: Order[] = [];
  let pause = (_request: object): void => {};
  let tell = (_event: ProtocolEvent): void => {};
  const send = (method: string, params: Record<string, unknown> = {}): Promise<object> => {
    orders.push({ method, params });
    return answer(method);
  };
  const browser = {
    listen: (_session: string, listener: typeof tell) => (tell = listener),
    on: (_event: string, listener: typeof pause) => (pause = listener),
    order: send,
    send,
  } as unknown as Browser;
  const page = new Page(browser, 'target', 'session', { binding: 'desktop', answers: 'answers', source: '' });
  const serve = async () => ({ status: 404, headers: {}, body: Buffer.from('') });
  new RequestGate(browser, () => page, serve);
  const ordersOf = (name: string) => orders.filter(({ method }) => method === name).map(({ params }) => params);
  return { page, ordersOf, pause: (request: object) => pause(request), tell: (event: ProtocolEvent) => tell(event) };
}

it('a page that is slow to take its bridge gets no document before', async () => {
  let takeScript = (): void => {};
  const { page, ordersOf, pause } = openPage(
    (method) =>
      new Promise((resolve) => (method === 'Page.addScriptToEvaluateOnNewDocument' ? (takeScript = () => resolve({})) : resolve({}))),
  );
  await page.load('lumeto://app/');

  pause({ requestId: '1', frameId: 'target', resourceType: 'Document', request: { url: `${pageOrigin}/`, headers: {} } });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(ordersOf('Fetch.fulfillRequest')).toEqual([]);
  takeScript();
  await vi.waitFor(() => expect(ordersOf('Fetch.fulfillRequest')).toHaveLength(1));
});

it('a large reply is fetched once, within a minute, by the document that asked and by no other', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const { page, ordersOf, pause, tell } = openPage();
  const show = (frameId: string, url: string, contextId: number): void => {
    tell({ method: 'Page.frameNavigated', params: { frame: { id: frameId, url, loaderId: url } } });
    tell({ method: 'Runtime.executionContextCreated', params: { context: { id: contextId, auxData: { frameId, isDefault: true } } } });
  };
  const value = { statusCode: 200, body: `"${randomBytes(20_000).toString('hex')}"\n` };
  const reply = async (id: number, contextId: number): Promise<string> => {
    page.post({ kind: 'reply', id, value }, contextId);
    const messages = () => ordersOf('Runtime.callFunctionOn').map((order) => (order.arguments as { value: string }[])[1].value);
    await vi.waitFor(() => expect(messages()).toHaveLength(id));
    return messages()[id - 1];
  };
  const fetch = async (path: string, frameId = 'target'): Promise<unknown> => {
    const requestId = randomBytes(4).toString('hex');
    pause({ requestId, frameId, resourceType: 'Fetch', request: { url: pageOrigin + path, headers: {} } });
    const answer = () => ordersOf('Fetch.fulfillRequest').find((order) => order.requestId === requestId)!;
    await vi.waitFor(() => expect(answer()).toBeDefined());
    const body = Buffer.from(String(answer().body), 'base64');
    return answer().responseCode === 200 ? readLargeReply(gunzipSync(body).toString().split('\n')) : answer().responseCode;
  };

  show('target', `${pageOrigin}/`, 1);
  show('stranger', 'https://example.org/', 2);
  const { path } = JSON.parse(await reply(1, 1)) as { path: string };
  expect(await fetch(path, 'stranger')).toBe(404);
  expect(await fetch(path)).toMatchObject({ kind: 'reply', id: 1, value });
  expect(await fetch(path)).toBe(404);

  const late = JSON.parse(await reply(2, 1)) as { path: string };
  vi.advanceTimersByTime(60_000);
  expect(await fetch(late.path)).toBe(404);

  const left = JSON.parse(await reply(3, 1)) as { path: string };
  tell({ method: 'Runtime.executionContextsCleared', params: {} });
  show('target', `${pageOrigin}/`, 3);
  expect(await fetch(left.path)).toBe(404);

  // The development server's page is told everything.
  show('target', 'http://localhost:5173/', 4);
  expect(await reply(4, 4)).toMatch(/^gzip,/);
});
