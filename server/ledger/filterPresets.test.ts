import { expect, test } from 'vitest';
import { notRefused } from '#server/testing/refusals';
import { openTestApp } from '#server/testing/testApp';

const FILTERS = {
  date: { months: [0], years: [1] },
  filters: { groups: { spending: ['Spending::Groceries'], cards: [] }, matchMode: 'any' },
  search: { fields: ['all'], query: '' },
};

test('presets belong to their user', async () => {
  const app = openTestApp();
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  const { preset } = await ada.post('/api/transaction/filter-presets', { name: 'Food', filters: FILTERS });
  expect(preset).toMatchObject({ name: 'Food', filters: FILTERS });
  expect(await bob.post('/api/transaction/filter-presets', { id: preset.id, name: 'Mine', filters: FILTERS })).toMatchObject({
    success: false,
  });
  expect(await bob.post('/delete/transaction/filter-preset', { id: preset.id })).toMatchObject({ success: false });
  expect(await ada.post('/api/transaction/filter-presets', { id: String(preset.id), name: 'Meals', filters: FILTERS })).toMatchObject({
    presets: [{ id: preset.id, name: 'Meals' }],
  });
  expect((await ada.post('/delete/transaction/filter-preset', { id: preset.id })).presets).toEqual([]);
});

test('a new preset that is sent again is still the same one', async () => {
  const app = openTestApp();
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  const save = (user: typeof ada, name: string, key?: string) =>
    user.post('/api/transaction/filter-presets', { name, key, filters: FILTERS });
  for (const [name, key] of [['Food', 'a'], ['Meals', 'a'], ['Meals', 'b'], ['Meals'], ['Meals']]) await save(ada, name, key);
  await save(bob, 'Food', 'a');
  const { presets } = await ada.get('/api/transaction/filter-presets');
  expect(presets.map(({ name }: { name: string }) => name)).toEqual(['Meals', 'Meals', 'Meals', 'Meals']);
});

test('refuses a preset without a name or of something else', async () => {
  const wrong = await notRefused(openTestApp().addUser(), '/api/transaction/filter-presets', [
    ['a preset without a name', '/api/transaction/filter-presets', { name: ' ', filters: FILTERS }],
    ['a preset of something else', '/api/transaction/filter-presets', { name: 'X', filters: { a: 1 } }],
    ['an unknown preset', '/delete/transaction/filter-preset', { id: '7' }],
  ]);
  expect(wrong).toEqual([]);
});
