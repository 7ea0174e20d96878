import { expect, test } from 'vitest';
import { dayOf, type Day } from '#domain/dates';
import type { BankReviewRow } from '#domain/bankRecords';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { CardBalance } from '#domain/ledger/replies';
import type { Pence } from '#domain/money';
import { changeBankAccount } from '#server/banks/accounts';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';
import type { BankTransaction } from './bankRecord';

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
  return {
    user,
    link: (bank: string) => linkAccount(context, user.id, { id: bank, bank }),
    choose: (accountId: string, configuredCard: string) =>
      context.changes.commit(user.id, (raise) => {
        changeBankAccount(context, user.id, accountId, { configuredCard }, raise);
        raise('bankSync');
      }),
    pay(bank: string, counterparty: string, amount: Pence, status: BankTransaction['status'] = 'booked', reference = 'DIRECT DEBIT'): void {
      const day: Day = dayOf(new Date(time));
      accounts[bank].transactions.push({ status, bookedOn: day, valuedOn: day, amount, counterparty, reference });
      if (status === 'booked') accounts[bank].balance += amount;
    },
    sleep: (days: number) => void (time += days * DAY_MS),
    async read(days: number): Promise<void> {
      time += days * DAY_MS;
      await syncAccounts(context, async (bank) => structuredClone(accounts[bank]));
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

test('two accounts of one card owe both, until somebody deletes what their bank told', async () => {
  const { user, link, choose, read, standing } = begin();
  const accounts = [link('American Express'), link('American Express Gold')];
  await read(0);
  for (const account of accounts) choose(account, 'Amex');
  expect(await standing()).toEqual([1100, 0, 5000]);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  for (const { id, ledger } of transaction as LedgerEntry[]) if (ledger === 'CreditRepay') await user.post('/delete/credit', { id });
  await read(1);
  expect(await standing()).toEqual([0, 0, 5000]);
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
  pay('American Express', 'IKEA', 3000, 'booked', 'REFUND');
  await read(0);
  expect(await standing()).toEqual([880, 0, 5000]);
  await add('needs_review');
  expect(await standing()).toEqual([850, 0, 5000]);
});
