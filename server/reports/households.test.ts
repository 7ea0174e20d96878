import { expect, test } from 'vitest';
import type { MonthlyReport } from '#domain/monthlyReport';
import { changeConfig } from '#server/config/config';
import { writeCards } from '#server/ledger/cards';
import { addEntry, addSpreadEntry } from '#server/ledger/entries';
import { addOpeningBalance } from '#server/ledger/opening';
import type { NewEntry } from '#server/ledger/storedEntry';
import { writeBudgets } from '#server/planning/budgets';
import { openTestApp } from '#server/testing/testApp';

const on = (date: number) => 20260200 + date;
const spent = (date: number, pounds: number, category: string, more: Partial<NewEntry> = {}): NewEntry => ({
  ledger: 'Spending',
  day: on(date),
  pence: pounds * 100,
  name: `${category} shop`,
  category,
  card: 'Current',
  ...more,
});
const salary = (date: number, pounds: number): NewEntry => ({
  ledger: 'Income',
  day: on(date),
  pence: pounds * 100,
  name: 'Studio',
  category: 'Salary',
});
const january: NewEntry[] = [
  { ...salary(0, 1000), day: 20260101 },
  { ...spent(0, 100, 'Food'), day: 20260110 },
];

interface Household {
  entries: NewEntry[];
  /** Put into a sinking fund in the month. */
  fund?: number;
  /** Signs up on this day, with £1,000.00 of the reserve put aside before. */
  opens?: number;
  /** Headline and opening, then title and body of each section. */
  story: string[];
}

const households: Record<string, Household> = {
  'a first month, known from the 26th on but for a credit card’s file': {
    opens: 26,
    entries: [
      spent(27, 60, 'Food'),
      spent(3, 40, 'Food', { card: 'Amex' }),
      { ...spent(5, 50, ''), ledger: 'CreditRepay', name: 'Amex', card: 'Amex' },
    ],
    story: [
      'The beginning of your ledger. Your ledger begins on 26 February.',
      'Your ledger begins on 26 February. Your ledger knows only a part of this month.',
      'Food took 100%. You spent £100.00.',
      'Every budget held from 26 February on. You spent £100.00 of £350.00, as far as your ledger knows.',
      'Card balances fell by £10.00. Nothing was put aside in Rava Devi.',
      '3 entries, most of them on Amex. Nobody was paid more often than Food shop: 2 times.',
      'Keep your ledger for a whole month. Its report then says how the month went.',
    ],
  },
  'a month without income, after one that is known whole': {
    entries: [...january, spent(3, 200, 'Food', { name: 'food shop' }), spent(9, 160, 'Food')],
    story: [
      'A month that cost more than it brought. £360.00 more was spent than came in. Food went over its budget.',
      'More was spent than came in. The month cost £360.00 more than it brought.',
      'Food took 100%. Spending was up £260.00 on January.',
      'Food finished £60.00 over. Over plan: 1 of 2 budgets.',
      '2 entries, most of them on Current. Nobody was paid more often than Food shop: 2 times.',
      'Enter what came in. No income stands in this month.',
    ],
  },
  'one in the red, with the bill of a card whose purchases nobody enters': {
    entries: [
      { ...january[1], day: 20260128 },
      salary(1, 1000),
      spent(3, 1100, 'Rent'),
      spent(9, 230, 'Food'),
      spent(9, 20, 'Fun', { card: 'Visa' }),
      { ...spent(5, 40, ''), ledger: 'CreditRepay', name: 'Amex', card: 'Amex' },
    ],
    story: [
      'A month that cost more than it brought. £350.00 more was spent than came in.',
      'More was spent than came in. The month cost £350.00 more than it brought.',
      'Rent took 81%. You spent £1,350.00.',
      'Every budget held. In the end £120.00 was left.',
      '£40.00 was paid back to your cards. Nothing was put aside in Rava Devi.',
      '5 entries. Nobody was paid more than once.',
      'Spend £350.00 less. Then the month costs no more than it brings.',
    ],
  },
  'card spending only': {
    entries: [...january, spent(3, 80, 'Food', { card: 'Amex' }), spent(9, 20, 'Fun', { card: 'Amex' })],
    story: [
      'A month that cost more than it brought. £100.00 more was spent than came in. £100.00 was added to your card balances.',
      'More was spent than came in. The month cost £100.00 more than it brought.',
      'Food took 80%. Spending was as much as in January.',
      'Every budget held. In the end £270.00 was left.',
      'Card balances grew by £100.00. Nothing was put aside in Rava Devi.',
      '2 entries, most of them on Amex. Nobody was paid more than once.',
      'Enter what came in. No income stands in this month.',
    ],
  },
  'one that a sinking fund paid for': {
    fund: 950,
    entries: [...january, salary(1, 1000), spent(3, 700, 'Rent'), spent(9, 900, 'Travel', { sinkingFund: 'Holiday' })],
    story: [
      'A month that left money over. Sinking funds paid £900.00. You kept 30% of what came in.',
      'More was spent than came in. You kept 30% of money in. What sinking funds paid is left out.',
      'Travel took 56%. Spending was up £1,500.00 on January.',
      'Every budget held. In the end £350.00 was left.',
      '£950.00 went into Rava Devi. Put aside in Rava Devi: £950.00.',
      '3 entries, most of them on Current. Nobody was paid more than once.',
      'Keep going like this. Nothing in this month asks for a change.',
    ],
  },
};

