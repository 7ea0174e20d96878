import { afterEach, beforeEach, expect, test } from 'vitest';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { moveFundDeposit } from '#core/state/knownLists';
import { loadResource } from '#core/state/resources';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { Pence } from '#domain/money';

const service = new LumetoService();
const fundSet = (car: number) => ({ GOALS: { Car: 900 }, DEPOSITS: { Car: car }, COLOUR: { Car: '#a1b2c3' }, STATS: {} });
let sent: { funds: { DEPOSITS: object }; before: { DEPOSITS: object } }[] = [];
let stored = 50;

/** Answers when asked to, in any order. */
let answers: (() => void)[] = [];

beforeEach(async () => {
  localStorage.clear();
  [sent, answers, stored] = [[], [], 50];
  answerRequests(async (path, { body }) => {
    if (path === '/insert/sinkingFund') sent.push(JSON.parse(body!));
    const reply = { body: { success: true, sinkingFunds: fundSet(stored) } };
    await new Promise<void>((resolve) => answers.push(resolve));
    return reply;
  });
  const loaded = loadResource(service, 'sinkingFunds', {});
  await expect.poll(() => answers.length).toBe(1);
  answers.pop()!();
  await loaded;
});

afterEach(removeHost);

function putAside(amount: number) {
  FinancialState.SINKING_FUND.DEPOSITS.Car += amount;
  return service.insert({ funds: FinancialState.SINKING_FUND }, 'sinkingFund');
}

test('a payment out of a fund is not taken out again by the next save', async () => {
  moveFundDeposit('Car', -2010 as Pence);
  const saved = putAside(5);
  await expect.poll(() => sent).toMatchObject([{ before: { DEPOSITS: { Car: 29.9 } }, funds: { DEPOSITS: { Car: 34.9 } } }]);
  answers.pop()!();
  expect(await saved).toMatchObject({ success: true });
});

test('saves leave one by one as they were made, and a list read meanwhile waits for the last of them', async () => {
  localStorage.clear();
  const read = loadResource(service, 'sinkingFunds', {});
  await expect.poll(() => answers.length).toBe(1);
  const saves = [putAside(5), putAside(7)];
  answers[0]();
  await expect.poll(() => answers.length).toBe(2);
  expect(FinancialState.SINKING_FUND.DEPOSITS.Car).toBe(62);
  answers[1]();
  await expect.poll(() => answers.length).toBe(3);
  expect(sent.map(({ before, funds }) => [before.DEPOSITS, funds.DEPOSITS])).toEqual([
    [{ Car: 50 }, { Car: 55 }],
    [{ Car: 55 }, { Car: 62 }],
  ]);
  stored = 70;
  answers[2]();
  await Promise.all(saves);
  localStorage.clear();
  await expect.poll(() => answers.length).toBe(4);
  answers[3]();
  await read;
  expect(FinancialState.SINKING_FUND.DEPOSITS).toEqual({ Car: 70 });
});
