import { expect, test } from 'vitest';
import type { BankReviewRow } from '#domain/bankRecords';
import { dayOf } from '#domain/dates';
import { details, openHousehold } from '#server/bankPayments/testing/bankHousehold';
import { configureCard } from '#server/banks/accounts';
import { keepHistory } from '#server/brokerage/activities';
import { addAccount } from '#server/brokerage/portfolio';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { addOpeningBalance } from '#server/ledger/opening';
import { linkAccount } from '#server/testing/linkedAccount';

test('what is clear is imported, what isn’t is asked once and remembered', async () => {
  const { says, sync, pay, one, decide, rows, user, accounts } = await openHousehold();
  says.current = [pay('TESCO STORES 3124', -1250), pay('J SMITH 0815', -4000)];
  await sync();
  expect(await rows()).toEqual([['Spending', 'Tesco', 12.5]]);
  const reply = await decide(await one(), 'import', { ...details, amount: '40.00', rememberMapping: true });
  expect(reply).toMatchObject({ success: true, mapping: { saved: true } });
  says.current = [...says.current, pay('J SMITH 4711', -5500)];
  await sync();
  expect(await rows()).toContainEqual(['Spending', 'Smith', 55]);

  const list = `/api/bank-sync/mappings?accountId=${accounts.current}`;
  const [mapping] = (await user.get(list)).mappings;
  expect(mapping).toMatchObject({
    outcome: 'import',
    status: 'active',
    matchCount: 1,
    when: 'Payments to J SMITH 0815 from Monzo current account',
  });
  expect(await user.post(`/api/bank-sync/mappings/${mapping.id}/status`, { status: 'paused' })).toMatchObject({
    mappings: [{ status: 'paused', statusReason: 'user_paused' }],
    counts: { active: 0, paused: 1 },
  });
  await user.post('/insert/card', { cards: { CREDIT: ['Amex'], DEBIT: ['Starling'] } });
  expect(await user.post(`/api/bank-sync/mappings/${mapping.id}/status`, { status: 'active' })).toMatchObject({ success: false });
  expect((await user.get(list)).mappings).toMatchObject([{ status: 'paused', statusReason: 'card_missing' }]);
  expect(await user.post(`/api/bank-sync/mappings/${mapping.id}/delete`)).toMatchObject({ mappings: [] });
});

test('what was remembered follows what the ledger says since, but for a single exception', async () => {
  const { context, says, sync, pay, one, decide, user } = await openHousehold();
  const rows = async (): Promise<Record<string, unknown>[]> => (await user.get('/api/transactions/bootstrap')).transaction;
  const buy = async (pounds: number) => {
    says.current = [...says.current, pay('J SMITH', -pounds * 100)];
    await sync();
    return (await rows()).find(({ amount }) => amount === pounds)?.id;
  };
  const edit = (id: unknown, updates: object) => user.post('/insert/edit', { id, tag: 'Spending', updates });

  await buy(40);
  await decide(await one(), 'import', { ...details, amount: '40.00', rememberMapping: true });
  await edit((await rows())[0].id, { name: 'Smith & Son', category: 'Groceries' });
  await edit(await buy(50), { category: 'Gifts' });
  const ids = [await buy(60)];
  const chosenFrom = context.changes.versions(user.id).transactions;
  await user.post('/api/transaction/bulk', { ledger: 'Spending', operation: 'update', ids, updates: { category: 'Gifts' }, chosenFrom });
  await buy(70);
  expect((await rows()).map(({ name, category, amount }) => [amount, name, category]).sort()).toEqual([
    [40, 'Smith & Son', 'Groceries'],
    [50, 'Smith & Son', 'Gifts'],
    [60, 'Smith & Son', 'Gifts'],
    [70, 'Smith & Son', 'Gifts'],
  ]);
});

test('the review is read page by page, the newest payments first', async () => {
  const { says, sync, pay, user } = await openHousehold();
  for (const name of ['A SMITH', 'B SMITH', 'C SMITH']) {
    says.current = [...says.current, pay(name, -4000)];
    await sync();
  }
  const read = (cursor: string) => user.get(`/api/bank-sync/review?limit=2&cursor=${cursor}`);
  const first = await read('');
  const second = await read(first.nextCursor);
  const names = [first, second].map(({ transactions }) => transactions.map(({ creditorName }: BankReviewRow) => creditorName));
  expect([names, second.nextCursor]).toEqual([[['C SMITH', 'B SMITH'], ['A SMITH']], '']);
});

