import { afterEach, expect, test, vi } from 'vitest';
import type { LumetoService } from '#core/service/lumetoService';
import { NewEntries, type KeptSending } from './newEntries';

afterEach(() => vi.restoreAllMocks());

test('what got no answer is the same payment after a new start, whether it was on its way or given up', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const keys: string[] = [];
  let insert: () => Promise<never> = () => new Promise(() => {});
  const service = { insert: (body: { entryKey: string }) => (keys.push(body.entryKey), insert()) } as unknown as LumetoService;
  const warn = vi.fn();
  const startAnew = (before: NewEntries) => {
    const kept = JSON.parse(JSON.stringify(before.keep())) as KeptSending;
    const entries = new NewEntries(service);
    entries.goOn(kept, () => ({ reads: [], warn }));
    return entries;
  };
  const add = (entries: NewEntries) =>
    entries.add('restEasy', { amount: 5, name: 'Interest', date: '01/01/2026', year: 2026 }, { reads: [], warn });

  const first = new NewEntries(service);
  void add(first);
  void add(first);
  let time = performance.now();
  // Patience is at an end whenever somebody looks at the clock.
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 11_000));
  insert = () => Promise.reject(new Error('connection lost'));
  const second = startAnew(first);
  await vi.waitFor(() => expect(warn).toHaveBeenCalledTimes(2));
  expect([keys.slice(2), keys[0] === keys[1]], 'both were meant').toEqual([keys.slice(0, 2), false]);
  await add(startAnew(second));
  expect(keys[4]).toBe(keys[3]);
});
