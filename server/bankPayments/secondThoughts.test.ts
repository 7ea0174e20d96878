import { expect, test } from 'vitest';
import type { BankReviewRow } from '#domain/bankRecords';
import { writeCards } from '#server/ledger/cards';
import { details, openHousehold } from './testing/bankHousehold';

type Household = Awaited<ReturnType<typeof openHousehold>>;

/** Somebody who answers the only question there is. */
async function answer({ one, decide }: Household, action: string, body: object = {}): Promise<void> {
  const record = await one();
  const expectedReviewToken = record.reconciliation?.reviewToken;
  expect(await decide(record, action, { expectedReviewToken, ...body })).toMatchObject({ success: true });
}

/** Until nobody can take it for a bad day. */
async function withdraw({ says, sync }: Household): Promise<void> {
  says.current = [];
  await sync();
  await sync();
}

const amounts = async ({ rows }: Household) => (await rows()).map(([, , amount]: unknown[]) => amount).sort();

test.each([
  { status: 'booked', next: -340, rows: [3.4, 3.4], questions: 0 },
  { status: 'booked', next: -410, rows: [3.4, 4.1], questions: 0 },
  { status: 'pending', next: -340, rows: [3.4], questions: 0 },
  { status: 'pending', next: -410, rows: [3.4], questions: 1 },
  { status: 'pending', next: -610, rows: [3.4, 6.1], questions: 0 },
] as const)('a $status payment that was withdrawn and kept, and then one of $next', async ({ status, next, rows, questions }) => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide } = home;
  says.current = [pay('PRET A MANGER', -340, { status })];
  await sync();
  const [{ lumetoBankTransaction: lunch }] = await read('history=true&importState=new,imported');
  if (status === 'pending') await decide(lunch, 'import', { ...details, name: 'Pret A Manger', amount: '3.40' });
  await withdraw(home);
  await answer(home, 'keep');
  await sync(4);
  says.current = [pay('PRET A MANGER', next)];
  await sync();
  expect([await amounts(home), (await read()).length]).toEqual([rows, questions]);
});

test.each(['review', 'ledger'])(
  'a payment that was withdrawn and removed in the %s is asked about when the bank brings it back',
  async (place) => {
    const home = await openHousehold();
    const { says, sync, pay, read, rows, user } = home;
    const lunch = pay('PRET A MANGER', -340);
    says.current = [lunch];
    await sync();
    await withdraw(home);
    const [{ id: db_id }] = (await user.get('/api/transactions/bootstrap')).transaction;
    if (place === 'review') await answer(home, 'remove');
    else await user.post('/delete/spending', { db_id });
    expect(await rows()).toEqual([]);
    says.current = [lunch];
    await sync();
    expect((await home.one()).classification.reviewReasons).toEqual(['shown_again']);
    await answer(home, 'import', { ...details, amount: '3.40' });
    expect([await amounts(home), await read()]).toEqual([[3.4], []]);
  },
);

test.each(['reconcile', 'ignore'])('of a payment that is shown twice either copy may go (%s)', async (action) => {
  for (const left of [0, 1]) {
    const home = await openHousehold();
    const { says, sync, pay, read } = home;
    const lunch = pay('PRET A MANGER', -340);
    says.current = [lunch];
    await sync();
    says.current = [lunch, { ...lunch, id: 'again' }];
    await sync();
    const [candidate] = (await home.one()).reconciliation!.candidates;
    await answer(home, action, { action: 'settle', candidateBankImportId: candidate.bankImportId });
    says.current = [says.current[left]];
    await sync();
    await sync();
    expect([await amounts(home), await read()]).toEqual([[3.4], []]);
  }
});

test('a copy that goes while another payment turns out to have cost as much doesn’t take that along', async () => {
  const home = await openHousehold();
  const { says, sync, pay } = home;
  const [lunch, dinner] = [pay('PRET A MANGER', -340), pay('PRET A MANGER', -470)];
  says.current = [lunch, dinner];
  await sync();
  says.current = [lunch, { ...lunch, id: 'again' }, dinner];
  await sync();
  const [candidate] = (await home.one()).reconciliation!.candidates;
  await answer(home, 'reconcile', { action: 'settle', candidateBankImportId: candidate.bankImportId });
  says.current = [lunch, { ...dinner, amount: -340 }];
  await sync();
  await answer(home, 'reconcile', { action: 'settle' });
  expect(await amounts(home)).toEqual([3.4, 3.4]);
});

