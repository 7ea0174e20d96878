import { expect, test } from 'vitest';
import { openTestApp, type TestUser } from '#server/testing/testApp';

type Deposits = Record<string, number>;

function fundSet(deposits: Deposits) {
  const byName = <Value>(value: Value) => Object.fromEntries(Object.keys(deposits).map((name) => [name, value]));
  return { GOALS: byName(900), DEPOSITS: deposits, COLOUR: byName('#a1b2c3') };
}

function openFunds() {
  const user = openTestApp().addUser();
  const save = (sent: Deposits, before?: Deposits) =>
    user.post('/insert/sinkingFund', { funds: fundSet(sent), ...(before && { before: fundSet(before) }) });
  const deposits = async () => (await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS;
  return { save, deposits };
}

test.each([[[0, 1, 2]], [[1, 0, 2]], [[1, 2, 0]]])('three quick changes of funds arrive in the order %j', async (order) => {
  const { save, deposits } = openFunds();
  const states: Deposits[] = [{ Car: 10 }, { Car: 30.1 }, { Car: 30.1, Trip: 0 }, { Car: 30.1, Trip: 5 }];
  await save(states[0]);
  for (const step of order) expect(await save(states[step + 1], states[step])).toMatchObject({ success: true });
  expect(await deposits()).toEqual(states[3]);
});

test('what two devices put aside adds up, and neither takes more than there is', async () => {
  const { save, deposits } = openFunds();
  const old = { Car: 50, Trip: 10 };
  await save(old);
  await save({ Car: 70, Trip: 10 }, old);
  await save({ Car: 55, Boat: 0, Trip: 10 }, old);
  expect(await deposits()).toEqual({ Car: 75, Trip: 10, Boat: 0 });
  await save({ Car: 5, Trip: 10 }, old);
  const refused = await save({ Car: 10, Trip: 10 }, old);
  expect(refused).toMatchObject({ success: false, message: expect.stringContaining('Car does not hold that much any more') });
  expect(await deposits()).toEqual({ Car: 30, Trip: 10, Boat: 0 });
  // A deleted fund gives back all that it holds by then.
  await save({ Trip: 10 }, old);
  expect(await deposits()).toEqual({ Trip: 10, Boat: 0 });
});

test('names that read the same are refused also when two devices chose them', async () => {
  const { save, deposits } = openFunds();
  await save({ Car: 0 }, {});
  expect(await save({ car: 0 }, {})).toMatchObject({ success: false, message: 'A sinking fund with this name already exists.' });
  expect(await deposits()).toEqual({ Car: 0 });
});

async function saveFrom(user: TestUser, path: string, field: string, before: object, sent: object): Promise<void> {
  expect(await user.post(path, { [field]: sent, before })).toMatchObject({ success: true });
}

const budget = (amount: number) => ({ amount, categories: ['Food'], onPreview: true });

test('budgets changed at once are all kept, and a year that was only looked at is not saved', async () => {
  const user = openTestApp({ now: () => new Date(2025, 11, 30) }).addUser();
  const old = { 2025: { Food: budget(300), Fun: budget(80) }, __display_periods: { Food: 'weekly' } };
  await user.post('/insert/budget', { budgets: old });
  // The page copies the latest plan as soon as it shows another year.
  const copied = { ...old, 2026: old[2025] };
  await saveFrom(user, '/insert/budget', 'budgets', old, { ...copied, 2025: { ...old[2025], Fun: budget(90) } });
  await saveFrom(user, '/insert/budget', 'budgets', copied, { ...copied, __display_periods: { Food: 'weekly', Fun: 'daily' } });
  expect((await user.get('/api/budgets')).budgets).toEqual({
    2025: { Food: budget(300), Fun: budget(90) },
    __display_periods: { Food: 'weekly', Fun: 'daily' },
  });
  await saveFrom(user, '/insert/budget', 'budgets', copied, { ...copied, 2026: { ...old[2025], Pets: budget(20) } });
  expect((await user.get('/api/budgets')).budgets[2026]).toEqual({ Food: budget(300), Fun: budget(90), Pets: budget(20) });
});

test('the running year keeps the budgets that it began with when those of last year are changed', async () => {
  const user = openTestApp({ now: () => new Date(2026, 0, 3) }).addUser();
  const old = { 2025: { Food: budget(300), Fun: budget(80) } };
  await user.post('/insert/budget', { budgets: old });
  await saveFrom(user, '/insert/budget', 'budgets', old, { 2025: { Food: budget(300) } });
  const { budgets } = await user.post('/insert/budget/edit', { year: 2025, originalName: 'Food', name: 'Meals', amount: 350 });
  expect(budgets).toEqual({ 2025: { Meals: budget(350) }, 2026: old[2025] });
});

const groceries = { 2026: { Groceries: budget(300), Fun: budget(80) } };
const holiday = fundSet({ Holiday: 100, Car: 0 });

test.each<[string, string, object, string, object]>([
  [
    'a budget',
    '/insert/budget',
    { budgets: groceries },
    '/insert/budget/edit',
    { year: 2026, originalName: 'Groceries', name: 'Küche Épicerie', amount: 300, before: groceries },
  ],
  [
    'a sinking fund',
    '/insert/sinkingFund',
    { funds: holiday },
    '/insert/sinkingFund/edit',
    { originalName: 'Holiday', name: 'Summer', target: 900, colour: '#a1b2c3', before: holiday },
  ],
])(
  '%s that was renamed takes no change made under its old name, and keeps what was set meanwhile',
  async (_, savePath, first, editPath, rename) => {
    const user = openTestApp({ now: () => new Date(2026, 5, 3) }).addUser();
    const read = async () => [(await user.get('/api/budgets')).budgets, (await user.get('/api/sinking-funds')).sinkingFunds.GOALS];
    const [[field, before]] = Object.entries(first) as [string, typeof groceries][];
    await user.post(savePath, first);
    const sent = JSON.parse(JSON.stringify(before).replace('300', '400').replace('900', '950'));
    expect(await user.post(savePath, { [field]: sent, before })).toMatchObject({ success: true });
    // The device that renames hasn't heard of the new amount.
    expect(await user.post(editPath, rename)).toMatchObject({ success: true });
    const after = await read();
    expect(JSON.stringify(after)).toMatch(/"Küche Épicerie":{"amount":400|"Summer":950/);
    expect(await user.post(savePath, { [field]: sent, before })).toMatchObject({
      success: false,
      message: expect.stringMatching(/^(Groceries|Holiday) was renamed or deleted on another device\.$/),
    });
    expect(await user.post(editPath, rename)).toMatchObject({ success: false, message: expect.stringContaining('on another device') });
    expect(await read()).toEqual(after);
  },
);