test('pending payments wait outside the review, and settle without a second row', async () => {
  const { says, sync, pay, read, rows, user, decide } = await openHousehold();
  const hotel = pay('HARBOUR HOTEL', -20_000, { status: 'pending' });
  says.current = [hotel];
  await sync();
  expect(await read()).toEqual([]);
  const status = async () => (await user.get('/api/bank-sync/status')).accounts[0];
  expect(await status()).toMatchObject({ reviewKey: '', counts: {} });
  const [{ lumetoBankTransaction: pending }] = await read('history=true');
  expect(pending).toMatchObject({ waitsForBooking: true, canImport: true });
  await decide(pending, 'import', { ...details, amount: '200.00', name: 'Hotel', category: 'Travel' });
  says.current = [pay('HARBOUR HOTEL', -21_250, { valuedOn: hotel.valuedOn })];
  await sync();
  expect(await rows()).toEqual([['Spending', 'Hotel', 212.5]]);
  expect(await read()).toEqual([]);
  says.current = [];
  await sync();
  expect(await read(), 'one bad day asks nothing').toEqual([]);
  await sync();
  const [{ lumetoBankTransaction: gone }] = await read();
  expect(gone).toMatchObject({ importState: 'needs_review', canImport: true, ledgerLink: { type: 'Spending' } });
  expect(await decide(gone, 'remove')).toMatchObject({ success: true });
  expect(await rows()).toEqual([]);
});

test('what was paid before an account was linked stays history, also when it is booked later for more', async () => {
  const said = { bookedOn: 20260503, valuedOn: 20260503, counterparty: 'TESCO STORES', reference: '' };
  const { context, user, says, sync, rows, read, decide } = await openHousehold([{ ...said, id: 'a', status: 'pending', amount: -1000 }]);
  addOpeningBalance(context, user.id, { baseline: 100_000, reserve: 0 });
  says.current = [{ ...said, id: 'b', status: 'booked', bookedOn: 20260506, valuedOn: 20260506, amount: -1100 }];
  await sync();
  expect(await rows()).toHaveLength(1);
  const [{ lumetoBankTransaction: record }, ...others] = await read('history=true');
  expect([record.importState, others]).toEqual(['baseline', []]);
  await decide(record, 'import', { ...details, amount: '11.00' });
  expect(await rows()).toHaveLength(2);
  expect((await user.get('/api/financial/summary')).disposable, 'the opening balance was counted after it').toBe(1000);
});

test('an account that doesn’t import by itself lists what is ready, and adds it once it does', async () => {
  const { says, sync, pay, read, rows, user, accounts } = await openHousehold();
  const set = (autoImportEnabled: boolean) => user.post(`/api/bank-sync/accounts/${accounts.current}`, { autoImportEnabled });
  await set(false);
  const [lunch, withdrawn] = [pay('PRET A MANGER', -900), pay('TESCO STORES', -1100)];
  says.current = [lunch, withdrawn];
  await sync();
  expect((await read()).map(({ lumetoBankTransaction }) => lumetoBankTransaction.importState)).toEqual(['new', 'new']);
  says.current = [lunch];
  await sync();
  await set(true);
  expect(await rows()).toEqual([['Spending', 'Pret A Manger', 9]]);
  const [{ id, ...row }] = (await user.get('/api/transactions/bootstrap')).transaction;
  await user.post('/delete/spending', { ...row, db_id: id, is_dpa: false });
  await sync();
  expect([await rows(), await read()], 'what is deleted stays deleted').toEqual([[], []]);
});

test('a decision counts for what was seen, once, on any number of devices', async () => {
  const { says, sync, pay, one, decide, rows, read } = await openHousehold();
  says.current = [pay('J SMITH', -4000)];
  await sync();
  const seen = await one();
  says.current = [{ ...says.current[0], amount: -4100 }];
  await sync();
  const changed = 'The bank details changed. Check your choices and try again.';
  for (const action of ['ignore', 'import'])
    expect(await decide(seen, action, { ...details, amount: '40.00' })).toMatchObject({ message: changed });
  const now = await one();
  const request = { ...details, amount: '41.00' };
  const replies = await Promise.all([decide(now, 'import', request), decide(now, 'import', request)]);
  expect(replies.map(({ success, alreadyImported = false }) => [success, alreadyImported]).sort()).toEqual([
    [true, false],
    [true, true],
  ]);
  expect(await rows()).toEqual([['Spending', 'Smith', 41]]);
  says.current = [{ ...says.current[0], amount: -4200 }];
  await sync();
  const corrected = await one();
  expect(await decide(corrected, 'remove')).toMatchObject({ success: true });
  expect(await decide(corrected, 'remove')).toMatchObject({ success: true });
  expect(await rows()).toEqual([]);
  expect(await decide(corrected, 'restore')).toMatchObject({ success: true });
  await sync();
  expect((await read())[0].lumetoBankTransaction).toMatchObject({ importState: 'needs_review', canImport: true, ledgerLink: null });
});

