import { expect, test } from 'vitest';
import { addDays, dayOf, formatDay, type Day } from '#domain/dates';
import type { BankReviewRow } from '#domain/bankRecords';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { CardBalance } from '#domain/ledger/replies';
import type { Pence } from '#domain/money';
import { changeBankAccount, disconnectAccounts } from '#server/banks/accounts';
import { recover } from '#server/banks/recovery';
import type { BankConnection } from '#server/banks/storedConnections';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';
import type { BankTransaction } from './bankRecord';
import { details } from './testing/bankHousehold';

/** Somebody who has begun with £5,000.00, and owes £800.00 on their Amex. */
function begin() {
  let time = new Date(2026, 4, 4, 20).getTime();
  const { context, addUser } = openTestApp({ now: () => new Date(time) });
  const user = addUser();
  writeCards(context.store, user.id, { CREDIT: ['Amex', 'Barclaycard'], DEBIT: ['Monzo'] });
  addOpeningBalance(context, user.id, { baseline: 500_000, reserve: 0 });
  const accounts: Record<string, { balance: Pence; transactions: BankTransaction[] }> = {
    Monzo: { balance: 500_000, transactions: [] },
    'American Express': { balance: -80_000, transactions: [] },
    'American Express Gold': { balance: -30_000, transactions: [] },
  };
  const today = (): Day => dayOf(new Date(time));
  const seen = new Map<number, string>();
  /** What a window has read holds as long as it hears of no later version. */
  const expectFresh = async () => {
    const version = context.changes.versions(user.id).transactions;
    const rows = JSON.stringify((await user.get('/api/transactions/bootstrap')).transaction);
    expect(rows).toBe(seen.get(version) ?? rows);
    seen.set(version, rows);
  };
  return {
    user,
    accounts,
    link: (bank: string, currency?: string) => linkAccount(context, user.id, { id: bank, bank, currency }),
    choose: (accountId: string, configuredCard: string) =>
      context.changes.commit(user.id, (raise) => {
        changeBankAccount(context, user.id, accountId, { configuredCard }, raise);
        raise('bankSync');
      }),
    pay(
      bank: string,
      counterparty: string,
      amount: Pence,
      status: BankTransaction['status'] = 'booked',
      more: Partial<BankTransaction> = {},
    ) {
      const day = today();
      accounts[bank].transactions.push({ status, bookedOn: day, valuedOn: day, amount, counterparty, reference: 'DIRECT DEBIT', ...more });
      if (status === 'booked') accounts[bank].balance += amount;
    },
    importMissed: (bank: string) => context.changes.commit(user.id, (raise) => recover(context, user.id, bank, 'import', raise)),
    disconnect(bank: string): void {
      const connection = { id: bank, userId: user.id, institutionId: bank, name: bank } as BankConnection;
      context.changes.commit(user.id, (raise) => {
        disconnectAccounts(context.store, connection, raise);
        context.store.prepare('DELETE FROM bank_connections WHERE id = ?').run(bank);
        raise('bankSync');
      });
    },
    /** Of today, or some days later. */
    type: (kind: string, row: object, days = 0) =>
      user.post(`/insert/${kind}`, {
        category: 'Home',
        region: '',
        isDpa: '0',
        card: 'Amex',
        date: formatDay(addDays(today(), days)),
        ...row,
      }),
    sleep: (days: number) => void (time += days * DAY_MS),
    async read(days: number): Promise<void> {
      time += days * DAY_MS;
      await syncAccounts(context, async (bank) => structuredClone(accounts[bank]));
      await expectFresh();
    },
    /** Owed on Amex and on Barclaycard, and the main account. */
    async standing(): Promise<number[]> {
      const { cardBalances } = await user.get('/api/credit/balances');
      const { disposable } = await user.get('/api/financial/summary');
      return [...(cardBalances as CardBalance[]).map(({ rawAmount }) => rawAmount), disposable];
    },
  };
}

