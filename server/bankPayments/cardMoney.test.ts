import { expect, test } from 'vitest';
import type { MonthlyReport } from '#domain/monthlyReport';
import { misfiledRowsMigrations } from '#server/bankReview/misfiledRows';
import { dropAccounts } from '#server/banks/accounts';
import type { BankConnection } from '#server/banks/storedConnections';
import { firstConfig } from '#server/config/config';
import { writeDocument } from '#server/core/documents';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { writeBudgets } from '#server/planning/budgets';
import { linkAccount } from '#server/testing/linkedAccount';
import { details, openHousehold } from './testing/bankHousehold';

/** A thousand in the main account, a current account and a credit card whose banks tell of one payment a day. */
async function openLedger(creditCards: string[] = []) {
  const household = await openHousehold();
  const { context, user, says, sync, pay, read, decide } = household;
  writeCards(context.store, user.id, { CREDIT: ['Amex', ...creditCards], DEBIT: ['Monzo'] });
  writeDocument(context.store, user.id, 'config', firstConfig('United Kingdom'));
  const categories = ['Groceries', 'Home', 'Repairs', 'Shopping'];
  writeBudgets(context.store, user.id, { 2026: { All: { amount: 900, categories, onPreview: true } } });
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  const typed = { date: '05/05/2026', region: 'United Kingdom', category: 'Home', isDpa: '0', description: '', sinkingFund: null };
  const tell = async (account: 'current' | 'credit', payee: string, amount: number, reference = '') => {
    says[account] = [...says[account], pay(payee, amount, { reference })];
    await sync();
  };
  const waiting = async () => (await read()).map(({ lumetoBankTransaction }) => lumetoBankTransaction);
  return {
    ...household,
    waiting,
    type: (kind: string, fields: object) => user.post(`/insert/${kind}`, { ...typed, ...fields }),
    card: (payee: string, amount: number, reference?: string) => tell('credit', payee, amount, reference),
    bank: (payee: string, amount: number, reference?: string) => tell('current', payee, amount, reference),
    /** What is asked, as the form is filled in. */
    offered: async () =>
      (await waiting()).map(({ classification: { ledger, action, category, card } }) =>
        [action ?? ledger, category, card].filter(Boolean).join(' '),
      ),
    /** Adds what waits as it is offered, but for what the test says. */
    add: async (choices: object = {}) => {
      const [record] = await waiting();
      const { merchant: name, ...offer } = record.classification;
      const amount = (await read())[0].transactionAmount.amount.replace('-', '');
      return decide(record, 'import', { rememberMapping: true, ...offer, name, amount, ...choices });
    },
    /** Says that what is asked about is what the question names. */
    async confirm() {
      const asking = (await waiting()).find(({ reconciliation }) => reconciliation)!;
      const { candidates, reviewToken: expectedReviewToken } = asking.reconciliation!;
      const [{ bankImportId: candidateBankImportId, ledgerId, ledgerType }] = candidates;
      const action = candidateBankImportId ? 'settle' : 'link';
      return decide(asking, 'reconcile', { action, expectedReviewToken, candidateBankImportId, ledgerId, ledgerType });
    },
    /** Main account, owed on Amex, spending and income. */
    standing: async () => {
      const { disposable } = await user.get('/api/financial/summary');
      const { cardBalances } = await user.get('/api/credit/balances');
      const { globalTotals } = await user.post('/api/transaction/process', { months: [0], years: [1] });
      const income = globalTotals.income - globalTotals.baseline;
      return `M ${disposable} D ${cardBalances[0].rawAmount} S ${globalTotals.all} I ${income}`;
    },
    /** Once the month is over: what the ledger says of it, and what its report and budgets do. */
    async tellMonth() {
      await sync(31);
      const reader = household.signInAgain();
      const { globalTotals } = await reader.post('/api/transaction/process', { months: [5], years: [2026] });
      const { report } = await reader.get('/api/financial/monthly-report?year=2026&month=5');
      const figures = Object.fromEntries(
        (report as MonthlyReport).sections.flatMap(({ metrics, points }) =>
          [...metrics, ...points].map(({ label, value }) => [label, Number(value)]),
        ),
      );
      const { processed } = await reader.get('/insights?months=5&years=2026');
      const { cardBalances } = await reader.get('/api/credit/balances');
      const { 'Spending recorded': spent = 0, 'Money in': income = 0, 'Credit card balance change': owed = 0 } = figures;
      return {
        ledger: [globalTotals.all, globalTotals.all, globalTotals.income - globalTotals.baseline, cardBalances[0].rawAmount],
        others: [spent, processed.budgetStats[0].spent, income, owed],
      };
    },
  };
}

