import { expect, test } from 'vitest';
import { addEntry } from '#server/ledger/entries';
import { notRefused } from '#server/testing/refusals';
import { openTestApp } from '#server/testing/testApp';

const FUNDS = { GOALS: { Holiday: 1200 }, DEPOSITS: { Holiday: 50.1 }, COLOUR: { Holiday: '#A1B2C3' }, STATS: {}, TOTAL_DEPOSITS: 50.1 };
const PLAN = {
  '2025': {
    Groceries: { amount: 300, categories: ['Groceries'], onPreview: true },
    Fun: { amount: 80.5, categories: [], onPreview: false },
  },
  __display_periods: { Groceries: 'weekly', __all__: 'monthly' },
};

test('funds that don’t fit are refused', async () => {
  const user = openTestApp().addUser();
  await user.post('/insert/sinkingFund', { funds: FUNDS });
  const wrong = await notRefused(user, '/api/sinking-funds', [
    ['a negative deposit', '/insert/sinkingFund', { funds: { ...FUNDS, DEPOSITS: { Holiday: -1 } } }],
    ['two names that read the same', '/insert/sinkingFund', { funds: { ...FUNDS, GOALS: { Car: 1, 'car ': 1 } } }],
    ['a colour that is style', '/insert/sinkingFund', { funds: { ...FUNDS, COLOUR: { Holiday: 'red;x:url(y)' } } }],
    ['an unknown fund', '/insert/sinkingFund/edit', { originalName: 'Boat', name: 'Boat', target: 5, colour: '#000000' }],
    ['a fund without a target', '/insert/sinkingFund/edit', { originalName: 'Holiday', name: 'Holiday', target: 0, colour: '#000000' }],
  ]);
  expect(wrong).toEqual([]);
});

test('budgets that don’t fit are refused', async () => {
  const user = openTestApp().addUser();
  await user.post('/insert/budget', { budgets: PLAN });
  const wrong = await notRefused(user, '/api/budgets', [
    ['a budget of nothing', '/insert/budget', { budgets: { '2025': { Fun: { amount: 0, categories: [] } } } }],
    ['a year that is none', '/insert/budget', { budgets: { soon: {} } }],
    ['an unknown budget', '/insert/budget/edit', { year: 2025, originalName: 'toString', name: 'X', amount: 5 }],
    ['a budget name in use', '/insert/budget/edit', { year: 2025, originalName: 'Fun', name: 'groceries', amount: 5 }],
  ]);
  expect(wrong).toEqual([]);
});

test('a renamed fund keeps its place and money, and every change of it is on record', async () => {
  const user = openTestApp().addUser();
  await user.post('/insert/sinkingFund', { funds: FUNDS });
  await user.post('/insert/sinkingFund', {
    funds: { GOALS: { Holiday: 1200, Car: 900 }, DEPOSITS: { Holiday: 70.1, Car: 0 }, COLOUR: { Holiday: '#a1b2c3', Car: '#ffffff' } },
  });
  const edited = await user.post('/insert/sinkingFund/edit', { originalName: 'Holiday', name: 'Summer', target: 1500, colour: '#00FF00' });
  expect(edited.sinkingFunds).toMatchObject({ DEPOSITS: { Summer: 70.1, Car: 0 }, COLOUR: { Summer: '#00ff00' }, TOTAL_DEPOSITS: 70.1 });
  expect(Object.keys(edited.sinkingFunds.GOALS)).toEqual(['Summer', 'Car']);
  await user.post('/insert/sinkingFund', { funds: { GOALS: { Car: 900 }, DEPOSITS: { Car: 0 }, COLOUR: { Car: '#ffffff' } } });
  const { entries } = await user.get('/api/financial/activity?limit=4');
  expect(entries.map((entry: { title: string; amount: number }) => [entry.title, entry.amount])).toEqual([
    ['Deleted sinking fund: Summer', 70.1],
    ['Edited sinking fund: Summer', 1500],
    ['Added sinking fund: Car', null],
    ['Funded sinking fund: Holiday', 20],
  ]);
});

test('funds come in the order in which they were made, whatever their names', async () => {
  const user = openTestApp().addUser();
  const funds = (...names: string[]) => {
    const all = <Value>(value: Value) => Object.fromEntries(names.map((name) => [name, value]));
    return { funds: { GOALS: all(100), DEPOSITS: all(0), COLOUR: all('#ffffff') } };
  };
  await user.post('/insert/sinkingFund', funds('Holiday'));
  await user.post('/insert/sinkingFund', funds('Holiday', '2027'));
  expect((await user.get('/api/sinking-funds')).sinkingFunds.NAMES).toEqual(['Holiday', '2027']);
});

test('editing a budget in a new year starts from the latest plan before it', async () => {
  const user = openTestApp({ now: () => new Date(2026, 5, 15) }).addUser();
  await user.post('/insert/budget', { budgets: PLAN });
  const { budgets } = await user.post('/insert/budget/edit', { year: 2026, originalName: 'Groceries', name: 'Food', amount: 350 });
  expect(budgets).toEqual({
    '2025': PLAN['2025'],
    '2026': { Food: { amount: 350, categories: ['Groceries'], onPreview: true }, Fun: PLAN['2025'].Fun },
    __display_periods: { Food: 'weekly', __all__: 'monthly' },
  });
  expect(Object.keys(budgets['2026'])).toEqual(['Food', 'Fun']);
});

test('a subscription that was cancelled isn’t expected any more, also not as a habit', async () => {
  let now = new Date(2026, 3, 2);
  const app = openTestApp({ now: () => now });
  let user = app.addUser();
  const pay = (day: number, name: string) =>
    addEntry(app.context.store, user.id, { ledger: 'Spending', day, pence: 3000, name, category: 'Home' });
  const [, , gym] = [20260105, 20260205, 20260305].map((day) => [pay(day, 'Gas'), pay(day, 'Gym')][1]);
  await user.post('/insert/budget', { budgets: { '2026': { Home: { amount: 100, categories: ['Home'], onPreview: true } } } });
  const expected = async (): Promise<number> =>
    (await user.get('/insights')).processed.previewBurnInsights.Home.monthly.chart.forecast.at(-1);
  expect(await expected()).toBe(60);
  await user.post('/api/budgets/subscription-tracking', { action: 'cancel', transactionId: gym, ledger: 'Spending' });
  expect(await expected()).toBe(30);
  pay(20260405, 'Gas');
  now = new Date(2026, 4, 2);
  user = app.signIn('ada');
  expect(await expected()).toBe(30);
});