test('a linked credit card owes what its bank says, also after its bill and once a wrong card is put right', async () => {
  const { link, choose, pay, read, standing } = begin();
  const [current, credit] = [link('Monzo'), link('American Express')];
  pay('American Express', 'Tesco', -1000, 'pending');
  await read(0);
  choose(current, 'Monzo');
  choose(credit, 'Barclaycard');
  expect(await standing()).toEqual([0, 810, 5000]);
  choose(credit, 'Amex');
  expect(await standing()).toEqual([810, 0, 5000]);
  await read(2);
  pay('Monzo', 'AMERICAN EXPRESS', -80_000);
  await read(1);
  pay('American Express', 'PAYMENT RECEIVED', 80_000);
  await read(1);
  expect(await standing()).toEqual([10, 0, 4200]);
});

test('whoever types what they owe and links a card that evening has said it once, and a card chosen by mistake keeps its own sum', async () => {
  const { user, link, choose, read, type, standing } = begin();
  await type('credit', { amount: 800, action: 'amount_owed' });
  await type('credit', { amount: 300, action: 'amount_owed', card: 'Barclaycard' });
  const credit = link('American Express');
  await read(0);
  choose(credit, 'Barclaycard');
  choose(credit, 'Amex');
  expect(await standing()).toEqual([800, 300, 5000]);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  expect((transaction as LedgerEntry[]).filter(({ ledger }) => ledger === 'CreditRepay')).toHaveLength(2);
});

test('a purchase from before that day comes on top if its bank shows it only later', async () => {
  const { link, choose, pay, read, sleep, standing } = begin();
  const credit = link('American Express');
  await read(0);
  pay('American Express', 'Tesco', -1000);
  sleep(1);
  choose(credit, 'Amex');
  await read(0);
  expect(await standing()).toEqual([810, 0, 5000]);
});

test('a bill that is on its way to the card is paid already', async () => {
  const { link, choose, pay, read, standing } = begin();
  const current = link('Monzo');
  await read(0);
  choose(current, 'Monzo');
  await read(5);
  pay('Monzo', 'AMERICAN EXPRESS', -70_000);
  await read(1);
  const credit = link('American Express');
  await read(0);
  choose(credit, 'Amex');
  await read(1);
  pay('American Express', 'PAYMENT RECEIVED', 70_000);
  await read(0);
  expect(await standing()).toEqual([100, 0, 4300]);
});

test('two accounts of one card owe both, also once one is gone, until somebody deletes what their bank told', async () => {
  const { user, link, choose, read, standing, disconnect } = begin();
  const accounts = [link('American Express'), link('American Express Gold')];
  await read(0);
  for (const account of accounts) choose(account, 'Amex');
  expect(await standing()).toEqual([1100, 0, 5000]);
  disconnect('American Express Gold');
  await read(1);
  expect(await standing()).toEqual([1100, 0, 5000]);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  for (const { id, ledger } of transaction as LedgerEntry[]) if (ledger === 'CreditRepay') await user.post('/delete/credit', { id });
  await read(1);
  expect(await standing()).toEqual([0, 0, 5000]);
});

test('what somebody says of a linked card holds, with its pending purchases, also once its bank is linked anew', async () => {
  const { accounts, link, choose, pay, read, standing, disconnect, type } = begin();
  accounts['American Express'].balance = 0;
  choose(link('American Express'), 'Amex');
  await read(0);
  pay('American Express', 'IKEA', -6000, 'pending', { id: 'a' });
  await type('credit', { amount: 860, action: 'amount_owed' });
  accounts['American Express'].transactions[0].status = 'booked';
  await read(1);
  expect(await standing()).toEqual([860, 0, 5000]);
  await read(4);
  disconnect('American Express');
  choose(link('American Express'), 'Amex');
  await read(0);
  pay('American Express', 'TESCO', -1000);
  await read(1);
  expect(await standing()).toEqual([870, 0, 5000]);
});

