import { expect, test } from 'vitest';
import { addDays, formatDay } from '#domain/dates';
import { bankMigrations } from '#server/banks/tables';
import { selectRecords, type BankTransaction } from './bankRecord';
import { openHousehold } from './testing/bankHousehold';
import { findBrokenRecords } from './testing/brokenRecords';
import { randomFrom } from './testing/year/life';

const shops = ['TESCO STORES', 'PRET A MANGER', 'IKEA LIMITED'];

/** Three weeks of payments, half of equal sums, some typed before, and a card's bill that both banks tell of. */
function liveSomeWeeks(seed: number) {
  const random = randomFrom(seed);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
  const told: { account: 'current' | 'credit'; said: BankTransaction; isTyped: boolean }[] = [];
  for (let index = 0; index < 30; index += 1) {
    const day = addDays(20260506, Math.floor(random() * 14));
    const amount = random() < 0.5 ? -390 : -100 - Math.floor(random() * 9000);
    const said = {
      id: `${index}`,
      status: 'booked',
      bookedOn: day,
      valuedOn: day,
      amount,
      counterparty: pick(shops),
      reference: `${index}`,
    } as const;
    told.push({ account: pick(['current', 'credit'] as const), said, isTyped: random() < 0.3 });
  }
  const bill = { status: 'booked', bookedOn: 20260512, valuedOn: 20260512 } as const;
  told.push({
    account: 'current',
    said: { ...bill, id: 'out', amount: -20_000, counterparty: 'AMERICAN EXPRESS', reference: '' },
    isTyped: false,
  });
  told.push({
    account: 'credit',
    said: { ...bill, id: 'in', amount: 20_000, counterparty: 'PAYMENT RECEIVED', reference: 'THANK YOU' },
    isTyped: false,
  });
  return { told, random };
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])('in whatever order payments are told, the ledger comes to the same (%i)', async (seed) => {
  const outcomes = [];
  for (const order of ['by day', 'at once', 'last first', 'at random'] as const) {
    const { told, random } = liveSomeWeeks(seed);
    const { says, sync, user, rows, read, context } = await openHousehold();
    await sync(20);
    for (const { account, said, isTyped } of told)
      if (isTyped)
        await user.post('/insert/spending', {
          ...{ name: said.counterparty, card: account === 'credit' ? 'Amex' : 'Monzo', category: 'Home', region: 'United Kingdom' },
          ...{ date: formatDay(said.valuedOn), amount: -said.amount / 100, isDpa: '0', description: '', sinkingFund: null },
        });
    const days = [...new Set(told.map(({ said }) => said.bookedOn))].sort();
    const sorted =
      order === 'at random' ? told.toSorted(() => random() - 0.5) : told.toSorted((a, b) => (a.said.bookedOn < b.said.bookedOn ? -1 : 1));
    const groups =
      order === 'at once'
        ? [sorted]
        : order === 'at random'
          ? sorted.map((each) => [each])
          : days.map((day) => sorted.filter(({ said }) => said.bookedOn === day));
    if (order === 'last first') groups.reverse();
    for (const group of groups) {
      for (const { account, said } of group) says[account] = [...says[account], said];
      await sync(0.05);
      expect(findBrokenRecords(context.store, user.id)).toEqual([]);
    }
    const standing = (await rows()).map(([ledger, , amount]: unknown[]) => `${ledger} ${amount}`).sort();
    outcomes.push({ standing, open: (await read()).length });
  }
  for (const outcome of outcomes.slice(1)) expect(outcome).toEqual(outcomes[0]);
});

