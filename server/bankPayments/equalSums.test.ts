import { expect, test } from 'vitest';
import { DAY_MS } from '#server/core/time';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount } from '#server/testing/linkedAccount';
import type { BankTransaction } from './bankRecord';
import { details, openHousehold } from './testing/bankHousehold';
import { findBrokenRecords } from './testing/brokenRecords';

type Household = Awaited<ReturnType<typeof openHousehold>>;

const typed = { region: 'United Kingdom', category: 'Home', card: 'Monzo', isDpa: '0', description: '', sinkingFund: null };
const type = ({ user }: Household, name: string, amount: number, date: string) =>
  user.post('/insert/spending', { ...typed, name, amount, date: `${date}/2026` });

const mayDay = (date: string) => Number(`202605${date}`);
const fare = (day: string, amount = -390): BankTransaction => ({
  ...{ id: `${day} ${amount}`, status: 'booked', bookedOn: mayDay(day), valuedOn: mayDay(day), amount },
  ...{ counterparty: 'TFL TRAVEL', reference: '' },
});

/** What the bank tells of in one reading. */
async function tell({ says, sync, context, user }: Household, told: Record<string, BankTransaction[]>): Promise<void> {
  for (const [account, payments] of Object.entries(told)) says[account] = [...says[account], ...payments];
  await sync();
  expect(findBrokenRecords(context.store, user.id)).toEqual([]);
}

const amounts = async ({ rows }: Household) => (await rows()).map(([, , amount]: unknown[]) => amount).sort();
const waiting = async ({ read }: Household) => (await read()).map(({ transactionAmount }) => transactionAmount.amount);

test('fares that were typed before the account was linked stay with the days before', async () => {
  const home = await openHousehold([fare('02'), fare('03'), fare('04')]);
  for (const day of ['02/05', '03/05', '04/05']) await type(home, 'TFL Travel', 3.9, day);
  await home.sync(3);
  await tell(home, { current: [fare('06'), fare('07'), fare('08')] });
  expect([await amounts(home), await waiting(home)]).toEqual([Array(6).fill(3.9), []]);
});

test('a row that was deleted and typed anew isn’t taken for the next equal purchase', async () => {
  const home = await openHousehold();
  await home.sync();
  await tell(home, { current: [fare('06')] });
  const [{ id: db_id }] = (await home.user.get('/api/transactions/bootstrap')).transaction;
  expect(await home.user.post('/delete/spending', { db_id })).toMatchObject({ success: true });
  await type(home, 'TFL Travel', 3.9, '06/05');
  await home.sync();
  await tell(home, { current: [fare('08')] });
  expect([await amounts(home), await waiting(home)]).toEqual([[3.9, 3.9], []]);
});

test('what somebody has typed beside a payment that they split is not taken for the next one', async () => {
  const home = await openHousehold();
  const { pay, user, one, decide, sync } = home;
  await tell(home, { current: [pay('IKEA LIMITED', -6000)] });
  const [{ id }] = (await user.get('/api/transactions/bootstrap')).transaction;
  expect(await user.post('/insert/edit', { id, tag: 'Spending', updates: { amount: 40 } })).toMatchObject({ success: true });
  await type(home, 'IKEA', 20, '05/05');
  await sync();
  await tell(home, { current: [pay('IKEA LIMITED', -2000)] });
  const { reconciliation } = await one();
  await decide(await one(), 'reconcile', { action: 'separate', expectedReviewToken: reconciliation!.reviewToken });
  await sync();
  expect([await amounts(home), await waiting(home)]).toEqual([[20, 20, 40], []]);
});

test.each(['remove', 'keep'])('a row that is asked about isn’t taken for the next equal payment meanwhile (%s)', async (answer) => {
  const home = await openHousehold();
  await tell(home, { current: [fare('05')] });
  const late = { ...typed, name: 'TFL Travel', amount: 3.9, date: '05/05/2026', waitedMs: DAY_MS };
  await home.user.post('/insert/spending', late);
  const asked = await home.one();
  await tell(home, { current: [fare('06')] });
  await home.decide(asked, answer);
  expect([await amounts(home), await waiting(home)]).toEqual([[3.9, 3.9], []]);
});

test('two equal fares a day are two, and a copy is asked about', async () => {
  const home = await openHousehold();
  const { says, sync, pay } = home;
  const ride = async (count: number) => {
    const fares = Array.from({ length: count }, () => pay('TFL TRAVEL', -280));
    await tell(home, { current: fares.map((one) => ({ ...one, status: 'pending' })) });
    says.current = says.current.filter(({ status }) => status === 'booked');
    // They may be booked one after the other.
    for (const one of fares) await tell(home, { current: [one] });
    return fares;
  };
  for (let day = 0; day < 3; day += 1) await ride(2);
  expect([await amounts(home), await waiting(home)]).toEqual([Array(6).fill(2.8), []]);
  const [fare] = await ride(1);
  says.current = [...says.current, { ...fare, id: 'again' }];
  await sync();
  expect([(await amounts(home)).length, await waiting(home)]).toEqual([7, ['-2.80']]);
});

