import { expect, test } from 'vitest';
import type { Pence } from '#domain/money';
import { openHousehold } from './testing/bankHousehold';

/** Somebody has typed 25 for what they paid at the gym on 5 May. */
async function begin(name = 'PureGym', date = '05/05/2026') {
  const home = await openHousehold();
  const row = { name, amount: 25, date, category: 'Health', card: 'Monzo', region: 'United Kingdom' };
  await home.user.post('/insert/spending', { ...row, isDpa: '0', description: '', sinkingFund: null });
  return {
    ...home,
    async tell(...amounts: Pence[]) {
      home.says.current = [...home.says.current, ...amounts.map((amount) => home.pay('PUREGYM LTD', amount))];
      await home.sync();
    },
    asked: async () => (await home.read()).filter((one) => one.lumetoBankTransaction.reconciliation).length,
  };
}

test('who typed a round sum is asked, and the row then has what the bank says', async () => {
  const { tell, one, decide, rows, read } = await begin();
  await tell(-2499);
  const { reviewToken, candidates } = (await one()).reconciliation!;
  const { ledgerId, ledgerType } = candidates[0];
  await decide(await one(), 'reconcile', { action: 'link', expectedReviewToken: reviewToken, ledgerId, ledgerType });
  expect([await rows(), await read()]).toEqual([[['Spending', 'PureGym', 24.99]], []]);
});

test('nobody is asked about a row that has its payment, or may have one of two', async () => {
  const exact = await begin();
  await exact.tell(-2500, -2499);
  const two = await begin();
  await two.tell(-2499, -2540);
  const later = await begin('PureGym', '30/04/2026');
  await later.tell(-2499);
  const other = await begin('Gym shop');
  await other.tell(-2499);
  expect(await Promise.all([exact, two, later, other].map(({ asked }) => asked()))).toEqual([0, 0, 0, 0]);
});
