import { expect, test } from 'vitest';
import { openTestApp, type TestReply, type TestUser } from '#server/testing/testApp';

const now = () => new Date(2026, 5, 15, 12);
const CAR = { name: 'Car', amount: 12_000, duration: 24, deposit: 0, startDate: '10/01/2026', periods: [{ rate: 0.06 }] };

async function openLoan(changes: object = {}) {
  const user = openTestApp({ now }).addUser();
  const reply = await user.post('/insert/loan/new', { ...CAR, ...changes });
  expect(reply).toMatchObject({ success: true, loan: { id: expect.any(Number) } });
  return { user, id: reply.loan.id as number };
}

const read = (user: TestUser, loanId: number | null = null) => user.post('/loans/engine', { loanId });
const readWorth = async (user: TestUser) => Math.round((await user.get('/api/financial/summary')).netWorth * 100);
const pay = (user: TestUser, loanId: number, date: string, amount: number, overpaymentAmount = 0) =>
  user.post('/insert/loan/repayments', { loanId, date, amount, overpaymentAmount });

test.each([
  ['no name', { name: ' ' }],
  ['no term', { duration: 0 }],
  ['half a month', { duration: 1.5 }],
  ['a day that does not exist', { startDate: '31/04/2026' }],
  ['two digits for the year', { startDate: '0026-04-01' }],
  ['a negative rate', { periods: [{ rate: -0.01 }] }],
  ['a stage without an end in the middle', { periods: [{ rate: 0.01 }, { rate: 0.02, length: 12 }] }],
  ['stages that end early', { periods: [{ rate: 0.01, length: 12 }] }],
  ['stages that run past the term', { periods: [{ rate: 0.01, length: 24 }, { rate: 0.02 }] }],
])('refuses a loan with %s', async (_what, changes) => {
  const user = openTestApp({ now }).addUser();
  const reply = await user.post('/insert/loan/new', { ...CAR, ...changes });
  expect(reply).toMatchObject({ success: false, message: expect.not.stringContaining('went wrong') });
  expect((await read(user)).loans).toEqual([]);
});

/** Somebody who comes back on later days. */
function openYear() {
  let today = new Date();
  const app = openTestApp({ now: () => today });
  app.addUser('ada');
  return (day: number, month: number): TestUser => {
    today = new Date(2026, month - 1, day, 12);
    return app.signIn('ada');
  };
}

test('whoever deletes a payment is never the richer for it, and an edit loses no money either', async () => {
  const on = openYear();
  const { id } = (await on(15, 1).post('/insert/loan/new', CAR)).loan;
  const ids: number[] = [];
  for (const month of [2, 3, 4, 5, 6]) ids.push((await pay(on(15, month), id, `12/0${month}/2026`, 531.85)).rowId);
  const user = on(15, 6);
  await pay(user, id, '12/07/2026', 531.85);
  const states = [await readWorth(user)];
  const note = async (change: Promise<TestReply>) => {
    expect(await change).toMatchObject({ success: true });
    states.push(await readWorth(user));
  };
  await note(user.post('/insert/edit', { id: ids[0], tag: 'LoanRepay', updates: { date: '01/03/2026' } }));
  for (const repaymentId of ids) await note(user.post('/delete/loan/repayments', { repaymentId }));
  expect(states).toEqual([...states].sort((one, other) => other - one));
  expect((await read(user, id)).loans[0]).toMatchObject({ repaymentCount: 1, status: 'active' });
});

const SMALL = { name: 'Small', amount: 1200, duration: 24, startDate: '10/01/2026', periods: [{ rate: 0 }] };
const OLD = { ...SMALL, amount: 3600, duration: 72, startDate: '10/01/2024' };

test.each([
  ['the only one', SMALL, [], '12/03/2026', 1100],
  ['the only one, of this month', SMALL, [], '12/06/2026', 950],
  ['one of last year', OLD, ['12/05/2026', '12/06/2026'], '12/06/2025', 2650],
])('a payment typed by mistake and deleted leaves everything as it was: %s', async (_which, terms, dates, mistaken, meanwhile) => {
  const { user, id } = await openLoan(terms);
  for (const date of dates) await pay(user, id, date, 50);
  const [before, worth] = [await read(user, id), await readWorth(user)];
  const { rowId } = await pay(user, id, mistaken, 50);
  expect((await read(user, id)).summary.currentOutstandingBalance).toBe(meanwhile);
  await user.post('/delete/loan/repayments', { repaymentId: rowId });
  expect([await read(user, id), await readWorth(user)]).toEqual([before, worth]);
});

