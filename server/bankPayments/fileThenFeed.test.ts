import { expect, test } from 'vitest';
import { addOpeningBalance } from '#server/ledger/opening';
import { changeDay } from './ledgerRows';
import { openHousehold } from './testing/bankHousehold';
import { startWork } from './work';

test.each([
  ['counts once', false, [500, -500]],
  ['stays in the opening balance', true, [1000, 0]],
])('a card’s bill that a file brought as spending under its bank’s name is asked about, and %s', async (_then, keepsBalance, standing) => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['credit', 'Barclaycard', 'Everyday'],
    ],
  );
  const { context, user, says, sync, pay, one, decide, read } = home;
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  const row = {
    ledger: 'Spending',
    merchant: 'Barclaycard',
    originalMerchant: 'BARCLAYCARD',
    amount: '500.00',
    card: 'Monzo',
    date: '05/05/2026',
  };
  const transactions = [{ ...row, category: 'Other', region: 'United Kingdom' }];
  await user.post('/api/bulk-import/transactions', { transactions, keepsBalance });
  says.credit = [pay('PAYMENT RECEIVED - THANK YOU', 50_000)];
  await sync();
  const { reconciliation } = await one();
  const [{ ledgerId, ledgerType }] = reconciliation!.candidates;
  await decide(await one(), 'reconcile', { action: 'link', expectedReviewToken: reconciliation!.reviewToken, ledgerId, ledgerType });
  const { disposable } = await user.get('/api/financial/summary');
  const { cardBalances } = await user.get('/api/credit/balances');
  expect([disposable, cardBalances[0].rawAmount, await read()]).toEqual([...standing, []]);
});

test('the opening balance goes on holding a payment that its banks tell of in another way', async () => {
  const { context, user, says, sync, pay, read } = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['credit', 'Barclaycard', 'Everyday'],
    ],
  );
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  const row = { ledger: 'Spending', category: 'Other', region: 'United Kingdom', card: 'Monzo', date: '05/05/2026' };
  const transactions = [
    { ...row, merchant: 'Barclaycard', originalMerchant: 'BARCLAYCARD', amount: '500.00' },
    { ...row, merchant: 'Argos', originalMerchant: 'ARGOS', amount: '20.00' },
  ];
  await user.post('/api/bulk-import/transactions', { transactions, keepsBalance: true });
  const ledger = async () =>
    (await user.get('/api/transactions/bootstrap')).transaction
      .map(({ ledger: kind, name }: Record<string, string>) => `${kind} ${name}`)
      .sort();
  const disposable = async () => (await user.get('/api/financial/summary')).disposable;
  says.current = [pay('BARCLAYCARD', -50_000)];
  says.credit = [pay('PAYMENT RECEIVED - THANK YOU', 50_000)];
  await sync();
  expect([await ledger(), await read(), await disposable()]).toEqual([
    ['CreditRepay Everyday', 'Income baseline', 'Spending Argos'],
    [],
    1000,
  ]);

  const argos = context.store.prepare("SELECT id FROM ledger_entries WHERE name = 'Argos'").pluck().get() as number;
  context.changes.commit(user.id, (raise) => changeDay(startWork(context, user.id, raise), argos, 20260601));
  expect(await disposable(), 'bought later after all').toBe(980);
});

test('what was chosen in a file holds for the bank’s own payments, but not against a loan that was entered since', async () => {
  const { user, says, sync, pay, read, rows } = await openHousehold();
  const file = { date: '05/04/2026', region: 'United Kingdom' };
  const spending = { ...file, ledger: 'Spending', card: 'Monzo' };
  const transactions = [
    { ...spending, merchant: 'The Shoes', originalMerchant: 'THREE HORSESHOES LEEDS', amount: '20.00', category: 'Eating Out' },
    { ...spending, merchant: 'NOVUNA', originalMerchant: 'NOVUNA', amount: '300.00', category: 'Other' },
    { ...spending, ledger: 'CreditRepay', card: 'Amex', merchant: 'Amex', originalMerchant: 'NEWDAY', amount: '50.00', inFile: spending },
  ];
  const merchants = [{ text: 'THREE HORSESHOES LEEDS', name: 'The Shoes' }];
  await user.post('/api/bulk-import/transactions', { transactions, merchants, keepsBalance: true });
  const agreement = { name: 'Kitchen', amount: 12_000, duration: 40, deposit: 0, startDate: '20/04/2026', periods: [{ rate: 0 }] };
  await user.post('/insert/loan/new', agreement);
  await sync(15);
  says.current = [pay('THREE HORSESHOES LEEDS', -10_00), pay('NOVUNA', -300_00), pay('NEWDAY', -60_00)];
  await sync(0);
  expect((await read()).map(({ lumetoBankTransaction: { classification } }) => classification.ledger)).toEqual(['LoanRepay']);
  expect(await rows()).toEqual(
    expect.arrayContaining([
      ['Spending', 'The Shoes', 10],
      ['CreditRepay', 'Amex', 60],
    ]),
  );
});
