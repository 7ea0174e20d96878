import { expect, test } from 'vitest';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';

const SETUP = {
  region: 'United Kingdom',
  baseline: '1234.56',
  reserve: '200.00',
  year: 2026,
  cards: { DEBIT: ['Monzo'], CREDIT: ['Amex'] },
  bankMappings: [],
};

test('a set-up fills the workspace once, however often it is sent', async () => {
  const user = openTestApp().addUser();
  const first = await user.post('/onboarded', SETUP);
  expect(first).toMatchObject({ success: true, hasOnboarded: true, hasSeenIntro: false, userId: user.id });
  expect(Object.keys(first.resourceVersions)).toHaveLength(15);
  expect(await user.post('/onboarded', SETUP)).toEqual(first);
  expect(await user.post('/onboarded', { ...SETUP, baseline: '9.00' }), 'from another device').toEqual({
    ...first,
    message: expect.stringContaining('on another device'),
  });

  const { transaction } = await user.get('/api/transactions/bootstrap');
  expect(transaction).toMatchObject([{ ledger: 'Income', amount: 1234.56, category: 'baseline' }]);
  expect(await user.get('/restEasy/engine')).toMatchObject({ totals: { emergency: 200 }, entries: [{ amount: 200 }] });
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 1034.56, netWorth: 1234.56 });
  const { config } = await user.get('/api/config');
  expect(config).toMatchObject({ region: 'United Kingdom', interface: { Loans: true } });
  expect(config.catSpending).toContain('Subscription');
  await user.post('/intro/seen');
  expect(await user.get('/account')).toMatchObject({ hasOnboarded: true, hasSeenIntro: true });
});

test.each([-212.41, 0])('who has %s begins with just that', async (balance) => {
  const user = openTestApp().addUser();
  const setup = { ...SETUP, baseline: balance.toFixed(2), reserve: '0.00' };
  const first = await user.post('/onboarded', setup);
  expect(await user.post('/onboarded', setup)).toEqual(first);
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: balance, netWorth: balance });
});

test('a credit card that is linked during the set-up owes at once what its bank says', async () => {
  const { context, addUser } = openTestApp();
  const user = addUser();
  const accountId = linkAccount(context, user.id, { id: 'amex', bank: 'American Express' });
  await syncAccounts(context, async () => ({ balance: -80_000, transactions: [] }));
  await user.post('/onboarded', { ...SETUP, bankMappings: [{ accountId, card: 'Amex' }] });
  expect(await user.get('/api/financial/summary')).toMatchObject({ disposable: 1034.56, netWorth: 434.56 });
});

test('a set-up that does not fit can be changed and sent again', async () => {
  const user = openTestApp().addUser();
  const rejected: [string, object][] = [
    ['an unknown region', { region: 'Select Region' }],
    ['more put aside than there is', { reserve: '1234.57' }],
    ['an amount with three decimals', { baseline: '1.234' }],
    ['a negative amount', { reserve: '-1.00' }],
    ['an amount above the highest', { baseline: '99999999999.99' }],
    ['no debit card', { cards: { DEBIT: [], CREDIT: ['Amex'] } }],
    ['two cards of one name', { cards: { DEBIT: ['Monzo'], CREDIT: ['monzo'] } }],
    ['an account of nobody', { bankMappings: [{ accountId: 'current-1', card: 'Monzo' }] }],
  ];
  for (const [what, change] of rejected)
    expect(await user.post('/onboarded', { ...SETUP, ...change }), what).toMatchObject({
      success: false,
      code: 'ONBOARDING_SETUP_REJECTED',
    });
  expect((await user.get('/api/cards')).cards).toEqual({ CREDIT: [], DEBIT: [] });
  expect(await user.post('/onboarded', SETUP)).toMatchObject({ success: true });
});
