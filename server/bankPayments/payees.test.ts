import { expect, test } from 'vitest';
import { bankMigrations } from '#server/banks/tables';
import { takeStep } from '#server/core/database';
import { ruleMigrations } from './payeeRules';
import { payeeKey, readableName } from './payees';
import { details, openHousehold } from './testing/bankHousehold';

test.each([
  ['TESCO STORES 3124', 'tesco'],
  ['CHEQUE 100214', ''],
  ['Chèque n° 12', ''],
  ['CHECK PAID #1042', ''],
  ['CHECK INTO CASH', 'check into cash'],
  ['PAYPAL *9922ABC', 'paypal 9922abc'],
  ['PAYPAL *SPOTIFY 35314369001', 'paypal spotify'],
  ['CARTE 12/05/26 BOULANGERIE DUVAL CB*1234', 'boulangerie duval'],
  ['TRANSFERENCIA A FAVOR DE MARIA GARCIA', 'maria garcia'],
  ['TRANSFER 00123', 'transfer'],
  ['VIREMENT EN VOTRE FAVEUR DE MARIE BLANC', 'marie blanc'],
  ['AMZN MKTP UK*RT4GH2AB5', 'amzn mktp'],
  ['SPOTIFY P2F7B31D STOCKHOLM', 'spotify stockholm'],
  ['EBAY O*12-11029-88712', 'ebay o'],
  ["PIZZA 4P'S", 'pizza 4ps'],
  ['JOHN LEWIS CARD 5544', 'john lewis card'],
  ['TRANSFER TO A JONES', 'a jones'],
  ['447911 123456', ''],
])('later payments of %s are known by “%s”', (counterparty, key) => expect(payeeKey(counterparty)).toBe(key));

test.each([
  ['SUMUP *RED LION', 'Red Lion'],
  ['ZETTLE_*KILN & CLAY', 'Kiln & Clay'],
  ['M&S SIMPLY FOOD', 'M&S Simply Food'],
  ["SAINSBURY'S", "Sainsbury's"],
  ['WAGAMAMA.CO.UK', 'Wagamama.co.uk'],
  ['J.P. MORGAN-SMITH', 'J.P. Morgan-Smith'],
  ['ACME* 4K2HS81', 'Acme* 4k2hs81'],
  ['Café de Flore', 'Café de Flore'],
  ['PAIEMENT CB 0206 BOULANGERIE PAUL', 'Boulangerie Paul'],
  ['PURCHASE AUTHORIZED ON 10/04 H-E-B #425 AUSTIN TX S302772276585507 CARD 4417', 'H-E-B #425 Austin Tx'],
  ['FORGE BAKEHOUSE ON 14 JUN BCC', 'Forge Bakehouse'],
  ['CHECKCARD 1004 WALGREENS #1234 BOSTON MA 24692164278100', 'Walgreens Boston Ma'],
  ['Online Payment 12345678901 To Con Edison 10/04', 'Con Edison'],
  ['CARD FACTORY', 'Card Factory'],
  ['ONLINE TRANSFER TO SAVINGS', 'Online Transfer To Savings'],
  ['DEBIT CARD FEE', 'Debit Card Fee'],
  ['CARD PAYMENT TO CARD FACTORY,3.40 GBP, RATE 1.00/GBP ON 25-12-2026', 'Card Factory'],
  ['TRANSFER TO DE SILVA', 'De Silva'],
])('%s is %s in the ledger', (said, name) => expect(readableName(said)).toBe(name));

test('what was said of a payee holds, though a code was once a part of its name', async () => {
  const { context, says, reaches, pay, sync, one, decide, rows } = await openHousehold();
  const buy = async (code: string) => {
    says.current = [pay(`ACME ${code}`, -1000)];
    // A payment that is shown again is named anew by itself.
    reaches.current = says.current[0].bookedOn;
    await sync();
  };
  for (const [code, name] of [
    ['P2F7B31D', 'Whoever'],
    ['P3G8C42E', 'My Shop'],
  ]) {
    await buy(code);
    await decide(await one(), 'import', { ...details, name, amount: '10.00', rememberMapping: true });
    context.store.exec('UPDATE bank_records SET payee_key = lower(counterparty); UPDATE bank_mappings SET payee_key = lower(payee)');
  }
  const steps = ['banks-22-payees', 'bank-mappings-3-payees'];
  for (const step of [...bankMigrations, ...ruleMigrations]) if (steps.includes(step.name)) takeStep(context.store, step);
  await buy('P4H9D53F');
  expect((await rows()).map(([, name]: string[]) => name)).toEqual(['My Shop', 'My Shop', 'Whoever']);
});

