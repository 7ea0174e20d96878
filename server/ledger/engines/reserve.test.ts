import { expect, test } from 'vitest';
import { addOpeningBalance } from '#server/ledger/opening';
import { openTestApp } from '#server/testing/testApp';

test('the graph begins with what was there at first, which is no change of any year', async () => {
  const { addUser, context } = openTestApp({ now: () => new Date(2026, 2, 10) });
  const user = addUser();
  const graph = async () => (await user.get('/restEasy/engine')).graph;
  expect(await graph()).toEqual({ labels: [], values: [] });
  addOpeningBalance(context, user.id, { baseline: 500_000, reserve: 100_000 });
  expect(await graph()).toEqual({ labels: ['31/12/2025'], values: [1000] });
  const move = (date: string, amount: number) =>
    user.post('/insert/restEasy', { name: 'Emergency Fund', date, amount, entryKey: `${date} ${amount}` });
  await move('10/03/2026', 50);
  await move('02/02/2025', -200);
  expect(await graph()).toEqual({ labels: ['31/12/2024', '02/02/2025', '10/03/2026'], values: [1000, 800, 850] });
});

test('the reserve can be taken out to the last penny, and not beyond', async () => {
  const user = openTestApp().addUser();
  const move = (amount: number) => user.post('/insert/restEasy', { name: 'Emergency Fund', date: '10/03/2026', amount });
  await move(50.1);
  expect(await move(-50.11)).toMatchObject({ success: false });
  expect(await move(-50.1)).toMatchObject({ success: true });
});
