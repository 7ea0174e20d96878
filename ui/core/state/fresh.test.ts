/*
 * Checks how reads and changes of the same resources wait for each other. Reads and changes both
 * send through `ask`, which parks each request in `asked` in the order sent, so a test decides
 * when and how each one is answered. Fake timers drive the task that ends a change and the time
 * limit on its answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ResourceName } from '#domain/resources';
import { isChanging, readFresh, sendChange } from './fresh';

interface Question {
  answer: (value: string) => void;
  fail: (reason: Error) => void;
}

let asked: Question[];
const ask = () => new Promise<string>((answer, fail) => asked.push({ answer, fail }));
const passTime = (milliseconds = 1) => vi.advanceTimersByTimeAsync(milliseconds);

/** What has come out of a read so far. */
function read(...resources: ResourceName[]): { answer?: string } {
  // Stays without an `answer` for as long as the read holds its result back.
  const outcome: { answer?: string } = {};
  void readFresh(resources, ask).then((answer) => (outcome.answer = answer));
  return outcome;
}

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
});
afterEach(async () => {
  // Changes and reads are kept at module level. Running the clock well past the 15-second limit,
  // before real timers return, ends any change still open, which would otherwise block the next
  // test.
  await passTime(60_000);
  vi.useRealTimers();
});

test('an answer that a change overlapped is asked for again once all changes are through', async () => {
  const summary = read('transactions', 'cards');
  const first = sendChange(['transactions'], ask);
  const second = sendChange(['cards'], ask);
  // Number 0 is the read, 1 and 2 are the changes: each asks as soon as it is called.
  asked[0].answer('from before');
  await passTime();
  asked[1].answer('saved');
  expect(await first).toBe('saved');
  await passTime();
  // The change of cards is still open and the read names cards too, so there is no fourth request
  // yet.
  expect([summary.answer, asked.length]).toEqual([undefined, 3]);

  asked[2].answer('saved');
  await second;
  await passTime();
  expect(asked).toHaveLength(4);
  asked[3].answer('from after');
  await passTime();
  expect(summary.answer).toBe('from after');
});

test('a change that began and ended between question and answer counts too, and one of other resources never', async () => {
  const ledger = read('transactions');
  const funds = read('sinkingFunds');
  const change = sendChange(['transactions'], ask);
  asked[2].answer('saved');
  await change;
  await passTime();
  // No change is open any more when this arrives; it is refused because the change marked the read
  // as overtaken when it began.
  asked[0].answer('too old');
  asked[1].answer('funds');
  await passTime();
  expect([ledger.answer, funds.answer]).toEqual([undefined, 'funds']);
  asked[3].answer('new');
  await passTime();
  expect(ledger.answer).toBe('new');
});

test('nothing is read before the sender has dealt with the answer', async () => {
  const steps: string[] = [];
  const change = sendChange(['transactions'], async () => 'refused').then(async (reply) => {
    // An extra turn of the microtask queue stands for a sender that still has work to do. The
    // change is only ended by a timer, so such turns come before the read.
    await Promise.resolve();
    steps.push(reply);
  });
  const ledger = readFresh(['transactions'], async () => steps.push('read'));
  await passTime();
  await Promise.all([change, ledger]);
  expect(steps).toEqual(['refused', 'read']);
});

test('a failed change lets reads go on, and a failed read rejects', async () => {
  const change = sendChange(['loans'], ask);
  // The expectation is attached before the failure, so that the rejection never goes unhandled.
  const failure = expect(change).rejects.toThrow('lost');
  const reading = expect(readFresh(['loans'], ask)).rejects.toThrow('no answer');
  asked[0].fail(new Error('lost'));
  await failure;
  await passTime();
  asked[1].fail(new Error('no answer'));
  await reading;
  expect(isChanging(['loans'])).toBe(false);
});

test('a change without an answer counts no longer than a request may take', async () => {
  const change = sendChange(['transactions'], ask);
  const silence = expect(change).rejects.toThrow('The server did not answer in time.');
  const ledger = read('transactions');
  // One second short of the limit the change still blocks, and the only request sent is its own.
  await passTime(14_000);
  expect([asked.length, isChanging(['transactions'])]).toEqual([1, true]);
  await passTime(1000);
  await silence;
  await passTime();
  expect(isChanging(['transactions'])).toBe(false);
  // Number 0, the change, is never answered; 1 is the read, first asked when the limit had passed.
  asked[1].answer('as it stands');
  await passTime();
  expect(ledger.answer).toBe('as it stands');
});
