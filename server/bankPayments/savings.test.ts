import { expect, test } from 'vitest';
import { dayOf, formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount } from '#server/testing/linkedAccount';
import { details, openHousehold } from './testing/bankHousehold';

/** Somebody with £2,000.00 to spend and £3,000.00 put aside, both at one bank. */
async function open() {
  const household = await openHousehold(
    [],
    [
      ['current', 'Barclays', 'Barclays'],
      ['saver', 'Barclays', null],
    ],
  );
  const { context, user, accounts } = household;
  addOpeningBalance(context, user.id, { baseline: 500_000, reserve: 300_000 });
  const seen = new Map<number, number>();
  return {
    ...household,
    put: (configuredCard: string | null, account = accounts.saver) => user.post(`/api/bank-sync/accounts/${account}`, { configuredCard }),
    /** Main account, reserve, and what that has earned. */
    figures: async () => {
      const { disposable } = await user.get('/api/financial/summary');
      const { totals } = await user.get('/restEasy/engine');
      // What a window has read holds as long as it hears of no later version.
      const { restEasy } = context.changes.versions(user.id);
      expect(totals.reserve).toBe(seen.get(restEasy) ?? totals.reserve);
      seen.set(restEasy, totals.reserve);
      return [disposable, totals.reserve, totals.interest];
    },
  };
}

test('all that linked savings book moves the reserve, and the main account is right', async () => {
  const { says, pay, sync, figures, read, one, decide, put } = await open();
  await put('Rava Devi');
  // Many a standing order bears one's own name.
  says.current.push(pay('ADA SMITH', -20_000));
  says.saver.push(pay('ADA SMITH', 20_000), pay('GROSS INTEREST', 241), pay('ZINSEN JANUAR', 100));
  // The reserve had it when the account was linked.
  says.saver.push(pay('ADA SMITH', 5000, { bookedOn: 20260428, valuedOn: 20260428 }));
  await sync();
  expect([await figures(), await read()]).toEqual([[1800, 3203.41, 3.41], []]);
  says.saver.push(pay('BARCLAYS', -5000));
  says.current.push(pay('BARCLAYS SAVER', 5000));
  await sync();
  expect([await figures(), await read()]).toEqual([[1850, 3153.41, 3.41], []]);
  // Straight out of the saver.
  says.saver.push(pay('SMITH BUILDERS', -10_000));
  await sync();
  await decide(await one(), 'import', { ...details, card: 'Barclays', amount: '100.00' });
  expect([await figures(), await read()]).toEqual([[1850, 3053.41, 3.41], []]);
});

test('a deposit that was typed is the same money, and one that was deleted stays so', async () => {
  const { context, user, says, holds, pay, sync, figures, put, read } = await open();
  await put('Rava Devi');
  await user.post('/insert/restEasy', { entryKey: 'mine', amount: 200, name: 'Emergency Fund', date: formatDay(dayOf(context.now())) });
  says.saver.push(pay('J SMITH', 20_000));
  await sync();
  expect([await figures(), await read()]).toEqual([[1800, 3200, 0], []]);
  const { entries } = await user.get('/restEasy/engine');
  await user.post('/delete/restEasy', { id: entries[0].id });
  await sync();
  expect(await figures()).toEqual([2000, 3000, 0]);
  says.chip = [pay('ADA SMITH', 5000)];
  Object.assign(holds, { saver: 320_000, chip: 5000 });
  const chip = linkAccount(context, user.id, { id: 'chip', bank: 'Chip' });
  await sync();
  await put('Rava Devi', chip);
  expect(await figures(), 'new savings bring their own money alone').toEqual([1950, 3050, 0]);
});

test('savings that are linked later bring what they have booked since the opening balance, and nobody has typed', async () => {
  const { context, user, says, pay, sync, figures, put, read } = await open();
  await sync();
  says.current.push(pay('MARCUS', -5000));
  says.marcus = [pay('ADA SMITH', 20_000), pay('ADA SMITH', 5000), pay('GROSS INTEREST', 241)];
  await user.post('/insert/restEasy', { entryKey: 'mine', amount: 200, name: 'Emergency Fund', date: formatDay(dayOf(context.now())) });
  await sync(20);
  const marcus = linkAccount(context, user.id, { id: 'marcus', bank: 'Marcus' });
  await sync();
  await put('Rava Devi', marcus);
  expect([await figures(), await read()]).toEqual([[1750, 3252.41, 2.41], []]);
});

test.each([
  ['as one sum', [[15, 450]]],
  [
    'one by one, but late',
    [
      [15, 200],
      [16, 250],
    ],
  ],
])('savings that somebody has typed %s by the time of their link count once', async (_how, typed) => {
  const { context, user, says, holds, pay, sync, figures, put } = await open();
  const type = async (days: number, amount: number) => {
    await sync(days);
    const date = formatDay(dayOf(context.now()));
    await user.post('/insert/restEasy', { entryKey: `${amount}`, amount, name: 'Emergency Fund', date });
  };
  await sync();
  says.marcus = [pay('ADA SMITH', 20_000)];
  await sync();
  says.marcus.push(pay('ADA SMITH', 25_000));
  for (const [days, amount] of typed) await type(days, amount);
  holds.marcus = 345_000;
  const marcus = linkAccount(context, user.id, { id: 'marcus', bank: 'Marcus' });
  await sync();
  await put('Rava Devi', marcus);
  expect(await figures()).toEqual([1550, 3450, 0]);
  says.marcus.push(pay('ADA SMITH', 1000));
  await sync();
  expect((await figures())[1]).toBe(3460);
});

