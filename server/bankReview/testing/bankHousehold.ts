import type { BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import { attachAccounts, configureCard, readBankAccounts } from '#server/banks/accounts';
import { isoDate, type BankAggregator, type BankTransaction } from '#server/banks/aggregator';
import type { BankConnection } from '#server/banks/storedConnections';
import { syncDueAccounts } from '#server/banks/sync';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { openTestApp, type TestReply } from '#server/testing/testApp';

/** An account by its name in the test, its bank and its card; the first one is a current account, the rest credit cards. */
type LinkedAccount = [name: string, institution: string, card: string];

const usual: LinkedAccount[] = [
  ['current', 'Monzo', 'Monzo'],
  ['credit', 'American Express', 'Amex'],
];

/** A user with a current account and credit cards, whose banks say what the test puts into `says`. */
export async function openHousehold(before: BankTransaction[] = [], linked = usual) {
  let time = Date.UTC(2026, 4, 4, 12);
  const { context, addUser, signIn } = openTestApp({ now: () => new Date(time) });
  const { store } = context;
  const user = addUser();
  const [debit, ...credit] = linked.map(([, , card]) => card);
  writeCards(store, user.id, { CREDIT: credit, DEBIT: [debit] });
  const says: Record<string, BankTransaction[]> = Object.fromEntries(linked.map(([name]) => [name, name === 'current' ? before : []]));
  const accounts: Record<string, string> = {};
  for (const [name, institution, card] of linked) {
    store
      .prepare("INSERT INTO bank_connections VALUES (?, ?, ?, ?, 'connected', 'connected', ?, '', NULL, NULL, '')")
      .run(name, user.id, name, institution, name);
    const connection = { id: name, userId: user.id, institutionId: name, name: institution } as BankConnection;
    attachAccounts(context, connection, [{ id: name, number: name, name: `${name} account`, currency: 'GBP' }]);
    accounts[name] = readBankAccounts(store, user.id).at(-1)!.accountId;
    configureCard(store, user.id, accounts[name], card);
  }
  const readAccount: BankAggregator['readAccount'] = async (id) => ({ balance: 0, transactions: says[id] });
  const sync = async (days = 1) => {
    time += days * DAY_MS;
    store.prepare("UPDATE bank_accounts SET next_sync_at = ''").run();
    await syncDueAccounts(context, { readAccount } as BankAggregator, () => undefined);
  };
  await sync();
  let count = 0;
  const read = async (query = 'importState=new,needs_review'): Promise<BankReviewRow[]> =>
    (await user.get(`/api/bank-sync/review?${query}`)).transactions;
  return {
    context,
    user,
    /** Sessions end after some weeks. */
    signInAgain: () => signIn('ada'),
    accounts,
    says,
    sync,
    read,
    one: async () => (await read())[0].lumetoBankTransaction,
    /** A payment of today. */
    pay(counterparty: string, amount: number, more: Partial<BankTransaction> = {}): BankTransaction {
      const day = isoDate(time);
      return { id: `${(count += 1)}`, status: 'booked', bookedOn: day, valuedOn: day, amount, counterparty, reference: '', ...more };
    },
    decide: (record: BankTransactionMeta, action: string, body: object = {}): Promise<TestReply> =>
      user.post(`/api/bank-sync/review/${record.bankImportId}/${action}`, {
        expectedMatcherToken: record.mapping.expectedMatcherToken,
        ...body,
      }),
    rows: async () =>
      (await user.get('/api/transactions/bootstrap')).transaction.map(({ ledger, name, amount }: Record<string, unknown>) => [
        ledger,
        name,
        amount,
      ]),
  };
}

/** A form that was filled in. */
export const details = { ledger: 'Spending', name: 'Smith', category: 'Repairs', card: 'Monzo', region: 'United Kingdom' };
