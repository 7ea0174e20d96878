import { dayOf, formatDay } from '#domain/dates';
import type { BankTransaction } from '#server/bankPayments/bankRecord';
import { DAY_MS } from '#server/core/time';
import { openDemoUser } from '#server/demo/demoUser';
import { demoCards } from '#server/demo/household';
import { demoAccount } from '#server/demo/savings';
import { linkAccount, syncAccounts } from './linkedAccount';
import { openTestApp, type TestApp, type TestReply, type TestUser } from './testApp';

/** On which the household has payments that nobody has seen yet. */
export const HOUSEHOLD_DAY = new Date(2026, 4, 20, 12);

/** What its bank tells of. By their amounts they are found again: no other payment has these. */
export const REPORTED = { filed: 4011.11, ignored: 4022.22, typed: 4033.33, toBrokerage: 4044.44, takenBack: 4055.55, removed: 4066.66 };

/** A spending in the words of the bank review. */
export const FILED = { ledger: 'Spending', name: 'Harris', category: 'Gifts', card: demoCards.DEBIT[0], region: 'United Kingdom' };

/** Says what becomes of a payment that the bank has reported. */
export async function decide(user: TestUser, what: keyof typeof REPORTED, action: string, body: object = {}): Promise<TestReply> {
  const { transactions } = await user.get('/api/bank-sync/review?history=true&limit=500');
  const { lumetoBankTransaction: record } = transactions.find(
    ({ transactionAmount }: TestReply) => Number(transactionAmount.amount) === -REPORTED[what],
  );
  return user.post(`/api/bank-sync/review/${record.bankImportId}/${action}`, {
    expectedMatcherToken: record.mapping.expectedMatcherToken,
    expectedReviewToken: record.reconciliation?.reviewToken,
    ...body,
  });
}

/** The demo household, with a bank and a brokerage that wait for answers. */
export async function openDemoHousehold(): Promise<{ app: TestApp; user: TestUser }> {
  let time = HOUSEHOLD_DAY.getTime() - 4 * DAY_MS;
  const app = openTestApp({ now: () => new Date(time), isStage: true });
  const { context } = app;
  const { store } = context;
  openDemoUser(context);
  const user = app.signIn('Demo');

  linkAccount(context, user.id, { id: 'bank', bank: 'Starling', card: demoCards.DEBIT[0] });
  let transactions: BankTransaction[] = [];
  const sync = async () => {
    time += DAY_MS;
    await syncAccounts(context, async () => ({ balance: 0, transactions }));
  };
  const pay = (counterparty: string, amount: number): BankTransaction => {
    const day = dayOf(new Date(time));
    return {
      id: counterparty,
      status: 'booked',
      bookedOn: day,
      valuedOn: day,
      amount: -Math.round(amount * 100),
      counterparty,
      reference: '',
    };
  };
  await sync();
  transactions = [pay('J HARRIS', REPORTED.takenBack), pay('K HILL', REPORTED.removed)];
  await sync();
  for (const what of ['takenBack', 'removed'] as const) await decide(user, what, 'import', { ...FILED, amount: String(REPORTED[what]) });
  await user.post('/insert/spending', { ...FILED, amount: REPORTED.typed, name: 'Lunch', date: formatDay(dayOf(context.now())) });
  transactions = [
    pay('P WALKER', REPORTED.filed),
    pay('T YOUNG', REPORTED.ignored),
    pay('M REED', REPORTED.typed),
    pay('VANTAGE ISA', REPORTED.toBrokerage),
  ];
  await sync();
  await sync();

  store.prepare("UPDATE brokerage_links SET state = 'attention'").run();
  store
    .prepare(
      `INSERT INTO brokerage_activities (id, user_id, account_id, source_id, type, day, pence, currency, symbol, state)
       VALUES ('5d1c3f0a-7c52-4e0b-9a64-0c1f5f2f7a99', ?, ?, 'a', 'dividend', 20260510, 900, 'GBP', 'VWRL', 'open')`,
    )
    .run(user.id, demoAccount.id);
  return { app, user };
}