test('a bill that says what it is for is offered as that, and what may be put aside isn’t', async () => {
  const { user, says, pay, sync, read } = await openHousehold();
  const spendingBuckets = { fixed: ['Rent', 'Council Tax'], flexible: [], irregular: ['Travel'] };
  await user.post('/insert/config', { feature_flag: { spendingBuckets } });
  const tax = pay('BATH & NE SOMERSET', -21_400, { reference: 'COUNCIL TAX 30018822' });
  says.current = [tax, pay('A SMITH', -10_000, { reference: 'TRAVEL FUND' })];
  await sync();
  const offered = (await read()).map(({ lumetoBankTransaction: { importState, classification } }) => [
    classification.category,
    importState,
  ]);
  expect(offered.sort()).toEqual([
    ['', 'needs_review'],
    ['Council Tax', 'needs_review'],
  ]);
});

test('whom one cheque has paid says nothing of the next one', async () => {
  const { user, says, pay, sync, one, decide, rows } = await openHousehold();
  const builder = { name: 'Builder', amount: 150, date: '05/05/2026', category: 'Home', card: 'Monzo', region: 'United Kingdom' };
  await user.post('/insert/spending', { ...builder, isDpa: '0', description: '', sinkingFund: null });
  says.current = [pay('CHEQUE 100214', -15_000)];
  await sync();
  const { reconciliation } = await one();
  const { reviewToken, candidates } = reconciliation!;
  const { ledgerId, ledgerType } = candidates[0];
  expect(await decide(await one(), 'reconcile', { action: 'link', expectedReviewToken: reviewToken, ledgerId, ledgerType })).toMatchObject({
    success: true,
  });
  says.current = [...says.current, pay('CHEQUE 100215', -24_000)];
  await sync();
  expect(await rows()).toEqual([['Spending', 'Builder', 150]]);
  expect((await one()).classification).toMatchObject({ merchant: 'Cheque 100215', category: '' });
});

test('a pension from an insurer is neither a refund nor a salary', async () => {
  const { says, pay, sync, read } = await openHousehold();
  says.current = [pay('AVIVA', 4000), pay('AVIVA PENSIONS PAYROLL', 90_000)];
  await sync();
  const offered = (await read()).map((payment) => [
    payment.transactionAmount.amount,
    payment.lumetoBankTransaction.classification.category,
  ]);
  expect(Object.fromEntries(offered)).toEqual({ '40.00': 'Refund', '900.00': '' });
});

test('an employer who has paid back expenses still pays a salary', async () => {
  const { user, says, pay, sync, one, decide } = await openHousehold();
  await user.post('/insert/config', { feature_flag: { catIncome: ['Salary', 'Refund'] } });
  const comes = async (amount: number, reference: string) => {
    says.current = [...says.current, pay('KESTREL SOFTWARE LTD', amount, { reference })];
    await sync();
  };
  await comes(8640, 'EXPENSES MAY');
  const refund = { ledger: 'Income', name: 'Kestrel', amount: '86.40', category: 'Refund', region: 'Ireland' };
  await decide(await one(), 'import', { ...refund, rememberMapping: true });
  for (const [salary, expenses] of [
    ['SALARY MAY', 'EXPENSES MAY'],
    ['WAGES JUNE', ''],
    ['PAYROLL JULY', 'PAYROLL REFUND'],
  ]) {
    await comes(335_000, salary);
    if (expenses) await comes(4000, expenses);
  }
  const { transaction } = await user.get('/api/transactions/bootstrap');
  const filed = transaction.map(({ amount, category }: { amount: number; category: string }) => [amount > 100, category]);
  expect(filed.sort()).toEqual([...Array(3).fill([false, 'Refund']), ...Array(3).fill([true, 'Salary'])]);
});
