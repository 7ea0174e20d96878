import { expect, test } from 'vitest';
import { addOpeningBalance } from '#server/ledger/opening';
import { openHousehold } from './testing/bankHousehold';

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
