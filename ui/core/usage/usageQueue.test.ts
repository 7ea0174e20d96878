import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { QemEvent } from '#domain/usage';
import { UsageQueue } from './usageQueue';

const key = 'qem.queue.v1';
const day = 24 * 60 * 60 * 1000;
const eventOf = (event_id: string, age = 0) => ({ event_id, timestamp: new Date(Date.now() - age).toISOString() }) as QemEvent;
const idsOf = (queue: UsageQueue) => queue.read().map(({ event_id }) => event_id);
const stored = () => (JSON.parse(localStorage.getItem(key) ?? '[]') as QemEvent[]).map(({ event_id }) => event_id);

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

test('events are soon saved, for the next start to find', async () => {
  new UsageQueue().add(eventOf('a'));
  await vi.waitFor(() => expect(stored()).toEqual(['a']));
  expect(idsOf(new UsageQueue())).toEqual(['a']);
});

test('the newest 200 of the last seven days count', () => {
  const recent = Array.from({ length: 205 }, (_, index) => eventOf(`${index}`, day));
  const unusable = [null, {}, { timestamp: 'today' }, eventOf('old', 7 * day + 1000)];
  localStorage.setItem(key, JSON.stringify([...unusable, ...recent]));
  expect([idsOf(new UsageQueue()).length, idsOf(new UsageQueue())[0]]).toEqual([200, '5']);
  for (const damaged of ['[{', '{}', '7']) {
    localStorage.setItem(key, damaged);
    expect(idsOf(new UsageQueue())).toEqual([]);
  }
});

test('in a full store events wait in memory, and nothing has to make room for them', () => {
  localStorage.setItem('cache.transactions.a', 'kept');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const queue = new UsageQueue();
  for (const id of ['a', 'b']) {
    queue.add(eventOf(id));
    queue.save();
  }
  expect([idsOf(queue), { ...localStorage }]).toEqual([['a', 'b'], { 'cache.transactions.a': 'kept' }]);
  full.mockRestore();
  queue.remove([eventOf('a')]);
  expect(stored()).toEqual(['b']);
});
