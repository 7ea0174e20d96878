import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BanksPayload } from '#domain/banks';
import { EventBus } from '../eventBus';
import { ConnectionWatch } from './connectionWatch';

const first = 'aaaaaaaa-bbbb-4ccc-8ddd-eeeeeeeeeeee';
const second = 'bbbbbbbb-bbbb-4ccc-8ddd-eeeeeeeeeeee';

class LostStream extends EventTarget {
  close(): void {}
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('EventSource', LostStream);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('without the stream, asking again finds the outcome', async () => {
  let reply: BanksPayload | null = null;
  const onOutcome = vi.fn();
  const watch = new ConnectionWatch(async () => reply, onOutcome);
  watch.startConnectionWatch(first);
  await vi.advanceTimersByTimeAsync(4000);
  reply = { success: true, pending: [{ connectionId: first }] };
  await vi.advanceTimersByTimeAsync(4000);
  expect(onOutcome).not.toHaveBeenCalled();
  reply = { success: true, pending: [] };
  await vi.advanceTimersByTimeAsync(12_000);
  expect(onOutcome.mock.calls).toMatchObject([[{ connectionId: first, status: 'cancelled' }]]);
});

test('the banks that a product tour shows end no request', async () => {
  const onOutcome = vi.fn();
  const watch = new ConnectionWatch(async () => ({ success: true, pending: [] }), onOutcome);
  watch.startConnectionWatch(first);
  EventBus.set('ProductTour:Active', true);
  await vi.advanceTimersByTimeAsync(8000);
  expect(onOutcome).not.toHaveBeenCalled();
  EventBus.set('ProductTour:Active', false);
  await vi.advanceTimersByTimeAsync(4000);
  expect(onOutcome).toHaveBeenCalledOnce();
});

test('a late reply says nothing about a connection that was asked for after it', async () => {
  const onOutcome = vi.fn();
  let answer = (_reply: BanksPayload) => {};
  const watch = new ConnectionWatch(() => new Promise((resolve) => (answer = resolve)), onOutcome);
  watch.startConnectionWatch(first);
  await vi.advanceTimersByTimeAsync(4000);
  watch.startConnectionWatch(second);
  answer({ success: true, connected: [{ connectionId: first }] });
  await vi.advanceTimersByTimeAsync(0);
  expect(onOutcome).not.toHaveBeenCalled();
  expect(watch.activeConnectionId).toBe(second);
});
