import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { writeCards } from './cards';
import { addOpeningBalance } from './opening';

test('an amount owed never moves the main account, whatever its day, and holds what is older', async () => {
  const { context, addUser } = openTestApp({ now: () => new Date(2026, 4, 4, 20) });
  const user = addUser();
  writeCards(context.store, user.id, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
  addOpeningBalance(context, user.id, { baseline: 500_000, reserve: 0 });
  const figures = async () => {
    const { disposable, netWorth } = await user.get('/api/financial/summary');
    return [disposable, netWorth];
  };
  const shop = { name: 'Tesco', category: 'Groceries', card: 'Amex', region: 'United Kingdom' };
  await user.post('/insert/spending', { ...shop, amount: 50, date: '03/05/2026' });
  const owed = { card: 'Amex', amount: 800, date: '03/05/2026', action: 'amount_owed' };
  const { rowId: id } = await user.post('/insert/credit', owed);
  await user.post('/insert/spending', { ...shop, amount: 20, date: '03/05/2026' });
  expect(await figures()).toEqual([5000, 4180]);
  await user.post('/insert/edit', { id, tag: 'CreditRepay', updates: { amount: -25, date: '05/05/2026' } });
  expect(await figures()).toEqual([5000, 5000]);
  await user.post('/insert/spending', { ...shop, amount: 65, date: '06/05/2026' });
  expect(await figures()).toEqual([5000, 4960]);
});