type Ledger = Awaited<ReturnType<typeof openLedger>>;

test.each<[string, (ledger: Ledger) => Promise<unknown>, string]>([
  [
    'a refund of a purchase that the bank told of',
    async ({ card }) => {
      await card('IKEA', -8000);
      await card('IKEA', 3000);
    },
    'M 1000 D 50 S 50 I 0',
  ],
  [
    'a refund of a purchase that was typed, and the next one',
    async ({ type, card, offered, add }) => {
      await type('spending', { amount: 80, name: 'Ikea Leeds', card: 'Amex' });
      await card('IKEA', 3000);
      expect(await offered()).toEqual(['Income Refund Amex']);
      await add();
      await card('IKEA', 2500);
    },
    'M 1000 D 25 S 80 I 55',
  ],
  [
    'a refund that was typed as income',
    async ({ type, card }) => {
      await type('spending', { amount: 80, name: 'IKEA', card: 'Amex' });
      await type('income', { amount: 30, name: 'IKEA' });
      await card('IKEA', 3000);
    },
    'M 1000 D 50 S 80 I 30',
  ],
  [
    'a refund the day after a typed repayment of the same sum',
    async ({ type, card }) => {
      await card('IKEA', -3000);
      await type('credit', { amount: 30, card: 'Amex', action: 'repayment' });
      await card('IKEA', 3000);
    },
    'M 970 D -30 S 0 I 0',
  ],
  [
    'a refund that the user takes for none of two purchases',
    async ({ card, one, decide, add }) => {
      await card('IKEA', -8000);
      await card('IKEA', -8000);
      await card('IKEA', 3000);
      const { reconciliation } = await one();
      await decide(await one(), 'reconcile', { action: 'separate', expectedReviewToken: reconciliation!.reviewToken });
      await add();
    },
    'M 1000 D 130 S 160 I 30',
  ],
  [
    'a bill that is typed once the card’s bank has told of it',
    async ({ type, card, one, decide }) => {
      await card('PAYMENT RECEIVED', 5000);
      await type('credit', { amount: 50, card: 'Amex', action: 'repayment' });
      await decide(await one(), 'remove');
    },
    'M 950 D -50 S 0 I 0',
  ],
  [
    'a refund as high as a bill of the same days',
    async ({ card, bank }) => {
      await card('IKEA', -5000);
      await bank('AMERICAN EXPRESS', -5000);
      await card('IKEA', 5000);
      await card('PAYMENT RECEIVED', 5000);
    },
    'M 950 D -50 S 0 I 0',
  ],
  [
    'a fee that the card’s bank gives back',
    async ({ card, offered, add }) => {
      await card('LATE PAYMENT FEE REVERSAL', 1200);
      expect(await offered()).toEqual(['Income Refund Amex']);
      await add();
    },
    'M 1000 D -12 S 0 I 12',
  ],
  [
    'interest, whose category is asked for once',
    async ({ card, add }) => {
      await card('INTEREST CHARGED', -1500);
      await add({ category: 'Home' });
      await card('INTEREST CHARGED', -1600);
    },
    'M 1000 D 31 S 31 I 0',
  ],
  [
    'what a card owes its user, paid out and added as income before the card’s bank tells of it',
    async ({ card, bank, add }) => {
      await card('IKEA', 3000);
      await add();
      await bank('AMERICAN EXPRESS', 3000);
      await add({ category: 'Refund' });
      await card('CREDIT BALANCE REFUND', -3000);
    },
    'M 1030 D 0 S 0 I 30',
  ],
  [
    'a bill that was typed and is told of by both banks',
    async ({ type, card, bank }) => {
      await type('credit', { amount: 500, card: 'Amex', action: 'repayment', date: '06/05/2026' });
      await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
      await bank('AMERICAN EXPRESS', -50_000);
    },
    'M 500 D -500 S 0 I 0',
  ],
  ...(['card', 'bank'] as const).flatMap((first): [string, (ledger: Ledger) => Promise<unknown>, string][] => [
    [
      `a bill that was typed as spending, of which the ${first}’s feed tells first`,
      async ({ type, card, bank, waiting, confirm }) => {
        await type('spending', { amount: 500, name: 'Card bill', card: 'Monzo' });
        if (first === 'card') await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
        await bank('AMERICAN EXPRESS', -50_000);
        if (first === 'bank') await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
        await confirm();
        expect(await waiting()).toEqual([]);
      },
      'M 500 D -500 S 0 I 0',
    ],
    [
      `a bill that is remembered as spending under its bank’s own name, of which the ${first}’s feed tells first`,
      async ({ card, bank, add, sync, waiting, confirm }) => {
        await bank('NEWDAY LTD', -30_000);
        await add({ ...details, name: 'Card bill' });
        await sync(7);
        if (first === 'card') await card('PAYMENT RECEIVED', 50_000);
        await bank('NEWDAY LTD', -50_000);
        if (first === 'bank') await card('PAYMENT RECEIVED', 50_000);
        await confirm();
        expect(await waiting()).toEqual([]);
      },
      'M 200 D -500 S 300 I 0',
    ],
  ]),
  [
    'a bill that was typed as spending, of which the card’s bank alone tells',
    async ({ type, card, waiting, confirm }) => {
      await type('spending', { amount: 500, name: 'American Express', card: 'Monzo' });
      await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
      await confirm();
      expect(await waiting()).toEqual([]);
    },
    'M 500 D -500 S 0 I 0',
  ],
  [
    'a bill that was added while it was pending',
    async ({ says, pay, sync, read, decide, card }) => {
      says.current = [pay('AMERICAN EXPRESS', -50_000, { status: 'pending' })];
      await sync();
      const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new');
      await decide(pending, 'import', { ledger: 'CreditRepay', action: 'repayment', name: 'Amex', card: 'Amex', amount: '500.00' });
      await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
      says.current = [{ ...says.current[0], status: 'booked' }];
      await sync();
    },
    'M 500 D -500 S 0 I 0',
  ],
  [
    'what is paid in another currency, and costs what the user says',
    async ({ context, card, bank, add, offered, sync }) => {
      context.store.prepare("UPDATE bank_accounts SET currency = 'EUR'").run();
      await card('IKEA', -8000);
      await add({ amount: '70.00' });
      await card('IKEA', 3000);
      expect(await offered()).toEqual(['Income Refund Amex']);
      await add({ amount: '26.00' });
      await bank('AMERICAN EXPRESS', -20_000);
      await card('PAYMENT RECEIVED', 20_000, 'THANK YOU');
      await add({ amount: '170.00' });
      await sync();
      await bank('AMERICAN EXPRESS', -50_000);
      await add({ ...details, amount: '430.00' });
      await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
      expect(await offered()).toEqual([]);
    },
    'M 400 D -556 S 70 I 26',
  ],
  [
    'a bill of before anybody said that the account is the card’s',
    async ({ context, user, accounts, card, bank }) => {
      context.store.prepare('UPDATE bank_accounts SET configured_card = NULL WHERE id = ?').run(accounts.credit);
      await bank('AMERICAN EXPRESS', -50_000);
      await card('PAYMENT RECEIVED', 50_000, 'THANK YOU');
      await user.post(`/api/bank-sync/accounts/${accounts.credit}`, { connectionId: 'credit', configuredCard: 'Amex' });
    },
    'M 500 D -500 S 0 I 0',
  ],
  [
    'a purchase over months that the bank sends whole',
    async ({ type, card }) => {
      await type('spending', { amount: 300, name: 'Currys', card: 'Amex', isDpa: '3' });
      await card('CURRYS', -30_000);
    },
    'M 1000 D 300 S 300 I 0',
  ],
  [
    'a purchase over months that the bank sends month by month, a penny more or less',
    async ({ type, card, sync }) => {
      await type('spending', { amount: 100, name: 'Currys', card: 'Amex', isDpa: '3' });
      await card('CURRYS', -3333);
      await sync(18);
      await card('CURRYS', -3333);
    },
    'M 1000 D 100 S 100 I 0',
  ],
  [
    'cash from the card, of which its bank alone tells',
    async ({ card, offered, add }) => {
      await card('CASH WITHDRAWAL LEEDS', -20_000);
      expect(await offered()).toEqual(['cash_advance Amex']);
      await add();
    },
    'M 1200 D 200 S 0 I 0',
  ],
  [
    'cash from the card that was typed',
    async ({ type, card }) => {
      await type('credit', { amount: 200, card: 'Amex', action: 'cash_advance' });
      await card('CASH WITHDRAWAL LEEDS', -20_000);
    },
    'M 1200 D 200 S 0 I 0',
  ],
  [
    'cash from the card that was typed, and that only the other bank calls so',
    async ({ type, card, bank, offered }) => {
      await type('credit', { amount: 200, card: 'Amex', action: 'cash_advance' });
      await card('TO MONZO', -20_000);
      await bank('AMEX', 20_000, 'CASH ADVANCE');
      expect(await offered(), 'no question is left').toEqual([]);
    },
    'M 1200 D 200 S 0 I 0',
  ],
  [
    'money that went out can’t be added as income, nor money that came in as spending',
    async ({ bank, add }) => {
      await bank('J SMITH', -4000);
      expect(await add({ ...details, ledger: 'Income' })).toMatchObject({
        message: 'This money went out. Choose a kind that takes money out.',
      });
      await add(details);
      await bank('A BYRON', 4000);
      expect(await add(details)).toMatchObject({ message: 'This money came in. Choose a kind that brings money in.' });
    },
    'M 960 D 0 S 40 I 0',
  ],
  [
    'what a credit card paid is booked on that card',
    async ({ card, add }) => {
      await card('J SMITH', -4000);
      expect(await add({ ledger: 'CreditRepay', action: 'repayment' })).toMatchObject({ success: false });
      await add({ ...details, card: 'Monzo' });
    },
    'M 1000 D 40 S 40 I 0',
  ],
])('%s', async (_what, happens, expected) => {
  const ledger = await openLedger();
  await happens(ledger);
  expect(await ledger.standing()).toBe(expected);
  expect(await ledger.waiting().then((rows) => rows.filter(({ importState }) => importState !== 'needs_review'))).toEqual([]);
  const month = await ledger.tellMonth();
  expect(month.others).toEqual(month.ledger);
});

