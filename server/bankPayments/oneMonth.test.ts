import { expect, test } from 'vitest';
import { firstConfig } from '#server/config/config';
import { writeDocument } from '#server/core/documents';
import { addOpeningBalance } from '#server/ledger/opening';
import { addLoan } from '#server/planning/loans/storedLoans';
import { openHousehold } from './testing/bankHousehold';

const region = 'United Kingdom';

/** One card is named like a shop, the other like half of "purchase". */
async function openMonth() {
  const household = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['lewis', 'NewDay', 'John Lewis'],
      ['chase', 'Chase', 'Chase'],
    ],
  );
  const { context, user } = household;
  writeDocument(context.store, user.id, 'config', firstConfig(region));
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  const loanId = addLoan(context.store, user.id, {
    name: 'Car loan',
    pence: 120_000,
    startDay: 20260501,
    months: 12,
    periods: [{ rate: 0 }],
  });
  return {
    ...household,
    loanId,
    async standing() {
      const { disposable, netWorth } = await user.get('/api/financial/summary');
      const { cardBalances } = await user.get('/api/credit/balances');
      const { globalTotals } = await user.post('/api/transaction/process', { months: [5], years: [2026] });
      const [lewis, chase] = cardBalances.map(({ rawAmount }: { rawAmount: number }) => rawAmount);
      return { main: disposable, netWorth, lewis, chase, spending: globalTotals.all, income: globalTotals.income - globalTotals.baseline };
    },
  };
}

type Month = Awaited<ReturnType<typeof openMonth>>;

/** Payments as their banks tell of them: account, payee, amount in pence, reference. */
const told: [account: string, payee: string, amount: number, reference: string][] = [
  ['current', 'NORTHWIND LTD', 200_000, 'SALARY'],
  ['current', 'TESCO STORES 3124', -6000, 'CARD PURCHASE'],
  ['current', 'JOHN LEWIS OXFORD ST', -8000, 'CARD PURCHASE'],
  ['current', 'CORNER CAFE', -1200, 'CARD PURCHASE'],
  ['lewis', 'IKEA LIMITED', -12_000, 'CARD PURCHASE'],
  ['lewis', 'LATE PAYMENT FEE REVERSAL', 1300, ''],
  ['chase', 'CURRYS', -10_000, 'INSTALMENT'],
  ['chase', 'CASH WITHDRAWAL LEEDS', -5000, ''],
  ['current', 'JOHN LEWIS FINANCE', -7000, 'DIRECT DEBIT'],
  ['lewis', 'PAYMENT RECEIVED', 7000, 'THANK YOU'],
  ['current', 'CAR LOAN', -10_000, 'DIRECT DEBIT'],
];

/** What people choose where they are asked and nothing is offered. */
const choices = { category: 'Other', region };

const date = '06/05/2026';
const said = { date, region, category: 'Home', isDpa: '0', description: '', sinkingFund: null };

const entered: [kind: string, name: string, amount: number, card?: string][] = [
  ['Income', 'Northwind', 2000],
  ['Spending', 'Tesco', 60, 'Monzo'],
  ['Spending', 'John Lewis', 80, 'Monzo'],
  ['Spending', 'Corner Cafe', 12, 'Monzo'],
  ['Spending', 'IKEA', 120, 'John Lewis'],
  ['Income', 'Late Payment Fee Reversal', 13, 'John Lewis'],
  ['Spending', 'Currys', 100, 'Chase'],
  ['CreditRepay', '', 70, 'John Lewis'],
];

async function byTyping({ user, loanId }: Month, rows = entered): Promise<void> {
  const type = async (kind: string, entry: object) =>
    expect(await user.post(`/insert/${kind}`, { ...said, ...entry })).toMatchObject({ success: true });
  const routes: Record<string, string> = { Income: 'income', Spending: 'spending', CreditRepay: 'credit' };
  for (const [kind, name, amount, card] of rows) await type(routes[kind], { name, amount, card, action: 'repayment' });
  await type('credit', { card: 'Chase', amount: 50, action: 'cash_advance' });
  await type('loan/repayments', { loanId, amount: 100, overpaymentAmount: 0 });
}

/** As the import sends what it has made of the banks' files. They have neither cash advances nor loans, which are typed. */
async function byFile(month: Month): Promise<void> {
  const transactions = entered.map(([ledger, merchant, amount, card = ''], index) => {
    const row = { ledger, merchant, originalMerchant: merchant, amount: String(amount), card, index, rowIndex: index };
    return { ...row, date, region, category: 'Home', description: '' };
  });
  const reply = await month.user.post('/api/bulk-import/transactions', { csvFileName: 'may.csv', transactions });
  expect(reply).toMatchObject({ insertedCount: entered.length });
  await byTyping(month, []);
}

async function byFeed({ says, pay, sync, read, decide }: Month, order = told): Promise<void> {
  for (const [account, payee, amount, reference] of order) {
    says[account] = [...says[account], pay(payee, amount, { reference, bookedOn: 20260506, valuedOn: 20260506 })];
    await sync(0.1);
  }
  // The questions that are left are answered as they are offered.
  for (const row of await read()) {
    const { classification, importState } = row.lumetoBankTransaction;
    const { merchant: name, loanRepayment, ...offer } = classification;
    const amount = row.transactionAmount.amount.replace('-', '');
    const filled = { ...offer, ...choices, category: offer.category || choices.category, loanId: loanRepayment?.loanId };
    const reply = await decide(row.lumetoBankTransaction, 'import', { ...filled, name, amount });
    expect([name, importState, reply.message ?? 'added']).toEqual([name, 'needs_review', 'added']);
  }
}

const backwards = (month: Month) => byFeed(month, told.toReversed());

test.each<[string, ((month: Month) => Promise<void>)[]]>([
  ['typing', [byTyping]],
  ['its banks’ feeds', [byFeed]],
  ['feeds that tell of the last payment first', [backwards]],
  ['its banks’ files', [byFile]],
  ['typing and feeds', [byTyping, byFeed]],
  ['files and feeds', [byFile, backwards]],
])('a month comes to the same by %s', async (_ways, ways) => {
  const expected = { main: 2728, netWorth: 1441, lewis: 37, chase: 150, spending: 372, income: 2013 };
  const month = await openMonth();
  for (const enter of ways) await enter(month);
  expect(await month.standing()).toEqual(expected);
});
