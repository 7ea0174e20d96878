import { beforeEach, expect, test } from 'vitest';
import type { MonthlyReport } from '#domain/monthlyReport';
import { changeConfig } from '#server/config/config';
import { writeCards } from '#server/ledger/cards';
import { addEntry, addSpreadEntry } from '#server/ledger/entries';
import { addReserveMovement } from '#server/ledger/reserve';
import type { NewEntry } from '#server/ledger/storedEntry';
import { writeBudgets } from '#server/planning/budgets';
import type { BankTransaction } from '#server/bankPayments/bankRecord';
import { takeReading } from '#server/bankPayments/takeReading';
import { linkAccount } from '#server/testing/linkedAccount';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';
import { sendReports } from './reportMails';

const day = 20260201;
const purchase: NewEntry = { ledger: 'Spending', day, pence: 20_000, name: 'Tesco', category: 'Groceries', card: 'Current' };
let app: TestApp;
let user: TestUser;
let now: Date;

beforeEach(() => {
  now = new Date(2026, 1, 28);
  app = openTestApp({ now: () => now });
  user = app.addUser();
  now = new Date(2026, 2, 25);
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex'], DEBIT: ['Current'] });
  changeConfig(store, user.id, { region: 'United Kingdom', spendingBuckets: { fixed: ['Rent'], flexible: ['Groceries'], irregular: [] } });
  writeBudgets(store, user.id, { 2026: { Food: { amount: 150, categories: ['Groceries'], onPreview: true } } });
  const entries: NewEntry[] = [
    { ledger: 'Income', day, pence: 500_000, name: 'baseline', category: 'baseline' },
    { ledger: 'Income', day, pence: 100_000, name: 'Studio', category: 'Salary' },
    purchase,
    { ...purchase, pence: 30_000, category: 'Rent', card: 'Amex' },
    { ledger: 'LoanRepay', day, pence: 10_000, name: 'Car', loanId: 1, overpaidPence: 0 },
    { ledger: 'CreditRepay', day, pence: 5000, name: 'Amex', card: 'Amex', action: 'repayment' },
    { ...purchase, day: 20260301 },
  ];
  for (const entry of entries) addEntry(store, user.id, entry);
  addReserveMovement(store, user.id, { day: day + 1, pence: 4000, name: 'Emergency Fund' });
});

const read = async (year = 2026, month = 2): Promise<MonthlyReport> =>
  (await user.get(`/api/financial/monthly-report?year=${year}&month=${month}`)).report;

function figuresOf({ sections }: MonthlyReport): Record<string, unknown> {
  return Object.fromEntries(sections.flatMap(({ metrics, points }) => [...metrics, ...points].map(({ label, value }) => [label, value])));
}

test('a month’s figures agree with the ledger’s headings, opening balance aside', async () => {
  const report = await read();
  expect(figuresOf(report)).toMatchObject({
    'Money in': 1000,
    'Spending recorded': 600,
    'Money in minus spending': 400,
    'Paid from cash': 300,
    Fixed: 400,
    Flexible: 200,
    Irregular: 0,
    'Left in budgets': -50,
    'Credit card balance change': 250,
    'Loan payments': 100,
    'Moved to Rava Devi': 40,
    'Budget lines over plan': 1,
  });
  const rows = report.summary.scoreRows.map(({ label, value, body }) => `${label} ${value}: ${body}`);
  expect(rows).toEqual([
    'Cash flow 92: £1,000.00 in, £600.00 out.',
    'Spending 81: £200.00 of £600.00 was flexible or irregular.',
    'Budgets 48: £200.00 of £150.00 spent.',
    'Debt & reserve 82: Card balances grew by £250.00. £40.00 went into the reserve.',
  ]);
  expect(report.summary.score).toMatchObject({ value: 76, tone: 'neutral' });
});

test('a card is owed a purchase whole from the month in which it was made, whatever is counted as spent', async () => {
  addSpreadEntry(app.context.store, user.id, { ...purchase, pence: 90_000, card: 'Amex' }, 3);
  expect(figuresOf(await read())).toMatchObject({ 'Spending recorded': 900, 'Credit card balance change': 1150 });
  now = new Date(2026, 3, 5);
  expect(figuresOf(await read(2026, 3))).toMatchObject({
    'Credit card balance change': 0,
  });
});

test.each([
  ['whole', 1, 'A month that left money over', 'good'],
  ['in part', 0.1, 'A good month that leaned on the cards', 'watch'],
])('who pays each card bill %s reads so, also after Christmas shopping', async (_how, part, headline, tone) => {
  now = new Date(2027, 0, 5);
  user = app.signIn('ada');
  let bill = 25_000;
  for (const [month, pence] of [80_000, 80_000, 150_000].entries()) {
    const on = { day: 20261001 + 100 * month };
    const repaid = month === 0 ? bill : Math.round(bill * part);
    const entries: NewEntry[] = [
      { ledger: 'Income', ...on, pence: 300_000, name: 'Studio', category: 'Salary' },
      { ...purchase, ...on, pence, card: 'Amex' },
      { ledger: 'CreditRepay', ...on, pence: repaid, name: 'Amex', card: 'Amex', action: 'repayment' },
    ];
    for (const entry of entries) addEntry(app.context.store, user.id, entry);
    bill += pence - repaid;
  }
  const { summary, sections } = await read(2026, 12);
  expect([summary.headline, sections.find(({ id }) => id === 'debt-reserve')?.tone]).toEqual([headline, tone]);
});

