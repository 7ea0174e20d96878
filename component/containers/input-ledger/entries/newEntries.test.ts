import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LumetoService } from '#core/service/lumetoService';
import type { ApiReply } from '#domain/reply';
import { NewEntries } from './newEntries';

let sent: { entryKey: string; waitedMs: number }[];
let answer: () => Promise<ApiReply>;
const warn = vi.fn();
const never = () => new Promise<never>(() => {});
const service = { insert: (body: (typeof sent)[number]) => (sent.push(body), answer()) } as unknown as LumetoService;
const start = () => {
  const entries = new NewEntries(service);
  entries.goOn(() => ({ reads: [], warn }));
  return entries;
};
const add = (entries: NewEntries) =>
  entries.add('restEasy', { amount: 5, name: 'Interest', date: '01/01/2026', year: 2026 }, { reads: [], warn });

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('userId', '7');
  sent = [];
  warn.mockClear();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('what has no answer is sent again at the next start of its user, as the same payment, until there is one', async () => {
  answer = never;
  const first = start();
  void add(first);
  void add(first);
  expect(new Set(sent.map(({ entryKey }) => entryKey)).size, 'both were meant').toBe(2);

  localStorage.setItem('userId', '8');
  start();
  expect(sent).toHaveLength(2);
  localStorage.setItem('userId', '7');
  answer = () => Promise.resolve({ success: true });
  start();
  expect(sent.slice(2)).toEqual(sent.slice(0, 2));
  await vi.runAllTimersAsync();
  start();
  expect(sent).toHaveLength(4);
});

test.each<[string, () => Promise<ApiReply>]>([
  ['the connection is lost', () => Promise.reject(new Error('connection lost'))],
  ['the session has ended', () => Promise.resolve({ success: false, message: 'Unauthorized' })],
])('while %s a payment is sent again, and added once more it is the same', async (_what, lose) => {
  answer = lose;
  const entries = start();
  const adding = add(entries);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([await adding, warn.mock.lastCall![0]]).toEqual([
    expect.objectContaining({ isLost: true }),
    expect.objectContaining({ isLost: true }),
  ]);
  expect([sent[0].waitedMs, sent.at(-1)!.waitedMs]).toEqual([0, 20_000]);
  void add(entries);
  answer = () => Promise.resolve({ success: false, message: 'This card was removed.' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(new Set(sent.map(({ entryKey }) => entryKey)).size).toBe(1);
  expect(warn.mock.lastCall![0]).toMatchObject({ message: 'This card was removed.' });
  const { length } = sent;
  start();
  expect(sent).toHaveLength(length);
  void add(entries);
  expect(sent.at(-1)!.entryKey, 'another one').not.toBe(sent[0].entryKey);
});