test.each(Array.from({ length: 20 }, (_, index) => index + 1))(
  'what a bank leaves out for a reading, or books under another id, changes nothing (%i)',
  async (seed) => {
    const outcomes = [];
    for (const isFlawless of [true, false]) {
      const { told, random } = liveSomeWeeks(seed);
      const { says, sync, rows, read, context, user, accounts } = await openHousehold();
      await sync(2);
      const card = told.filter(({ said }) => said.counterparty !== 'AMERICAN EXPRESS' && said.amount < 0);
      // Each is pending at first, then booked; between them, and once more, it may be out of sight.
      const plan = new Map(
        card.map((each) => [each, { from: Math.floor(random() * 20), out: [random() * 30, random() * 30], isNew: random() < 0.5 }]),
      );
      for (let reading = 0; reading < 32; reading += 1) {
        for (const account of ['current', 'credit'] as const)
          says[account] = card.flatMap((each): BankTransaction[] => {
            const { from, out, isNew } = plan.get(each)!;
            if (each.account !== account || reading < from) return [];
            if (isFlawless) return [each.said];
            const isBooked = reading >= from + 4;
            const isHidden = reading < 30 && (reading === from + 4 || out.some((time) => Math.floor(time) === reading));
            if (isHidden) return [];
            return [isBooked ? { ...each.said, id: isNew ? `${each.said.id} booked` : each.said.id } : { ...each.said, status: 'pending' }];
          });
        await sync(0.3);
        expect(findBrokenRecords(context.store, user.id)).toEqual([]);
        for (const account of ['current', 'credit'] as const) {
          const days = says[account].map(({ bookedOn }) => bookedOn).sort();
          // How many there were on the oldest day of a long list, or before, the bank doesn't tell.
          const after = days.length < 20 ? 0 : days[0];
          const inSight = selectRecords(
            context.store,
            'WHERE account_id = ? AND gone_at IS NULL AND booked_on > ?',
            accounts[account],
            after,
          );
          if (days.length > 0) expect(inSight).toHaveLength(days.filter((day) => day > after).length);
        }
      }
      outcomes.push({
        standing: (await rows()).map(([ledger, , amount]: unknown[]) => `${ledger} ${amount}`).sort(),
        open: (await read()).length,
      });
    }
    expect(outcomes[1]).toEqual(outcomes[0]);
  },
);

test('payments that once gave way to another one are asked about', async () => {
  const { says, sync, pay, rows, read, context, decide } = await openHousehold();
  says.current = [pay('TESCO STORES', -1903), pay('TESCO STORES', -1250), pay('PRET A MANGER', -340), pay('PRET A MANGER', -340)];
  await sync();
  const { store } = context;
  const [first, second] = selectRecords(store, "WHERE payee_key = 'tesco' ORDER BY amount");
  store.prepare('DELETE FROM ledger_entries WHERE id = ?').run(first.entryId);
  store
    .prepare("UPDATE bank_records SET import_state = 'superseded', superseded_by = ? WHERE import_id = ?")
    .run(second.importId, first.importId);
  store.exec(bankMigrations.find(({ name }) => name === 'banks-12')!.sql);
  const waiting = (await read()).filter(({ transactionAmount }) => transactionAmount.amount === '-19.03');
  expect(waiting).toHaveLength(1);
  const { classification, ...record } = waiting[0].lumetoBankTransaction;
  expect(await decide({ ...record, classification }, 'import', { ...classification, name: 'Tesco', amount: '19.03' })).toMatchObject({
    success: true,
  });
  expect((await rows()).map(([, , amount]: unknown[]) => amount)).toContain(19.03);
});

test('a payment like one that was ignored and withdrawn is a new one', async () => {
  const { says, sync, pay, rows, read, decide } = await openHousehold();
  const lunch = pay('PRET A MANGER', -340);
  says.current = [pay('J SMITH', -500)];
  await sync();
  says.current = [...says.current, { ...lunch, status: 'pending' }];
  await sync();
  const [pending] = (await read('history=true&importState=new'))
    .map((row) => row.lumetoBankTransaction)
    .filter(({ bookingStatus }) => bookingStatus === 'pending');
  expect(await decide(pending, 'ignore')).toMatchObject({ success: true });
  says.current = says.current.slice(0, 1);
  await sync();
  says.current = [...says.current, { ...lunch, id: 'another' }];
  await sync();
  expect((await rows()).map(([, , amount]: unknown[]) => amount)).toEqual([3.4]);
});