test('a report follows later changes of its month, and areas without data have no part in it', async () => {
  addEntry(app.context.store, user.id, { ...purchase, pence: 1 });
  expect(figuresOf(await read())).toMatchObject({ 'Spending recorded': 600.01 });
  const other = app.addUser('grace');
  addEntry(app.context.store, other.id, { ledger: 'Income', day, pence: 100, name: 'Studio', category: 'Salary' });
  const { report } = await other.get('/api/financial/monthly-report?year=2026&month=2');
  expect(report.summary.score.label).toBe('So far: your ledger ends on 1 February.');
  expect(report.summary.scoreRows.map(({ label }: { label: string }) => label)).toEqual(['Cash flow']);
  expect(report.sections.map(({ id }: { id: string }) => id)).toEqual(['cashflow', 'activity', 'next-focus']);
});

test('a report counts the payments that still wait for the user’s word, in the review or missed without access', async () => {
  const { context } = app;
  const accountId = linkAccount(context, user.id, { id: 'current', bank: 'Barclays' });
  const salary = {
    status: 'booked',
    bookedOn: 20260227,
    valuedOn: 20260227,
    amount: 240_000,
    counterparty: 'STUDIO',
    reference: '',
  } as const;
  const missed = { ...salary, counterparty: 'AGENCY' };
  const reading = { at: now.toISOString(), since: 20260101, transactions: [salary, missed], isFirst: false };
  const stateOf = ({ counterparty }: BankTransaction) => (counterparty === missed.counterparty ? 'held' : 'new');
  context.changes.commit(user.id, (raise) => takeReading(context, user.id, { id: accountId, currency: 'GBP' }, reading, stateOf, raise));
  expect((await read()).summary.opening).toMatch(/^2 payments that your linked banks still ask about may be missing here\./);
});

test('lists the months that are over, and remembers when each was first seen', async () => {
  const months = async () => (await user.get('/api/financial/monthly-report/months')).reports;
  expect(await months()).toEqual([{ year: 2026, month: 2, label: 'February', generatedAt: expect.any(String), seenAt: null }]);
  const { seenAt } = await user.post('/api/financial/monthly-report/seen', { year: 2026, month: 2 });
  now = new Date(2026, 3, 1);
  expect((await user.post('/api/financial/monthly-report/seen', { year: 2026, month: 2 })).seenAt).toBe(seenAt);
  expect((await months()).map((each: { seenAt: string | null }) => each.seenAt)).toEqual([null, seenAt]);
  for (const [year, month] of [
    [2026, 4],
    [2026, 1],
    [2025, 14],
  ])
    expect(await user.get(`/api/financial/monthly-report?year=${year}&month=${month}`)).toMatchObject({ success: false });
});

test('a month into which nothing but an instalment falls has no report', async () => {
  addSpreadEntry(app.context.store, user.id, { ...purchase, pence: 90_000 }, 5);
  now = new Date(2026, 6, 5);
  const { reports } = await app.signIn('ada').get('/api/financial/monthly-report/months');
  expect(reports.map(({ label }: { label: string }) => label)).toEqual(['March', 'February']);
});

test('months from before somebody signed up wait until they are asked for', async () => {
  const newcomer = app.addUser('new');
  addEntry(app.context.store, newcomer.id, purchase);
  await sendReports(app.context);
  expect(app.mails.map(({ to }) => to)).toEqual(['ada@example.org']);
  const { reports } = await newcomer.get('/api/financial/monthly-report/months');
  expect(reports).toMatchObject([{ year: 2026, month: 2, seenAt: expect.any(String) }]);
});

test('whoever wants it gets each report by mail once, also after a mail that failed', async () => {
  now = new Date(2026, 1, 28);
  const silent = app.addUser('grace');
  now = new Date(2026, 2, 25);
  addEntry(app.context.store, silent.id, purchase);
  changeConfig(app.context.store, silent.id, { notifications: { monthlyReportEmail: false } });
  app.addUser('empty');
  const { send } = app.context.mail;
  app.context.mail.send = () => Promise.reject(new Error('no connection'));
  await sendReports(app.context);
  app.context.mail.send = send;
  for (const _round of [1, 2]) await sendReports(app.context);
  expect(app.mails.map(({ to, subject }) => [to, subject])).toEqual([['ada@example.org', 'Your February 2026 in Lumeto']]);
  expect(app.mails[0].text).toContain('Overall score: 76/100.');
  now = new Date(2026, 3, 2, 23);
  await sendReports(app.context);
  expect(app.mails, 'banks may still book payments of the month').toHaveLength(1);
  now = new Date(2026, 3, 3);
  await sendReports(app.context);
  expect(app.mails).toHaveLength(2);
});