test.each<[string[], string, string, string[], string]>([
  [['Asda'], 'ASDA SUPERSTORE', '', [], 'M 940 D 0 S 60 I 0'],
  [['John Lewis'], 'JOHN LEWIS OXFORD ST', '', ['Spending Shopping Monzo'], 'M 1000 D 0 S 0 I 0'],
  [['Chase'], 'CORNER CAFE', 'CARD PURCHASE', ['Spending Monzo'], 'M 1000 D 0 S 0 I 0'],
  [['Tesco Bank'], 'TESCO BANK CREDIT CARD', '', [], 'M 940 D 0 S 0 I 0'],
  [[], 'TESCO BANK CREDIT CARD', '', ['Spending Monzo'], 'M 1000 D 0 S 0 I 0'],
  [[], 'NEXT DOOR CAFE', '', ['Spending Shopping Monzo'], 'M 1000 D 0 S 0 I 0'],
])('with the cards %j, £60.00 to "%s" %s asks %j', async (cards, payee, reference, asked, expected) => {
  const { bank, offered, standing } = await openLedger(cards);
  await bank(payee, -6000, reference);
  expect([await offered(), await standing()]).toEqual([asked, expected]);
});

test('rows that were once filed against their payment go back into the review, and what was typed stays', async () => {
  const { context, says, pay, card, bank, add, type, sync, standing, waiting, rows } = await openLedger();
  const { store } = context;
  await card('IKEA', 3000);
  await add({ ledger: 'CreditRepay', action: 'repayment' });
  says.credit = [...says.credit, pay('IKEA', -8000, { valuedOn: 20260505 })];
  await bank('J SMITH', -4000);
  await add(details);
  store.prepare("UPDATE ledger_entries SET ledger = 'Income' WHERE name = 'Smith'").run();
  store.prepare("UPDATE bank_mappings SET choices = json_set(choices, '$.choices.ledger', 'Income') WHERE direction = -1").run();
  await card('A BYRON', 1000);
  await add({ ledger: 'Income', name: 'Byron', category: 'Gift' });
  store.prepare("UPDATE ledger_entries SET card = '' WHERE name = 'Byron'").run();
  await type('income', { amount: 20, name: 'Ada' });
  // A card's own bank takes interest, and is paid.
  await card('AMERICAN EXPRESS', -500, 'INTEREST');
  await add({ ...details, name: 'American Express' });
  await card('AMERICAN EXPRESS', 2000);
  await add({ ledger: 'CreditRepay', action: 'repayment' });
  expect(await standing()).toBe('M 1020 D 35 S 85 I 70');

  for (const { sql } of misfiledRowsMigrations) store.exec(sql);
  expect((await waiting()).map(({ importState, ledgerLink }) => [importState, ledgerLink])).toEqual([
    ['needs_review', null],
    ['needs_review', null],
  ]);
  expect((await rows()).map(([ledger, name]: string[]) => `${ledger} ${name}`).sort()).toEqual([
    'CreditRepay Amex',
    'Income Ada',
    'Income Byron',
    'Income baseline',
    'Spending American Express',
    'Spending IKEA',
  ]);
  await sync();
  expect(await standing()).toBe('M 1000 D 25 S 55 I 30');
});