test('a payment that is shown twice takes no row that was typed for the next one', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, one, user } = home;
  const lunch = pay('J SMITH', -340);
  says.current = [lunch];
  await sync();
  await answer(home, 'import', { ...details, name: 'J Smith', amount: '3.40' });
  const typed = { ...details, name: 'J Smith', date: '06/05/2026', amount: 3.4, isDpa: '0', description: '', sinkingFund: null };
  expect(await user.post('/insert/spending', typed)).toMatchObject({ success: true });
  says.current = [lunch, { ...lunch, id: 'again' }];
  await sync();
  const [candidate] = (await one()).reconciliation!.candidates;
  await answer(home, 'reconcile', { action: 'settle', candidateBankImportId: candidate.bankImportId });
  says.current = [...says.current, pay('J SMITH', -340, { valuedOn: 20260506 })];
  await sync();
  expect([await amounts(home), await read()]).toEqual([[3.4, 3.4], []]);
});

test('a payment that was ignored, and goes on the day of another one at the same shop, doesn’t take that along', async () => {
  const home = await openHousehold();
  const { says, sync, pay } = home;
  says.current = [pay('J SMITH', -8152)];
  await sync();
  await answer(home, 'ignore');
  says.current = [pay('J SMITH', -4760)];
  await sync();
  await answer(home, 'import', { ...details, amount: '47.60' });
  expect(await amounts(home)).toEqual([47.6]);
});

test('a pending payment that is booked for much more is asked about once', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide } = home;
  says.current = [pay('HARBOUR HOTEL', -5000, { status: 'pending' })];
  await sync();
  const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new');
  await decide(pending, 'import', { ...details, amount: '50.00' });
  says.current = [pay('HARBOUR HOTEL', -6400)];
  await sync();
  await sync();
  expect(await read()).toHaveLength(1);
  const [candidate] = (await home.one()).reconciliation!.candidates;
  await answer(home, 'reconcile', { action: 'settle', candidateBankImportId: candidate.bankImportId });
  expect([await amounts(home), await read()]).toEqual([[64], []]);
});

test('a remembered answer settles all that waits of the payee', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read } = home;
  says.current = [pay('J SMITH 0815', -4000), pay('J SMITH 0816', -5000), pay('J SMITH 0817', -6000), pay('K JONES', -100)];
  await sync();
  const asked = (await read()).find(({ transactionAmount }) => transactionAmount.amount === '-50.00')!.lumetoBankTransaction;
  const reply = await home.decide(asked, 'import', { ...details, amount: '50.00', rememberMapping: true });
  expect(reply.reviewUpdate.transactions).toHaveLength(3);
  expect(await amounts(home)).toEqual([40, 50, 60]);
  expect((await read()).map(({ creditorName }: BankReviewRow) => creditorName)).toEqual(['K JONES']);
});

test('of two equal payments on one day one answer is enough', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, one } = home;
  says.current = [pay('PRET A MANGER', -340), pay('PRET A MANGER', -340)];
  await sync();
  expect(await read()).toHaveLength(2);
  await answer(home, 'reconcile', { action: 'separate' });
  expect([await amounts(home), (await read()).length]).toEqual([[3.4], 1]);
  expect((await one()).reconciliation).toBeUndefined();
  await answer(home, 'import', { ...details, amount: '3.40' });
  expect([await amounts(home), await read()]).toEqual([[3.4, 3.4], []]);
});

test('a purchase that the bank leaves out on the day of an equal one stays beside it', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read } = home;
  const yesterday = pay('PRET A MANGER', -340);
  says.current = [yesterday];
  await sync();
  const today = pay('PRET A MANGER', -340);
  says.current = [today];
  await sync();
  expect(await amounts(home)).toEqual([3.4, 3.4]);
  says.current = [yesterday, today];
  await sync();
  expect([await amounts(home), await read()]).toEqual([[3.4, 3.4], []]);
});

