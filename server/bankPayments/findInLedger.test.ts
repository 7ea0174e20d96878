import { expect, test } from 'vitest';
import type { FilePayment, FoundPayment, ReviewedPayment } from '#domain/bulkImport';
import { writeCards } from '#server/ledger/cards';
import { openTestApp } from '#server/testing/testApp';
import { openHousehold } from './testing/bankHousehold';

type Row = [ledger: FilePayment['ledger'], date: string, amount: number, name?: string, card?: string, review?: Partial<ReviewedPayment>];

const payment = ([ledger, date, amount, originalMerchant = 'Shop', card = 'Giro', review]: Row): ReviewedPayment => {
  const inFile = { ledger, date: `${date}/2026`, amount: amount.toFixed(2), originalMerchant, card };
  return { ...inFile, merchant: originalMerchant, ...review, inFile };
};

type Found = { found: (FoundPayment | null)[] };
const placesOf = ({ found }: Found) => found.flatMap((each, index) => (each?.why === 'ledger' ? [index] : []));

/** A card's bill in the file of the account that pays it, and in the card's own. */
const paid = (date: string, amount: number, card = 'Visa'): Row => [
  'Spending',
  date,
  amount,
  'NEWDAY',
  'Giro',
  { ledger: 'CreditRepay', card, account: 'Giro' },
];
const received = (date: string, amount: number): Row => ['CreditRepay', date, amount, 'PAYMENT RECEIVED', 'Visa'];

function openLedger() {
  const { context, addUser } = openTestApp({ now: () => new Date(2026, 5, 20, 12) });
  const user = addUser();
  writeCards(context.store, user.id, { CREDIT: ['Visa', 'Store card'], DEBIT: ['Giro'] });
  const typed = { region: 'United Kingdom', category: 'Home', isDpa: '0', description: '', sinkingFund: null };
  const ask = async (rows: Row[]) => (await user.post('/api/bulk-import/known', { payments: rows.map(payment) })) as unknown as Found;
  return {
    type: (kind: string, date: string, amount: number, more: object = {}) =>
      user.post(`/insert/${kind}`, { ...typed, date: `${date}/2026`, amount, card: 'Giro', name: 'typed', ...more }),
    upload: (...rows: Row[]) =>
      user.post('/api/bulk-import/transactions', {
        transactions: rows.map((row) => ({ ...payment(row), merchant: row[3], category: 'Home', region: 'United Kingdom' })),
      }),
    /** The places of those that the ledger has. */
    find: async (...rows: Row[]) => placesOf(await ask(rows)),
    /** Whether that is sure, for each. */
    known: async (...rows: Row[]) => (await ask(rows)).found.map((each) => each?.isSure),
    /** The typed ones that stand for them, by their order. */
    findRows: async (...rows: Row[]) => (await ask(rows)).found.map((each) => each?.entryId),
  };
}

test('payments of a file that were typed before are found, each row for one of them', async () => {
  const { type, find } = openLedger();
  await type('spending', '02/03', 3.2);
  await type('spending', '08/03', 900, { isDpa: '2' });
  await type('income', '31/03', 2100, { card: '' });
  await type('credit', '20/03', 50, { card: 'Visa', action: 'cash_advance' });
  expect(await find(['Spending', '02/03', 3.2, 'Coffee', 'Visa']), 'paid with another card').toEqual([]);
  expect(
    await find(
      ['Spending', '01/03', 3.2, 'Coffee'], // the day before the same coffee
      ['Spending', '02/03', 3.2, 'Coffee'],
      ['Spending', '10/03', 900, 'Sofa'], // bought in instalments, booked whole
      ['Income', '30/03', 2100, 'Acme'],
      ['CreditRepay', '20/03', 50, 'VISA', 'Visa'],
      ['Spending', '12/03', 3.2, 'Coffee'], // another week
    ),
  ).toEqual([1, 2, 3]);
});

test('what was typed to the penny before a file begins is none of its payments', async () => {
  const { type, known } = openLedger();
  await type('spending', '01/03', 5.2, { name: 'Pret' });
  await type('spending', '01/03', 41, { name: 'Tesco' });
  const file: Row[] = [
    ['Spending', '02/03', 4.95, 'PRET A MANGER'],
    ['Spending', '02/03', 41.37, 'TESCO STORES'],
  ];
  expect(await known(...file)).toEqual([undefined, false]);
  expect(await known(['Spending', '01/03', 9.99], ...file), 'its day is in the file').toEqual([undefined, false, false]);
});