test('money back for an older purchase lowers what is owed', async () => {
  const { user, link, choose, pay, read, standing } = begin();
  const credit = link('American Express');
  pay('American Express', 'IKEA', -8000);
  await read(0);
  choose(credit, 'Amex');
  const add = async (importState: string) => {
    const { transactions } = await user.get(`/api/bank-sync/review?importState=${importState}`);
    const [{ lumetoBankTransaction, transactionAmount }] = transactions as BankReviewRow[];
    const { classification, mapping, bankImportId } = lumetoBankTransaction;
    const { merchant: name, ...offer } = classification;
    const amount = transactionAmount.amount.replace('-', '');
    await user.post(`/api/bank-sync/review/${bankImportId}/import`, {
      ...{ ...offer, name, amount, category: offer.category || 'Home' },
      expectedMatcherToken: mapping.expectedMatcherToken,
    });
  };
  await add('baseline');
  await read(4);
  pay('American Express', 'IKEA', 3000, 'booked', { reference: 'REFUND' });
  await read(0);
  expect(await standing()).toEqual([850, 0, 5000]);
  await add('needs_review');
  expect(await standing()).toEqual([850, 0, 5000]);
});

type Household = ReturnType<typeof begin>;

test.each<[string, (household: Household) => Promise<unknown>, number[]]>([
  [
    'a pump asked for more than it took in the end',
    async ({ link, choose, pay, read, accounts }) => {
      pay('American Express', 'SHELL', -10_000, 'pending', { id: 'a' });
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      accounts['American Express'].transactions = [];
      await read(1);
      pay('American Express', 'SHELL', -4500, 'booked', { id: 'b', valuedOn: 20260504 });
      await read(0);
    },
    [845, 0, 5000],
  ],
  [
    'a bill was on its way when both banks were linked, and the opening balance is without it',
    async ({ user, link, choose, pay, read }) => {
      pay('Monzo', 'AMERICAN EXPRESS', -30_000, 'booked', { bookedOn: 20260503, valuedOn: 20260503 });
      const [current, credit] = [link('Monzo'), link('American Express')];
      await read(0);
      choose(current, 'Monzo');
      choose(credit, 'Amex');
      await read(1);
      pay('American Express', 'PAYMENT RECEIVED', 30_000);
      await read(0);
      const { transactions } = await user.get('/api/bank-sync/review?importState=needs_review');
      const [{ lumetoBankTransaction: asked }] = transactions as BankReviewRow[];
      const { expectedMatcherToken } = asked.mapping;
      await user.post(`/api/bank-sync/review/${asked.bankImportId}/ignore`, { expectedMatcherToken });
    },
    [500, 0, 5000],
  ],
  [
    'the first of its two accounts tells late of an older purchase',
    async ({ link, choose, pay, read }) => {
      const accounts = [link('American Express'), link('American Express Gold')];
      await read(0);
      for (const account of accounts) choose(account, 'Amex');
      await read(1);
      pay('American Express', 'ZARA', -2000, 'booked', { valuedOn: 20260503 });
      await read(0);
    },
    [1120, 0, 5000],
  ],
  [
    'it shows a bill a day before the account that paid it',
    async ({ link, choose, pay, read }) => {
      pay('American Express', 'PAYMENT RECEIVED', 30_000);
      const [current, credit] = [link('Monzo'), link('American Express')];
      await read(0);
      choose(current, 'Monzo');
      choose(credit, 'Amex');
      await read(1);
      pay('Monzo', 'AMERICAN EXPRESS', -30_000);
      await read(0);
    },
    [500, 0, 4700],
  ],
  [
    'it has a new number, and the former account stays for its rules',
    async ({ user, accounts, link, choose, pay, read, disconnect }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      pay('American Express', 'J SMITH', -1000);
      await read(1);
      const { transactions } = await user.get('/api/bank-sync/review?importState=needs_review');
      const [{ lumetoBankTransaction: asked }] = transactions as BankReviewRow[];
      const { expectedMatcherToken } = asked.mapping;
      const choices = { ...details, card: 'Amex', amount: '10.00', rememberMapping: true, expectedMatcherToken };
      await user.post(`/api/bank-sync/review/${asked.bankImportId}/import`, choices);
      disconnect('American Express');
      accounts['American Express Gold'].balance = -81_000;
      choose(link('American Express Gold'), 'Amex');
      await read(1);
    },
    [810, 0, 5000],
  ],
  [
    'a purchase and a bill are typed without their pence, and wait, and one about as high is yet to be told',
    async ({ link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await read(1);
      pay('American Express', 'NORTHERN TRAINS', -14_860, 'pending');
      await type('spending', { name: 'Train', amount: 149 });
      pay('American Express', 'PAYMENT RECEIVED', 20_264);
      await type('credit', { amount: 203, action: 'repayment' });
      pay('American Express', 'IKEA', -5000, 'pending');
      await type('spending', { name: 'Zara', amount: 45.5 });
      pay('American Express', 'J SMITH', -2340, 'pending');
      await type('spending', { name: 'Taxi', amount: 30 });
      for (const [name, amount] of Object.entries({ 'PRET A MANGER': -1250, UBER: -1160 }))
        pay('American Express', name, amount, 'pending');
      for (const name of ['Lunch', 'Ride']) await type('spending', { name, amount: 12 });
      await read(0);
    },
    [918.96, 0, 4797],
  ],
  [
    'what was paid there before, or has its row, was about as high as what is typed next',
    async ({ link, choose, pay, read, type }) => {
      pay('American Express', 'K LARSEN', -3850);
      choose(link('American Express'), 'Amex');
      await read(0);
      await read(1);
      await type('spending', { name: 'Present', amount: 40 });
      pay('American Express', 'TESCO STORES', -390);
      await read(0);
      await type('spending', { name: 'Tesco', amount: 3.9 });
      await read(0);
    },
    [886.3, 0, 5000],
  ],
  [
    'a purchase that was typed before is dated later by its bank',
    async ({ user, link, choose, pay, read, type }) => {
      await type('spending', { name: 'Zara', amount: 60 });
      const credit = link('American Express');
      await read(3);
      choose(credit, 'Amex');
      await read(1);
      pay('American Express', 'ZARA', -6000);
      await read(0);
      const { transactions } = await user.get('/api/bank-sync/review?importState=needs_review');
      for (const { lumetoBankTransaction: asked } of transactions as BankReviewRow[]) {
        const [{ ledgerType, ledgerId }] = asked.reconciliation!.candidates;
        const expectedReviewToken = asked.reconciliation!.reviewToken;
        await user.post(`/api/bank-sync/review/${asked.bankImportId}/reconcile`, {
          expectedReviewToken,
          action: 'link',
          ledgerType,
          ledgerId,
        });
      }
      await read(1);
    },
    [860, 0, 5000],
  ],
  [
    'somebody has ignored what they had typed under another name and without its pence',
    async ({ user, link, choose, pay, read, type }) => {
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(1);
      await type('spending', { name: 'Lunch', amount: 12 });
      pay('American Express', 'PRET A MANGER', -1250);
      await read(0);
      const { transactions } = await user.get('/api/bank-sync/review?importState=needs_review');
      const [{ lumetoBankTransaction: asked }] = transactions as BankReviewRow[];
      const { expectedMatcherToken } = asked.mapping;
      await user.post(`/api/bank-sync/review/${asked.bankImportId}/ignore`, { expectedMatcherToken });
      await read(1);
    },
    [812.5, 0, 5000],
  ],
  [
    'somebody has given it another amount',
    async ({ user, link, choose, pay, read }) => {
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      const { transaction } = await user.get('/api/transactions/bootstrap');
      const { id } = (transaction as LedgerEntry[]).find(({ ledger }) => ledger === 'CreditRepay')!;
      await user.post('/insert/edit', { id, tag: 'CreditRepay', updates: { amount: 650 } });
      await read(1);
      pay('American Express', 'BOOTS', -1000);
      await read(0);
    },
    [660, 0, 5000],
  ],
  [
    'somebody has corrected it while a hold was pending that is given back, and a meal that gets a tip',
    async ({ link, choose, pay, read, type, accounts }) => {
      const amex = accounts['American Express'];
      amex.balance = -20_000;
      choose(link('American Express'), 'Amex');
      pay('American Express', 'HERTZ', -10_000, 'pending', { id: 'a' });
      pay('American Express', 'DISHOOM', -4200, 'pending', { id: 'b' });
      await read(0);
      await type('credit', { amount: 942, action: 'amount_owed' });
      amex.transactions = [{ ...amex.transactions[1], status: 'booked', amount: -4700 }];
      await read(2);
    },
    [847, 0, 5000],
  ],
  [
    'somebody has corrected it, with a purchase that the bank tells only once it is booked',
    async ({ link, choose, pay, read, sleep, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await type('credit', { amount: 860, action: 'amount_owed' });
      await type('spending', { name: 'Boots', amount: 10, entryKey: 'boots' });
      pay('American Express', 'IKEA', -6000);
      pay('American Express', 'BOOTS', -1000);
      await read(2);
      sleep(1);
      pay('American Express', 'TESCO', -500);
      await read(0);
    },
    [875, 0, 5000],
  ],
  [
    'somebody has corrected it, and goes shopping an hour later',
    async ({ link, choose, pay, read, type, accounts }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await type('credit', { amount: 650, action: 'amount_owed' });
      pay('American Express', 'TESCO', -1000, 'pending', { id: 'a' });
      await read(0);
      accounts['American Express'].transactions[0].status = 'booked';
      await read(2);
    },
    [660, 0, 5000],
  ],
  [
    'somebody has corrected it by what its bank hadn’t told yet, and goes shopping then',
    async ({ link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      pay('American Express', 'IKEA', -6000, 'pending');
      await type('credit', { amount: 860, action: 'amount_owed' });
      pay('American Express', 'TESCO', -1000, 'pending');
      await read(1);
    },
    [870, 0, 5000],
  ],
  [
    'a purchase was typed with another sum, and both stay in the ledger',
    async ({ link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await type('spending', { name: 'Dishoom', amount: 42 });
      pay('American Express', 'DISHOOM', -4700);
      await read(1);
      await read(14);
    },
    [847, 0, 5000],
  ],
  [
    'somebody has corrected it with a purchase that they had typed twice, and deletes one of the two',
    async ({ user, link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await type('spending', { name: 'Zara', amount: 60 });
      const { rowId: id } = await type('spending', { name: 'Zara', amount: 60 });
      await type('credit', { amount: 860, action: 'amount_owed' });
      pay('American Express', 'ZARA', -6000, 'pending');
      await read(0);
      await user.post('/delete/spending', { id });
    },
    [860, 0, 5000],
  ],
  [
    'somebody has corrected it, and deletes that again',
    async ({ user, link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(0);
      await read(1);
      const { rowId: id } = await type('credit', { amount: 650, action: 'amount_owed' });
      pay('American Express', 'TESCO', -1000, 'pending');
      await read(1);
      await user.post('/delete/credit', { id });
    },
    [810, 0, 5000],
  ],
  [
    'a purchase is typed while it is pending, and one that nobody typed is ignored once it is booked',
    async ({ user, link, choose, pay, read, type }) => {
      choose(link('American Express'), 'Amex');
      await read(1);
      pay('American Express', 'ZARA', -6000, 'pending');
      pay('American Express', 'CAFE LUNA', -900);
      await read(0);
      await type('spending', { name: 'Zara', amount: 60 });
      const { transactions } = await user.get('/api/bank-sync/review?importState=needs_review');
      const [{ lumetoBankTransaction: asked }] = transactions as BankReviewRow[];
      const { expectedMatcherToken } = asked.mapping;
      await user.post(`/api/bank-sync/review/${asked.bankImportId}/ignore`, { expectedMatcherToken });
    },
    [869, 0, 5000],
  ],
  [
    'it says that in euros, which nobody can add up',
    async ({ link, choose, read }) => {
      const credit = link('American Express', 'EUR');
      await read(0);
      choose(credit, 'Amex');
    },
    [0, 0, 5000],
  ],
  [
    'it says what may still be spent',
    async ({ link, choose, pay, read, accounts }) => {
      accounts['American Express'].balance = 120_000;
      choose(link('American Express'), 'Amex');
      await read(0);
      pay('American Express', 'TESCO', -1000);
      await read(1);
    },
    [10, 0, 5000],
  ],
  [
    'next month’s bill was typed ahead',
    async ({ link, choose, read, type }) => {
      await type('credit', { amount: 300, action: 'repayment' }, 20);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(7);
    },
    [500, 0, 4700],
  ],
  [
    'it was typed for weeks, and owes nothing on that day',
    async ({ link, choose, read, type, accounts }) => {
      await type('credit', { amount: 800, action: 'repayment' });
      accounts['American Express'].balance = 0;
      await read(20);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
    },
    [0, 0, 4200],
  ],
  [
    'a purchase was typed the day before, and the bank shows it only once it is booked',
    async ({ link, choose, pay, read, type }) => {
      await type('spending', { name: 'Zara', amount: 60 }, -1);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(1);
      pay('American Express', 'ZARA', -6000);
      await read(0);
      await read(6);
    },
    [860, 0, 5000],
  ],
  [
    'it books a purchase, and takes it back before anybody has looked',
    async ({ link, choose, pay, read, accounts }) => {
      pay('American Express', 'TESCO', -1000);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(1);
      pay('American Express', 'GRAND HOTEL', -6000);
      await read(1);
      accounts['American Express'].transactions.pop();
      accounts['American Express'].balance += 6000;
      await read(4);
    },
    [810, 0, 5000],
  ],
  [
    'its balance has what is pending, too',
    async ({ link, choose, pay, read, accounts }) => {
      pay('American Express', 'ZARA', -6000, 'pending', { id: 'a' });
      accounts['American Express'].balance = -86_000;
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      accounts['American Express'].transactions[0].status = 'booked';
      await read(4);
    },
    [860, 0, 5000],
  ],
  [
    'its balance has what is pending, too, and each day brings a purchase',
    async ({ link, choose, pay, read, accounts }) => {
      const amex = accounts['American Express'];
      choose(link('American Express'), 'Amex');
      for (const pence of [1100, 1200, 1300, 1400]) {
        for (const one of amex.transactions) one.status = 'booked';
        pay('American Express', 'TESCO', -pence, 'pending', { id: `${pence}` });
        amex.balance -= pence;
        await read(1);
      }
    },
    [850, 0, 5000],
  ],
  [
    'its balance is a day old, and each day brings a purchase',
    async ({ link, choose, pay, read, accounts, sleep }) => {
      const amex = accounts['American Express'];
      choose(link('American Express'), 'Amex');
      for (const pence of [1100, 1200, 1300, 1400]) {
        const { balance } = amex;
        pay('American Express', 'TESCO', -pence);
        const now = amex.balance;
        amex.balance = balance;
        await read(0);
        amex.balance = now;
        sleep(1);
      }
    },
    [850, 0, 5000],
  ],
  [
    'it shows only what is new after some weeks',
    async ({ link, choose, pay, read, accounts }) => {
      pay('American Express', 'IKEA', -8000);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(3);
      accounts['American Express'].transactions = [];
      await read(20);
      pay('American Express', 'TESCO', -1000);
      await read(0);
    },
    [890, 0, 5000],
  ],
  [
    'it shows a purchase twice for some days',
    async ({ link, choose, pay, read, accounts }) => {
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(1);
      pay('American Express', 'ZARA', -6000, 'booked', { id: 'a' });
      await read(0);
      const { transactions } = accounts['American Express'];
      transactions.push({ ...transactions[0], id: 'b' });
      await read(4);
      transactions.pop();
      pay('American Express', 'TESCO', -1000);
      await read(4);
    },
    [870, 0, 5000],
  ],
  [
    'its balance has what the bank shows only days later',
    async ({ link, choose, pay, read, accounts }) => {
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      pay('American Express', 'TESCO', -1000);
      await read(3);
      accounts['American Express'].balance -= 6000;
      await read(3);
      pay('American Express', 'ZARA', -6000);
      accounts['American Express'].balance += 6000;
      await read(0);
    },
    [870, 0, 5000],
  ],
  [
    'one of its two accounts gets a card of its own after weeks',
    async ({ link, choose, pay, read, standing }) => {
      const [, gold] = [link('American Express'), link('American Express Gold')].map((id) => (choose(id, 'Amex'), id));
      await read(0);
      pay('American Express Gold', 'TESCO', -1000);
      await read(1);
      await read(16);
      await standing();
      await read(16);
      choose(gold, 'Barclaycard');
    },
    [800, 310, 5000],
  ],
  [
    'the bank takes month by month what was typed as a whole',
    async ({ link, choose, pay, read, type }) => {
      await type('spending', { name: 'Currys', amount: 300, isDpa: '3' }, -10);
      pay('American Express', 'CURRYS', -10_000, 'booked', { bookedOn: 20260424, valuedOn: 20260424 });
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await read(20);
      pay('American Express', 'CURRYS', -10_000);
      await read(1);
    },
    [1000, 0, 5000],
  ],
  [
    'a purchase that its bank had shown is typed as well',
    async ({ link, choose, pay, read, type }) => {
      pay('American Express', 'TESCO', -2500);
      const credit = link('American Express');
      await read(0);
      choose(credit, 'Amex');
      await type('spending', { name: 'Tesco', amount: 25 });
      await type('spending', { name: 'Zara', amount: 40 });
    },
    [865, 0, 5000],
  ],
])('a linked credit card owes what its bank says, also if %s', async (_what, happen, expected) => {
  const household = begin();
  await happen(household);
  expect(await household.standing()).toEqual(expected);
});

test('what was paid from the main account before its bank was linked leaves that when it is typed', async () => {
  const { link, choose, pay, read, type, standing } = begin();
  await read(10);
  pay('Monzo', 'TESCO', -2500);
  const current = link('Monzo');
  await read(0);
  choose(current, 'Monzo');
  await type('spending', { name: 'Tesco', amount: 25, card: 'Monzo' });
  expect(await standing()).toEqual([0, 0, 4975]);
});

test.each(['current account first', 'credit card first', 'both at once'])(
  'who links their credit card after weeks brings in what nobody has typed, and owes the same: %s',
  async (order) => {
    const { user, link, choose, pay, type, read, standing, importMissed } = begin();
    const linkCard = (bank: string, card: string) => choose(link(bank), card);
    if (order === 'current account first') linkCard('Monzo', 'Monzo');
    await read(2);
    pay('American Express', 'TESCO STORES', -3000);
    await read(3);
    pay('American Express', 'SHELL', -4000);
    await type('spending', { name: 'Tesco', amount: 30 }, -3);
    await read(4);
    pay('Monzo', 'AMERICAN EXPRESS', -80_000);
    await read(1);
    pay('American Express', 'PAYMENT RECEIVED', 80_000);
    pay('American Express', 'BOOTS', -500);
    await read(4);
    linkCard('American Express', 'Amex');
    if (order === 'both at once') linkCard('Monzo', 'Monzo');
    await read(0);
    const owedBefore = (await standing())[0];
    importMissed('American Express');
    await read(1);
    if (order === 'credit card first') linkCard('Monzo', 'Monzo');
    await read(0);
    if (order !== 'current account first') importMissed('Monzo');
    await read(1);
    expect([owedBefore, ...(await standing())]).toEqual([75, 75, 0, 4200]);
    const { transaction } = await user.get('/api/transactions/bootstrap');
    const bought = (transaction as LedgerEntry[]).filter(({ ledger }) => ledger === 'Spending');
    expect(bought.map(({ name, amount }) => [name, amount])).toEqual([
      ['Boots', 5],
      ['Shell', 40],
      ['Tesco', 30],
    ]);
  },
);