test.each([
  ['for which it came late', '31/12/2025'],
  ['in which the first instalment was due, and none before', '20/12/2025'],
])('a deleted payment leaves the month unpaid %s', async (_which, startDate) => {
  const on = openYear();
  const { id } = (await on(15, 1).post('/insert/loan/new', { ...SMALL, startDate })).loan;
  const { rowId: repaymentId } = await pay(on(2, 2), id, '02/02/2026', 50);
  await pay(on(2, 3), id, '02/03/2026', 50);
  const owed = async () => (await read(on(15, 3), id)).summary.currentOutstandingBalance;
  expect(await owed()).toBe(1100);
  await on(15, 3).post('/delete/loan/repayments', { repaymentId });
  expect(await owed()).toBe(1150);
});

test('what is owed in the first days of a month clears a loan that is due at the months’ ends', async () => {
  const on = openYear();
  const { id } = (await on(1, 1).post('/insert/loan/new', { ...CAR, startDate: '31/12/2025' })).loan;
  await pay(on(2, 2), id, '02/02/2026', 531.85);
  for (const day of [28, 2]) {
    const user = on(day, day === 28 ? 2 : 3);
    expect((await read(user, id)).summary.currentOutstandingBalance).toBe(day === 28 ? 11_528.15 : 11_585.79);
    expect(await pay(user, id, day === 28 ? '28/02/2026' : '02/03/2026', 11_635.79)).toMatchObject({
      message: 'This is more than is owed: £11,585.79 clears Car.',
    });
  }
});

test('a loan that is paid off in the first days of a month says so everywhere', async () => {
  const on = openYear();
  const { id } = (await on(1, 1).post('/insert/loan/new', { ...SMALL, startDate: '31/12/2025' })).loan;
  await pay(on(2, 3), id, '02/03/2026', 1150);
  const { summary } = await read(on(2, 3), id);
  expect(summary).toMatchObject({ status: 'archived', completedDate: '2026-03-02', projectedPayoffDate: '2026-03' });
});

test('a mistake that is long gone doesn’t come back with the next payment', async () => {
  const on = openYear();
  const { id } = (await on(15, 1).post('/insert/loan/new', SMALL)).loan;
  const { rowId: repaymentId } = await pay(on(15, 3), id, '12/03/2026', 50);
  await on(15, 3).post('/delete/loan/repayments', { repaymentId });
  await pay(on(15, 6), id, '12/06/2026', 50);
  expect((await read(on(15, 6), id)).summary.currentOutstandingBalance).toBe(950);
});

test('a payment put on its right day counts as if it had been typed so at once', async () => {
  const { user, id } = await openLoan(SMALL);
  const { rowId } = await pay(user, id, '12/03/2026', 50);
  await user.post('/insert/edit', { id: rowId, tag: 'LoanRepay', updates: { date: '12/06/2026' } });
  expect((await read(user, id)).summary.currentOutstandingBalance).toBe(950);
});

test('a year mistyped and put right leaves the loan as it was', async () => {
  const { user, id } = await openLoan({ startDate: '10/01/2024', duration: 60 });
  await pay(user, id, '12/06/2026', 232);
  const before = (await read(user, id)).summary;
  const { rowId } = await pay(user, id, '13/06/2024', 10);
  await user.post('/insert/edit', { id: rowId, tag: 'LoanRepay', updates: { date: '13/06/2026' } });
  await user.post('/delete/loan/repayments', { repaymentId: rowId });
  expect((await read(user, id)).summary).toEqual(before);
});

test('a payment above the debt is refused with the sum that clears the loan, and one dated ahead counts now', async () => {
  const on = openYear();
  const { id } = (await on(20, 5).post('/insert/loan/new', { ...CAR, startDate: '10/05/2026' })).loan;
  const user = on(15, 6);
  expect(await pay(user, id, '12/06/2026', 20_000)).toMatchObject({
    success: false,
    message: 'This is more than is owed: £12,060.00 clears Car.',
  });
  const worth = await readWorth(user);
  await pay(user, id, '12/08/2026', 1000);
  expect(await readWorth(user)).toBe(worth);
  expect((await read(user, id)).summary.currentOutstandingBalance).toBe(11_060);
});