test('a file that begins after a week of typing has at most what was booked late, and nothing if it dates by purchase', async () => {
  const { type, find } = openLedger();
  for (const day of ['02', '03', '04', '05', '06']) await type('spending', `${day}/03`, 3.85, { name: 'Pret' });
  const coffee = (day: string): Row => ['Spending', `${day}/03`, 3.85, 'PRET A MANGER'];
  expect(await find(...['07', '08', '09'].map(coffee))).toEqual([]);
  expect(await find(...['09', '10', '11', '12', '13'].map(coffee)), 'after the weekend').toEqual([0, 1]);
  await type('spending', '03/03', 10, { name: 'Present' });
  expect(await find(...['07', '08'].map(coffee), ['Spending', '09/03', 10, 'SPOTIFY']), 'much costs 10.00').toEqual([]);
  await type('spending', '05/03', 87.15, { name: 'Tesco' });
  const late: Row = ['Spending', '10/03', 87.15, 'TESCO STORES'];
  expect(await find(...['07', '08', '09'].map(coffee), late), 'a sum that is there once says how late this bank is').toEqual([0, 1, 2, 3]);
  await type('spending', '04/03', 15, { name: 'Yoga' });
  const nextClass: Row = ['Spending', '11/03', 15, 'YOGA'];
  expect(await find(...['07', '08', '09'].map(coffee), nextClass), 'but not the next week’s class').toEqual([]);
});

test('what is dated on its own day, or has been typed several times, doesn’t say how late a bank is', async () => {
  const [late, prompt] = [openLedger(), openLedger()];
  const coffee = (day: string): Row => ['Spending', `${day}/03`, 3.85, 'PRET A MANGER'];
  for (const day of ['26/02', '27/02']) await late.type('spending', day, 3.85, { name: 'Pret' });
  await late.type('spending', '04/03', 10.99, { name: 'Netflix' });
  expect(await late.find(coffee('02'), coffee('03'), ['Spending', '04/03', 10.99, 'NETFLIX.COM'])).toEqual([0, 1, 2]);
  for (const day of ['18', '19', '20']) await prompt.type('spending', `${day}/03`, 3.85, { name: 'Pret' });
  for (const day of ['03', '12', '19']) await prompt.type('spending', `${day}/03`, 4.5, { name: 'NCP' });
  const weekend: Row = ['Spending', '28/03', 23.7, 'THE CROWN'];
  expect(await prompt.find(coffee('23'), ['Spending', '24/03', 4.5, 'NCP'], coffee('24'), weekend)).toEqual([]);
});

test('of equal lunches each is found by its own day, however late it was booked, and the last is left to the next file', async () => {
  const { type, findRows } = openLedger();
  for (const day of ['03', '06', '10', '13', '17', '20']) await type('spending', `${day}/03`, 11.4, { name: 'Green Room' });
  const booked = (...days: string[]) => days.map((day): Row => ['Spending', `${day}/03`, 11.4, 'GREEN ROOM']);
  expect(await findRows(...booked('03', '10', '11', '16', '18'))).toEqual([1, 2, 3, 4, 5]);
  expect(await findRows(...booked('09', '11', '16', '18')), 'in a file that begins later').toEqual([2, 3, 4, 5]);
});

test('what was typed as a round sum is asked about, whatever it is called', async () => {
  const { type, known } = openLedger();
  await type('spending', '03/03', 6, { name: 'Coffee' });
  await type('spending', '03/03', 46, { name: 'Tesco' });
  await type('spending', '03/03', 20, { name: 'M&S' });
  await type('credit', '20/03', 203, { card: 'Visa', action: 'repayment' });
  await type('income', '24/03', 2400, { name: 'Salary' });
  await type('spending', '26/03', 50, { name: 'Petrol' });
  expect(
    await known(
      ['Spending', '04/03', 5.75, 'OLD MILL'],
      ['Spending', '04/03', 46.37, 'OLD MILL'], // Tesco is another shop
      ['Spending', '04/03', 19.5, 'MARKS&SPENCER PLC', 'Giro', { merchant: 'Marks & Spencer' }],
      paid('23/03', 202.64),
      ['Income', '24/03', 2512.67, 'NHS TRUST'], // more than the last digit
      ['Income', '24/03', 2412.67, 'NHS TRUST'],
      ['Spending', '26/03', 48.77, 'OLD MILL'],
    ),
  ).toEqual([false, undefined, false, false, undefined, false, false]);
});

test('a purchase typed in instalments answers to each of them, a penny more or less', async () => {
  const { type, find } = openLedger();
  await type('spending', '08/03', 900, { isDpa: '2' });
  expect(await find(['Spending', '09/03', 450.01], ['Spending', '08/04', 450], ['Spending', '08/05', 450])).toEqual([0, 1]);
});

test('what was typed in the last days of a year is found in a file of the next', async () => {
  const { type, find } = openLedger();
  await type('spending', '30/12', 42.17, { date: '30/12/2025' });
  expect(await find(['Spending', '02/01', 42.17, 'Tesco'])).toEqual([0]);
});

