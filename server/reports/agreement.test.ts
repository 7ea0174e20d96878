import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { NO_SINKING_FUND } from '#domain/ledger/filters';
import type { MonthlyReport } from '#domain/monthlyReport';
import { fromPence, sumOf, toPence } from '#domain/money';
import { seedDemo } from '#server/demo/seed';
import { writeCards } from '#server/ledger/cards';
import { addEntry, addSpreadEntry } from '#server/ledger/entries';
import { addOpeningBalance } from '#server/ledger/opening';
import { addReserveMovement } from '#server/ledger/reserve';
import { writeBudgets } from '#server/planning/budgets';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';

interface Household {
  /** When it signs up, and when it looks at its figures. */
  begins: Date;
  looks: Date;
  live: (app: TestApp, user: TestUser) => void;
}

const households: Record<string, Household> = {
  'the demo’s household': {
    begins: new Date(2026, 11, 31, 12),
    looks: new Date(2026, 11, 31, 12),
    live: ({ context }, user) => seedDemo(context, user.id),
  },
  'a ledger full of exceptions': {
    begins: new Date(2027, 10, 28),
    looks: new Date(2028, 4, 1),
    live({ context }, { id }) {
      const { store } = context;
      writeCards(store, id, { CREDIT: ['Amex'], DEBIT: ['Current'] });
      const budget = (amount: number, categories: string[], onPreview: boolean) => ({ amount, categories, onPreview });
      writeBudgets(store, id, { 2028: { Food: budget(50, ['Food'], true), All: budget(900, ['Food', 'Home', ''], true) } });
      addOpeningBalance(context, id, { baseline: 123_456, reserve: 10_000 });
      const spend = { ledger: 'Spending', name: 'Shop', category: 'Food', card: 'Current' } as const;
      const rows: Parameters<typeof addEntry>[2][] = [
        { ...spend, day: 20271129, pence: 1 },
        { ...spend, day: 20271231, pence: 3333, card: 'Amex' },
        { ...spend, day: 20280110, pence: 700, card: 'Amex', category: '' },
        { ledger: 'Income', day: 20280111, pence: 9000, name: 'Shop', category: '', card: 'Amex' },
        { ledger: 'CreditRepay', day: 20280112, pence: 20_000, name: 'Amex', card: 'Amex', action: 'cash_advance' },
        { ledger: 'CreditRepay', day: 20280229, pence: 4321, name: 'Amex', card: 'Amex', action: 'repayment' },
        { ...spend, day: 20280229, pence: 50_000, category: 'Home', sinkingFund: 'House' },
        { ...spend, day: 20280229, pence: 2999, card: 'A card that is gone' },
        { ledger: 'LoanRepay', day: 20280301, pence: 12_345, name: 'Car', loanId: 1, overpaidPence: 2345 },
        { ledger: 'Income', day: 20280331, pence: 1, name: 'Studio', category: 'Salary' },
      ];
      for (const row of rows) addEntry(store, id, row);
      addSpreadEntry(store, id, { ...spend, day: 20271231, pence: 10_000, category: 'Home', card: 'Amex' }, 3);
      addReserveMovement(store, id, { day: 20280105, pence: 77, name: 'Interest' });
    },
  },
};

test.each(Object.entries(households))('of a month, %s is told the same everywhere', async (_name, { begins, looks, live }) => {
  let now = begins;
  const app = openTestApp({ now: () => now });
  live(app, app.addUser());
  now = looks;
  // Sessions end meanwhile.
  const user = app.signIn('ada');
  const { reports } = await user.get('/api/financial/monthly-report/months');
  expect(reports.length).toBeGreaterThan(4);
  let changes = 0;
  for (const { year, month } of reports as { year: number; month: number }[]) {
    const scope = { months: [month], viewYears: [year], includeDpaAllocations: true };
    const { data, globalTotals: totals, cashFlow } = await user.post('/api/transaction/process', scope);
    const rowsOf = (...ledgers: string[]) =>
      (data as LedgerEntry[]).filter(({ ledger, name }) => ledgers.includes(ledger) && name !== 'baseline');
    const [income, spending, loans] = [totalOf(rowsOf('Income')), totalOf(rowsOf('Spending', 'LoanRepay')), totalOf(rowsOf('LoanRepay'))];
    const { processed: budgets } = await user.get(`/insights?months=${month}&years=${year}`);
    const { matrixData } = await user.post('/charts/heatmap', { viewYear: [year], viewYears: [year] });
    const days = (matrixData as { y: number; v: number }[]).filter(({ y }) => y === month);
    const { report } = await user.get(`/api/financial/monthly-report?year=${year}&month=${month}`);
    const told = figuresOf(report);
    const label = `${month}/${year}`;

    expect(
      [told['Money in'], told['Spending recorded']].map((value) => value ?? 0),
      `${label}: the report`,
    ).toEqual([income, spending]);
    const { totalPerMonth_i, totalPerMonth_s } = cashFlow.state;
    expect([totalPerMonth_i[month - 1], totalPerMonth_s[month - 1]], `${label}: the graph`).toEqual([income, spending]);
    expect(add(...days.map(({ v }) => v)), `${label}: the heat map`).toBe(spending);
    expect([add(totals.income, -totals.baseline), add(totals.fixed, totals.spent, loans)], `${label}: the overview`).toEqual([
      income,
      spending,
    ]);

    const categories = [...new Set(budgets.budgetStats.flatMap((budget: { categories: string[] }) => budget.categories))];
    const filter = { filterMode: 'all', filterGroups: { spending: categories, sinkingFunds: [NO_SINKING_FUND] } };
    const listed = categories.length > 0 ? (await user.post('/api/transaction/process', { ...scope, ...filter })).data : [];
    expect([told['Spent in budgets'] ?? 0, budgets.budgetSpentTotal], `${label}: the budgets`).toEqual([totalOf(listed), totalOf(listed)]);
    changes = add(changes, told['Credit card balance change'] ?? 0);
  }
  // The running month has no report yet.
  if (looks.getDate() > 1) return;
  const { cardBalances } = await user.get('/api/credit/balances');
  expect(cardBalances, 'what the reports say of cards adds up to what is owed on them').toMatchObject([
    { name: 'Amex', rawAmount: changes },
  ]);
});

const add = (...amounts: number[]): number => fromPence(sumOf(amounts.map(toPence)));
const totalOf = (rows: readonly LedgerEntry[]): number => add(...rows.map(({ amount }) => amount));

function figuresOf({ sections }: MonthlyReport): Record<string, number> {
  return Object.fromEntries(
    sections.flatMap(({ metrics, points }) => [...metrics, ...points].map(({ label, value }) => [label, Number(value)])),
  );
}
