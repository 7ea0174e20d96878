import { beforeEach, expect, test, vi } from 'vitest';
import type { QemEvent } from '#domain/usage';
import { UsageDelivery } from './usageDelivery';
import { UsageQueue } from './usageQueue';

const sender = { app_version: 'v1', environment: 'production', platform: 'linux', session_id: 's2', user_id_hash: 'b' };

const eventOf = (event_id: string, more: Partial<QemEvent> = {}): QemEvent => ({
  ...sender,
  container: 'unknown',
  event_id,
  event_name: 'app_opened',
  properties: {},
  screen: 'unknown',
  timestamp: new Date().toISOString(),
  ...more,
});
const numbered = (count: number, more?: Partial<QemEvent>) => Array.from({ length: count }, (_, index) => eventOf(`${index}`, more));

let queue: UsageQueue;
let sent: string[];
let answers: (() => Promise<void>)[];
let delivery: UsageDelivery;

beforeEach(() => {
  localStorage.clear();
  queue = new UsageQueue();
  [sent, answers] = [[], []];
  const send = async (body: string) => {
    sent.push(body);
    await answers.shift()?.();
  };
  delivery = new UsageDelivery(queue, { send }, () => sender);
});

const idsIn = (body: string): string[] => JSON.parse(body).events.map((event: QemEvent) => event.event_id);
const queued = () => queue.read().map((event) => event.event_id);
const enqueue = (...events: QemEvent[]) => events.forEach((event) => queue.add(event));

test('what arrives leaves the queue, what fails stays, and older events keep their own session', async () => {
  enqueue(eventOf('old', { session_id: 's1', user_id_hash: 'a' }), eventOf('new'));
  answers = [() => Promise.reject(new Error('QEM delivery failed'))];
  expect(await delivery.flush()).toBe(false);
  expect(queued()).toEqual(['old', 'new']);
  expect(await delivery.flush()).toBe(true);
  expect(queued()).toEqual([]);
  expect(await delivery.flush()).toBe(true);
  expect(sent).toHaveLength(2);
  expect(JSON.parse(sent[1])).toMatchObject({ session_id: 's2', events: [{ session_id: 's1', user_id_hash: 'a' }, { session_id: 's2' }] });
  expect(Object.keys(JSON.parse(sent[1]))).toEqual(['app_version', 'environment', 'events', 'platform', 'session_id', 'user_id_hash']);
});

test('a batch holds 50 events or 28 KiB, and one that can never be sent is dropped', async () => {
  enqueue(...numbered(60));
  await delivery.flush();
  expect(idsIn(sent[0])).toHaveLength(50);
  queue.clear();

  enqueue(eventOf('huge', { container: 'é'.repeat(15_000) }), ...numbered(120, { container: 'é'.repeat(300) }));
  await delivery.flush();
  const room = 28_672 - new TextEncoder().encode(sent[1]).length;
  expect(room).toBeGreaterThanOrEqual(0);
  expect(room).toBeLessThan(900);
  expect(queued()[0]).toBe(String(idsIn(sent[1]).length));
});

test('a flush asked for meanwhile follows, with the events it named first', async () => {
  let arrive = () => {};
  answers = [() => new Promise<void>((resolve) => (arrive = resolve))];
  enqueue(eventOf('1'));
  const first = delivery.flush();
  enqueue(...numbered(60, { event_name: 'screen_click' }), eventOf('end', { event_name: 'session_ended' }));
  expect(await delivery.flush({ keepalive: true })).toBe(false);
  expect(await delivery.flush({ priorityEventNames: ['session_ended'] })).toBe(false);
  arrive();
  expect(await first).toBe(true);
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(idsIn(sent[1])[0]).toBe('end');
});