test('a payment for after the last instalment is refused', async () => {
  const { user, id } = await openLoan({ startDate: '20/06/2025', duration: 12 });
  expect(await pay(user, id, '12/07/2026', 50)).toMatchObject({ success: false, message: 'Car is paid off by then.' });
});

test('an overpayment alone leaves this month’s instalment to pay', async () => {
  const { user, id } = await openLoan({ startDate: '20/01/2026' });
  const { remainingMonths } = await read(user, id);
  await pay(user, id, '12/06/2026', 10, 10);
  expect((await read(user, id)).remainingMonths).toBe(remainingMonths);
  await pay(user, id, '13/06/2026', 531.85);
  expect((await read(user, id)).remainingMonths).toBe(remainingMonths - 1);
});

test('clears a loan with the sum that is owed, and keeps what it knows of it', async () => {
  const { user, id } = await openLoan({ startDate: '10/05/2026' });
  expect(await pay(user, id, '12/06/2026', 12_060, 11_000)).toMatchObject({ success: true });
  expect(await read(user, id)).toMatchObject({
    loans: [{ status: 'archived', isArchived: true, completedDate: '12/06/2026' }],
    summary: { status: 'archived', completedDate: '2026-06-12', interestPaid: 60, recordedRepaymentTotal: 12_060 },
  });
  expect(await read(user)).toMatchObject({ computed: { schedule: [] }, summary: { currentOutstandingBalance: 0 } });
  expect(await pay(user, id, '13/06/2026', 1)).toMatchObject({ success: false, message: 'Car is paid off.' });
});

const refinance = { rate: 0.03, refinanceDate: '15/06/2026', duration: 600, monthlyPayment: 1 };

test('refinances keep the end, shorten the term or keep the payment; the newest one can be removed', async () => {
  const { user, id } = await openLoan();
  const before = await read(user, id);
  const [payment, end] = [before.summary.currentMonthlyPayment, before.summary.contractualEndDate];
  const change = async (body: object): Promise<TestReply> => {
    expect(await user.post('/insert/loan/refinance', { id, ...refinance, ...body })).toMatchObject({ success: true });
    return read(user, id);
  };

  const same = await change({ termMode: 'SAME_MATURITY' });
  expect(same.summary).toMatchObject({ contractualEndDate: end, projectedPayoffDate: end });
  expect([same.summary.currentMonthlyPayment, same.computed.schedule[6].totalPayment]).toEqual([518.91, 518.91]);
  const shorter = await change({ termMode: 'SHORTER_TERM', duration: 10, refinanceDate: '15/07/2026' });
  expect(shorter.summary.contractualEndDate).toBe('2027-05');
  expect(shorter.computed.interestRates).toMatchObject([{ endDate: '15/06/2026' }, { endDate: '15/07/2026' }, { endDate: '15/05/2027' }]);

  const [oldest, newest] = shorter.loans[0].phases;
  expect(await user.post('/delete/loan/refinance', { id, phaseId: oldest.id })).toMatchObject({ success: false });
  for (const { id: phaseId } of [newest, oldest]) await user.post('/delete/loan/refinance', { id, phaseId });
  expect(await read(user, id)).toEqual(before);

  const kept = await change({ termMode: 'KEEP_MONTHLY_PAYMENT', monthlyPayment: undefined });
  expect(kept.computed.schedule[6].totalPayment).toBe(payment);
  expect(kept.summary.projectedPayoffDate <= end).toBe(true);
});

test('of two devices that refinance one loan at once, the second is told to look again', async () => {
  const { user, id } = await openLoan();
  const send = (seenPhaseId: number | null) =>
    user.post('/insert/loan/refinance', { id, ...refinance, termMode: 'SAME_MATURITY', seenPhaseId });
  expect(await send(null)).toMatchObject({ success: true });
  expect(await send(null)).toMatchObject({ success: false, code: 'LOAN_TERMS_CHANGED' });
  const { phases } = (await read(user, id)).loans[0];
  expect(phases).toHaveLength(1);
  expect(
    await user.post('/insert/loan/refinance', { id, rate: 0.02, refinanceDate: '15/07/2026', seenPhaseId: phases[0].id }),
  ).toMatchObject({
    success: true,
  });
});

