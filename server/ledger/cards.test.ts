import { expect, test } from 'vitest';
import { addFund } from '#server/planning/sinkingFunds';
import { notRefused } from '#server/testing/refusals';
import { openTestApp } from '#server/testing/testApp';

test('an old device changes cards without taking back what others changed', async () => {
  const user = openTestApp().addUser();
  const old = { CREDIT: ['Amex', 'Visa'], DEBIT: ['Current'] };
  await user.post('/insert/card', { cards: old });
  for (const cards of [
    { CREDIT: ['Amex'], DEBIT: ['Current', 'Joint'] },
    { CREDIT: ['Visa'], DEBIT: ['Current', 'Amex'] },
  ])
    expect(await user.post('/insert/card', { cards, before: old })).toMatchObject({ success: true });
  expect((await user.get('/api/cards')).cards).toEqual({ CREDIT: [], DEBIT: ['Current', 'Amex', 'Joint'] });
  expect(await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Joint'] }, before: old })).toMatchObject({ success: true });
  const last = { CREDIT: [], DEBIT: ['Amex', 'Joint'] };
  expect(await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: [] }, before: last })).toMatchObject({ success: false });
});

test('a card that pays for a fund stays a debit card, whatever the device knew that changes it', async () => {
  const { addUser, context } = openTestApp();
  const user = addUser();
  await user.post('/insert/card', { cards: { CREDIT: [], DEBIT: ['Current', 'Joint'] } });
  addFund(context.store, user.id, { name: 'Holiday', target: 100_000, deposit: 20_000, colour: '#3366cc' });
  const hotel = { amount: 50, name: 'Hotel', category: 'Travel', date: '10/03/2026', card: 'Current', sinkingFund: 'Holiday' };
  expect(await user.post('/insert/spending', hotel)).toMatchObject({ success: true });
  const turnToCredit = (name: string, other: string) => user.post('/insert/card', { cards: { CREDIT: [name], DEBIT: [other] } });
  expect(await turnToCredit('Current', 'Joint')).toMatchObject({
    success: false,
    message: expect.stringContaining('Clear the sinking fund'),
  });
  expect((await user.get('/api/cards')).cards.CREDIT).toEqual([]);
  expect(await turnToCredit('Joint', 'Current')).toMatchObject({ success: true });
});

test('refuses lists without a debit card, and cards without a name', async () => {
  const wrong = await notRefused(openTestApp().addUser(), '/api/cards', [
    ['no debit card', '/insert/card', { cards: { DEBIT: [], CREDIT: ['Amex'] } }],
    ['a card without a name', '/insert/card', { cards: { DEBIT: [' '], CREDIT: [] } }],
  ]);
  expect(wrong).toEqual([]);
});
