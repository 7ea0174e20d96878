import { expect, test } from 'vitest';
import { EventBus, type Topic } from './eventBus';

declare module './eventBus' {
  interface Topics {
    'Test:Value': { amount: number };
    'Test:Plain': void;
    'Test:Twice': string;
    'Test:Changing': void;
    'Test:Slow': void;
    'Test:One': void;
    'Test:Two': void;
  }
}

test('one removal takes out every occurrence of a handler', () => {
  const heard: string[] = [];
  const handler = (text: string) => heard.push(text);
  EventBus.subscribe('Test:Twice', handler);
  const remove = EventBus.subscribe('Test:Twice', handler);
  EventBus.emit('Test:Twice', 'a');
  remove();
  remove();
  EventBus.emit('Test:Twice', 'b');
  expect(heard).toEqual(['a', 'a']);
});

test('changes to the subscriptions take effect from the next emit on', () => {
  const heard: string[] = [];
  const late = () => heard.push('late');
  const removed = () => heard.push('removed');
  const first = () => {
    heard.push('first');
    EventBus.unsubscribe('Test:Changing', removed);
    EventBus.unsubscribe('Test:Changing', late);
    EventBus.subscribe('Test:Changing', late);
  };
  EventBus.subscribe('Test:Changing', first);
  EventBus.subscribe('Test:Changing', removed);
  EventBus.emit('Test:Changing');
  expect(heard).toEqual(['first', 'removed']);
  EventBus.emit('Test:Changing');
  expect(heard).toEqual(['first', 'removed', 'first', 'late']);
});

test('a failing handler ends the emit, and the emitter hears of it', () => {
  const heard: string[] = [];
  EventBus.subscribe('Test:Value', () => heard.push('first'));
  const remove = EventBus.subscribe('Test:Value', () => {
    throw new Error('broken');
  });
  EventBus.subscribe('Test:Value', () => heard.push('third'));
  expect(() => EventBus.set('Test:Value', { amount: 5 })).toThrow('broken');
  expect(heard).toEqual(['first']);
  expect(EventBus.get('Test:Value')).toEqual({ amount: 5 });
  remove();
});

test('a kept value is the very object that was set', () => {
  const value = { amount: 1 };
  let heard: unknown;
  EventBus.subscribe('Test:Value', (payload) => (heard = payload));
  EventBus.set('Test:Value', value);
  expect(heard).toBe(value);
  expect(EventBus.get('Test:Value')).toBe(value);
  expect(EventBus.get('constructor' as Topic)).toBeUndefined();
});

test('emitAsync waits for all work and keeps the order of the handlers', async () => {
  EventBus.subscribe('Test:Slow', () => new Promise((done) => setTimeout(done, 10, 'slow')));
  EventBus.subscribe('Test:Slow', () => 'quick');
  expect(await EventBus.emitAsync('Test:Slow')).toEqual(['slow', 'quick']);
  // @ts-expect-error: undeclared topics don't compile.
  expect(await EventBus.emitAsync('Test:Nobody')).toEqual([]);
  EventBus.subscribe('Test:Plain', () => Promise.reject(new Error('no answer')));
  await expect(EventBus.emitAsync('Test:Plain')).rejects.toThrow('no answer');
});

test('a batch is split at blanks and commas and removed as one', () => {
  let count = 0;
  const remove = EventBus.batchSubscribe(' ,Test:One,, Test:Two ', () => count++);
  EventBus.emit('Test:One');
  EventBus.emit('Test:Two');
  EventBus.emit('' as 'Test:One');
  expect(count).toBe(2);
  // @ts-expect-error: one of them is misspelt.
  EventBus.batchSubscribe('Test:One Test:Tow', () => count++)();
  remove();
  EventBus.emit('Test:One');
  expect(count).toBe(2);
});