test('money moved between own accounts comes back as both payments, and the answer tells of both', async () => {
  const { context, accounts, says, sync, pay, read, rows, user, decide } = await openHousehold();
  writeCards(context.store, user.id, { CREDIT: [], DEBIT: ['Monzo', 'Amex'] });
  says.current = [pay('AMERICAN EXPRESS', -30_000)];
  says.credit = [pay('MONZO', 30_000)];
  await sync();
  expect([await rows(), await read()]).toEqual([[], []]);
  const [moved] = await read('importState=ignored&history=true');
  const { reviewUpdate } = await decide(moved.lumetoBankTransaction, 'restore');
  const states = reviewUpdate.transactions.map(({ accountId, lumetoBankTransaction }: BankReviewRow) => [
    accountId,
    lumetoBankTransaction.importState,
  ]);
  expect(new Map(states)).toEqual(new Map(Object.values(accounts).map((id) => [id, 'needs_review'])));
});

test('what was typed before is found, and asked about where the names differ', async () => {
  const { says, sync, pay, one, decide, rows, user, read } = await openHousehold();
  const typed = { ...details, date: '06/05/2026', isDpa: '0', description: '', sinkingFund: null };
  await user.post('/insert/spending', { ...typed, amount: 12.5, name: 'Tesco' });
  await user.post('/insert/spending', { ...typed, amount: 9, name: 'Lunch' });
  says.current = [pay('TESCO STORES 3124', -1250), pay('PRET A MANGER', -900)];
  await sync();
  const record = await one();
  expect(record).toMatchObject({ classification: { reviewReasons: ['possible_duplicate'] }, reconciliation: { requiresAction: true } });
  const { reviewToken: expectedReviewToken, candidates } = record.reconciliation!;
  const [{ ledgerId, ledgerType }] = candidates;
  const link = { action: 'link', ledgerId, ledgerType };
  expect(await decide(record, 'reconcile', { ...link, expectedReviewToken: 'old' })).toMatchObject({
    success: false,
    code: 'BANK_IMPORT_RECONCILIATION_CONFLICT',
    message: 'The bank or ledger details changed. Refresh Bank Activity and review again.',
  });
  const reply = await decide(record, 'reconcile', { ...link, expectedReviewToken });
  expect(reply.reviewUpdate).toMatchObject({
    affectedBankImportIds: [record.bankImportId],
    transactions: [{ lumetoBankTransaction: { importState: 'imported', ledgerLink: { id: ledgerId } } }],
  });
  expect((await rows()).sort()).toEqual([
    ['Spending', 'Lunch', 9],
    ['Spending', 'Tesco', 12.5],
  ]);
  expect(await read()).toEqual([]);
});

test('a payment that is booked for the amount of a typed row is asked about, whatever it was first', async () => {
  const { says, sync, pay, one, decide, rows, user, read } = await openHousehold();
  const repair = pay('J SMITH', -2692, { status: 'pending' });
  says.current = [repair];
  await sync();
  const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new');
  await decide(pending, 'import', { ...details, amount: '26.92' });
  const typed = { ...details, name: 'J Smith', date: '05/05/2026', isDpa: '0', description: '', sinkingFund: null };
  await user.post('/insert/spending', { ...typed, amount: 25.62 });
  says.current = [{ ...repair, id: 'booked', status: 'booked', amount: -2562 }];
  await sync();
  const asked = await one();
  expect(asked.classification.reviewReasons).toEqual(['possible_duplicate']);
  await decide(asked, 'remove');
  expect([await rows(), await read()]).toEqual([[['Spending', 'J Smith', 25.62]], []]);
});