test('a payment that the bank’s file brought isn’t doubled by the answer which pending one it settles', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide, user, one } = home;
  says.current = [pay('HARBOUR HOTEL', -5000, { status: 'pending' })];
  await sync();
  const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new');
  await decide(pending, 'import', { ...details, amount: '50.00' });
  says.current = [pay('HARBOUR HOTEL', -6400)];
  await sync();
  const uploaded = { ledger: 'Spending', merchant: 'Harbour', originalMerchant: '', category: 'Travel', card: 'Monzo' };
  await user.post('/api/bulk-import/transactions', {
    transactions: [{ ...uploaded, region: 'United Kingdom', amount: '64.00', date: '06/05/2026' }],
  });
  const [candidate] = (await one()).reconciliation!.candidates;
  await answer(home, 'reconcile', { action: 'settle', candidateBankImportId: candidate.bankImportId });
  expect((await one()).reconciliation).toMatchObject({ candidates: [{ amount: 64 }] });
  await answer(home, 'remove');
  expect([await amounts(home), await read()]).toEqual([[64], []]);
});

test('money back that the bank’s file brought isn’t doubled by the answer which purchase it was for', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, user, one } = home;
  says.credit = [pay('IKEA', -8000), pay('IKEA', -9000)];
  await sync();
  says.credit = [...says.credit, pay('IKEA', 3000)];
  await sync();
  const uploaded = { ledger: 'Income', merchant: 'IKEA', originalMerchant: '', category: 'Refund', card: 'Amex' };
  await user.post('/api/bulk-import/transactions', {
    transactions: [{ ...uploaded, region: 'United Kingdom', amount: '30.00', date: '06/05/2026' }],
  });
  for (const amount of [90, 30]) {
    const { ledgerId, ledgerType } = (await one()).reconciliation!.candidates.find((each) => each.amount === amount)!;
    await answer(home, 'reconcile', { action: 'link', ledgerId, ledgerType });
  }
  expect([await amounts(home), await read()]).toEqual([[30, 80, 90], []]);
});

test('what waits while the bank’s file brings the same payments is asked about before it is added', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide, user } = home;
  says.current = [pay('J SMITH', -4000)];
  says.credit = [pay('CORNER CAFE REFUND', 1200), pay('A LOVELACE', 50_000)];
  await sync();
  const row = { date: '05/05/2026', category: 'Refund', region: 'United Kingdom', originalMerchant: '' };
  const transactions = [
    { ...row, ledger: 'Spending', merchant: 'Jim', amount: '40.00', card: 'Monzo' },
    { ...row, ledger: 'Income', merchant: 'Corner Cafe', amount: '12.00', card: 'Amex' },
    { ...row, ledger: 'CreditRepay', merchant: 'Amex', amount: '500.00', card: 'Amex' },
  ];
  expect(await user.post('/api/bulk-import/transactions', { transactions })).toMatchObject({ insertedCount: 3 });
  for (const { lumetoBankTransaction: waiting, transactionAmount } of await read()) {
    const { merchant: name, ...said } = waiting.classification;
    const amount = transactionAmount.amount.replace('-', '');
    expect(await decide(waiting, 'import', { ...details, ...said, name, category: 'Refund', amount })).toMatchObject({
      reviewRequired: true,
    });
  }
  for (const { lumetoBankTransaction: waiting } of await read()) {
    const { candidates, reviewToken } = waiting.reconciliation!;
    const { ledgerId, ledgerType } = candidates[0];
    await decide(waiting, 'reconcile', { action: 'link', expectedReviewToken: reviewToken, ledgerId, ledgerType });
  }
  expect([await amounts(home), await read()]).toEqual([[12, 40, 500], []]);
});

test('a payment that the bank takes back is asked about, though another one that it took back was a question about it', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read } = home;
  const lunch = pay('PRET A MANGER', -340);
  says.current = [lunch];
  await sync();
  says.current = [lunch, { ...lunch, id: 'again' }];
  await sync();
  expect((await home.one()).reconciliation).toBeDefined();
  await withdraw(home);
  expect(await read()).toMatchObject([{ lumetoBankTransaction: { ledgerLink: { type: 'Spending' } } }]);
});

