import { expect, onTestFinished, test, vi } from 'vitest';
import { toPence } from '#domain/money';
import type { BankRecord } from '#server/bankPayments/bankRecord';
import { findRule, saveRule } from '#server/bankPayments/payeeRules';
import { openTestApp, type TestReply } from '#server/testing/testApp';
import { fundMovements } from './sinkingFunds';

type Funds = Record<'GOALS' | 'DEPOSITS', Record<string, number>> & { COLOUR: Record<string, string> };

/** The same course at every run. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (state * 48271) % 2147483647;
    return state % sides;
  };
}

test('a thousand movements from two devices neither make money nor lose any', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const roll = dice(7);
  const income = { amount: 2500.37, category: 'Salary', date: '01/05/2026', name: 'Pay', region: 'United Kingdom', year: 2026 };
  expect(await user.post('/insert/income', income)).toMatchObject({ success: true });
  const read = async (): Promise<Funds> => {
    const { STATS: _stats, TOTAL_DEPOSITS: _total, ...funds } = (await user.get('/api/sinking-funds')).sinkingFunds;
    return funds;
  };
  // Each knows the funds as it read or sent them last, however old that is.
  const devices = [await read(), await read()];
  /** What the accepted movements add up to. */
  let held = 0;
  let refusals = 0;

  for (let step = 0; step < 1000; step += 1) {
    const device = roll(2);
    const before = devices[device];
    const funds = structuredClone(before);
    const name = `Fund ${roll(5)}`;
    const stored = await read();
    let change = 0;
    let reply: TestReply;
    if (roll(20) === 0 && name in before.GOALS) {
      const edit = { originalName: name, name: `Fund ${roll(5)}`, target: 900, colour: '#a1b2c3' };
      reply = await user.post('/insert/sinkingFund/edit', edit);
      if (reply.success) funds.GOALS = {};
    } else {
      if (!(name in funds.GOALS)) {
        [funds.GOALS[name], funds.DEPOSITS[name], funds.COLOUR[name]] = [900, 0, '#a1b2c3'];
      } else if (roll(12) === 0) {
        for (const part of [funds.GOALS, funds.DEPOSITS, funds.COLOUR]) delete part[name];
        change = -toPence(stored.DEPOSITS[name] ?? 0);
      } else {
        change = roll(20001) - 10000;
        funds.DEPOSITS[name] = (toPence(funds.DEPOSITS[name]) + change) / 100;
      }
      reply = await user.post('/insert/sinkingFund', { funds, before });
    }
    if (reply.success) held += change;
    else refusals += 1;
    // Now and then a device hears of the other one, and always after a refusal or an edit.
    devices[device] = !reply.success || Object.keys(funds.GOALS).length === 0 || roll(4) === 0 ? await read() : funds;

    const { sinkingFunds } = await user.get('/api/sinking-funds');
    const { disposable } = await user.get('/api/financial/summary');
    expect([step, toPence(sinkingFunds.TOTAL_DEPOSITS), toPence(disposable)]).toEqual([step, held, 250037 - held]);
  }
  expect(refusals).toBeGreaterThan(20);
  expect(refusals).toBeLessThan(700);
});

test('a fund keeps its filters and its rules under a new name', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const { store } = app.context;
  const funds = { GOALS: { Car: 900, Trip: 50 }, DEPOSITS: {}, COLOUR: { Car: '#a1b2c3', Trip: '#a1b2c3' } };
  await user.post('/insert/sinkingFund', { funds });
  const filters = (name: string) => ({
    date: { months: [0], years: [1] },
    filters: { groups: { sinkingFunds: [`sinkingFund::${name}`, 'sinkingFund::Trip'] }, matchMode: 'any' },
    search: { fields: ['all'], query: 'Car' },
  });
  const saved = await user.post('/api/transaction/filter-presets', { name: 'Car', filters: filters('Car') });
  const record = { accountId: 'a', payeeKey: 'garage', counterparty: 'Garage', amount: -5000 } as BankRecord;
  const choices = { ledger: 'Spending', merchant: 'Garage', category: 'Car', region: 'France', sinkingFund: 'Car' } as const;
  saveRule(store, user.id, record, 'import', { choices });

  const edit = { originalName: 'Car', name: 'Boat', target: 900, colour: '#a1b2c3' };
  const reply = await user.post('/insert/sinkingFund/edit', edit);
  expect(reply.resourceVersions.filterPresets).toBe(saved.resourceVersions.filterPresets! + 1);
  expect((await user.get('/api/transaction/filter-presets')).presets).toMatchObject([{ name: 'Car', filters: filters('Boat') }]);
  expect(findRule(store, user.id, record)?.choices).toEqual({ ...choices, sinkingFund: 'Boat' });
});

test('what was put into a fund stays on its day when one travels', async () => {
  vi.stubEnv('TZ', 'Europe/London');
  onTestFinished(() => void vi.unstubAllEnvs());
  const app = openTestApp({ now: () => new Date('2026-01-31T20:00:00Z') });
  const user = app.addUser();
  await user.post('/insert/sinkingFund', { funds: { GOALS: { Car: 900 }, DEPOSITS: {}, COLOUR: { Car: '#a1b2c3' } } });
  await user.post('/insert/sinkingFund', { funds: { GOALS: { Car: 900 }, DEPOSITS: { Car: 50 }, COLOUR: { Car: '#a1b2c3' } } });
  vi.stubEnv('TZ', 'Asia/Tokyo');
  expect(fundMovements(app.context.store, user.id)).toEqual([{ day: 20260131, pence: 5000 }]);
});
