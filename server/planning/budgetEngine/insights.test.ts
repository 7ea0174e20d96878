import { expect, test } from 'vitest';
import { ALL_BUDGETS, type BudgetPlan } from '#domain/budgets';
import { addMonths, dateOf, lastDayOfPreviousMonth, makeDay, monthOf, parseDay, yearOf, type Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { NO_SINKING_FUND } from '#domain/ledger/filters';
import { ledgerMatcher } from '#domain/ledger/matching';
import { toPence } from '#domain/money';
import { demoData, demoLedger } from '#server/demo/demoData';
import { bindBook } from '#server/ledger/book';
import { budgetInsights } from './insights';
import type { BudgetQuery } from './scope';

const budget = (amount: number, ...categories: string[]) => ({ amount, categories, onPreview: true });
const query = (months: number[], years: number[]): BudgetQuery => ({ months, years, currency: '£' });

/** Rows by day, amount and category. */
function book(...rows: [date: string, amount: number, category: string, more?: Partial<LedgerEntry>][]) {
  const entries = rows.map(([date, amount, category, more]): LedgerEntry => ({
    ledger: 'Spending',
    name: 'x',
    date,
    amount,
    category,
    ...more,
  }));
  return bindBook(entries);
}

function openDemo(today: Day) {
  const demo = demoData(today);
  const ledger = demoLedger(demo);
  return {
    ledger,
    cards: demo.cards,
    data: { book: bindBook(ledger), plan: demo.budgets, today, ...demo.config.spendingBuckets },
  };
}

test('to the penny, a budget has spent what the ledger shows of it', () => {
  const { ledger, cards, data } = openDemo(20261121);
  for (const [months, years] of [
    [[11], [2026]],
    [[10], [2026]],
    [[2, 5, 12], [2025]],
    [[0], [2026]],
    [
      [1, 2],
      [2025, 2026],
    ],
    [[0], [1]],
  ]) {
    const insights = budgetInsights(data, query(months, years));
    const shown = (categories: string[]) => {
      const filterGroups = { spending: categories, sinkingFunds: [NO_SINKING_FUND] };
      const rows = ledger.filter(ledgerMatcher({ months, years: insights.scopeYears, filterMode: 'all', filterGroups }, cards));
      return [rows.reduce((sum, row) => sum + toPence(row.amount), 0), rows.length];
    };
    for (const { name, categories, spent, transactionCount } of insights.budgetStats)
      expect([toPence(spent), transactionCount], `${name} in ${months} of ${years}`).toEqual(shown(categories));
    expect(toPence(insights.budgetSpentTotal)).toBe(shown(insights.budgetStats.flatMap(({ categories }) => categories))[0]);
  }
});

test('what two budgets cover is spent once, and only in the years in which they stand', () => {
  const plan: BudgetPlan = {
    2024: { Food: budget(100, 'Food') },
    2025: { constructor: budget(50, 'Food', 'A & B'), Food: budget(200, 'Food') },
  };
  const rows = book(['03/02/2025', 10, 'Food'], ['04/02/2025', 5, 'A & B'], ['05/02/2025', 7, 'A - B'], ['06/02/2024', 1, 'A & B']);
  const data = { plan, today: 20260310, book: new Map([...rows, ...book(['07/01/2027', 99, 'Food'])]) };
  const all = budgetInsights(data, query([0], [1]));
  expect(all.budgetStats.map(({ name, years, total, spent }) => [name, years, total, spent])).toEqual([
    ['constructor', [2025, 2026], 1200, 15],
    ['Food', [2024, 2025, 2026], 5900, 10],
  ]);
  expect([all.scopeYears, all.totalBudget, all.budgetSpentTotal]).toEqual([[2024, 2025, 2026], 7100, 15]);
  expect(Object.keys(all.previewBurnInsights)).toEqual([ALL_BUDGETS, 'constructor', 'Food']);
});

test('a budget for part of another adds no money to it', () => {
  const plan = { 2027: { Groceries: budget(300, 'Food'), Everything: budget(2000, 'Food', 'Rent'), Fun: budget(50, 'Cinema') } };
  const data = { plan, today: 20270219, book: book(['01/01/2027', 2747.17, 'Rent']) };
  const { totalBudget, previewBurnInsights } = budgetInsights(data, query([1], [2027]));
  expect([totalBudget, previewBurnInsights[ALL_BUDGETS].monthly!.headline]).toEqual([2050, 'Finished £697.17 over budget']);
});

test('the running month is read by day, week and month, and compared with the same days', () => {
  const rows = book(
    // A Sunday: the week begins after it.
    ['08/03/2026', 40, 'Food'],
    ['09/03/2026', 8, 'Food'],
    ['10/03/2026', 2, 'Food'],
    ['13/03/2026', 4, 'Food', { dpa: { isDpa: true, specific: 2, installments: 3, start: '', end: '', total: 12, parentId: 1 } }],
    ['11/03/2026', 500, 'Food', { sinkingFund: 'Party' }],
    ['28/03/2026', 16, 'Food'],
  );
  const february = book(['10/02/2026', 25, 'Food'], ['11/02/2026', 300, 'Food']);
  const data = { plan: { 2026: { Food: budget(100, 'Food') } }, today: 20260310, book: new Map([...rows, ...february]) };
  const march = budgetInsights(data, query([3], [2026]));
  expect(march.budgetStats[0]).toMatchObject({
    spent: 70,
    periodSpend: { daily: 2, weekly: 14, monthly: 70 },
    compared: { current: 50, previous: 25 },
  });
  expect(march.budgetPeriodSpend).toEqual({ daily: 2, weekly: 14, monthly: 70 });
  expect(budgetInsights(data, query([2], [2026])).budgetStats[0]).toMatchObject({ spent: 325, compared: { current: 325, previous: 0 } });
});

test.each([
  ['the first days of a month are compared with nothing', 20270106, [1], false],
  ['nor are those of a year', 20270106, [0], false],
  ['its first week is', 20270107, [1], true],
  ['also in the view of its year', 20270107, [0], true],
  ['a month that is over is, whatever the day', 20270101, [12], true],
])('%s', (_what, today, months, expected) => {
  const rows = ['01/11/2025', '01/12/2025', '01/01/2026', '01/11/2026', '01/12/2026'].flatMap((date) => [...book([date, 5, 'Food'])]);
  const plan = { 2026: { Food: budget(100, 'Food') }, 2027: { Food: budget(100, 'Food') } };
  const year = months[0] === 12 ? 2026 : 2027;
  expect(budgetInsights({ plan, today, book: new Map(rows) }, query(months, [year])).comparisonAvailable).toBe(expected);
});

test.each([
  [
    'a limit already passed',
    30,
    'On course to finish £55.00 over budget',
    'The limit of £30.00 was reached on day 9. Going by earlier months, March ends at £85.00.',
    0,
  ],
  [
    'one that will be',
    80,
    'On course to run out on day 28',
    '£45.00 of £80.00 spent by day 10. Going by earlier months, March ends at £85.00.',
    28,
  ],
  [
    'one that holds',
    200,
    'On course to finish £115.00 under budget',
    '£45.00 of £200.00 spent by day 10. Going by earlier months, March ends at £85.00.',
    0,
  ],
])('the forecast of a running month: %s', (_what, limit, headline, narrative, hitDay) => {
  const [january, february] = [book(['28/01/2026', 60, 'Food'], ['01/01/2026', 5, 'Fun']), book(['28/02/2026', 20, 'Food'])];
  const march = book(['09/03/2026', 35, 'Food'], ['10/03/2026', 10, 'Food']);
  const data = { plan: { 2026: { Food: budget(limit, 'Food') } }, today: 20260310, book: new Map([...january, ...february, ...march]) };
  const { monthly } = budgetInsights(data, query([3], [2026])).previewBurnInsights.Food;
  expect(monthly).toMatchObject({ headline, narrative, chart: { hitDay } });
  expect([monthly!.chart!.actual!.slice(8, 11), monthly!.chart!.forecast!.slice(8, 11)]).toEqual([
    [35, 45, null],
    [null, 45, 45],
  ]);
});

test.each([
  [1, 200, '£100.00 left to spend', '£200.00 of £300.00 spent or due in March 2026.', false],
  [12, 100, '£200.00 left to spend', '£100.00 of £300.00 spent or due in March 2026.', false],
  [14, 140, 'On course to run out on day 30', '£140.00 of £300.00 spent by day 14. As it looks now, March ends at £310.00.', true],
  [
    31,
    310,
    'On course to finish £10.00 over budget',
    'The limit of £300.00 was reached on day 1. As it looks now, March ends at £310.00.',
    true,
  ],
])(
  'a ledger that begins on 28 February, on %d March: nothing is compared with three days',
  (date, spent, headline, narrative, isForecast) => {
    const rows = book(['02/03/2026', 10, 'Food'], ['01/03/2026', spent - 10, 'Food']);
    const february = book(['28/02/2026', 20, 'Food']);
    const data = { plan: { 2026: { Food: budget(300, 'Food') } }, today: makeDay(2026, 3, date), book: new Map([...rows, ...february]) };
    const { comparisonAvailable, previewBurnInsights } = budgetInsights(data, query([3], [2026]));
    const { chart, ...words } = previewBurnInsights.Food.monthly!;
    expect(words).toMatchObject({ headline, narrative });
    expect([comparisonAvailable, chart!.previousMonth, chart!.forecast !== undefined]).toEqual([false, undefined, isForecast]);
  },
);

test.each([
  ['while it runs', 20260320, 3, '£200.00 left to spend', '£100.00 of £300.00 spent, as far as your ledger knows.'],
  ['when it is over', 20260402, 3, 'Your ledger begins on 10 March', '£100.00 of £300.00 spent, as far as your ledger knows.'],
  ['nor is one before', 20260402, 2, 'Your ledger begins on 10 March', 'It doesn’t know all that was spent in February 2026.'],
])('a month that the ledger knows from the 10th on, but for a credit card, isn’t judged %s', (_when, today, month, headline, narrative) => {
  const card = 'Amex';
  const march = book(['10/03/2026', 70, 'Food'], ['02/03/2026', 30, 'Food', { card }]);
  const february = book(['14/02/2026', 20, '', { ledger: 'CreditRepay', name: card, card }], ['05/02/2026', 20, 'Food', { card }]);
  const data = { today, plan: { 2026: { Food: budget(300, 'Food') } }, book: new Map([...march, ...february]) };
  const { monthly } = budgetInsights(data, query([month], [2026])).previewBurnInsights.Food;
  expect([monthly!.headline, monthly!.narrative, monthly!.chart!.forecast]).toEqual([headline, narrative, undefined]);
});

test('rent that is due at the months’ ends is still to come in a shorter month', () => {
  const january = book(['31/01/2026', 500, 'Rent'], ['01/01/2026', 1, 'Fun']);
  const rows = [january, book(['28/02/2026', 500, 'Rent']), book(['31/03/2026', 500, 'Rent'])];
  const data = { plan: { 2026: { Rent: budget(600, 'Rent') } }, today: 20260420, book: new Map(rows.flatMap((month) => [...month])) };
  const { narrative } = budgetInsights(data, query([4], [2026])).previewBurnInsights.Rent.monthly!;
  expect(narrative).toBe('£0.00 of £600.00 spent by day 20. Going by earlier months, April ends at £500.00.');
});

test('an instalment that is due later in the month is told, as it is taken off what is left', () => {
  const rows = book(['01/03/2026', 45, 'Food'], ['20/03/2026', 30, 'Food']);
  const { budgetStats, previewBurnInsights } = budgetInsights(
    { plan: { 2026: { Food: budget(200, 'Food') } }, today: 20260315, book: rows },
    query([3], [2026]),
  );
  expect(budgetStats[0].periodSpend!.monthly).toBe(75);
  expect(previewBurnInsights.Food.monthly!.narrative).toContain('£45.00 of £200.00 spent by day 15, £30.00 due later.');
});

test('a budget is judged by the months that are over, from the first that the ledger knows whole', () => {
  const rows = [
    book(['01/01/2026', 200, 'Food']),
    book(['12/02/2026', 240, 'Food']),
    book(['12/03/2026', 180, 'Food']),
    book(['12/04/2026', 90, 'Food']),
  ];
  const plan = { 2026: { Food: budget(200, 'Food') } };
  const data = { plan, today: 20260320, book: new Map(rows.flatMap((month) => [...month])) };
  const lived = { months: 2, days: 59, total: 400, spent: 440 };
  const year = budgetInsights(data, query([0], [2026]));
  expect([year.lived, year.budgetStats[0].lived, year.totalBudget]).toEqual([lived, lived, 2400]);
  expect(year.budgetStats[0].categorySpend, 'without the instalment to come').toEqual({ Food: 440 });
  const lastDay = budgetInsights({ ...data, today: 20260331 }, query([0], [2026]));
  expect(lastDay.lived).toEqual({ months: 3, days: 90, total: 600, spent: 620 });
  expect(budgetInsights(data, query([3], [2026])).lived, 'the running month alone').toMatchObject({ months: 1, spent: 180 });
  const more = new Map([...data.book, ...book(['12/03/2026', 222.56, 'Food'])]);
  expect(budgetInsights({ ...data, book: more }, query([0], [2026])).lived, 'one that is overspent already').toMatchObject({
    months: 3,
    spent: 662.56,
  });
  const partly = new Map([...data.book, ...book(['28/01/2026', 20, 'Food'])]);
  expect(budgetInsights({ ...data, book: partly }, query([0], [2026])).lived, 'without its few days of January').toMatchObject({
    months: 1,
    spent: 240,
  });
  expect(budgetInsights(data, query([0], [2027])).lived).toMatchObject({ months: 0 });
});

test('all years begin with the ledger and end with this year', () => {
  const { data } = openDemo(20261231);
  const plan = { ...data.plan, 2028: data.plan[2026] };
  const all = budgetInsights({ ...data, plan }, query([0], [1]));
  const { headline } = all.previewBurnInsights[ALL_BUDGETS].monthly!;
  expect([all.scopeYears, all.totalBudget, headline]).toEqual([[2024, 2025, 2026], 26 * 3480, '£20,995.87 left to spend']);
});

test('over the past two years of a household, the forecast names the day better than a straight line would', () => {
  const { ledger, data } = openDemo(20261130);
  const misses = { forecast: 0, line: 0, count: 0 };
  for (let months = -23; months < 0; months++) {
    const lastDay = lastDayOfPreviousMonth(addMonths(data.today, months + 1));
    const [year, month, end] = [yearOf(lastDay), monthOf(lastDay), dateOf(lastDay)];
    const past = budgetInsights(data, query([month], [year])).previewBurnInsights;
    for (const date of [5, 10, 15, 20, 25]) {
      const today = makeDay(year, month, date);
      // Nobody knew then what would be spent later.
      const known = bindBook(ledger.filter((row) => parseDay(row.date)! <= today));
      const asked = budgetInsights({ ...data, book: known, today }, query([month], [year])).previewBurnInsights;
      for (const [name, { monthly }] of Object.entries(past)) {
        const { actual = [], budget: [limit] = [] } = monthly!.chart!;
        const reached = actual.findIndex((spent) => spent! >= limit) + 1 || end + 1;
        if (reached <= date) continue;
        misses.count++;
        misses.forecast += Math.abs((asked[name].monthly!.chart!.hitDay || end + 1) - reached);
        misses.line += Math.abs(Math.min(end + 1, Math.ceil((limit * date) / actual[date - 1]!)) - reached);
      }
    }
  }
  expect(misses.count).toBeGreaterThan(300);
  expect(misses.forecast / misses.count).toBeLessThan(1.5);
  expect(misses.line / misses.count).toBeGreaterThan(2);
});

test('several years are read year by year or month by month, up to today', () => {
  const { data } = openDemo(20261121);
  const { yearly, monthly } = budgetInsights(data, query([0], [2025, 2026])).previewBurnInsights[ALL_BUDGETS];
  expect(yearly!.chart!.actualLines!.map(({ label, data: line }) => [label, line.filter((value) => value !== null).length])).toEqual([
    ['2025', 12],
    ['2026', 11],
  ]);
  expect([monthly!.chart!.actualLines!.length, monthly!.canToggleGranularity, yearly!.chart!.budget![0]]).toEqual([23, true, 3480 * 12]);
  expect(budgetInsights(data, query([0], [2026])).previewBurnInsights[ALL_BUDGETS].yearly).toBeUndefined();
});