test('what one device keeps, another that still shows the question can’t remove', async () => {
  const home = await openHousehold();
  const { says, sync, pay, one, decide } = home;
  says.current = [pay('PRET A MANGER', -340)];
  await sync();
  await withdraw(home);
  const seen = await one();
  await decide(seen, 'keep');
  expect(await decide(seen, 'remove')).toMatchObject({ success: false, message: expect.stringContaining('kept') });
  expect(await amounts(home)).toEqual([3.4]);
});

test('a rule for a payee leaves alone what somebody has chosen for another of its payments', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide } = home;
  says.current = [pay('J SMITH', -4000), pay('J SMITH', -2500), pay('J SMITH', -1000)];
  await sync();
  const of = async (amount: string) => (await read()).find((row) => row.transactionAmount.amount === amount)!.lumetoBankTransaction;
  const inHand = [(await of('-25.00')).bankImportId];
  expect(await decide(await of('-40.00'), 'import', { ...details, amount: '40.00', rememberMapping: true, inHand })).toMatchObject({
    success: true,
  });
  await sync();
  expect([await amounts(home), (await read()).map(({ transactionAmount }) => transactionAmount.amount)]).toEqual([[10, 40], ['-25.00']]);
});

test('a card that is chosen for an account leaves alone what somebody has typed of a waiting payment', async () => {
  const home = await openHousehold(
    [],
    [
      ['current', 'Starling', 'Starling'],
      ['second', 'Monzo', null],
    ],
  );
  const { context, user, accounts, says, sync, pay, read } = home;
  writeCards(context.store, user.id, { CREDIT: [], DEBIT: ['Starling', 'Monzo'] });
  says.second = [pay('TESCO STORES', -4000), pay('PRET A MANGER', -2500)];
  await sync();
  const inHand = (await read()).filter((row) => row.creditorName === 'PRET A MANGER').map((row) => row.lumetoBankTransaction.bankImportId);
  await user.post(`/api/bank-sync/accounts/${accounts.second}`, { configuredCard: 'Monzo', inHand });
  await sync();
  expect([await amounts(home), (await read()).map(({ creditorName }) => creditorName)]).toEqual([[40], ['PRET A MANGER']]);
});

test('what was typed with the card that is remembered for its payee is found, whatever card the account has', async () => {
  const { context, user, says, sync, pay, one, decide, rows } = await openHousehold();
  writeCards(context.store, user.id, { CREDIT: ['Amex'], DEBIT: ['Monzo', 'Joint'] });
  says.current = [pay('J SMITH', -4000)];
  await sync();
  await decide(await one(), 'import', { ...details, card: 'Joint', amount: '40.00', rememberMapping: true });
  await user.post('/insert/spending', { ...details, card: 'Joint', amount: 25, date: '06/05/2026', isDpa: '0' });
  says.current.push(pay('J SMITH', -2500));
  await sync();
  expect(await rows()).toHaveLength(2);
});

test('a payment that was added while pending, and kept when the bank withdrew it, is asked about once a payment of that sum is booked', async () => {
  const home = await openHousehold();
  const { says, sync, pay, read, decide, one } = home;
  says.current = [pay('AMAZON* 4K2HS81', -700, { status: 'pending' })];
  await sync();
  const [{ lumetoBankTransaction: book }] = await read('history=true&importState=new');
  await decide(book, 'import', { ...details, name: 'Amazon', amount: '7.00' });
  await withdraw(home);
  await answer(home, 'keep');
  says.current = [pay('AMZNMKTPLACE', -700)];
  await sync();
  const [{ bankImportId }] = (await one()).reconciliation!.candidates;
  await answer(home, 'reconcile', { action: 'settle', candidateBankImportId: bankImportId });
  expect([await amounts(home), await read()]).toEqual([[7], []]);
});

