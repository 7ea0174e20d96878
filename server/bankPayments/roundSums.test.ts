import { expect, test } from 'vitest';
import type { Pence } from '#domain/money';
import { openHousehold } from './testing/bankHousehold';

/** Somebody has typed about what they paid at the gym on 5 May. */
async function begin(name = 'PureGym', date = '05/05/2026', amount = 25) {
  const home = await openHousehold();
  const row = { name, amount, date, category: 'Health', card: 'Monzo', region: 'United Kingdom' };
  const type = () => home.user.post('/insert/spending', { ...row, isDpa: '0', description: '', sinkingFund: null });
  await type();
  return {
    ...home,
    type,
    async tell(...amounts: Pence[]) {
      home.says.current = [...home.says.current, ...amounts.map((amount) => home.pay('PUREGYM LTD', amount))];
      await home.sync();
    },
    asked: async () => (await home.read()).filter((one) => one.lumetoBankTransaction.reconciliation).length,
  };
}

test.for([25, 24.9, 21])('who typed %s for 24.99 is asked, and the row then has what the bank says', async (amount) => {
  const { tell, one, decide, rows, read } = await begin(undefined, undefined, amount);
  await tell(-2499);
  const { reviewToken, candidates } = (await one()).reconciliation!;
  const { ledgerId, ledgerType } = candidates[0];
  await decide(await one(), 'reconcile', { action: 'link', expectedReviewToken: reviewToken, ledgerId, ledgerType });
  expect([await rows(), await read()]).toEqual([[['Spending', 'PureGym', 24.99]], []]);
});

test('nobody is asked about a row that has its payment, and of several payments each has one row at most', async () => {
  const exact = await begin();
  await exact.tell(-2500, -2499);
  const two = await begin();
  await two.tell(-2499, -2540);
  const both = await begin();
  await both.type();
  await both.tell(-2499, -2540);
  const later = await begin('PureGym', '30/04/2026');
  await later.tell(-2499);
  const morning = await begin('PureGym', '06/05/2026');
  await morning.tell(-2499);
  const whole = await begin('PureGym', '07/05/2026');
  await whole.tell(-2499);
  const next = await begin('PureGym', '07/05/2026', 24.9);
  await next.tell(-2499);
  const said = await begin('Gym');
  await said.tell(-2499);
  const other = await begin('Tesco');
  await other.tell(-2499);
  const rent = await begin('Rent', '05/05/2026', 850);
  rent.says.current = [rent.pay('SMITH LETTINGS', -85_000), rent.pay('BRITISH AIRWAYS', -84_820)];
  await rent.sync();
  const lunch = await begin('Lunch');
  lunch.says.current = [lunch.pay('PUREGYM LTD', -2499), lunch.pay('WAGAMAMA', -2500, { status: 'pending' })];
  await lunch.sync();
  const dearer = await begin();
  await dearer.tell(-3400);
  expect(
    await Promise.all([exact, two, both, later, morning, whole, next, said, other, rent, lunch, dearer].map(({ asked }) => asked())),
  ).toEqual([0, 1, 2, 0, 1, 1, 0, 1, 0, 1, 0, 0]);
});
