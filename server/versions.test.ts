import { expect, test } from 'vitest';
import { openTestApp } from '#server/testApp';

/**
 * Clients answer reads from their cache while the versions that sign them stand
 * still: a write that forgets one brings the old data back on screen.
 */
const WRITES: [path: string, body: object, raised: string[]][] = [
  ['/insert/config', { feature_flag: { region: 'United Kingdom' } }, ['config']],
  ['/insert/card', { cards: { DEBIT: ['Monzo'], CREDIT: ['Amex'] } }, ['cards']],
  ['/insert/budget', { budgets: { '2025': { Food: { amount: 5, categories: [], onPreview: true } } } }, ['budgets']],
  ['/insert/budget/edit', { year: 2025, originalName: 'Food', name: 'Food', amount: 6 }, ['budgets']],
  ['/insert/sinkingFund', { funds: { GOALS: { Car: 9 }, DEPOSITS: { Car: 5 }, COLOUR: { Car: '#ffffff' } } }, ['sinkingFunds']],
  ['/insert/sinkingFund/edit', { originalName: 'Car', name: 'Van', target: 9, colour: '#ffffff' }, ['sinkingFunds', 'transactions']],
];

test('every write raises, returns and keeps the versions of what it changes', async () => {
  const user = openTestApp().addUser();
  let versions = (await user.get('/account')).resourceVersions;
  for (const [path, body, raised] of WRITES) {
    const reply = await user.post(path, body);
    expect(reply, path).toMatchObject({ success: true });
    const expected = Object.fromEntries(raised.map((name) => [name, (versions[name as keyof typeof versions] ?? 0) + 1]));
    expect(reply.resourceVersions, path).toEqual(expected);
    versions = { ...versions, ...expected };
    expect((await user.get('/account')).resourceVersions, path).toEqual(versions);
  }
});
