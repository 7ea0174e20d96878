import { expect, test } from 'vitest';
import { dayOf } from '#domain/dates';
import { keepActivities } from '#server/brokerage/activities';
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
    /** The brokerage tells of a deposit of today, or of another sum of that one. */
    tell(pence: number, id = `${newestActivity(store)}`) {
      const before = newestActivity(store);
      const deposit = { id, type: 'deposit', day: dayOf(now()), pence, symbol: '' } as const;
      keepActivities(store, account, [deposit], { settledOn: 0, isConfirmed: true, grown: 0 }, dayOf(now()));
      store.prepare('UPDATE brokerage_accounts SET read_on = ?').run(dayOf(now()));
      changes.commit(user.id, (raise) => followTransfers(startWork(context, user.id, raise), { after: before }), 'test');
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

test('a sum that the brokerage puts right finds its payment; whoever has paused the mapping is asked about the next one', async () => {
  const { payAndWait, tell, decide, one, rows, read, user, accounts } = await openInvestor();
  await payAndWait('VANTAGE ISA', 95_000);
  await decide(await one(), 'import', { ...details, amount: '950.00', rememberMapping: true });
  await payAndWait('VANTAGE ISA', 50_000);
  tell(5000, 'a');
  tell(50_000, 'a');
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  expect(await rows()).toEqual([['Spending', 'Smith', 950]]);
  const [{ id }] = (await user.get(`/api/bank-sync/mappings?accountId=${accounts.current}`)).mappings;
  await user.post(`/api/bank-sync/mappings/${id}/status`, { status: 'paused' });
  await payAndWait('VANTAGE ISA', 20_000);
  tell(20_000);
  expect(await read()).toHaveLength(1);
});

test('what is no deposit leaves the question to the next payment of that sum, and comes back whole', async () => {
  const { payAndWait, tell, decide, one, read, rows } = await openInvestor();
  for (const payee of ['VTG CLEARING', 'K BUILDER']) {
    await payAndWait(payee, 30_000);
    await decide(await one(), 'import', { ...details, amount: '300.00', rememberMapping: true });
  }
  tell(30_000);
  const builder = await one();
  expect((await read()).map(({ creditorName }) => creditorName)).toEqual(['K BUILDER']);
  await decide(builder, 'keep');
  expect((await read()).map(({ creditorName }) => creditorName)).toEqual(['VTG CLEARING']);
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  for (const pence of [31_000, 32_000]) {
    await payAndWait('VTG CLEARING', pence);
    tell(pence);
  }
  expect([await rows(), await read()]).toEqual([[['Spending', 'Smith', 300]], []]);
  const [left] = await read('importState=ignored');
  await decide(left.lumetoBankTransaction, 'restore');
  expect(await read(), 'what has left by itself is asked about').toHaveLength(2);
});

test('whoever was called the brokerage by mistake is asked about once, and all equal payments are back', async () => {
  const { payAndWait, tell, decide, one, read, rows, sync } = await openInvestor();
  await payAndWait('M SMITH', 5000);
  tell(5000);
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  for (let week = 0; week < 3; week += 1) await payAndWait('M SMITH', 5000, 7);
  tell(90_000);
  await sync();
  const asked = await one();
  expect([await rows(), asked.brokerageCandidates]).toEqual([[], [expect.objectContaining({ counts: 'overdue' })]]);
  await decide(asked, 'import', { ...details, amount: '50.00', rememberMapping: true });
  await sync(15);
  tell(80_000);
  await sync();
  expect([await rows(), await read()]).toEqual([Array(3).fill(['Spending', 'Smith', 50]), []]);
});

test('a payment that comes to about a deposit is asked about once its own should have come', async () => {
  const { payAndWait, tell, decide, one, read, sync } = await openInvestor();
  const asked = async () => (await read()).map(({ transactionAmount }) => transactionAmount.amount);
  tell(10_000);
  await payAndWait('VANTAGE', 10_000);
  await decide(await one(), 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true });
  await sync(20);
  await payAndWait('VANTAGE', 10_540);
  tell(10_000, 'from another bank');
  await sync();
  expect(await asked(), 'its own deposit may take some days').toEqual([]);
  await sync(14);
  tell(20_000, 'later');
  await sync();
  expect(await asked()).toEqual(['-105.40']);
});