test.each([
  ['before its bank told of the payment, but arrives later, is asked about', 'Tesco', 3 * DAY_MS, 1],
  ['afterwards is another payment', 'Tesco', 20, 0],
  ['late beside an equal row, which has its payment, is another one', 'Costa', 3 * DAY_MS, 0],
])('what was typed %s', async (_what, name, waitedMs, questions) => {
  const { says, sync, pay, decide, rows, user, read } = await openHousehold();
  const typed = { ...details, date: '06/05/2026', isDpa: '0', description: 'For Ann', sinkingFund: null, name };
  await user.post('/insert/spending', { ...typed, amount: 3, name: 'Costa', entryKey: 'in time' });
  says.current = [pay('TESCO STORES 3124', -1250), pay('BOOTS 1022', -1250), pay('COSTA', -300)];
  await sync();
  await user.post('/insert/spending', { ...typed, amount: name === 'Costa' ? 3 : 12.5, entryKey: 'late', waitedMs });
  await sync();
  const asked = (await read()).map((row) => row.lumetoBankTransaction);
  expect([asked.length, (await rows()).length]).toEqual([questions, 4]);
  if (asked.length === 0) return;
  expect(asked[0]).toMatchObject({ classification: { reviewReasons: ['possible_duplicate'] } });
  await decide(asked[0], 'remove');
  const names = (await rows()).map(([, each]: string[]) => each).sort();
  expect([names, await read()]).toEqual([['Boots', 'Costa', 'Tesco'], []]);
});

test('an account without a card asks about every purchase that was typed, and links none by itself', async () => {
  const { context, accounts, says, sync, pay, read, rows, user } = await openHousehold();
  configureCard(context.store, user.id, accounts.current, null);
  const typed = { ...details, date: '06/05/2026', isDpa: '0', description: '', sinkingFund: null };
  await user.post('/insert/spending', { ...typed, amount: 12.5, name: 'Tesco' });
  await user.post('/insert/spending', { ...typed, amount: 9, name: 'Lunch' });
  says.current = [pay('TESCO STORES 3124', -1250), pay('PRET A MANGER', -900)];
  await sync();
  const questions = (await read()).map((row) => row.lumetoBankTransaction.reconciliation?.candidates.map(({ canLink }) => canLink));
  expect(questions).toEqual([[true], [true]]);
  expect(await rows()).toHaveLength(2);
});

test('a card’s bill and its payment are one row, whichever account tells first', async () => {
  for (const order of [
    ['current', 'credit'],
    ['credit', 'current'],
  ]) {
    const { says, sync, pay, rows, read } = await openHousehold();
    const sides = { current: pay('AMERICAN EXPRESS', -30_000), credit: pay('PAYMENT RECEIVED', 30_000, { reference: 'THANK YOU' }) };
    for (const account of order as ('current' | 'credit')[]) {
      says[account] = [sides[account]];
      await sync();
      expect(await rows()).toEqual([['CreditRepay', 'Amex', 300]]);
    }
    expect(await read()).toEqual([]);
  }
});

test('a purchase that is booked with another sum costs that, less what came back meanwhile', async () => {
  const { says, sync, pay, rows, read, decide } = await openHousehold();
  const ordered = pay('IKEA LIMITED', -5000, { status: 'pending' });
  says.credit = [ordered];
  await sync();
  const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new,needs_review');
  await decide(pending, 'import', { ...details, name: 'IKEA', card: 'Amex', amount: '50.00' });
  const back = pay('IKEA LIMITED', 2000);
  says.credit = [ordered, back];
  await sync();
  expect(await rows()).toEqual([['Spending', 'IKEA', 30]]);
  says.credit = [{ ...ordered, status: 'booked', amount: -4800 }, back];
  await sync();
  expect([await rows(), await read()]).toEqual([[['Spending', 'IKEA', 28]], []]);
});

test('a fund pays what its purchase costs in the end', async () => {
  const { context, says, sync, pay, read, rows, decide, user } = await openHousehold();
  const funds = { GOALS: { Home: 900 }, DEPOSITS: { Home: 200 }, COLOUR: { Home: '#a1b2c3' } };
  await user.post('/insert/sinkingFund', { funds });
  const ordered = pay('IKEA LIMITED', -5000, { status: 'pending' });
  says.current = [ordered];
  await sync();
  const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new,needs_review');
  await decide(pending, 'import', { ...details, name: 'IKEA', sinkingFund: 'Home', amount: '50.00' });
  const held = async () => (await user.get('/api/sinking-funds')).sinkingFunds.DEPOSITS.Home;
  expect(await held()).toBe(150);
  const { sinkingFunds: before } = context.changes.versions(user.id);
  says.current = [{ ...ordered, status: 'booked', amount: -4800 }];
  await sync();
  expect([await rows(), await held()]).toEqual([[['Spending', 'IKEA', 48]], 152]);
  expect(context.changes.versions(user.id).sinkingFunds, 'for windows that are open').toBeGreaterThan(before);
});

