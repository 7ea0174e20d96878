import { expect, test } from 'vitest';
import { notRefused } from '#server/testing/refusals';
import { openTestApp } from '#server/testing/testApp';

test('settings merge switch by switch, and new buckets make the new list of categories', async () => {
  const user = openTestApp().addUser();
  const save = (part: object) => user.post('/insert/config', { feature_flag: part });
  await save({ notifications: { reviewPromptDismissed: true, newTransactions: true }, interface: { Loans: true, Budgets: true } });
  await save({ notifications: { newTransactions: false }, interface: { Loans: false }, region: 'United Kingdom' });
  await save({
    spendingBuckets: { fixed: ['Rent', 'Subscription'], flexible: [' Food ', 'food', 'Pets'], irregular: [] },
    catIncome: ['Salary'],
  });
  await save({ spendingBuckets: { fixed: ['Rent', 'Subscription'], flexible: ['Food'], irregular: ['Gifts'] } });
  expect((await user.get('/api/config')).config).toEqual({
    region: 'United Kingdom',
    interface: { Loans: false, Budgets: true },
    notifications: { reviewPromptDismissed: true, newTransactions: false },
    spendingBuckets: { fixed: ['Rent', 'Subscription'], flexible: ['Food'], irregular: ['Gifts'] },
    catSpending: ['Food', 'Gifts', 'Rent', 'Subscription'],
    catIncome: ['Salary'],
  });
});

test('a device that was left open saves its own changes, not the old settings around them', async () => {
  const user = openTestApp().addUser();
  const save = (part: object, before?: object) => user.post('/insert/config', { feature_flag: part, before });
  const buckets = (flexible: string[], fixed: string[]) => ({ spendingBuckets: { flexible, fixed, irregular: [] } });
  const first = {
    region: 'Ireland',
    interface: { Loans: true, Budgets: true },
    catIncome: ['Salary'],
    ...buckets(['Food', 'Fun', 'Pets'], ['Subscription']),
  };
  await save(first);
  // Another device adds, removes and moves.
  await save({
    region: 'France',
    interface: { Loans: false },
    catIncome: ['Salary', 'Rent'],
    ...buckets(['Food', 'Gifts'], ['Subscription', 'Pets']),
  });
  await save(
    { ...first, interface: { Loans: true, Budgets: false }, ...buckets(['Books', 'Food', 'Fun', 'Pets'], ['Subscription']) },
    first,
  );
  expect((await user.get('/api/config')).config).toMatchObject({
    region: 'France',
    interface: { Loans: false, Budgets: false },
    catIncome: ['Salary', 'Rent'],
    ...buckets(['Books', 'Food', 'Gifts'], ['Subscription', 'Pets']),
  });
});

test('a group of entries that others added to keeps what they added', async () => {
  const user = openTestApp().addUser();
  const save = (part: object, before?: object) => user.post('/insert/config', { feature_flag: part, before });
  await save({ panels: { ledger: 1 } });
  await save({ panels: { ledger: 1, loans: 2 } }, { panels: { ledger: 1 } });
  await save({ panels: { ledger: 3 } }, { panels: { ledger: 1 } });
  expect((await user.get('/api/config')).config.panels).toEqual({ ledger: 3, loans: 2 });
});

test('refuses settings that don’t fit', async () => {
  const wrong = await notRefused(openTestApp().addUser(), '/api/config', [
    ['an unknown region', '/insert/config', { feature_flag: { region: 'Atlantis' } }],
    ['a name from the prototype as region', '/insert/config', { feature_flag: { region: 'constructor' } }],
    ['the reserved category', '/insert/config', { feature_flag: { catIncome: ['Salary', 'Baseline '] } }],
    ['a switch that is no switch', '/insert/config', { feature_flag: { interface: { Loans: 'yes' } } }],
    ['an unknown appearance', '/insert/config', { feature_flag: { deskAppearance: 'pink' } }],
    ['no settings at all', '/insert/config', {}],
  ]);
  expect(wrong).toEqual([]);
});