test('savings that the set-up lacks come out of the main account, until the user adds them to the opening balance', async () => {
  const { context, user, says, holds, pay, sync, figures, put } = await open();
  const link = async (id: string, bank: string) => {
    const account = linkAccount(context, user.id, { id, bank });
    await sync();
    await put('Rava Devi', account);
    return [await figures(), await missing()];
  };
  const missing = async () => (await user.get('/api/snaptrade/capital')).atOpening;
  await sync();
  says.marcus = [pay('ADA SMITH', 20_000), pay('GROSS INTEREST', 241)];
  // The set-up has them in whole pounds.
  holds.marcus = 300_044 + 20_241;
  expect(await link('marcus', 'Marcus')).toEqual([[1800, 3202.41, 2.41], []]);
  says.current.push(pay('CHIP', 5000));
  says.chip = [pay('ADA SMITH', -5000)];
  holds.chip = 115_000;
  expect(await link('chip', 'Chip')).toEqual([[650, 4352.41, 2.41], [{ place: 'Chip', amount: 1200, reserveId: expect.any(Number) }]]);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  const { id } = transaction.find(({ name }: LedgerEntry) => name === 'baseline');
  await user.post('/insert/edit', { id, tag: 'Income', updates: { amount: '6200' } });
  expect([await figures(), await missing()]).toEqual([[1850, 4352.41, 2.41], []]);
  await user.post('/insert/restEasy', { entryKey: 'fund', amount: -100, name: 'Emergency Fund', date: formatDay(dayOf(context.now())) });
  await user.post('/goCardless/revoke', { connectionId: 'chip' });
  says.chip.push(pay('ADA SMITH', 3000));
  holds.chip += 3000;
  expect(await link('chip', 'Chip'), 'what was missed comes by itself').toEqual([[1950, 4252.41, 2.41], []]);
  holds.zopa = 10_000;
  says.zopa = [];
  expect((await link('zopa', 'Zopa'))[1]).toMatchObject([{ place: 'Zopa', amount: 100 }]);
  await user.post('/goCardless/revoke', { connectionId: 'zopa' });
  expect(await figures(), 'what nobody has added goes with its bank').toEqual([1950, 4252.41, 2.41]);
  await link('zopa', 'Zopa');
  await user.post('/insert/edit', { id, tag: 'Income', updates: { amount: '7000' } });
  expect(await missing(), 'whoever counts anew has counted all').toEqual([]);
});

test('savings bring what they have booked once somebody says where they belong, and that stays as it is when the choice changes', async () => {
  const { says, pay, sync, figures, put } = await open();
  const save = async () => {
    says.current.push(pay('BARCLAYS SAVER', -20_000));
    says.saver.push(pay('BARCLAYS', 20_000));
    await sync();
    return figures();
  };
  expect(await save()).toEqual([2000, 3000, 0]);
  await put('Rava Devi');
  expect(await figures()).toEqual([1800, 3200, 0]);
  expect(await save()).toEqual([1600, 3400, 0]);
  await put('Barclays');
  expect(await save()).toEqual([1600, 3400, 0]);
  await put('Rava Devi');
  expect(await figures()).toEqual([1600, 3400, 0]);
});

test('Rava Devi chosen for the wrong account leaves nothing behind once that has its card', async () => {
  const { accounts, says, holds, pay, sync, figures, put, rows } = await open();
  holds.current = 400_000;
  await sync();
  const { resourceVersions } = await put('Rava Devi', accounts.current);
  expect(Object.keys(resourceVersions), 'windows ask about the opening balance').toContain('banks');
  expect(await figures()).toEqual([1000, 4000, 0]);
  says.current.push(pay('TESCO STORES', -1250));
  await sync();
  await put('Barclays', accounts.current);
  expect([await figures(), await rows()]).toEqual([[1987.5, 3000, 0], expect.arrayContaining([['Spending', 'Tesco', 12.5]])]);
});

test('nobody is asked to add a practice bank’s savings to the opening balance, and its name doesn’t make it one', async () => {
  const { context, user, says, holds, sync, figures, put } = await open();
  Object.assign(says, { practice: [], union: [] });
  Object.assign(holds, { practice: 850_000, union: 20_000 });
  for (const [id, institutionId, bank] of [
    ['practice', 'PRACTICE_BANK', 'Practice Bank'],
    ['union', 'GP_UNION', 'Practice Staff Credit Union'],
  ]) {
    const account = linkAccount(context, user.id, { id, institutionId, bank });
    await sync();
    await put('Rava Devi', account);
  }
  const { atOpening } = await user.get('/api/snaptrade/capital');
  expect([await figures(), atOpening]).toEqual([
    [-3700, 8700, 0],
    [{ place: 'Practice Staff Credit Union', amount: 200, reserveId: expect.any(Number) }],
  ]);
});
