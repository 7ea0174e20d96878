import { expect, test } from 'vitest';
import { currencyOfRegion } from '#domain/currencies';
import { addDays, dayOf, formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { tidyMerchantText } from '#domain/merchantText';
import { fromPence, toPence } from '#domain/money';
import { openHousehold } from './testing/bankHousehold';

/** A shop that the catalogue knows, one that it doesn't, and a person: as a bank tells of them, and as banks' files write them. */
const payees: Record<string, [region: string, ...texts: string[]][]> = {
  'a known shop': [
    ['United Kingdom', 'PRET A MANGER 221', 'PRET A MANGER 1043', 'PRET A MANGER 305 ON 12 MAY BCC'],
    ['Germany', 'NORDSEE SAGT DANKE 44120', 'NORDSEE SAGT DANKE 44377', 'NORDSEE SAGT DANKE. 44512//BERLIN/DE'],
    ['France', 'FLUNCH 2187', 'FLUNCH 3345', 'CARTE 12/05 FLUNCH'],
    ['Spain', 'TELEPIZZA 3312', 'TELEPIZZA 4480', 'COMPRA TELEPIZZA 3312'],
    ['USA', 'STARBUCKS STORE 10423', 'STARBUCKS STORE 00981', 'POS DEBIT STARBUCKS #10423'],
  ],
  'an unknown shop': [
    ['United Kingdom', 'THREE HORSESHOES', 'Three Horseshoes 204', 'CARD PAYMENT TO THREE HORSESHOES,9.50 GBP ON 12-05-2026'],
    ['Germany', 'BÄCKEREI KLAMPFL', 'Bäckerei Klampfl 0391', 'KARTENZAHLUNG BÄCKEREI KLAMPFL 12.05.26'],
    ['France', 'BOULANGERIE DUVAL', 'BOULANGERIE DUVAL 6642', 'CARTE 12/05/26 BOULANGERIE DUVAL CB*1234'],
    ['Spain', 'BAR LOS GALLOS', 'BAR LOS GALLOS 3312', 'PAGO CON TARJETA EN BAR LOS GALLOS'],
    ['USA', 'SQ *ELM STREET DINER', 'SQ *ELM STREET DINER 10423', 'SQ *ELM STREET DINER 05/12'],
  ],
  'a person': [
    ['United Kingdom', 'J SMITH', 'J SMITH', 'TRANSFER TO J SMITH'],
    ['Germany', 'Erika Mustermann', 'ERIKA MUSTERMANN', 'SEPA-ÜBERWEISUNG ERIKA MUSTERMANN'],
    ['France', 'JEAN DUPONT', 'Jean Dupont', 'VIR SEPA JEAN DUPONT'],
    ['Spain', 'MARIA GARCIA', 'Maria Garcia', 'TRANSFERENCIA A FAVOR DE MARIA GARCIA'],
    ['USA', 'John Smith', 'JOHN SMITH', 'Zelle payment to John Smith JPM99b10924'],
  ],
};

const usual = { name: 'Lunch', category: 'Eating Out' };
const exception = { name: 'Picnic', category: 'Gifts' };
type Called = typeof usual;

/** Somebody with two banks, who pays one payee again and again. */
async function open([region, ...texts]: string[]) {
  const linked: Parameters<typeof openHousehold>[1] = [
    ['current', 'Monzo', 'Monzo'],
    ['other', 'Starling', 'Starling', 'debit'],
  ];
  const { context, user, accounts, says, pay, sync, read, decide } = await openHousehold([], linked);
  await user.post('/insert/config', { feature_flag: { region } });
  context.store.prepare('UPDATE bank_accounts SET currency = ?').run(currencyOfRegion(region).CODE);
  let pence = 1000;
  const rows = async (): Promise<LedgerEntry[]> => (await user.get('/api/transactions/bootstrap')).transaction;
  const find = async (amount = pence) => (await rows()).find((row) => toPence(row.amount) === amount)!;
  /** Another branch, or another day. */
  const tell = async (account: string) => {
    says[account] = [...(says[account] ?? []), pay(texts[pence % 2], -(pence += 1))];
    await sync();
  };
  const importByItself = (autoImportEnabled: boolean, account: string) =>
    user.post(`/api/bank-sync/accounts/${accounts[account]}`, { autoImportEnabled });
  const review = async (called: Called, rememberMapping?: boolean, account: 'current' | 'other' = 'current') => {
    await importByItself(false, account);
    await tell(account);
    const [{ lumetoBankTransaction: record }] = await read();
    const row = {
      ...called,
      ledger: 'Spending',
      card: account === 'other' ? 'Starling' : 'Monzo',
      region,
      amount: fromPence(pence).toFixed(2),
      rememberMapping,
    };
    await decide(record, 'import', row);
    await importByItself(true, account);
  };
  const upload = (called: Called) => {
    const inFile = { originalMerchant: texts[2], date: formatDay(dayOf(context.now())), card: 'Monzo', ledger: 'Spending', region };
    const row = { ...inFile, merchant: called.name, category: called.category, amount: fromPence((pence += 1)).toFixed(2) };
    return user.post('/api/bulk-import/transactions', { transactions: [row] });
  };
  const edit = async (updates: Called) => user.post('/insert/edit', { id: (await find()).id, tag: 'Spending', updates });
  const editAll = async (updates: Called) => {
    const ids = (await rows()).map(({ id }) => id);
    await user.post('/api/transaction/bulk', {
      ledger: 'Spending',
      operation: 'update',
      ids,
      updates,
      chosenFrom: context.changes.versions(user.id).transactions,
    });
  };
  const ways = {
    'in the bank review': (called: Called) => review(called, true),
    'without the tick there': (called: Called) => review(called, false),
    async typed(called: Called) {
      const date = formatDay(addDays(dayOf(context.now()), 1));
      const amount = fromPence(pence + 1);
      await user.post('/insert/spending', {
        ...called,
        entryKey: `typed ${pence}`,
        date,
        amount,
        card: 'Monzo',
        region,
        isDpa: '0',
        description: '',
        sinkingFund: null,
      });
      await tell('current');
      const [asked] = await read();
      if (!asked) return;
      const { reviewToken: expectedReviewToken, candidates } = asked.lumetoBankTransaction.reconciliation!;
      const [{ ledgerId, ledgerType }] = candidates;
      await decide(asked.lumetoBankTransaction, 'reconcile', { action: 'link', expectedReviewToken, ledgerId, ledgerType });
    },
    async 'edited in the row of a bank'(called: Called) {
      await review({ name: 'Whoever', category: 'Other' });
      await edit(called);
    },
    async 'edited with others'(called: Called) {
      await review({ name: 'Whoever', category: 'Other' });
      await editAll(called);
    },
    async 'edited after the same was ticked twice'(called: Called) {
      for (const _each of [1, 2]) await review(usual, true);
      await edit(called);
    },
    'in the review of a file': upload,
    async 'edited in the row of a file'(called: Called) {
      await upload({ name: 'Whoever', category: 'Other' });
      await edit(called);
    },
  };
  /** What the next payment is called and filed under, by itself or in the form that asks about it. */
  const next = async (account: 'current' | 'other') => {
    await tell(account);
    const [asked] = await read();
    const { merchant, category } = asked?.lumetoBankTransaction.classification ?? {};
    const row = await find();
    return asked ? [`${merchant}?`, category] : [row.name, row.category];
  };
  return {
    say: (way: keyof typeof ways, called: Called) => ways[way](called),
    rename: edit,
    tickElsewhere: (called: Called) => review(called, true, 'other'),
    async heard() {
      const alias = { id: 'a', merchant: tidyMerchantText(texts[2]), region };
      const { known } = await user.post('/api/merchant-icons/resolve-aliases', { region, rows: [alias] });
      return { inFile: [known[0]?.merchant, known[0]?.category], otherBank: await next('other'), sameBank: await next('current') };
    },
  };
}

const everywhere = ({ name, category }: Called) => ({ inFile: [name, category], otherBank: [name, category], sameBank: [name, category] });
const cases = Object.entries(payees).flatMap(([who, texts]) => texts.map((each) => [who, each[0], each] as const));

test.each(cases)('what is said once of %s in %s holds wherever the next payment comes from', async (_who, _where, texts) => {
  for (const way of [
    'in the bank review',
    'typed',
    'edited in the row of a bank',
    'edited with others',
    'in the review of a file',
    'edited in the row of a file',
  ] as const) {
    const life = await open(texts);
    await life.say(way, usual);
    expect([way, await life.heard()]).toEqual([way, everywhere(usual)]);
  }
});

test('who types what they bought at a supermarket neither names nor files it, unless they file all of it so', async () => {
  const next = async (...typed: Called[]) => {
    const life = await open(['United Kingdom', 'TESCO STORES 3124', 'TESCO STORES 2041', 'TESCO STORES 5519']);
    for (const each of typed) await life.say('typed', each);
    return (await life.heard()).sameBank;
  };
  const present: Called = { name: 'Birthday present', category: 'Gifts' };
  expect(await next(present)).toEqual(['Tesco', 'Groceries']);
  expect(await next({ name: 'Big shop', category: 'Groceries' })).toEqual(['Big shop', 'Groceries']);
  expect(await next(present, present)).toEqual(['Birthday present', 'Gifts']);
});

test('nor does a present at a shop whose bank adds an order or a town to its name', async () => {
  const life = await open(['United Kingdom', 'AMAZON.CO.UK*2K8LM1 LONDON', 'AMAZON.CO.UK*9QWE31 LONDON', 'AMAZON.CO.UK*7PLM22 LONDON']);
  await life.say('typed', { name: 'Birthday present', category: 'Gifts' });
  expect((await life.heard()).sameBank).toEqual(['Amazon?', 'Shopping']);
});

const atUnknownShops = cases.filter(([who]) => who === 'an unknown shop');

test.each(atUnknownShops)('one exception at %s in %s is none for the next payment, but “from now on” is', async (_who, _where, texts) => {
  const sayThrice = async () => {
    const life = await open(texts);
    for (const way of ['edited in the row of a bank', 'typed', 'in the review of a file'] as const) await life.say(way, usual);
    return life;
  };
  for (const way of [
    'without the tick there',
    'typed',
    'edited in the row of a bank',
    'edited after the same was ticked twice',
    'edited in the row of a file',
  ] as const) {
    const life = await sayThrice();
    await life.say(way, exception);
    const isAsked = way === 'without the tick there';
    const sameBank = isAsked ? [`${usual.name}?`, usual.category] : [usual.name, usual.category];
    expect([way, await life.heard()]).toEqual([way, { ...everywhere(usual), sameBank }]);
  }
  for (const way of ['in the bank review', 'edited with others'] as const) {
    const life = await sayThrice();
    await life.say(way, exception);
    expect([way, await life.heard()]).toEqual([way, everywhere(exception)]);
  }
});

test('whoever wants nothing remembered is asked again, at each bank', async () => {
  const life = await open(payees['a person'][0]);
  await life.say('without the tick there', usual);
  expect(await life.heard()).toEqual({
    inFile: [undefined, undefined],
    otherBank: ['J Smith?', ''],
    sameBank: [`${usual.name}?`, usual.category],
  });
});

test('what names nobody is somebody else at each bank', async () => {
  const life = await open(['United Kingdom', 'TRANSFER 00123', 'TRANSFER 00124', 'TRANSFER 00125']);
  await life.say('in the bank review', usual);
  expect(await life.heard()).toMatchObject({ inFile: [undefined, undefined], otherBank: ['Transfer 00124?', ''] });
});

test('what is said lately holds, however often somebody has been there before', async () => {
  const { user, says, pay, sync } = await openHousehold();
  const rows = async (): Promise<LedgerEntry[]> => (await user.get('/api/transactions/bootstrap')).transaction;
  const buy = async (count: number) => {
    for (let each = 0; each < count; each += 1) says.current.push(pay('PRET A MANGER 221', -300 - says.current.length));
    await sync();
  };
  await buy(32);
  for (const { id } of (await rows()).slice(-2)) await user.post('/insert/edit', { id, tag: 'Spending', updates: { name: 'Lunch' } });
  await buy(1);
  expect((await rows()).filter(({ name }) => name === 'Lunch')).toHaveLength(3);
});

test('what is ticked for one account is that account’s, whatever is said at another one since', async () => {
  const life = await open(payees['a person'][0]);
  await life.say('in the bank review', exception);
  await life.tickElsewhere(usual);
  const { otherBank, sameBank } = await life.heard();
  expect([otherBank, sameBank]).toEqual([Object.values(usual), Object.values(exception)]);
});

test('what is ticked once more after its payment was renamed holds from now on', async () => {
  const life = await open(payees['an unknown shop'][0]);
  await life.say('in the bank review', usual);
  await life.rename(exception);
  await life.say('in the bank review', usual);
  expect(await life.heard()).toEqual(everywhere(usual));
});
