import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { BrokerageActivityItem } from '#domain/brokerages';
import { openTestApp } from '#server/testing/testApp';
import { addEntry } from '#server/ledger/entries';
import { addAccount, noteGain } from './portfolio';

/** A user whose brokerage account holds £100.00 of cash, all paid in. */
function openUser() {
  const { context, addUser } = openTestApp();
  const { store } = context;
  const user = addUser();
  const account = { id: 'isa', label: 'Vantage ISA', currency: 'GBP', holdings: [] };
  addAccount(store, user.id, { ...account, cashPence: 10_000, appliedPence: 10_000 });
  return {
    store,
    user,
    /** Something happens at the brokerage, which counts it at once. */
    happen(type: string, pence: number, more: { currency?: string; day?: number } = {}): string {
      const id = randomUUID();
      const said = { id, type, pence, day: more.day ?? 20260510, currency: more.currency ?? 'GBP', userId: user.id };
      store
        .prepare(
          `INSERT INTO brokerage_activities (id, user_id, account_id, source_id, type, day, pence, currency, symbol, state)
           VALUES (@id, @userId, 'isa', @id, @type, @day, @pence, @currency, 'VWRL', 'open')`,
        )
        .run(said);
      store.prepare('UPDATE brokerage_accounts SET cash_pence = cash_pence + ?').run(pence);
      return id;
    },
    read: async (): Promise<BrokerageActivityItem[]> => (await user.get('/api/snaptrade/activity')).activities,
    figures: async () => {
      const { disposable, breakdown } = await user.get('/api/financial/summary');
      return [disposable, breakdown.assets];
    },
  };
}

test('what is earned at a brokerage becomes income there, and moves nothing else', async () => {
  const { user, happen, read, figures } = openUser();
  happen('dividend', 1_250);
  happen('fee', -250);
  const before = await figures();
  const [one, two] = await read();
  for (const { id, fingerprint, kind, category, amount } of [one, two])
    expect(await user.post(`/api/snaptrade/activity/${id}/review`, { fingerprint, kind, category, amount })).toMatchObject({
      success: true,
    });
  expect(await figures()).toEqual(before);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  expect(transaction.map(({ ledger, amount, category }: Record<string, unknown>) => [ledger, amount, category]).sort()).toEqual([
    ['Income', 12.5, 'Dividends'],
    ['Spending', 2.5, 'Brokerage fees'],
  ]);
  expect(await user.get('/api/snaptrade/activity')).toMatchObject({ activities: [], total: 0, reviewKey: '', nextCursor: null });
});

test('what was a gain last month and is income now leaves last month’s net worth as it was', async () => {
  const { store, user, happen, read } = openUser();
  addEntry(store, user.id, { ledger: 'Income', day: 20260401, pence: 100_000, name: 'baseline', category: 'baseline' });
  happen('dividend', 10_000);
  noteGain(store, user.id, 20260531, 10_000);
  const change = async () => (await user.get('/api/financial/summary')).netWorthDelta;
  expect(await change()).toBe(0);
  const [{ id, fingerprint, kind, category, amount }] = await read();
  await user.post(`/api/snaptrade/activity/${id}/review`, { fingerprint, kind, category, amount });
  expect(await change()).toBe(0);
});

test('an activity takes only what fits it', async () => {
  const { user, happen, read } = openUser();
  happen('dividend', 900, { currency: 'USD', day: 20260512 });
  happen('correction', -300, { day: 20260511 });
  const [abroad, correction] = await read();
  expect(abroad).toMatchObject({ amount: '7.08', currency: 'GBP', reportedValue: { amount: '9.00', currency: 'USD' } });
  expect(correction).toMatchObject({ amount: '-3.00', isReconciliation: true, category: 'Brokerage reconciliation' });
  const review = (item: BrokerageActivityItem, said: object) =>
    user.post(`/api/snaptrade/activity/${item.id}/review`, {
      fingerprint: item.fingerprint,
      kind: 'income',
      category: 'Dividends',
      ...said,
    });
  for (const [item, said, message] of [
    [abroad, { amount: '7,10' }, 'Enter the amount as a number with up to two decimals.'],
    [abroad, { amount: '-7.10' }, 'Enter income as a positive amount.'],
    [abroad, { amount: '7.10', category: ' ' }, 'Enter the category.'],
    [abroad, { amount: '7.10', fingerprint: 'old' }, 'This activity has changed. Refresh, and check it again.'],
    [correction, { amount: '-2.00', kind: 'expense' }, 'The amount of a correction can’t be changed. Refresh, and check it again.'],
  ] as const)
    expect(await review(item, said)).toMatchObject({ success: false, message });
  expect(await review(abroad, { amount: '7.10' })).toMatchObject({ success: true });
  expect(await review(correction, { amount: '-3.00', kind: 'transfer' })).toMatchObject({ success: true });
  expect(await read()).toEqual([]);
});
