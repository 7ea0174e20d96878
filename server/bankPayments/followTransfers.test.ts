import { expect, test } from 'vitest';
import { dayOf } from '#domain/dates';
import { keepHistory } from '#server/brokerage/activities';
import { addAccount } from '#server/brokerage/portfolio';
import { followTransfers, newestActivity } from './followTransfers';
import { details, openHousehold } from './testing/bankHousehold';
import { startWork } from './work';

async function openInvestor() {
  const household = await openHousehold();
  const { context, user, says, sync, pay } = household;
  const { store, changes, now } = context;
  addAccount(store, user.id, { id: 'isa', label: 'Vantage ISA', currency: 'GBP', cashPence: 0, appliedPence: 0, holdings: [] });
  store.exec('UPDATE brokerage_accounts SET is_verified = 1');
  const account = { userId: user.id, accountId: 'isa', currency: 'GBP' };
  return {
    ...household,
    async payAndWait(payee: string, pence: number, days = 1) {
      says.current = [...says.current, pay(payee, -pence)];
      await sync(days);
    },
    /** The brokerage tells of a deposit of today. */
    tell(pence: number) {
      const before = newestActivity(store);
      keepHistory(store, account, [{ id: `${before}`, type: 'deposit', day: dayOf(now()), pence, symbol: '' }]);
      store.prepare('UPDATE brokerage_accounts SET read_on = ?').run(dayOf(now()));
      changes.commit(user.id, (raise) => followTransfers(startWork(context, user.id, raise), before), 'test');
    },
  };
}

test('deposits and a mortgage of one name: only what the brokerage tells of leaves the ledger, and the user is asked once', async () => {
  const { payAndWait, tell, decide, one, read, rows } = await openInvestor();
  await payAndWait('VANTAGE ISA', 95_000);
  await decide(await one(), 'import', { ...details, amount: '950.00', rememberMapping: true });
  await payAndWait('VANTAGE ISA', 50_000);
  expect(await rows(), 'it has left the account').toHaveLength(2);
  tell(50_000);
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  await payAndWait('VANTAGE ISA', 50_300);
  await payAndWait('VANTAGE ISA', 40_000);
  tell(40_000);
  await payAndWait('VANTAGE ISA', 110_000, 16);
  expect(await rows()).toEqual([
    ['Spending', 'Smith', 1100],
    ['Spending', 'Smith', 503],
    ['Spending', 'Smith', 950],
  ]);
  expect(await read()).toEqual([]);
});

test('a deposit under another name is asked about once; what never reaches the brokerage comes back', async () => {
  const { payAndWait, tell, decide, one, read, rows, sync } = await openInvestor();
  await payAndWait('VTG CLEARING', 30_000);
  await decide(await one(), 'import', { ...details, amount: '300.00' });
  expect(await read()).toEqual([]);
  tell(30_000);
  expect(await rows(), 'the sum may be anybody’s').toHaveLength(1);
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  await payAndWait('VTG CLEARING', 40_000);
  tell(40_000);
  await payAndWait('VTG CLEARING', 2500, 12);
  expect([await rows(), await read()]).toEqual([[], []]);
  await sync(10);
  tell(50_000);
  await sync();
  expect((await read()).map(({ transactionAmount }) => transactionAmount.amount)).toEqual(['-25.00']);
});
