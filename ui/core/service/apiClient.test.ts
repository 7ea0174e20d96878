import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiClient } from '#core/service/apiClient';
import { addressOf } from '#core/service/address';
import { Endpoints } from '#core/service/endpoints';
import { UserState } from '#core/state/userState';
import { type ServerAnswer, answerRequests, removeHost } from '#core/testing/fakeHost';

const url = Endpoints.URL('/api/cards');
const client = new ApiClient();

/** Answers in order, with the last answer again and again. */
function answerWith(...answers: ServerAnswer[]) {
  return answerRequests(() => (answers.length > 1 ? answers.shift()! : answers[0]));
}

beforeEach(() => {
  localStorage.clear();
  ApiClient.csrfToken = '';
  UserState.RESOURCE_VERSIONS = {};
});

afterEach(() => {
  removeHost();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('six requests are under way at once, and the seventh starts when one has been read', async () => {
  const waiting: (() => void)[] = [];
  const send = answerWith({});
  send.mockImplementation(
    () =>
      new Promise((resolve) => {
        waiting.push(() => resolve({ statusCode: 200, statusMessage: '', body: '{}', headers: { etag: '', 'retry-after': '' } }));
      }),
  );
  const requests = Array.from({ length: 8 }, (_, index) => client.fetcher(Endpoints.URL(`/${index}`)));
  await vi.waitFor(() => expect(waiting).toHaveLength(6));
  waiting[3]();
  await vi.waitFor(() => expect(waiting).toHaveLength(7));
  expect(send.mock.lastCall?.[0].url).toBe(Endpoints.URL('/6'));
  waiting[0]();
  await vi.waitFor(() => expect(waiting).toHaveLength(8));
  waiting.forEach((finish) => finish());
  await Promise.all(requests);
  expect(ApiClient.activeRequests).toBe(0);
});

test('a failed request gives its slot back and reaches the caller', async () => {
  answerWith({}).mockRejectedValue(new Error('Lumeto path is not allowlisted'));
  await expect(client.fetcher(url)).rejects.toThrow('Lumeto path is not allowlisted');
  expect(ApiClient.activeRequests).toBe(0);
});

test.each([
  { name: 'twice without a hint', headers: {}, options: { retryOnRateLimit: true }, sent: 3, waited: 3000 },
  {
    name: 'once when the second wait would be too long',
    headers: { 'retry-after': '6' },
    options: { retryOnRateLimit: true },
    sent: 2,
    waited: 6000,
  },
  { name: 'never after more than ten seconds', headers: { 'retry-after': '11' }, options: { retryOnRateLimit: true }, sent: 1, waited: 0 },
  { name: 'never for a write', headers: {}, options: { retryOnRateLimit: true, method: 'POST' }, sent: 1, waited: 0 },
  { name: 'never unasked', headers: {}, options: {}, sent: 1, waited: 0 },
])('a read that the server puts off is sent again: $name', async ({ headers, options, sent, waited }) => {
  vi.useFakeTimers();
  const start = Date.now();
  const send = answerWith({ status: 429, body: { success: false, message: 'Slow down' }, headers });
  const reply = client.fetcher(url, options);
  await vi.runAllTimersAsync();
  expect(await reply).toEqual({ success: false, message: 'Slow down' });
  expect([send.mock.calls.length, Date.now() - start]).toEqual([sent, waited]);
});

test('a wait may be given as a date', async () => {
  vi.useFakeTimers({ now: new Date('2025-01-01T12:00:00Z') });
  answerWith({ status: 429, headers: { 'retry-after': 'Wed, 01 Jan 2025 12:00:04 GMT' } }, {});
  const reply = client.fetcher(url, { retryOnRateLimit: true });
  await vi.runAllTimersAsync();
  await reply;
  expect(new Date().toISOString()).toBe('2025-01-01T12:00:04.000Z');
});

test('unchanged content is told apart only where the caller asks for it', async () => {
  answerWith({ status: 304, body: '', headers: { etag: '"a"' } });
  expect(await client.fetcher(url, { responseMetadata: true })).toEqual({ status: 304, etag: '"a"', body: null });
  expect(await client.fetcher(url)).toEqual({ success: false, message: 'Invalid server response' });
});

test('versions rise with every reply, never fall, and nothing else becomes one', async () => {
  UserState.RESOURCE_VERSIONS = { cards: 7 };
  const versions = (resourceVersions: unknown) => ApiClient.mergeResourceVersions({ cards: 7 }, resourceVersions);
  expect([{ cards: 5 }, { cards: -1 }, { cards: 1.5 }, { cards: 'x' }, null, [9]].map(versions)).toEqual(Array(6).fill({ cards: 7 }));
  answerWith({ body: { success: true, resourceVersions: { cards: '9', loans: 3 } } });
  await client.fetcher(url);
  expect(UserState.RESOURCE_VERSIONS).toEqual({ cards: 9, loans: 3 });
  expect(localStorage.getItem('dataResourceVersions')).toBe('{"cards":9,"loans":3}');
});

test('writes carry the newest CSRF token; reads and sign-in requests carry none', async () => {
  localStorage.setItem('csrfToken', 'kept');
  const send = answerWith({ body: { success: true, csrfToken: ' renewed ' } });
  await client.fetcher(url, { method: 'POST' });
  await client.fetcher(url, { method: 'post' });
  await client.fetcher(url);
  await client.fetcher(url, { method: 'POST', withAuth: false, credentials: 'include' });
  expect(send.mock.calls.map(([options]) => options.headers?.['X-CSRF-Token'])).toEqual(['kept', 'renewed', undefined, undefined]);
  expect(localStorage.getItem('csrfToken')).toBe('renewed');
});

test('a write refused for its old token goes through with the new one, and only then', async () => {
  ApiClient.csrfToken = 'old';
  const refusal = { status: 403, body: { success: false, message: 'Please try again.', csrfToken: 'new' } };
  const send = answerWith(refusal, { body: { success: true, rowId: 5 } });
  expect(await client.fetcher(url, { method: 'POST' })).toEqual({ success: true, rowId: 5 });
  expect(send).toHaveBeenCalledTimes(2);

  const refuseAgain = answerWith(refusal);
  expect((await client.fetcher(url, { method: 'POST' })).success).toBe(false);
  expect(refuseAgain).toHaveBeenCalledTimes(1);
});

test('an accepted write never looks refused because the store is full', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  answerWith({ body: { success: true, rowId: 1, csrfToken: 'next', resourceVersions: { transactions: 2 } } });
  expect(await client.fetcher(url, { method: 'POST' })).toMatchObject({ success: true, rowId: 1 });
  expect(UserState.RESOURCE_VERSIONS).toEqual({ transactions: 2 });
});

test('an empty answer is a success for a write alone, and never a sign-in', async () => {
  const refused = { success: false, message: 'Invalid server response' };
  answerWith({ status: 204, body: '' });
  expect(await client.fetcher(url, { method: 'POST' })).toEqual({ success: true });
  expect(await client.fetcher(url)).toEqual(refused);
  expect(await client.fetcher(url, { method: 'POST', withAuth: false })).toEqual(refused);
  for (const failure of [{ status: 502, body: '' }, { body: '<html>' }]) {
    answerWith(failure);
    expect(await client.fetcher(url, { method: 'POST' })).toEqual(refused);
  }
});

test('only secure addresses on the API host go through the host', () => {
  answerWith({});
  const through = [url, 'http://api.lumeto.localhost/x', 'https://elsewhere.example/x', '/relative'].map(ApiClient.shouldUseLumetoBridge);
  expect(through).toEqual([true, false, false, false]);
  expect(Endpoints.URL('/a', undefined, '8443')).toBe('https://api.lumeto.localhost:8443/a');
  expect(addressOf('POST /api/bank-sync/accounts/{accountId}', { params: { accountId: 'bank:a/1' } })).toBe(
    Endpoints.URL('/api/bank-sync/accounts/bank:a%2F1'),
  );
});
