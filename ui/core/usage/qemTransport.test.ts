import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiClient } from '../service/apiClient';
import { answerRequests, removeHost } from '../testing/fakeHost';
import { QemTransport } from './qemTransport';

const url = 'https://api.lumeto.localhost/qem/events/batch';
let transport: QemTransport;
let requestToken: ReturnType<typeof answerRequests>;
let tokens: number;
/** The tokens that batches came with. */
let bearers: string[];
let statuses: number[];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  ApiClient.csrfToken = 'csrf';
  [tokens, bearers, statuses] = [0, [], []];
  requestToken = answerRequests(() => ({ body: { success: true, token: `t${++tokens}`, expiresIn: 60 } }));
  window.network!.qemRequest = async ({ headers }) => {
    bearers.push(headers!.Authorization);
    return { statusCode: statuses.shift() ?? 200, statusMessage: '', body: '' };
  };
  transport = new QemTransport(url);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  ApiClient.csrfToken = '';
  removeHost();
});

test('a token serves until shortly before its end', async () => {
  await Promise.all([transport.send('{}'), transport.send('{}')]);
  vi.advanceTimersByTime(29_999);
  await transport.send('{}');
  vi.advanceTimersByTime(1);
  await transport.send('{}');
  expect(bearers).toEqual(['Bearer t1', 'Bearer t1', 'Bearer t1', 'Bearer t2']);
  expect(requestToken.mock.calls[0][0]).toMatchObject({ method: 'POST', body: '{}', headers: { 'X-CSRF-Token': 'csrf' } });
});

test('a refused token is replaced once', async () => {
  statuses = [401, 202, 401, 401, 500];
  await transport.send('{}');
  await expect(transport.send('{}')).rejects.toThrow('QEM delivery failed');
  await expect(transport.send('{}')).rejects.toThrow('QEM delivery failed');
  expect(bearers).toEqual(['Bearer t1', 'Bearer t2', 'Bearer t2', 'Bearer t3', 'Bearer t3']);
});

test('a token that arrives after the next sign-in is not kept', async () => {
  const late = transport.send('{}');
  transport.clearToken();
  await late;
  await transport.send('{}');
  expect(bearers).toEqual(['Bearer t1', 'Bearer t2']);
});

test.each([
  ['nobody has signed in', () => (ApiClient.csrfToken = '')],
  ['the server refuses', () => answerRequests(() => ({ status: 401, body: { success: false, token: 't', expiresIn: 60 } }))],
  ['the token has no end', () => answerRequests(() => ({ body: { success: true, token: 't', expiresIn: '60' } }))],
  ['the server is away', () => answerRequests(() => Promise.reject(new Error('HTTPS request timed out')))],
])('nothing is sent when %s', async (_case, arrange) => {
  arrange();
  await expect(transport.send('{}')).rejects.toThrow('QEM token is unavailable');
});

test('without the host a batch goes straight to the server, without cookies', async () => {
  removeHost();
  const request = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async (address) =>
      String(address) === url ? new Response(null, { status: 204 }) : Response.json({ token: 't', expiresIn: 60 }),
    );
  await transport.send('{}', { keepalive: true });
  expect(request).toHaveBeenLastCalledWith(
    url,
    expect.objectContaining({
      keepalive: true,
      credentials: 'omit',
      headers: { Authorization: 'Bearer t', 'Content-Type': 'application/json' },
    }),
  );
});
