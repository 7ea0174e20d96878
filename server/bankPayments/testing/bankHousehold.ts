import type { BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import { dayOf, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp, type TestReply } from '#server/testing/testApp';
import type { BankTransaction } from '../bankRecord';

/**
 * An account by its name in the test, its bank and its card. All but the first one are credit cards, unless the test says that
 * they have none, or a debit card.
 */
type LinkedAccount = [name: string, institution: string, card: string | null, kind?: 'debit'];

const usual: LinkedAccount[] = [
  ['current', 'Monzo', 'Monzo'],
  ['credit', 'American Express', 'Amex'],
];

/** A user with a current account and credit cards, whose banks say what the test puts into `says`. */
export async function openHousehold(before: BankTransaction[] = [], linked = usual) {
  let time = new Date(2026, 4, 4, 12).getTime();
  const { context, addUser, signIn } = openTestApp({ now: () => new Date(time) });
  const { store } = context;
  const user = addUser();
  const cards = (isDebit: boolean) =>
    linked.flatMap(([, , card, kind], index) => (card !== null && isDebit === (index === 0 || kind === 'debit') ? card : []));
  writeCards(store, user.id, { CREDIT: cards(false), DEBIT: cards(true) });
  const says: Record<string, BankTransaction[]> = Object.fromEntries(linked.map(([name]) => [name, name === 'current' ? before : []]));
  /** From when on a bank shows all, where it goes back less far than it was asked. */
  const reaches: Record<string, Day> = {};
  /** What an account has by its bank's word, which says nothing of others. */
  const holds: Record<string, Pence> = {};
  const accounts: Record<string, string> = {};
  for (const [name, bank, card] of linked)
    accounts[name] = linkAccount(context, user.id, { id: name, bank, name: `${name} account`, card });
  const sync = async (days = 1) => {
    time += days * DAY_MS;
    await syncAccounts(context, async (id) => ({ balance: holds[id] ?? null, transactions: says[id], since: reaches[id] }));
  };
  await sync();
  let count = 0;
  const read = async (query = 'importState=new,needs_review'): Promise<BankReviewRow[]> =>
    (await user.get(`/api/bank-sync/review?${query}`)).transactions;
  return {
    context,
    user,
    addUser,
    /** Sessions end after some weeks. */
    signInAgain: () => signIn('ada'),
    accounts,
    says,
    reaches,
    holds,
    sync,
    read,
    one: async () => (await read())[0].lumetoBankTransaction,
    /** A payment of today. */
    pay(counterparty: string, amount: number, more: Partial<BankTransaction> = {}): BankTransaction {
      const day = dayOf(new Date(time));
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