test('repayments that were none go back into the review, and bills stay', async () => {
  const { context, card, bank, add, type, standing, offered } = await openLedger(['Asda']);
  const { store } = context;
  await type('spending', { amount: 80, name: 'Ikea Leeds', card: 'Amex' });
  for (const payee of ['IKEA', 'LATE PAYMENT FEE REVERSAL', 'A LOVELACE']) {
    await card(payee, 1200);
    await add({ ledger: 'CreditRepay', action: 'repayment' });
  }
  await bank('ASDA SUPERSTORE', -6000);
  store
    .prepare("UPDATE ledger_entries SET ledger = 'CreditRepay', action = 'repayment', name = 'Asda', card = 'Asda' WHERE name = 'Asda'")
    .run();
  await bank('ASDA MONEY', -1000);
  await bank('AMERICAN EXPRESS 3773', -2000);
  expect(await standing()).toBe('M 874 D 24 S 80 I 0');

  for (const { sql } of misfiledRowsMigrations) store.exec(sql);
  expect((await offered()).sort()).toEqual(['Income Refund Amex', 'Income Refund Amex', 'Spending Groceries Monzo']);
  expect(await standing()).toBe('M 958 D 48 S 80 I 0');
});

test('of two cards of one bank, bills of the same sum reach one each', async () => {
  const bank = 'American Express';
  const cards: [string, string, string][] = ['Gold', 'Platinum'].map((card) => [card, bank, card]);
  const { user, says, pay, sync, read } = await openHousehold([], [['current', 'Monzo', 'Monzo'], ...cards]);
  for (const [account, payee, amount, reference] of [
    ['current', bank, -50_000, 'GOLD'],
    ['current', bank, -50_000, 'PLATINUM'],
    ['Platinum', 'PAYMENT RECEIVED', 50_000, ''],
    ['Gold', 'PAYMENT RECEIVED', 50_000, ''],
  ] as const) {
    says[account] = [...says[account], pay(payee, amount, { reference })];
    await sync(0.3);
  }
  const { cardBalances } = await user.get('/api/credit/balances');
  expect(cardBalances.map(({ rawAmount }: { rawAmount: number }) => rawAmount)).toEqual([-500, -500]);
  expect(await read()).toEqual([]);
});

