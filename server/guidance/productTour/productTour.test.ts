import { expect, test } from 'vitest';
import { seedDemo } from '#server/demo/seed';
import { openTestApp } from '#server/testing/testApp';
import { keepIdsApart } from './household';

const noon = (year: number, month: number, date: number) => new Date(year, month - 1, date, 12);

test('a tour is answered as the household itself would be, whoever asks', async () => {
  const app = openTestApp({ now: () => noon(2026, 12, 30) });
  const [visitor, host] = [app.addUser('visitor'), app.addUser('host')];
  keepIdsApart(app.context.store);
  seedDemo(app.context, host.id);
  const { tour } = await visitor.get('/api/product-tour');
  expect(tour).toMatchObject({ selection: { month: 12, year: 2026 }, state: { resourceVersions: {} } });

  const scope = { months: [12], years: [2026], currency: '£' };
  const ledger = { month: [12], months: [12], viewYear: [2026], viewYears: [2026], currency: '£' };
  expect(tour.initial).toEqual({
    transactions: await host.post('/api/transaction/process', ledger),
    budgets: await host.get('/insights?months=12&years=2026&currency=£'),
    subscriptions: await host.get('/api/budgets/subscription-insights?activeTab=active'),
    loans: await host.post('/loans/engine', { loanId: null }),
    restEasy: await host.get('/restEasy/engine'),
    credit: await host.get('/api/credit/balances'),
    summary: await host.get('/api/financial/summary'),
    reports: {
      months: expect.objectContaining({ reports: [expect.objectContaining({ year: 2026, month: 11 })] }),
      latest: await host.get('/api/financial/monthly-report?year=2026&month=11'),
    },
  });
  expect(tour.state.transactions).toEqual((await host.get('/api/transactions/bootstrap')).transaction);

  const search = { search: 'tesco', searchFields: ['name'], filter: 'Groceries', filterMode: 'all' };
  const allYears = { months: [0], years: [1] };
  const [loan] = tour.state.loanState.loans;
  for (const [operation, parameters, answer] of [
    ['transactions', { ...scope, ...search }, await host.post('/api/transaction/process', { ...ledger, ...search })],
    ['budgets', { months: [10, 11], years: [2025] }, await host.get('/insights?months=10,11&years=2025')],
    ['budgets', { ...allYears, allYears: true }, await host.get('/insights?months=0&allYears=true')],
    ['subscriptions', { tab: 'cancelled' }, await host.get('/api/budgets/subscription-insights?activeTab=cancelled')],
    ['loans', { loanId: loan.id }, await host.post('/loans/engine', { loanId: loan.id })],
    ['activity', { limit: 5, offset: 5 }, await host.get('/api/financial/activity?limit=5&offset=5')],
    ['heatmap', { years: [2025], currency: '£' }, await host.post('/charts/heatmap', { viewYear: [2025], currency: '£' })],
    [
      'gaussian',
      { years: [1], includeDpaAllocations: true },
      await host.post('/api/charts/gaussian', { viewYear: [1], includeDpaAllocations: true }),
    ],
  ] as const) {
    const reply = await visitor.post('/api/product-tour/query', { snapshotId: tour.id, operation, parameters });
    expect(reply, operation).toEqual({ success: true, result: answer });
    expect(answer.success, operation).toBe(true);
  }
  expect((await visitor.get('/api/transactions/bootstrap')).transaction).toEqual([]);
});

test('only who is signed in is shown around, and only in the household', async () => {
  let now = noon(2026, 12, 31);
  const app = openTestApp({ now: () => now });
  const user = app.addUser();
  const { id } = (await user.get('/api/product-tour')).tour;
  const query = { snapshotId: id, operation: 'activity', parameters: {} };
  const url = '/api/product-tour/query';
  expect((await app.server.inject('/api/product-tour')).statusCode).toBe(401);
  expect((await app.server.inject({ method: 'POST', url, payload: query })).statusCode).toBe(401);
  const { cookie } = user.headers;
  expect((await app.server.inject({ method: 'POST', url, headers: { cookie }, payload: query })).statusCode).toBe(403);

  const ask = async (change: object) => (await user.post(url, { ...query, ...change })).success;
  expect(await ask({ operation: 'constructor' })).toBe(false);
  expect(await ask({ snapshotId: '2020-01-01' })).toBe(false);
  expect(await ask({ parameters: 'all', snapshotId: id })).toBe(true);
  now = noon(2027, 1, 1);
  expect(await ask({}), 'a tour may outlast the day').toBe(true);
  now = noon(2027, 1, 2);
  expect(await ask({})).toBe(false);
});

test('what the steps point at is there on any day of a month', async () => {
  let now = noon(2027, 2, 1);
  const user = openTestApp({ now: () => now }).addUser();
  for (const date of [1, 2, 3, 5, 28]) {
    now = noon(2027, 2, date);
    const { state, initial } = (await user.get('/api/product-tour')).tour;
    const names = initial.transactions.data.map(({ name }: { name: string }) => name);
    expect(names, `on the ${date}.`).toEqual(expect.arrayContaining(['Pret A Manger', 'Tesco']));
    expect(state.restEasy.entries[0].date, `on the ${date}.`).toMatch('02/2027');
    expect(state.cards).toMatchObject({
      DEBIT: expect.arrayContaining(['Demo Current']),
      CREDIT: expect.arrayContaining(['American Express']),
    });
    expect(state.loanState.loans.some(({ isArchived }: { isArchived: boolean }) => !isArchived)).toBe(true);
    expect(state.loanState.repayments.length).toBeGreaterThan(0);
  }
});