test('a loan entered with today’s balance is charged the interest of the days until its first instalment, also in the same month', async () => {
  const { user, id } = await openLoan({ startDate: '01/06/2026' });
  await pay(user, id, '14/06/2026', 531.85);
  const { summary, computed } = await read(user, id);
  expect(summary).toMatchObject({
    currentOutstandingBalance: 11_493.79,
    currentMonthlyPayment: 531.85,
    projectedPayoffDate: '2028-05',
    contractualEndDate: '2028-05',
  });
  expect(computed.accum.metrics.interestSaved).toBe(0);
});

test('whoever pays the lender’s instalment, a penny lower than the plan’s, has neither saved interest nor added any', async () => {
  const { user, id } = await openLoan({ amount: 200_000, duration: 300, periods: [{ rate: 0.05 }] });
  for (const month of [2, 3, 4, 5, 6]) await pay(user, id, `10/0${month}/2026`, 1169.18);
  expect((await read(user, id)).computed.accum.metrics.interestSaved).toBe(0);
  await pay(user, id, '11/06/2026', 100, 100);
  expect((await read(user, id)).computed.accum.metrics.interestSaved).toBeGreaterThan(0);
});

test('keeps the payment also in the month in which the loan began, when none is due yet', async () => {
  const { user, id } = await openLoan({ startDate: '10/06/2026' });
  const { currentMonthlyPayment } = (await read(user, id)).summary;
  const reply = await user.post('/insert/loan/refinance', {
    id,
    rate: 0.03,
    refinanceDate: '12/06/2026',
    termMode: 'KEEP_MONTHLY_PAYMENT',
  });
  expect(reply).toMatchObject({ success: true });
  expect((await read(user, id)).summary).toMatchObject({ currentMonthlyPayment });
});

test.each([
  ['before the loan begins', { refinanceDate: '10/01/2026' }],
  ['after it is paid off', { refinanceDate: '10/02/2028' }],
  ['with a term that is no shorter', { termMode: 'SHORTER_TERM', duration: 19 }],
  ['with a payment below the interest', { termMode: 'KEEP_MONTHLY_PAYMENT', monthlyPayment: 20 }],
  ['with a payment that takes longer than the term', { termMode: 'KEEP_MONTHLY_PAYMENT', monthlyPayment: 600, duration: 10 }],
])('refuses a refinance %s', async (_when, body) => {
  const { user, id } = await openLoan();
  expect(await user.post('/insert/loan/refinance', { id, ...refinance, ...body })).toMatchObject({ success: false });
  expect((await read(user, id)).loans[0].phases).toEqual([]);
});

test.each([
  [
    'the first',
    0,
    [
      { rate: 0.02, length: 14 },
      { rate: 0.03, length: 10 },
    ],
  ],
  [
    'one in the middle',
    1,
    [
      { rate: 0.01, length: 14 },
      { rate: 0.03, length: 10 },
    ],
  ],
  ['the last', 2, [{ rate: 0.01, length: 6 }, { rate: 0.02 }]],
])('takes a rate stage out: %s', async (_which, periodIndex, left) => {
  const { user, id } = await openLoan({
    periods: [
      { rate: 0.01, length: 6 },
      { rate: 0.02, length: 8 },
      { rate: 0.03, length: 10 },
    ],
  });
  const period = { rate: 0.09, length: 1 };
  expect(await user.post('/insert/loan/refinance', { id, periodIndex, period })).toMatchObject({ success: false });
  expect(await user.post('/insert/loan/refinance', { id, periodIndex })).toMatchObject({ success: true });
  expect((await read(user, id)).loans[0].periods).toEqual(left);
});

test('a deleted loan returns what was paid, as much as was said and no more', async () => {
  const { user, id } = await openLoan();
  const disposable = async () => (await user.get('/api/financial/summary')).disposable;
  const before = await disposable();
  await pay(user, id, '12/02/2026', 531.85);
  const stranger = { loanId: id + 1 };
  expect(await user.post('/delete/loan', stranger)).toMatchObject({ success: false });
  expect(await user.post('/delete/loan', { loanId: id, repaidAmount: 0 })).toMatchObject({ success: false });
  expect(await user.post('/delete/loan', { loanId: id, repaidAmount: 531.85 })).toMatchObject({ success: true });
  expect(await disposable()).toBe(before);
  expect((await user.get('/api/transactions/bootstrap')).transaction).toEqual([]);
});