test('a copy that comes with the second of two usual fares isn’t added unasked once that one is told apart', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide } = home;
  const ride = async (copies: number) => {
    const earlier = says.current;
    const [first, second] = [pay('TFL TRAVEL', -280), pay('TFL TRAVEL', -280)];
    const tellToday = async (...today: BankTransaction[]) => {
      says.current = [...earlier, ...today];
      await sync();
    };
    await tellToday({ ...first, status: 'pending' }, { ...second, status: 'pending' });
    await tellToday(first, { ...second, status: 'pending' });
    const again = Array.from({ length: copies }, () => ({ ...first, id: 'again' }));
    await tellToday(first, ...again, { ...second, id: `${second.id} booked`, bookedOn: pay('', 0).bookedOn });
  };
  const find = async (isAsked: boolean) =>
    (await read()).map((row) => row.lumetoBankTransaction).find(({ reconciliation }) => isAsked === (reconciliation !== undefined))!;
  const answer = async (action: 'separate' | 'settle') => {
    const asked = await find(true);
    const { reviewToken, candidates } = asked.reconciliation!;
    const same = action === 'settle' && { candidateBankImportId: candidates[0].bankImportId };
    await decide(asked, 'reconcile', { action, expectedReviewToken: reviewToken, ...same });
  };
  await ride(0);
  await ride(1);
  await answer('separate');
  await decide(await find(false), 'import', { ...details, name: 'TFL Travel', amount: '2.80' });
  expect([await amounts(home), await waiting(home)]).toEqual([Array(4).fill(2.8), ['-2.80']]);
  await answer('settle');
  await sync();
  expect([await amounts(home), await waiting(home)]).toEqual([Array(4).fill(2.8), []]);
});

test('rent and money to own savings of the same sum stay apart, month after month', async () => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['savings', 'Marcus', null],
    ],
  );
  const { pay, one, decide, sync, signInAgain } = home;
  await tell(home, { current: [pay('K JONES', -50_000, { reference: 'RENT' })] });
  await decide(await one(), 'import', { ...details, name: 'Rent', amount: '500.00', rememberMapping: true });
  await tell(home, { current: [pay('A LOVELACE', -50_000)], savings: [pay('A LOVELACE', 50_000)] });
  const { reconciliation } = await one();
  if (reconciliation) {
    const [{ bankImportId: candidateBankImportId }] = reconciliation.candidates;
    await decide(await one(), 'reconcile', { action: 'settle', expectedReviewToken: reconciliation.reviewToken, candidateBankImportId });
  }
  expect(await waiting(home)).toEqual([]);
  await sync(28);
  await tell(home, {
    savings: [pay('A LOVELACE', 50_000)],
    current: [pay('K JONES', -50_000, { reference: 'RENT' }), pay('A LOVELACE', -50_000)],
  });
  const { transaction } = await signInAgain().get('/api/transactions/bootstrap');
  expect(transaction.map(({ name }: { name: string }) => name)).toEqual(['Rent', 'Rent']);
});

test('a partner’s payment into the joint account stays income when one’s own of the same sum follows', async () => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['joint', 'Starling', 'Starling', 'debit'],
    ],
  );
  const { pay, one, decide, rows } = home;
  await tell(home, { joint: [pay('P SMITH', 50_000)] });
  await decide(await one(), 'import', { ledger: 'Income', name: 'Peter', category: 'Gifts', region: 'United Kingdom', amount: '500.00' });
  await tell(home, { current: [pay('STARLING JOINT', -50_000)] });
  expect(await rows()).toEqual([['Income', 'Peter', 500]]);
  await tell(home, { joint: [pay('A LOVELACE', 50_000)] });
  expect([await rows(), await waiting(home)]).toEqual([[['Income', 'Peter', 500]], []]);
});

test('a partner’s payment that still waits isn’t taken for one’s own that leaves a day later', async () => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['joint', 'Starling', 'Starling', 'debit'],
    ],
  );
  const { pay, read } = home;
  await tell(home, { joint: [pay('P SMITH', 50_000)] });
  await tell(home, { current: [pay('STARLING JOINT', -50_000)] });
  await tell(home, { joint: [pay('A LOVELACE', 50_000)] });
  expect((await read()).map(({ creditorName, debtorName }) => creditorName ?? debtorName)).toEqual(['P SMITH']);
});

test('a row that was typed for what was pending follows the bank when more is booked', async () => {
  const home = await openHousehold();
  const { pay, says } = home;
  const dinner = pay('ZAFFERANO', -8400, { status: 'pending' });
  await tell(home, { current: [dinner] });
  await type(home, 'Zafferano', 84, '05/05');
  says.current = [];
  await tell(home, { current: [{ ...dinner, status: 'booked', amount: -8510 }] });
  expect([await amounts(home), await waiting(home)]).toEqual([[85.1], []]);
});