test('a month of equal fares, dated a working day later, is found whole', async () => {
  const { type, find } = openLedger();
  const days = [2, 3, 4, 5, 6, 9, 10, 11, 12, 13, 16, 17, 18, 19, 20, 23, 24, 25, 26, 27, 30].map((day) => String(day).padStart(2, '0'));
  for (const day of days) await type('spending', `${day}/03`, 3.9);
  const later = [...days.slice(1).map((day) => `${day}/03`), '31/03'];
  expect(await find(...later.map((date): Row => ['Spending', date, 3.9, 'TfL']))).toHaveLength(days.length);
});

test('of a month of equal coffees the one that nobody typed comes in, where the bank says their days', async () => {
  const { type, find } = openLedger();
  for (const day of ['02', '04', '09', '11', '13']) await type('spending', `${day}/03`, 3.2, { name: 'Small Batch' });
  const told = ['02/04', '04/06', '06/09', '09/11', '11/13'].map((days): Row => {
    const [day, booked] = days.split('/');
    return ['Spending', `${booked}/03`, 3.2, `SMALL BATCH\tON ${day} MAR BCC`];
  });
  expect(await find(...told)).toEqual([0, 1, 3, 4]);
});

test('a round sum of the week before has its own payment, where the bank says the day', async () => {
  const { type, findRows } = openLedger();
  for (const day of ['06', '13', '20']) await type('spending', `${day}/03`, 9, { name: 'beer' });
  const told = (booked: string, day: string): Row => ['Spending', `${booked}/03`, 9.2, `GREAT NOTION PORTLAND OR     03/${day}`];
  expect(await findRows(told('11', '06'), told('18', '13'))).toEqual([1, 2]);
});

test('of two equal sums in a week each shop is told by its own', async () => {
  const { type, upload, find } = openLedger();
  await upload(['Spending', '02/03', 20, 'Boots'], ['Spending', '05/03', 20, 'Shell']);
  expect(
    await find(['Spending', '04/03', 20, 'Shell'], ['Spending', '04/03', 20, 'Ikea'], ['Spending', '01/03', 9], ['Spending', '09/03', 9]),
  ).toEqual([0, 1]);
  expect(await find(['Spending', '02/03', 20, 'Boots'], ['Spending', '05/03', 20, 'Shell'], ['Spending', '04/03', 20, 'Ikea'])).toEqual([]);
  // Nobody types a name as banks write it.
  await type('spending', '12/03', 3.4, { name: 'Pret' });
  expect(await find(['Spending', '12/03', 3.4, 'COSTA COFFEE 4411'], ['Spending', '13/03', 3.4, 'PRET A MANGER'])).toEqual([1]);
});

test('a fare that an earlier file brought isn’t taken for that of the next day, unless this file reaches its day', async () => {
  const { upload, find } = openLedger();
  await upload(['Spending', '02/03', 3.2, 'Bus']);
  const rows: Row[] = [
    ['Spending', '03/03', 3.2, 'Bus'],
    ['Spending', '04/03', 3.2, 'Bus'],
  ];
  expect(await find(...rows)).toEqual([]);
  expect(await find(['Spending', '01/03', 9.99, 'Shop'], ...rows)).toEqual([1]);
  expect(await find(['Spending', '02/03', 3.2, 'Bus'], ...rows), 'it is named itself').toEqual([]);
});

test('a card’s bill is found by its card, whichever account’s file brought it, and some days later', async () => {
  const { upload, find, type } = openLedger();
  await upload(paid('30/04', 500));
  expect(await find(received('02/05', 500), ['Spending', '20/05', 3.2, 'Bus', 'Visa'])).toEqual([0]);
  await upload(received('30/03', 600));
  expect(await find(paid('24/03', 600)), 'received six days after it was paid').toEqual([0]);
  expect(await find(paid('03/04', 600)), 'dated after a long weekend').toEqual([0]);
  expect(await find(paid('30/03', 600, 'Store card')), 'of another card').toEqual([]);
  await type('spending', '10/05', 80, { name: 'Newday' });
  expect(await find(paid('10/05', 80)), 'its debt is still open').toEqual([]);
});

test('of what a card gets every week each file has its own', async () => {
  const [first, second] = [openLedger(), openLedger()];
  const all = (row: typeof received, ...dates: string[]) => dates.map((date) => row(date, 20));
  await first.upload(...all(paid, '08/05', '15/05', '22/05'));
  expect(await first.find(...all(received, '04/05', '11/05', '18/05'))).toEqual([1, 2]);
  expect(await first.find(...all(paid, '29/05', '05/06'))).toEqual([]);
  expect(await first.find(...all(received, '13/05', '18/05', '27/05')), 'some take five days').toEqual([0, 1, 2]);
  await second.upload(...all(received, '04/05', '11/05', '18/05'));
  expect(await second.find(...all(paid, '08/05', '15/05', '22/05'))).toEqual([0, 1]);
});

