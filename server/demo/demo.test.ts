import { expect, test } from 'vitest';
import { financialSummary } from '#server/ledger/engines/summary';
import { openTestApp } from '#server/testing/testApp';
import { demoData, demoLedger, demoWealth } from './demoData';
import { seedDemo } from './seed';

test('the demo is the same in a store and as a value, on any day', async () => {
  for (const now of [new Date(2026, 11, 30), new Date(2028, 1, 29), new Date(2027, 2, 1)]) {
    const app = openTestApp({ now: () => now });
    const user = app.addUser();
    seedDemo(app.context, user.id);
    const data = demoData(now.getFullYear() * 10_000 + (now.getMonth() + 1) * 100 + now.getDate());

    const { transaction } = await user.get('/api/transactions/bootstrap');
    expect(transaction).toEqual(demoLedger(data));
    expect(await user.get('/api/financial/summary')).toEqual({ success: true, ...financialSummary(demoWealth(data)) });
  }
});

test('the household keeps money in every month and owes no card less than nothing', async () => {
  const app = openTestApp({ now: () => new Date(2026, 11, 30) });
  const user = app.addUser();
  seedDemo(app.context, user.id);
  const { cashFlow, credit, data } = await user.post('/api/transaction/process', { months: [0], viewYears: [2026], currency: '£' });
  expect(Math.min(...cashFlow.state.totalPerMonth_i)).toBeGreaterThan(4000);
  expect(Math.max(...cashFlow.state.totalPerMonth_s)).toBeLessThan(5000);
  expect(credit.cardBalances.every((card: { rawAmount: number }) => card.rawAmount > 0)).toBe(true);
  expect(new Set(data.map((row: { ledger: string }) => row.ledger))).toEqual(new Set(['Spending', 'Income', 'CreditRepay', 'LoanRepay']));
});