test('what was ignored while pending doesn’t pass on to a purchase of another day', async () => {
  const home = await openHousehold();
  const { pay, says, read, decide } = home;
  await tell(home, { current: [pay('SHELL', -1000, { status: 'pending' })] });
  const [{ lumetoBankTransaction: hold }] = await read('history=true&importState=new');
  expect(await decide(hold, 'ignore')).toMatchObject({ success: true });
  says.current = [];
  await home.sync();
  says.current = [];
  await tell(home, { current: [pay('SHELL', -1150)] });
  expect(await amounts(home)).toEqual([11.5]);
});

test('what a bank no longer reaches isn’t withdrawn', async () => {
  const home = await openHousehold();
  const days = ['05', '06', '07', '08'];
  await tell(home, { current: days.map((day, index) => fare(day, -390 - index)) });
  home.says.current = home.says.current.slice(2);
  home.reaches.current = 20260507;
  await home.sync();
  await home.sync();
  expect([(await amounts(home)).length, await waiting(home)]).toEqual([4, []]);
});

test('two equal transfers between own accounts on one day are no question', async () => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['savings', 'Marcus', null],
    ],
  );
  const { pay, rows } = home;
  const out = () => pay('MARCUS', -10_000);
  const into = () => pay('MONZO', 10_000);
  await tell(home, { current: [out(), out()], savings: [into(), into()] });
  expect([await rows(), await waiting(home)]).toEqual([[], []]);
});

test('a refund is taken off its purchase also where a new charge comes in the same reading', async () => {
  const home = await openHousehold();
  const { pay, rows } = home;
  await tell(home, { credit: [pay('IKEA LIMITED', -8000)] });
  await tell(home, { credit: [pay('IKEA LIMITED', 3000), pay('IKEA LIMITED', -1200)] });
  expect([await amounts(home), await waiting(home), (await rows()).length]).toEqual([[12, 50], [], 2]);
});

test('an account that is linked again under another name of its bank is the same one', async () => {
  const { context, user } = await openHousehold([], [['current', 'Monzo', 'Monzo']]);
  const link = (id: string, bank: string) => linkAccount(context, user.id, { id, bank, number: 'XXXXXXXXXXXX4711 GBP' });
  const first = link('AMEX_UK', 'American Express');
  expect([link('AMEX_GB', 'American Express UK'), link('AMEX_GB_renewed', 'American Express UK')]).toEqual([first, first]);
  expect(link('VIRGIN', 'Virgin Money'), 'another bank’s card may end alike').not.toBe(first);
});

/** What a card gets every week, on these days of May: as it leaves the current account, and as it arrives. */
const weekly = (paid: readonly string[], received: readonly string[]) => ({
  current: paid.map((day) => ({ ...fare(day, -2000), counterparty: 'AMERICAN EXPRESS', reference: 'DIRECT DEBIT' })),
  credit: received.map((day) => ({ ...fare(day, 2000), counterparty: 'PAYMENT RECEIVED' })),
});

test('of what a card gets every week each payment has its own two sides, also over a holiday', async () => {
  const home = await openHousehold();
  await home.sync(3);
  await tell(home, weekly(['06'], ['08']));
  await home.sync(4);
  await tell(home, weekly(['13'], []));
  await home.sync(6);
  await tell(home, weekly(['20'], ['18']));
  await home.sync(1);
  await tell(home, weekly([], ['22']));
  expect([await amounts(home), await waiting(home)]).toEqual([[20, 20, 20], []]);
});

test('a bill typed ahead takes neither side from an equal one of the week before', async () => {
  const home = await openHousehold();
  const bill = { ...typed, category: '', amount: 20, card: 'Amex', action: 'repayment', date: '13/05/2026' };
  expect(await home.user.post('/insert/credit', bill)).toMatchObject({ success: true });
  await home.sync(3);
  await tell(home, weekly(['07'], ['08']));
  await home.sync(4);
  await tell(home, weekly(['13'], []));
  await home.sync(2);
  await tell(home, weekly([], ['15']));
  expect([await amounts(home), await waiting(home)]).toEqual([[20, 20], []]);
});

test('a fare typed on the day of linking is asked about, though an older one was booked on that day', async () => {
  const older = { ...fare('04'), id: 'older', valuedOn: mayDay('02') };
  const home = await openHousehold([older, { ...fare('04'), status: 'pending' }]);
  addOpeningBalance(home.context, home.user.id, { baseline: 100_000, reserve: 0 });
  await type(home, 'Bus', 3.9, '04/05');
  // What was pending wasn't in the opening balance.
  home.holds.current = 99_610;
  home.says.current = [older, { ...fare('04'), bookedOn: mayDay('06') }];
  await home.sync();
  expect([await amounts(home), await waiting(home)]).toEqual([[1000, 3.9], ['-3.90']]);
});