test.each(Object.entries(households))('every sentence is true in %s', async (_name, { entries, fund, opens, story }) => {
  const { summary, sections } = await reportOf({ entries, fund, opens });
  expect(summary.score === null, 'days that the ledger doesn’t know cost no points').toBe(opens !== undefined);
  expect([`${summary.headline}. ${summary.opening}`, ...sections.map(({ title, body }) => `${title}. ${body}`)]).toEqual(story);
});

test('the movements of credit cards add up to the change of their balances', async () => {
  const { sections } = await reportOf({
    entries: [
      ...january,
      spent(3, 80, 'Food', { card: 'Amex' }),
      { ledger: 'CreditRepay', day: on(5), pence: 20_000, name: 'Amex', card: 'Amex', action: 'cash_advance' },
      { ledger: 'Income', day: on(6), pence: 3_000, name: 'Food shop', category: 'Refund', card: 'Amex' },
      { ledger: 'CreditRepay', day: on(7), pence: 5_000, name: 'Amex', card: 'Amex', action: 'repayment' },
    ],
    spread: spent(9, 90, 'Home', { card: 'Amex' }),
  });
  const { metrics, points } = sections.find(({ id }) => id === 'debt-reserve')!;
  expect([...metrics, ...points].map(({ label, value }) => [label, value])).toEqual([
    ['Credit card spending', 170],
    ['Cash advances', 200],
    ['Money back on cards', 30],
    ['Credit card repayments', 50],
    ['Credit card balance change', 290],
  ]);
});

/** February's report of a small household, as it stands in March. */
async function reportOf({ entries, fund, opens, spread }: Omit<Household, 'story'> & { spread?: NewEntry }): Promise<MonthlyReport> {
  let now = new Date(2026, 1, opens ?? 10);
  const app = openTestApp({ now: () => now });
  const user = app.addUser();
  const { store } = app.context;
  writeCards(store, user.id, { CREDIT: ['Amex', 'Visa'], DEBIT: ['Current'] });
  changeConfig(store, user.id, {
    region: 'United Kingdom',
    spendingBuckets: { fixed: ['Rent'], flexible: ['Food'], irregular: ['Travel'] },
  });
  const budget = (amount: number, category: string, onPreview: boolean) => ({ amount, categories: [category], onPreview });
  writeBudgets(store, user.id, { 2026: { Food: budget(300, 'Food', true), Trips: budget(50, 'Travel', false) } });
  if (opens) addOpeningBalance(app.context, user.id, { baseline: 500_000, reserve: 100_000 });
  for (const deposit of fund ? [0, fund] : [])
    await user.post('/insert/sinkingFund', {
      funds: { GOALS: { Holiday: 1000 }, DEPOSITS: { Holiday: deposit }, COLOUR: { Holiday: '#a1b2c3' } },
    });
  for (const entry of entries) addEntry(store, user.id, entry);
  if (spread) addSpreadEntry(store, user.id, spread, 3);
  now = new Date(2026, 2, 5);
  return (await user.get('/api/financial/monthly-report?year=2026&month=2')).report;
}
