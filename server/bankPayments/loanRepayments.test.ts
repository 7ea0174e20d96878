import { expect, test } from 'vitest';
import { details, openHousehold } from './testing/bankHousehold';

async function openLoans(loans: [name: string, amount: number, months: number][]) {
  const household = await openHousehold();
  const ids: number[] = [];
  for (const [name, amount, duration] of loans) {
    const reply = await household.user.post('/insert/loan/new', {
      name,
      amount,
      duration,
      deposit: 0,
      startDate: '20/04/2026',
      periods: [{ rate: 0 }],
    });
    ids.push(reply.loan.id);
  }
  await household.sync(15);
  /** What the review makes of each payment, by payee. */
  const proposals = async () =>
    Object.fromEntries(
      (await household.read()).map(({ creditorName, lumetoBankTransaction: { classification } }) => [creditorName, classification.ledger]),
    );
  return { ...household, ids, proposals };
}

test.each([
  ['what is due', 1200, [11_400, 1000]],
  ['what is still open', 3600, [11_400, 3000]],
])('two loans of one lender are told apart by %s', async (_how, amount, owed) => {
  const { ids, user, says, pay, sync, read, decide } = await openLoans([
    ['Car', 12_000, 40],
    ['Sofa', amount, 12],
  ]);
  for (const month of [1, 2]) {
    for (const pounds of [300, amount / 12]) {
      says.current.push(pay('SANTANDER CONSUMER', -pounds * 100));
      await sync(1);
      const [row, ...others] = await read();
      expect([others, month === 2 && row]).toEqual([[], month === 2 && undefined]);
      if (!row) continue;
      const { loanId, overpaymentAmount } = row.lumetoBankTransaction.classification.loanRepayment!;
      const choices = { ledger: 'LoanRepay', loanId, overpaymentAmount, rememberMapping: true };
      expect(await decide(row.lumetoBankTransaction, 'import', choices)).toMatchObject({ success: true });
    }
    await sync(26);
  }
  const { loans } = await user.post('/loans/engine', { loanId: null });
  expect(ids.map((id) => loans.find((loan: { id: number }) => loan.id === id).currentOutstandingBalance)).toEqual(owed);
});

test('neither a shop that is called like a loan nor a second payment of an instalment’s sum repays it', async () => {
  const { ids, user, says, pay, sync, proposals } = await openLoans([
    ['House', 120_000, 240],
    ['Sofa', 1200, 12],
  ]);
  await user.post('/insert/loan/repayments', { loanId: ids[1], date: '19/05/2026', amount: 100, overpaymentAmount: 0 });
  await sync(4);
  says.current.push(pay('STEAK HOUSE', -45_00), pay('HOUSE MORTGAGE', -520_00), pay('ANNE SMITH', -100_00));
  await sync(0);
  expect(await proposals()).toEqual({ 'STEAK HOUSE': 'Spending', 'HOUSE MORTGAGE': 'LoanRepay', 'ANNE SMITH': 'Spending' });
});

test('a payment that was typed on the first of the month and is collected later in it is asked about', async () => {
  const { ids, user, says, pay, sync, read, rows } = await openLoans([['Car loan', 12_000, 40]]);
  await user.post('/insert/loan/repayments', { loanId: ids[0], date: '19/05/2026', amount: 300, overpaymentAmount: 0 });
  await sync(11);
  says.current.push(pay('CAR LOAN LTD', -300_00));
  await sync(0);
  expect([await rows(), (await read()).length]).toEqual([[['LoanRepay', 'Car loan', 300]], 1]);
});

test.each([
  ['to the penny', 'BBVA', 300, ['Spending', 'Rent']],
  ['as the lender counts, who names it', 'PRESTAMO HIPOTECARIO', 309.12, ['LoanRepay', 'Home']],
  ['a little less, to a lender who doesn’t', 'BLACK HORSE LTD', 298.69, ['LoanRepay', 'Home']],
])('what was remembered before there was a loan is asked about once an instalment is paid %s', async (_how, payee, sum, answer) => {
  const { user, signInAgain, says, pay, sync, one, decide } = await openHousehold();
  const payInstalment = async (days: number) => {
    await sync(days);
    says.current.push(pay(payee, -sum * 100));
    await sync(0);
  };
  const rent = { ...details, name: 'Rent', amount: sum.toFixed(2), sinkingFund: null, rememberMapping: true };
  await payInstalment(0);
  expect(await decide(await one(), 'import', { ...rent, date: '05/05/2026' })).toMatchObject({ success: true });
  const agreement = { name: 'Home', amount: 12_000, duration: 40, deposit: 0, startDate: '20/04/2026', periods: [{ rate: 0 }] };
  const { loan } = await user.post('/insert/loan/new', agreement);

  await payInstalment(15);
  const asked = await one();
  expect(asked.classification).toMatchObject({ ledger: 'LoanRepay', loanRepayment: { loanId: loan.id } });
  const repayment = { ledger: 'LoanRepay', loanId: loan.id, overpaymentAmount: 0, rememberMapping: true };
  const choices = answer[0] === 'LoanRepay' ? repayment : { ...rent, date: '20/05/2026' };
  expect(await decide(asked, 'import', choices)).toMatchObject({ success: true });

  await payInstalment(31);
  const { transaction } = await signInAgain().get('/api/transactions/bootstrap');
  const rows = transaction.map(({ ledger, name }: Record<string, unknown>) => [ledger, name]);
  expect(rows).toEqual([answer, answer, ['Spending', 'Rent']]);
});