test('equal bills that were typed are those that the bank books after them', async () => {
  const { type, find } = openLedger();
  for (const date of ['12/05', '19/05']) await type('credit', date, 20, { card: 'Visa', action: 'repayment' });
  expect(await find(paid('13/05', 20), paid('20/05', 20))).toEqual([0, 1]);
  expect(await find(paid('08/05', 20), paid('13/05', 20), paid('17/05', 20), paid('20/05', 20)), 'two more weren’t typed').toHaveLength(2);
  expect(await find(paid('26/05', 20)), 'next week’s').toEqual([]);
});

test('a bill may stand in the ledger for some days after its card has got it', async () => {
  const { type, find } = openLedger();
  await type('credit', '20/05', 400, { card: 'Visa', action: 'repayment' });
  expect(await find(['CreditRepay', '16/05', 400, 'PAYMENT RECEIVED', 'Visa'])).toEqual([0]);
});

test('what the review changes or leaves out is compared as it stands there', async () => {
  const { type, find } = openLedger();
  await type('spending', '02/03', 3.2);
  const fare = (review?: Partial<ReviewedPayment>): Row => ['Spending', '02/03', 3.2, 'Bus', '4711', review];
  expect(await find(fare())).toEqual([]);
  expect(await find(fare({ card: 'Giro' }))).toEqual([0]);
  expect(await find(fare({ card: 'Giro', date: '20/03/2026' }))).toEqual([]);
});

test('a file that ends before its last purchase is booked has that one already', async () => {
  const { says, sync, pay, user } = await openHousehold();
  await sync(5);
  says.current = [pay('TESCO STORES', -4000, { valuedOn: 20260508, bookedOn: 20260510 })];
  await sync(4);
  const payments = [payment(['Spending', '08/05', 40, 'TESCO STORES', 'Monzo'])];
  expect(placesOf((await user.post('/api/bulk-import/known', { payments })) as unknown as Found)).toEqual([0]);
});

test('what the feed has told of is found under any name, and comes in again once somebody has left it out', async () => {
  const { says, sync, pay, user, context } = await openHousehold();
  says.current = [pay('TESCO STORES', -4000), pay('SPOTIFY', -1199), pay('SHELL', -2500)];
  await sync();
  const file = [
    payment(['Spending', '05/05', 40, 'TESCO STORES 3112 LEEDS', 'Monzo']),
    payment(['Spending', '06/05', 11.99, 'PAYPAL *SPOTIFY', 'Monzo']),
    payment(['Spending', '05/05', 25, 'SHELL', 'Monzo']),
    // As high as what left another account, and no card's bill.
    payment(['Income', '06/05', 40, 'INTEREST', 'Saver']),
  ];
  const find = async () => placesOf((await user.post('/api/bulk-import/known', { payments: file })) as unknown as Found);
  expect(await find()).toEqual([0, 1, 2]);
  const [shell] = (await user.get('/api/transactions/bootstrap')).transaction.filter(({ amount }: { amount: number }) => amount === 25);
  await user.post('/delete/spending', { db_id: shell.id });
  expect(await find()).toEqual([0, 1]);
  context.store.prepare('DELETE FROM bank_accounts').run();
  expect(await find(), 'after the bank was disconnected').toEqual([0, 1]);
});

test('what waits in the review without a question comes in with the file', async () => {
  const { says, sync, pay, user, read } = await openHousehold();
  says.current = [pay('J SMITH', -4000)];
  await sync();
  const payments = [payment(['Spending', '05/05', 40, 'J SMITH', 'Monzo'])];
  expect([await read(), (await user.post('/api/bulk-import/known', { payments })).found]).toEqual([[expect.anything()], [null]]);
});

test('what was typed for a payment of the file stays out, and what only looks alike is asked about', async () => {
  const { type, known } = openLedger();
  const days = { 'Whole Foods': '05/01', 'Corner Cafe': '11/01', Pret: '05/01' };
  for (const [index, [name, date]] of Object.entries(days).entries()) await type('spending', date, 54 + index, { name, card: 'Visa' });
  expect(
    await known(
      ['Spending', '04/01', 54, 'WHOLE FOODS MARKET 10214 BOSTON', 'Visa', { merchant: 'Whole Foods' }],
      ['Spending', '10/01', 55, 'CORNER CAFE', 'Visa'], // the one that was typed may be the next file's
      ['Spending', '05/01', 56, 'COSTA COFFEE', 'Visa'],
      ['Spending', '06/01', 54, 'WHOLE FOODS MARKET 10214 BOSTON', 'Visa', { merchant: 'Whole Foods' }],
    ),
  ).toEqual([true, false, false, undefined]);
});