test('a wrong card that is put right within weeks leaves the ledger as the right one would have', async () => {
  const { accounts, says, sync, pay, user } = await openHousehold();
  const choose = (name: string, configuredCard: string | null) =>
    user.post(`/api/bank-sync/accounts/${accounts[name]}`, { configuredCard });
  const read = async () =>
    (await user.get('/api/transactions/bootstrap')).transaction
      .map(({ name, card, action }: Record<string, string>) => [name, card, ...(action ? [action] : [])].join(' '))
      .sort();
  for (const name of ['current', 'credit']) await choose(name, null);
  await user.post('/insert/spending', { ...details, name: 'Boots', amount: 3, date: '05/05/2026', isDpa: '0', entryKey: 'typed' });
  says.current = [pay('TESCO STORES 3124', -1250), pay('BOOTS 1022', -300), pay('AMERICAN EXPRESS', -50_000)];
  says.credit = [pay('PAYMENT RECEIVED - THANK YOU', 50_000)];
  await sync();
  await choose('current', 'Amex');
  expect(await read()).toEqual(['Amex Amex cash_advance', 'Boots Amex', 'Boots Monzo', 'Tesco Amex']);
  await user.post('/insert/spending', { ...details, name: 'Tesco', amount: 12.5, date: '05/05/2026', isDpa: '0', entryKey: 'missed' });
  await sync(14);
  for (const card of [null, 'Monzo']) await choose('current', card);
  await choose('credit', 'Amex');
  const right = ['Amex Amex repayment', 'Boots Monzo', 'Tesco Monzo'];
  expect(await read()).toEqual(right);
  // Whoever stays away for 30 days is signed out.
  await sync(16);
  await read();
  await sync(16);
  await choose('current', 'Amex');
  expect(await read(), 'what the right card has paid stays there').toEqual(right);
  says.current.push(pay('ARGOS', -900));
  await sync();
  await choose('current', 'Monzo');
  expect(await read()).toEqual(['Amex Amex repayment', 'Argos Monzo', 'Boots Monzo', 'Tesco Monzo']);
});

test('a bill that was added as income on a wrong card is none on the right one, nor is the next', async () => {
  const { accounts, says, sync, pay, one, decide, rows, user } = await openHousehold();
  const choose = (configuredCard: string) => user.post(`/api/bank-sync/accounts/${accounts.credit}`, { configuredCard });
  const bill = (amount: number) => pay('PAYMENT RECEIVED', amount, { reference: 'THANK YOU' });
  await choose('Monzo');
  says.credit = [bill(50_000)];
  await sync();
  const income = { ...details, ledger: 'Income', name: 'Payment Received', category: 'Salary', amount: '500.00', card: '' };
  await decide(await one(), 'import', { ...income, rememberMapping: true });
  expect(await rows()).toEqual([['Income', 'Payment Received', 500]]);
  await choose('Amex');
  says.credit.push(bill(40_000));
  await sync(28);
  expect((await rows()).sort()).toEqual([400, 500].map((amount) => ['CreditRepay', 'Amex', amount]));
});

test('bills and transfers don’t stay with a wrong card either, nor do those from before come to it', async () => {
  const { accounts, says, sync, pay, user } = await openHousehold(
    [],
    [
      ['current', 'Monzo', 'Monzo'],
      ['credit', 'American Express', 'Amex'],
      ['savings', 'Starling', 'Starling', 'debit'],
      ['unused', 'Barclays', 'Barclaycard'],
    ],
  );
  const choose = (name: string, configuredCard: string) => user.post(`/api/bank-sync/accounts/${accounts[name]}`, { configuredCard });
  const bills = async () =>
    (await user.get('/api/transactions/bootstrap')).transaction.flatMap(({ ledger, card, amount }: Record<string, unknown>) =>
      ledger === 'CreditRepay' ? [[card, amount]] : [],
    );
  const save = (amount: number) => {
    says.current = [...says.current, pay('STARLING', -amount)];
    says.savings = [...says.savings, pay('MONZO', amount)];
  };
  save(20_000);
  says.savings.push(pay('TESCO STORES 3124', -1250));
  await sync();
  await sync(16);
  await bills();
  await sync(16);
  for (const name of ['savings', 'credit']) await choose(name, 'Barclaycard');
  expect(await bills(), 'what the savings account has moved for longer').toEqual([]);
  save(30_000);
  says.current.push(pay('AMERICAN EXPRESS', -50_000));
  says.credit = [pay('PAYMENT RECEIVED - THANK YOU', 50_000)];
  await sync();
  expect(await bills()).toHaveLength(2);
  await choose('savings', 'Starling');
  await choose('credit', 'Amex');
  expect(await bills()).toEqual([['Amex', 500]]);
});
