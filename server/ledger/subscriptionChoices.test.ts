import { expect, test } from 'vitest';
import { openTestApp, type TestReply } from '#server/testing/testApp';
import { writeCards } from './cards';
import { addEntry } from './entries';

test('each of a merchant’s contracts is cancelled, tracked again or removed by itself', async () => {
  const app = openTestApp({ now: () => new Date(2026, 2, 28) });
  const user = app.addUser();
  writeCards(app.context.store, user.id, { CREDIT: [], DEBIT: ['Current'] });
  const pay = async (date: string, amount: number): Promise<number> => {
    const entry = { amount, name: 'Orchard', category: 'Subscription', date, card: 'Current', region: '', isDpa: '0', description: '' };
    return (await user.post('/insert/spending', entry)).rowId;
  };
  const last = new Map<number, number>();
  for (const month of ['01', '02', '03'])
    for (const [date, amount] of [
      [5, 2.99],
      [12, 8.99],
      [24, 10.99],
    ])
      last.set(amount, await pay(`${String(date).padStart(2, '0')}/${month}/2026`, amount));

  const decide = async (action: string, amount: number): Promise<unknown> => {
    const { subscriptionTracking } = await user.post('/api/budgets/subscription-tracking', {
      action,
      transactionId: last.get(amount),
      ledger: 'Spending',
    });
    return Object.fromEntries(subscriptionTracking.items.map(({ lastAmount, state }: TestReply) => [lastAmount, state]));
  };
  expect(await decide('cancel', 10.99)).toEqual({ 2.99: 'tracked', 8.99: 'tracked', 10.99: 'cancelled' });
  expect(await decide('cancel', 8.99)).toEqual({ 2.99: 'tracked', 8.99: 'cancelled', 10.99: 'cancelled' });
  expect(await decide('track', 10.99)).toEqual({ 2.99: 'tracked', 8.99: 'cancelled', 10.99: 'tracked' });
  expect(await decide('remove', 2.99)).toEqual({ 8.99: 'cancelled', 10.99: 'tracked' });

  // Somebody else pays there, too.
  addEntry(app.context.store, app.addUser('grace').id, { ledger: 'Spending', day: 20260305, pence: 299, name: 'Orchard' });
  for (const { id } of (await user.get('/api/transactions/bootstrap')).transaction)
    await user.post('/insert/edit', { id, tag: 'Spending', updates: { name: 'Grove' } });
  expect(await decide('track', 10.99), 'under its new name').toEqual({ 8.99: 'cancelled', 10.99: 'tracked' });
});

test.each([
  ['on one day', ['05', '05']],
  ['within days', ['05', '08']],
])('of two contracts that cost the same %s, the one that was cancelled is, and the other raises no alarm', async (_when, dates) => {
  let now = new Date(2026, 2, 28);
  const app = openTestApp({ now: () => now });
  const user = app.addUser();
  writeCards(app.context.store, user.id, { CREDIT: [], DEBIT: ['Current'] });
  const pay = async (date: string): Promise<number> => {
    const entry = { amount: 10, name: 'Orchard', category: 'Phone', date, card: 'Current', region: '', isDpa: '0', description: '' };
    return (await user.post('/insert/spending', entry)).rowId;
  };
  const rows: number[] = [];
  for (const month of ['01', '02', '03']) for (const date of dates) rows.push(await pay(`${date}/${month}/2026`));
  const cancel = async ([hers, his]: number[]): Promise<string[]> => {
    const decision = { action: 'cancel', transactionId: his, ledger: 'Spending' };
    const { subscriptionTracking } = await user.post('/api/budgets/subscription-tracking', decision);
    return [hers, his].map((id) => subscriptionTracking.transactionFlags[id].state);
  };
  expect(await cancel(rows.slice(-2))).toEqual(['tracked', 'cancelled']);

  rows.push(await pay('05/04/2026'));
  now = new Date(2026, 3, 6);
  const { items } = (await user.get('/api/budgets/subscription-insights?activeTab=active')).subscriptionTracking;
  expect(items.map(({ state, monthlyAmount }: TestReply) => [state, monthlyAmount])).toEqual([
    ['tracked', 10],
    ['cancelled', 10],
  ]);

  rows.push(await pay(`${dates[1]}/04/2026`));
  now = new Date(2026, 3, 9);
  expect(await cancel(rows.slice(-2)), 'charged once more, and cancelled again').toEqual(['tracked', 'cancelled']);
});
