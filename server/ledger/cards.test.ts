import { expect, test } from 'vitest';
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

test('refuses lists without a debit card, and cards without a name', async () => {
  const wrong = await notRefused(openTestApp().addUser(), '/api/cards', [
    ['no debit card', '/insert/card', { cards: { DEBIT: [], CREDIT: ['Amex'] } }],
    ['a card without a name', '/insert/card', { cards: { DEBIT: [' '], CREDIT: [] } }],
  ]);
  expect(wrong).toEqual([]);
});