test('whoever else uses this computer, their payments say nothing of one’s own', async () => {
  const { context, user, addUser, says, sync, pay, rows, read } = await openHousehold();
  const partner = addUser('grace');
  writeCards(context.store, partner.id, { CREDIT: [], DEBIT: ['Monzo'] });
  const typed = { date: '05/05/2026', category: 'Groceries', card: 'Monzo', region: 'United Kingdom', isDpa: '0' };
  for (const [name, amount] of [
    ['Tesco', 40],
    ['Corner Cafe', 3],
  ])
    expect(await partner.post('/insert/spending', { ...typed, name, amount })).toMatchObject({ success: true });
  says.current = [pay('TESCO STORES', -4000), pay('CORNER CAFE', -450)];
  says.hers = [];
  linkAccount(context, partner.id, { id: 'hers', bank: 'Monzo', card: 'Monzo' });
  await sync();
  expect(await rows()).toEqual([['Spending', 'Tesco', 40]]);
  expect((await read()).map(({ lumetoBankTransaction: { classification } }) => classification.category)).toEqual(['']);

  // A card of one's own that is linked now has the same name as hers, which has been paid with for some days.
  says.hers = [pay('TESCO STORES', -900)];
  await sync();
  says.second = [pay('TESCO STORES', -1100)];
  linkAccount(context, user.id, { id: 'second', bank: 'Starling', card: 'Monzo' });
  await sync(0);
  const states = context.store.prepare('SELECT import_state FROM bank_records WHERE amount = -1100').pluck();
  expect(states.all()).toEqual(['baseline']);
});

test('a refund takes something off its purchase, and gives it back when it is removed', async () => {
  const { says, sync, pay, rows, one, decide, user } = await openHousehold();
  says.credit = [pay('IKEA LIMITED', -10_000)];
  await sync();
  says.credit = [...says.credit, pay('IKEA LIMITED', 2500)];
  await sync();
  expect(await rows()).toEqual([['Spending', 'IKEA', 75]]);
  const ofFile = { originalMerchant: 'IKEA LIMITED', card: 'Amex' };
  const payments = [
    { ...ofFile, ledger: 'Spending', date: '05/05/2026', amount: '100.00' },
    { ...ofFile, ledger: 'Income', date: '06/05/2026', amount: '25.00' },
    { ...ofFile, ledger: 'Spending', date: '05/05/2026', amount: '75.00' },
  ];
  const { found } = await user.post('/api/bulk-import/known', { payments });
  expect(found, 'a file has both whole').toMatchObject([{ why: 'ledger' }, { why: 'ledger' }, null]);
  says.credit = [says.credit[0], { ...says.credit[1], amount: 3000 }];
  await sync();
  expect(await rows()).toEqual([['Spending', 'IKEA', 70]]);
  says.credit = says.credit.slice(0, 1);
  await sync();
  await sync();
  await decide(await one(), 'remove');
  expect(await rows()).toEqual([['Spending', 'IKEA', 100]]);
});

test('what is bought where money came back from is filed as the purchases before it', async () => {
  const { says, sync, pay, user } = await openHousehold();
  await user.post('/insert/config', { feature_flag: { spendingBuckets: { flexible: ['Home'], fixed: [], irregular: [] } } });
  const payment = { date: '01/05/2026', name: 'Tesco', region: 'United Kingdom' };
  await user.post('/insert/spending', { ...payment, amount: 80, category: 'Home', card: 'Monzo' });
  await user.post('/insert/income', { ...payment, amount: 30, category: 'Refund' });
  says.current = [pay('TESCO STORES 3124', -1250)];
  await sync();
  const { transaction } = await user.get('/api/transactions/bootstrap');
  expect(transaction[0]).toMatchObject({ ledger: 'Spending', name: 'Tesco', amount: 12.5, category: 'Home' });
});

