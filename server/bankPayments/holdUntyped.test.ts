import { expect, test } from 'vitest';
import type { BankConnection as Linked } from '#domain/banks';
import type { BankReviewRow } from '#domain/bankRecords';
import { addDays, dayOf, formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import { disconnectAccounts } from '#server/banks/accounts';
import type { BankConnection } from '#server/banks/storedConnections';
import { DAY_MS } from '#server/core/time';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';
import type { BankTransaction } from './bankRecord';
import { findBrokenRecords } from './testing/brokenRecords';

/** Somebody who begins with £1,000.00 on 4 May, types what they pay, and links their bank some days later. */
async function begin() {
  let time = new Date(2026, 4, 4, 20).getTime();
  const { context, addUser, signIn } = openTestApp({ now: () => new Date(time) });
  await addUser().post('/onboarded', {
    region: 'United Kingdom',
    baseline: '1000.00',
    reserve: '0.00',
    cards: { DEBIT: ['Monzo', 'Joint'], CREDIT: ['Amex'] },
  });
  let user = signIn('ada');
  const transactions: BankTransaction[] = [];
  const today = () => dayOf(new Date(time));
  const linked = async () => (await user.get('/goCardless/getBanks')).connected[0] as Linked;
  return {
    get user() {
      return user;
    },
    sleep: (days: number) => {
      time += days * DAY_MS;
      user = signIn('ada');
    },
    /** Some days ago. */
    pay(counterparty: string, amount: Pence, days = 0, more: Partial<BankTransaction> = {}) {
      const day = addDays(today(), -days);
      const id = String(transactions.length);
      transactions.push({ id, status: 'booked', bookedOn: day, valuedOn: day, amount, counterparty, reference: '', ...more });
    },
    type: (name: string, amount: number, days = 0, card = 'Monzo') =>
      user.post('/insert/spending', {
        ...{ name, amount, card, date: formatDay(addDays(today(), -days)) },
        ...{ category: 'Home', region: '', isDpa: '0', description: '', sinkingFund: null },
      }),
    async link(card: string | null = 'Monzo') {
      const accountId = linkAccount(context, user.id, { id: 'bank', bank: 'Barclays', card });
      await syncAccounts(context, async () => ({ balance: null, transactions: structuredClone(transactions) }));
      return accountId;
    },
    unlink: () =>
      context.changes.commit(user.id, (raise) => {
        disconnectAccounts(context.store, { id: 'bank', userId: user.id, institutionId: 'bank' } as BankConnection, raise);
        context.store.prepare("DELETE FROM bank_connections WHERE id = 'bank'").run();
        raise('banks');
      }),
    choose: (accountId: string, configuredCard: string) => user.post(`/api/bank-sync/accounts/${accountId}`, { configuredCard }),
    missed: async () => (await linked()).recovery?.fromDate,
    async recover(recoveryChoice: string) {
      const { connectionId, recovery } = await linked();
      return user.post(`/api/bank-sync/accounts/${recovery!.accountId}`, { connectionId, recoveryChoice });
    },
    waiting: async () => (await user.get('/api/bank-sync/review?importState=new,needs_review')).transactions as BankReviewRow[],
    correctOpening: async (amount: string) => {
      const rows = (await user.get('/api/transactions/bootstrap')).transaction as LedgerEntry[];
      const { id } = rows.find(({ name }) => name === 'baseline')!;
      expect(await user.post('/insert/edit', { id, tag: 'Income', updates: { amount } })).toMatchObject({ success: true });
    },
    broken: () => findBrokenRecords(context.store, user.id),
    main: async () => (await user.get('/api/financial/summary')).disposable as number,
  };
}

type Ada = Awaited<ReturnType<typeof begin>>;

/** Two weeks of which she has typed the first two payments, under her own names. */
async function liveTwoWeeks({ pay, type, sleep }: Ada) {
  pay('BEFORE', -9900, 3);
  pay('THAT DAY', -700);
  sleep(14);
  pay('SAINSBURYS S/MKT', -3010, 12);
  pay('PRET A MANGER', -450, 10);
  pay('GREGGS', -450, 9);
  pay('SPAR', -1200, 6);
  pay('ACME SALARY', 50_000, 2);
  pay('BOOTS', -800);
  await type('Groceries', 30.1, 11);
  await type('Coffee', 4.5, 10);
}

test('who links their bank after two weeks is asked about what they haven’t typed, and everything counts once', async () => {
  const ada = await begin();
  await liveTwoWeeks(ada);
  expect(await ada.main()).toBe(965.4);
  await ada.link();
  expect(await ada.missed()).toBe('2026-05-09');
  await ada.recover('import');
  for (const { lumetoBankTransaction: record, transactionAmount } of await ada.waiting()) {
    expect(record.reconciliation, 'what she has typed is another payment').toBe(undefined);
    const { merchant: name, ...offer } = record.classification;
    const amount = transactionAmount.amount.replace('-', '');
    const choices = {
      ...offer,
      name,
      amount,
      category: offer.category || 'Home',
      expectedMatcherToken: record.mapping.expectedMatcherToken,
    };
    expect(await ada.user.post(`/api/bank-sync/review/${record.bankImportId}/import`, choices)).toMatchObject({ success: true });
  }
  expect([await ada.main(), ada.broken()]).toEqual([1000 - 30.1 - 9 - 12 + 500 - 8, []]);
});

test('what was typed for about the sum of one payment isn’t taken for another one of just that sum', async () => {
  const ada = await begin();
  ada.sleep(3);
  ada.pay('TESCO STORES 3124', -5966);
  ada.pay('SKY DIGITAL', -6000);
  await ada.type('Tesco', 60);
  // Typed to the penny, it is that one's alone.
  ada.pay('PRET A MANGER', -365);
  ada.pay('COSTA COFFEE', -465);
  await ada.type('Coffee', 3.65);
  await ada.link();
  await ada.recover('import');
  const asked = (await ada.waiting()).filter(({ lumetoBankTransaction }) => lumetoBankTransaction.reconciliation);
  expect(asked.map(({ transactionAmount }) => transactionAmount.amount).toSorted()).toEqual(['-59.66', '-60.00']);
});

test('what a file brought from before the opening balance isn’t taken for later payments of the same sum', async () => {
  const ada = await begin();
  const row = { ledger: 'Spending', category: 'Home', region: 'United Kingdom', card: 'Monzo', merchant: 'GREGGS' };
  const transactions = [{ ...row, amount: '4.50', date: '01/05/2026' }];
  await ada.user.post('/api/bulk-import/transactions', { transactions, keepsBalance: true });
  ada.pay('GREGGS', -450, 3);
  // Too new for the file, and booked on the day of the next one, which she types.
  ada.pay('GREGGS', -450, 0, { bookedOn: dayOf(new Date(2026, 4, 6)) });
  ada.sleep(7);
  for (const days of [5, 3, 0]) ada.pay('GREGGS', -450, days);
  await ada.type('Greggs', 4.5, 5);
  await ada.link();
  await ada.recover('import');
  expect([await ada.main(), await ada.waiting()]).toEqual([1000 - 3 * 4.5, []]);
});

test.each<[string, (ada: Ada) => Promise<unknown>, string | undefined]>([
  ['the card is chosen after the first reading', async (ada) => ada.choose(await ada.link(null), 'Monzo'), '2026-05-09'],
  ['the card is chosen before it', async (ada) => ada.link(), '2026-05-09'],
  [
    'another card was chosen first',
    async (ada) => {
      const id = await ada.link(null);
      for (const card of ['Amex', 'Joint', 'Monzo']) await ada.choose(id, card);
    },
    '2026-05-09',
  ],
  ['it has no card', async (ada) => ada.link(null), undefined],
  ['it is a credit card', async (ada) => ada.link('Amex'), '2026-05-06'],
  [
    'the opening balance was put right meanwhile',
    async (ada) => {
      await ada.correctOpening('900');
      ada.sleep(1);
      ada.pay('TODAY', -100);
      await ada.link();
    },
    '2026-05-19',
  ],
  [
    'savings that were there before have come into the opening balance',
    async (ada) => {
      await ada.user.post('/insert/restEasy', { entryKey: 'saved', amount: 300, name: 'Emergency Fund', date: '10/05/2026' });
      await ada.correctOpening('1300');
      await ada.link();
    },
    '2026-05-09',
  ],
  [
    'all was typed',
    async (ada) => {
      for (const [name, amount, days] of [
        ['Spar', 12, 6],
        ['Lunch', 4.5, 9],
        ['Boots', 8, 0],
      ] as const)
        await ada.type(name, amount, days);
      await ada.user.post('/insert/income', { name: 'Acme', amount: 500, date: '16/05/2026', category: 'Salary', region: '' });
      await ada.link();
    },
    undefined,
  ],
  [
    'its link was ended before the answer',
    async (ada) => {
      await ada.link();
      ada.unlink();
      await ada.link();
    },
    '2026-05-09',
  ],
])('what was missed before the link: %s', async (_, act, missed) => {
  const ada = await begin();
  await liveTwoWeeks(ada);
  await act(ada);
  expect(await ada.missed()).toBe(missed);
});