test('nobody is asked about what a new card’s bank tells of missed days before these are brought in', async () => {
  const { context, user, says, pay, sync, read, one, decide, rows } = await openHousehold();
  says.credit = [pay('TESCO', -2000)];
  await sync();
  dropAccounts(context.store, { id: 'credit', userId: user.id, institutionId: 'credit' } as BankConnection);
  context.store.prepare("DELETE FROM bank_connections WHERE id = 'credit'").run();
  says.current = [pay('NEWDAY', -40_000)];
  says.second = [pay('PAYMENT RECEIVED', 40_000, { reference: 'THANK YOU' })];
  await sync();
  const accountId = linkAccount(context, user.id, { id: 'second', bank: 'Capital One', card: 'Amex' });
  await sync();
  // It could only be called another payment, and the bill would count twice.
  expect((await one()).reconciliation).toBeUndefined();
  await user.post(`/api/bank-sync/accounts/${accountId}`, { connectionId: 'second', recoveryChoice: 'import' });
  const asked = (await read()).map(({ lumetoBankTransaction }) => lumetoBankTransaction).find(({ reconciliation }) => reconciliation)!;
  const { candidates, reviewToken: expectedReviewToken } = asked.reconciliation!;
  const [{ bankImportId: candidateBankImportId }] = candidates;
  await decide(asked, 'reconcile', { action: 'settle', candidateBankImportId, expectedReviewToken });
  expect([await read(), await rows()]).toMatchObject([
    [],
    [
      ['CreditRepay', 'Amex', 400],
      ['Spending', 'Tesco', 20],
    ],
  ]);
});