test('payments abroad ask for their amount, and those to a brokerage are never spending by themselves', async () => {
  const { context, says, sync, pay, one, read, decide, rows, user } = await openHousehold();
  addAccount(context.store, user.id, { id: 'isa', label: 'Vantage ISA', currency: 'GBP', cashPence: 0, appliedPence: 0, holdings: [] });
  says.current = [pay('VANTAGE ISA', -50_000)];
  await sync();
  const deposit = await one();
  expect(deposit.brokerageCandidates).toMatchObject([{ accountId: 'isa' }]);
  expect(await decide(deposit, 'brokerage-transfer', { brokerageAccountId: 'isa', rememberMapping: true })).toMatchObject({
    mapping: { saved: true },
  });
  says.current = [...says.current, pay('VANTAGE ISA', -60_000)];
  await sync();
  expect([await read(), await rows()]).toEqual([[], []]);

  context.store.prepare("UPDATE bank_records SET currency = 'EUR' WHERE amount = -60000").run();
  const [{ lumetoBankTransaction: abroad }] = await read('importState=ignored&limit=1');
  await decide(abroad, 'restore');
  const euros = (await read()).find(({ transactionAmount }) => transactionAmount.currency === 'EUR')!.lumetoBankTransaction;
  expect(euros.asksAmount).toBe(true);
  expect(await decide(euros, 'import', { ...details, amount: '512.34' })).toMatchObject({ success: true });
  expect(await rows()).toEqual([['Spending', 'Smith', 512.34]]);
});

test('a payment that reached a brokerage before it was linked is no spending by itself either', async () => {
  const { context, says, sync, pay, one, read, decide, user } = await openHousehold();
  const payIn = async () => {
    says.current = [...says.current, pay('ACME CLEARING', -40_000)];
    await sync();
  };
  await payIn();
  await decide(await one(), 'import', { ...details, amount: '400.00' });
  const isa = { id: 'isa', label: 'Vantage ISA', currency: 'GBP', cashPence: 40_000, appliedPence: 40_000, holdings: [] };
  addAccount(context.store, user.id, isa);
  const deposit = { id: 'd', type: 'deposit', day: dayOf(context.now()), pence: 40_000, symbol: '' } as const;
  keepHistory(context.store, { userId: user.id, accountId: isa.id, currency: 'GBP' }, [deposit]);
  await payIn();
  const second = await one();
  expect(second.brokerageCandidates, 'though it was spending the last time').toMatchObject([{ accountId: 'isa' }]);
  await decide(second, 'import', { ...details, amount: '400.00' });
  await payIn();
  expect(await read(), 'by the user’s word it isn’t the brokerage').toEqual([]);
});

test('a deposit is the payment that names its brokerage, and not the cleaner’s of that sum; a new payee may be either', async () => {
  const { context, says, sync, pay, one, read, decide, user } = await openHousehold();
  says.current = [pay('J SMITH', -5000)];
  await sync();
  await decide(await one(), 'import', { ...details, amount: '50.00', rememberMapping: true });
  addAccount(context.store, user.id, {
    id: 'isa',
    label: 'Vantage ISA',
    currency: 'GBP',
    cashPence: 5000,
    appliedPence: 5000,
    holdings: [],
  });
  const deposit = { id: 'd', type: 'deposit', day: dayOf(context.now()), pence: 5000, symbol: '' } as const;
  keepHistory(context.store, { userId: user.id, accountId: 'isa', currency: 'GBP' }, [deposit]);
  says.current = [...says.current, pay('J SMITH', -5000), pay('VANTAGE ISA', -5000), pay('VTG CLEARING', -5000)];
  await sync();
  const asked = (await read()).map((row) => [row.creditorName, row.lumetoBankTransaction.brokerageCandidates.length]);
  expect(Object.fromEntries(asked)).toEqual({ 'VANTAGE ISA': 1, 'VTG CLEARING': 1 });
});

