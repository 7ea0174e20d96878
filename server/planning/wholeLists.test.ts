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

test('a budget that was renamed takes no change made under its old name, and keeps what was set meanwhile', async () => {
  const user = openTestApp({ now: () => new Date(2026, 5, 3) }).addUser();
  const read = async () => (await user.get('/api/budgets')).budgets[2026];
  const sent = { 2026: { Groceries: budget(400), Fun: budget(80) } };
  await user.post('/insert/budget', { budgets: groceries });
  await saveFrom(user, '/insert/budget', 'budgets', groceries, sent);
  // The device that renames hasn't heard of the new amount.
  const rename = { year: 2026, originalName: 'Groceries', name: 'Küche Épicerie', amount: 300, before: groceries };
  expect(await user.post('/insert/budget/edit', rename)).toMatchObject({ success: true });
  const refusal = { success: false, message: 'Groceries was renamed or deleted on another device.' };
  expect(await user.post('/insert/budget', { budgets: sent, before: groceries })).toMatchObject(refusal);
  expect(await user.post('/insert/budget/edit', rename)).toMatchObject(refusal);
  expect(await read()).toEqual({ 'Küche Épicerie': budget(400), Fun: budget(80) });
});

test('money follows a fund through all its names, until another fund has one of them', async () => {
  const user = openTestApp().addUser();
  const old = { Holiday: 100 };
  const save = (sent: Deposits, before: Deposits) => user.post('/insert/sinkingFund', { funds: fundSet(sent), before: fundSet(before) });
  const rename = (originalName: string, name: string) =>
    user.post('/insert/sinkingFund/edit', { originalName, name, target: 900, colour: '#a1b2c3' });
  const deposits = async () => (await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS;
  await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Current'] } });
  await save(old, {});
  await rename('Holiday', 'Summer');
  await rename('Summer', 'Greece');

  expect(await save({ Holiday: 150 }, old)).toMatchObject({ success: true });
  const ferry = { name: 'Ferry', amount: 30, category: 'Travel', card: 'Current', date: '01/05/2026', region: '', sinkingFund: 'Holiday' };
  expect(await user.post('/insert/spending', ferry)).toMatchObject({ success: true, stored: [{ sinkingFund: 'Greece' }] });
  expect(await deposits()).toEqual({ Greece: 120 });
  expect(await rename('Holiday', 'Winter')).toMatchObject({ message: 'Holiday was renamed or deleted on another device.' });

  await save({ Greece: 120, Holiday: 0 }, { Greece: 120 });
  await save({ Greece: 120, Holiday: 5 }, { Greece: 120, Holiday: 0 });
  await save({ Greece: 120 }, { Greece: 120, Holiday: 5 });
  expect(await save({ Greece: 120, Holiday: 9 }, { Greece: 120, Holiday: 5 })).toMatchObject({ success: false });
  expect(await deposits()).toEqual({ Greece: 120 });
});