test('a mortgage at the bank of one’s brokerage is asked about until it is remembered', async () => {
  const { context, says, sync, pay, one, read, decide, user } = await openHousehold();
  const isa = { id: 'isa', label: 'Vantage ISA', currency: 'GBP', cashPence: 10_000, appliedPence: 10_000, holdings: [] };
  addAccount(context.store, user.id, isa);
  const deposit = { id: 'd', type: 'deposit', day: 20260105, pence: 10_000, symbol: '' } as const;
  keepHistory(context.store, { userId: user.id, accountId: isa.id, currency: 'GBP' }, [deposit]);
  const payMortgage = async () => {
    says.current = [...says.current, pay('VANTAGE ISA MORTGAGES', -95_000)];
    await sync(12);
    context.store.prepare('UPDATE brokerage_accounts SET read_on = ?').run(dayOf(context.now()));
  };
  await payMortgage();
  await decide(await one(), 'import', { ...details, amount: '950.00', rememberMapping: true });
  await payMortgage();
  expect(await read()).toEqual([]);
});

test.each([-5000, -5500])(
  'an amount that the user has changed stays when the payment is booked, until the user says otherwise (%i)',
  async (amount) => {
    const { says, sync, pay, read, one, decide, rows, user } = await openHousehold();
    const supper = pay('J SMITH', -5000, { status: 'pending' });
    says.current = [supper];
    await sync();
    const [{ lumetoBankTransaction: pending }] = await read('history=true&importState=new');
    const { rowId } = await decide(pending, 'import', { ...details, amount: '50.00' });
    await user.post('/insert/edit', { id: rowId, tag: 'Spending', updates: { amount: 25 } });
    says.current = [{ ...supper, id: 'booked', status: 'booked', amount }];
    await sync();
    expect(await rows()).toEqual([['Spending', 'Smith', 25]]);
    if (amount === supper.amount) return expect(await read()).toEqual([]);

    const asked = await one();
    expect(asked.reconciliation).toMatchObject({ originalAmount: 50, settledAmount: 55, currentLedger: { amount: 25 } });
    await decide(asked, 'reconcile', { action: 'settle', expectedReviewToken: asked.reconciliation!.reviewToken });
    expect([await rows(), await read()]).toEqual([[['Spending', 'Smith', 55]], []]);
  },
);

test('a purchase typed days before its booking is offered, and never taken for granted', async () => {
  const { says, sync, pay, one, rows, user } = await openHousehold();
  const typed = { ...details, date: '03/05/2026', amount: 18.2, isDpa: '0', description: '', sinkingFund: null };
  const { rowId } = await user.post('/insert/spending', { ...typed, name: 'Corner Bakery' });
  await sync(3);
  says.current = [pay('CORNER BAKERY', -1820)];
  await sync();
  expect((await one()).reconciliation?.candidates).toMatchObject([{ ledgerId: rowId, canLink: true }]);
  expect(await rows()).toHaveLength(1);
});

test('the card of one payment is its payee’s, as long as its account has none of its own', async () => {
  const { user, accounts, says, pay, sync, read, decide } = await openHousehold();
  const choose = (configuredCard: string | null) => user.post(`/api/bank-sync/accounts/${accounts.current}`, { configuredCard });
  await choose(null);
  says.current.push(pay('SMITH BUILDERS', -4000), pay('SMITH BUILDERS', 500), pay('SMITH BUILDERS', -4100), pay('TESCO STORES', -1250));
  await sync();
  const find = async (amount: string) =>
    (await read()).find(({ transactionAmount }) => transactionAmount.amount === amount)!.lumetoBankTransaction;
  await decide(await find('-40.00'), 'import', { ...details, card: 'Amex', amount: '40.00', rememberMapping: true });
  await decide(await find('5.00'), 'import', { ...details, ledger: 'Income', category: 'Refund', amount: '5.00' });
  const waiting = (await read()).map(({ creditorName, lumetoBankTransaction: { classification } }) => [creditorName, classification.card]);
  expect(waiting.toSorted()).toEqual([
    ['SMITH BUILDERS', 'Amex'],
    ['TESCO STORES', ''],
  ]);
  await choose('Monzo');
  says.current.push(pay('SMITH BUILDERS', -5000));
  await sync();
  const cards = async () => (await user.get('/api/transactions/bootstrap')).transaction.map(({ card }: { card: string }) => card);
  expect(await cards()).toEqual(['Monzo', 'Monzo', undefined, 'Monzo', 'Monzo']);
  const { transaction } = await user.get('/api/transactions/bootstrap');
  await user.post('/insert/edit', { id: transaction[0].id, tag: 'Spending', updates: { card: 'Amex' } });
  says.current.push(pay('SMITH BUILDERS', -6000));
  await sync();
  expect((await cards()).slice(0, 2), 'one exception is none for the next').toEqual(['Monzo', 'Amex']);
});
