import { expect, onTestFinished, test, vi } from 'vitest';
import { formatIsoDay, type Day } from '#domain/dates';
import { selectRecords, type BankTransaction } from '#server/bankPayments/bankRecord';
import { openHousehold } from '#server/bankPayments/testing/bankHousehold';
import { changeConfig } from '#server/config/config';
import { writeCards } from '#server/ledger/cards';
import { addEntry } from '#server/ledger/entries';
import { addOpeningBalance } from '#server/ledger/opening';
import { addReserveMovement } from '#server/ledger/reserve';
import { linkAccount } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';
import { attachAccounts, changeBankAccount, disconnectAccounts, dropAccounts, readBankAccounts } from './accounts';
import { BankReadError, type AccountReading, type BankAggregator } from './aggregator';
import { readRecovery } from './recovery';
import type { BankConnection } from './storedConnections';
import { syncDueAccounts } from './sync';

const HOUR = 3_600_000;

function payment(id: string | undefined, day: number, counterparty: string, more: Partial<BankTransaction> = {}): BankTransaction {
  const date = 20260500 + day;
  return { ...(id ? { id } : {}), status: 'booked', bookedOn: date, valuedOn: date, amount: -850, counterparty, reference: '', ...more };
}

/** One linked account whose bank says whatever the test puts into `bank`. */
function openAccount(time = new Date(2026, 4, 20, 18).getTime()) {
  const { context, addUser, mails } = openTestApp({ now: () => new Date(time) });
  const { id: userId } = addUser();
  const bank = { says: [] as BankTransaction[], has: 100, fails: null as Error | null, hasItsKeys: true };
  const readAccount: BankAggregator['readAccount'] = async () => {
    if (bank.fails) throw bank.fails;
    return { balance: bank.has, transactions: bank.says };
  };
  const lost: string[] = [];
  const link = (id = 'connection-1', number = 'GB1') =>
    linkAccount(context, userId, { id, institutionId: 'MONZO', bank: 'Monzo', sourceId: `for ${id}`, number });
  const accountId = link();
  return {
    context,
    mails,
    userId,
    accountId,
    bank,
    lost,
    link,
    records: () => selectRecords(context.store, 'WHERE user_id = ? AND account_id = ? ORDER BY rowid', userId, accountId),
    status: () => readBankAccounts(context.store, userId)[0],
    turnClock: (days: number) => (time += days * 24 * HOUR),
    async sync(says: BankTransaction[] = bank.says) {
      bank.says = says;
      time += 7 * HOUR;
      await syncDueAccounts(context, { readAccount, knows: (_consentId) => bank.hasItsKeys } as BankAggregator, (id) => void lost.push(id));
    },
  };
}

test('every payment is kept once, whatever the bank does with its ids', async () => {
  const { sync, records } = openAccount();
  const [tea, tube] = [payment('1', 18, 'Tea'), payment('2', 18, 'Tube')];
  const loose = payment(undefined, 19, 'Kiosk');
  const steps: [what: string, says: BankTransaction[], count: number][] = [
    ['the first reading, with one payment listed twice', [{ ...tea, status: 'pending' }, tube, loose, tea, tea], 3],
    ['the same again', [tea, tube, loose], 3],
    ['ids that have changed places', [{ ...tea, id: '2' }, { ...tube, id: '1' }, loose], 3],
    ['new ids for all', [{ ...tea, id: '8' }, { ...tube, id: '9' }, loose], 3],
    ['nothing, for the bank has a bad day', [], 3],
    ['everything again, under other ids', [{ ...tea, id: 'a' }, { ...tube, id: 'b' }, loose], 3],
    ['a second payment that says the same', [{ ...tea, id: 'a' }, { ...tube, id: 'b' }, loose, loose, { ...tea, id: 'c' }], 5],
    ['an id that another payment has now', [{ ...tea, id: 'c' }, tea, tube, loose, loose, payment('a', 20, 'Taxi')], 6],
  ];
  const names = new Map<string, string>();
  for (const [what, says, count] of steps) {
    await sync(says);
    expect(records(), what).toHaveLength(count);
    if (names.size === 0) for (const { importId, counterparty } of records()) names.set(importId, counterparty);
    for (const { importId, counterparty } of records().slice(0, 3)) expect(names.get(importId), what).toBe(counterparty);
    expect(
      records().filter(({ goneAt }) => goneAt === null),
      what,
    ).toHaveLength(says.length === 0 ? 0 : count);
  }
});

test('a payment takes over the id of one that the bank shows no more', async () => {
  const { sync, records, status } = openAccount();
  const [tea, tube] = [payment('1', 18, 'Tea'), payment('2', 18, 'Tube')];
  await sync([tea, tube]);
  await sync([{ ...tube, id: '1' }, payment('2', 20, 'Taxi')]);
  expect(status().latestSync).toEqual({ status: 'success' });
  expect(records().map(({ counterparty, bankId, goneAt }) => [counterparty, bankId, goneAt === null])).toEqual([
    ['Tea', null, false],
    ['Tube', '1', true],
    ['Taxi', '2', true],
  ]);
});

test('a bank that shows nothing at all for a while takes no payments back', async () => {
  const { sync, records } = openAccount();
  await sync(['Tea', 'Tube', 'Taxi', 'Kiosk', 'Cinema', 'Bakery'].map((shop) => payment(shop, 18, shop)));
  await sync([]);
  expect(records().filter(({ goneAt }) => goneAt !== null)).toEqual([]);
});

test('an id that the bank gives to another payment, even after months, takes nothing from the first one', async () => {
  for (const days of [0, 100]) {
    const { sync, records, turnClock } = openAccount();
    await sync([payment('1', 18, 'Tea')]);
    turnClock(days);
    await sync([payment('1', 20, 'Taxi', { amount: -1900 })]);
    expect(records().map(({ counterparty, bankId }) => [counterparty, bankId])).toEqual([
      ['Tea', null],
      ['Taxi', '1'],
    ]);
  }
});

test('of two equal payments the one still shown is itself, also under a new id', async () => {
  const { sync, records } = openAccount();
  // Several, as the kept ones come in any order.
  const shops = ['Tea', 'Tube', 'Taxi', 'Kiosk', 'Cinema', 'Bakery', 'Florist', 'Museum'];
  const pay = (bookedOn: Day) => shops.map((shop) => payment(`${bookedOn} ${shop}`, 1, shop, { valuedOn: 20260219, bookedOn }));
  await sync([...pay(20260220), ...pay(20260221)]);
  await sync(pay(20260221).map((shown) => ({ ...shown, id: `new ${shown.id}` })));
  expect(records().filter(({ goneAt }) => goneAt !== null)).toEqual([]);
});

test('a booked payment remembers what it said while it was pending', async () => {
  const { sync, records } = openAccount();
  await sync([]);
  await sync([payment('1', 20, 'Hotel', { status: 'pending' })]);
  await sync([payment('1', 20, 'Hotel', { bookedOn: 20260522, amount: -910 })]);
  expect(records()).toMatchObject([{ status: 'booked', amount: -910, bookedOn: 20260522, pendingAmount: -850, pendingOn: 20260520 }]);
});

test('only what comes after the first reading is new, and what was missed waits for a decision', async () => {
  const { sync, records, link, context, accountId } = openAccount();
  const says = [payment('1', 20, 'Before')];
  await sync(says);
  await sync([...says, payment('2', 21, 'After')]);
  context.store.prepare("UPDATE bank_connections SET state = 'attention'").run();
  link('connection-2');
  expect(records()[0].accountId).toBe(accountId);
  await sync([...says, payment('2', 21, 'After'), payment('3', 22, 'Missed')]);
  await sync([...says, payment('2', 21, 'After'), payment('3', 22, 'Missed'), payment('4', 22, 'Late'), payment('5', 23, 'Next')]);
  expect(records().map(({ counterparty, state }) => [counterparty, state])).toEqual([
    ['Before', 'baseline'],
    ['After', 'needs_review'],
    ['Missed', 'held'],
    ['Late', 'held'],
    ['Next', 'needs_review'],
  ]);
});

test('what was paid after the day of linking is new, though the bank could only be read days later', async () => {
  const { sync, records, bank, turnClock } = openAccount();
  bank.fails = new BankReadError('unavailable', 'Maintenance');
  await sync();
  turnClock(2);
  bank.fails = null;
  await sync([payment('1', 19, 'Before'), payment('2', 20, 'That day'), payment('3', 21, 'After')]);
  expect(records().map(({ state }) => state)).toEqual(['baseline', 'baseline', 'needs_review']);
});

test('what a bank dates ahead when it is linked is left to the user: the opening balance may lack it', async () => {
  const { sync, records, turnClock } = openAccount();
  turnClock(-7 / 24);
  const [tea, rent] = [payment('1', 20, 'Tea'), payment('2', 21, 'Rent')];
  await sync([tea, { ...rent, status: 'pending' }]);
  await sync([tea, rent]);
  expect(records().map(({ counterparty, state, asksUser }) => [counterparty, state, asksUser])).toEqual([
    ['Tea', 'baseline', 0],
    ['Rent', 'needs_review', 1],
  ]);
});

test.each<[what: string, taxi: number, has: [number, number], isNew: boolean]>([
  ['it was what the bank had booked', -1900, [90_000, 89_150], true],
  ['it had that payment, which the bank’s balance lacked', -1900, [90_850, 90_000], false],
  ['both had it', -1900, [90_000, 88_100], false],
  ['another payment of the same sum is pending now, so that nobody can tell', -850, [90_000, 89_150], false],
])('a payment that was pending when its bank was linked, and the opening balance: %s', async (_what, taxi, has, isNew) => {
  const { sync, records, bank, context, userId } = openAccount();
  addOpeningBalance(context, userId, { baseline: 105_000, reserve: 10_000 });
  // Savings that were linked later.
  addReserveMovement(context.store, userId, { day: 20260520, pence: 5000, name: 'Emergency Fund' });
  const tea = payment('1', 20, 'Tea');
  bank.has = has[0];
  await sync([payment('0', 19, 'Before'), { ...tea, status: 'pending' }]);
  bank.has = has[1];
  await sync([payment('0', 19, 'Before'), { ...tea, bookedOn: 20260521 }, payment('2', 21, 'Taxi', { status: 'pending', amount: taxi })]);
  expect(records().map(({ state }) => state)).toEqual(['baseline', isNew ? 'needs_review' : 'baseline', 'needs_review']);
});

test('an imported payment is known when its bank is linked anew', async () => {
  const { sync, records, link, context, userId } = openAccount();
  const says = [payment('1', 19, 'Tea'), payment('2', 19, 'Tube')];
  await sync(says);
  const entry = addEntry(context.store, userId, { ledger: 'Spending', day: 20260519, pence: 850, name: 'Tea', card: 'Monzo' });
  const [tea] = records();
  context.store
    .prepare("UPDATE bank_records SET import_state = 'imported', entry_id = ?, agreed_amount = amount WHERE import_id = ?")
    .run(entry, tea.importId);
  dropAccounts(context.store, { id: 'connection-1', userId, institutionId: 'MONZO' } as BankConnection);
  expect(records()).toMatchObject([{ importId: tea.importId }]);
  link('connection-2');
  await sync(says.map((each) => ({ ...each, id: `new ${each.id}` })));
  expect(records()).toMatchObject([
    { importId: tea.importId, state: 'imported', entryId: entry },
    { counterparty: 'Tube', state: 'baseline' },
  ]);
});

test('of a bank that has shown nothing but its history nothing stays when it is removed', async () => {
  const { sync, records, context, userId } = openAccount();
  await sync([payment('1', 19, 'Tea'), payment('2', 20, 'Tube')]);
  dropAccounts(context.store, { id: 'connection-1', userId, institutionId: 'MONZO' } as BankConnection);
  expect(records()).toEqual([]);
});

test('what was paid while a bank was removed is missed, and what was decided before stays decided', async () => {
  const { sync, records, link, context, userId, status } = openAccount();
  const before = payment('1', 20, 'Before');
  const [tea, tube, taxi] = [payment('2', 21, 'Tea'), payment('3', 21, 'Tube'), payment('4', 21, 'Taxi')];
  await sync([before]);
  await sync([before, tea, tube, taxi]);
  const entry = addEntry(context.store, userId, { ledger: 'Spending', day: 20260521, pence: 850, name: 'Tea', card: 'Monzo' });
  const decide = context.store.prepare(
    'UPDATE bank_records SET import_state = ?, entry_id = ?, agreed_amount = amount WHERE counterparty = ?',
  );
  decide.run('imported', entry, 'Tea');
  decide.run('ignored', null, 'Tube');
  // The second time it hasn't even been read.
  for (const [old, connection] of [
    ['connection-1', 'connection-2'],
    ['connection-2', 'connection-3'],
  ]) {
    dropAccounts(context.store, { id: old, userId, institutionId: 'MONZO' } as BankConnection);
    expect(status()).toBeUndefined();
    context.store.prepare('DELETE FROM bank_connections').run();
    link(connection);
  }
  await sync([before, tea, tube, taxi, payment('5', 22, 'Cinema')]);
  expect(records().map(({ counterparty, state }) => [counterparty, state])).toEqual([
    ['Before', 'baseline'],
    ['Tea', 'imported'],
    ['Tube', 'ignored'],
    ['Taxi', 'held'],
    ['Cinema', 'held'],
  ]);
});

test.each(['before', 'after'])(
  'what was paid while a card was replaced by another one is missed, if that is said %s its first reading',
  async (when) => {
    const { sync, context, userId, link, turnClock } = openAccount();
    writeCards(context.store, userId, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
    const choose = (accountId: string, configuredCard = 'Amex') =>
      changeBankAccount(context, userId, accountId, { configuredCard }, () => undefined);
    const [hotel, tesco, boots] = [payment('4', 21, 'HOTEL'), payment('2', 22, 'TESCO'), payment('3', 23, 'BOOTS')];
    choose(readBankAccounts(context.store, userId)[0].accountId);
    await sync([payment('1', 19, 'Before')]);
    await sync([payment('1', 19, 'Before'), { ...hotel, status: 'pending' }, payment('5', 21, 'SHELL'), tesco]);
    dropAccounts(context.store, { id: 'connection-1', userId, institutionId: 'MONZO' } as BankConnection);
    context.store.prepare('DELETE FROM bank_connections').run();
    turnClock(3);
    const replaced = link('connection-2', 'GB2');
    if (when === 'before') choose(replaced);
    await sync([payment('1', 19, 'Before'), { ...tesco, id: 'other' }, boots, hotel]);
    if (when === 'after') for (const card of ['Monzo', 'Amex']) choose(replaced, card);
    const statesOf = (id: string) => selectRecords(context.store, 'WHERE account_id = ? ORDER BY rowid', id).map(({ state }) => state);
    expect(statesOf(replaced)).toEqual(['baseline', 'baseline', 'held', 'held']);
    turnClock(1);
    const another = link('connection-3', 'GB3');
    choose(another);
    await sync([payment('6', 24, 'ARGOS')]);
    expect(statesOf(another), 'the card has its account').toEqual(['baseline']);
  },
);

test.each([
  ['misses nothing either if it was linked before the former one was removed', []],
  ['has missed nothing while the former one was in use as well', [-700]],
])('a card’s new account %s', async (_what, bought) => {
  const { context, user, says, sync, pay } = await openHousehold();
  const [boots, argos] = [pay('BOOTS', -2500), pay('ARGOS', -900)];
  says.credit = [pay('TESCO STORES 3124', -1000), argos];
  await sync();
  says.new = [boots, { ...argos, id: 'other' }];
  linkAccount(context, user.id, { id: 'new', bank: 'Barclaycard', card: 'Amex' });
  await sync(0);
  expect(readRecovery(context.store, 'new')).toBeUndefined();
  await sync();
  for (const amount of bought) says.credit.push(pay('TESCO STORES 3124', amount));
  await sync();
  disconnectAccounts(context.store, { id: 'credit', userId: user.id, institutionId: 'credit' } as BankConnection, () => undefined);
  const missed = selectRecords(context.store, "WHERE import_state = 'held'");
  expect(missed.map(({ counterparty }) => counterparty)).toEqual(bought.length > 0 ? [] : ['BOOTS']);
  expect(readRecovery(context.store, 'new')?.fromDate).toBe(missed[0] && formatIsoDay(boots.valuedOn));
});

test('what still waited when a bank was removed is asked about once it is linked again', async () => {
  const { sync, records, link, context, userId } = openAccount();
  const says = [payment('1', 20, 'Before'), payment('2', 21, 'Tea')];
  await sync(says.slice(0, 1));
  await sync(says);
  dropAccounts(context.store, { id: 'connection-1', userId, institutionId: 'MONZO' } as BankConnection);
  link('connection-2');
  await sync(says);
  expect(records().map(({ counterparty, state }) => [counterparty, state])).toEqual([
    ['Before', 'baseline'],
    ['Tea', 'held'],
  ]);
});

test('an account that could not be read says so and is tried again when the bank allows it', async () => {
  const { sync, status, records, bank, lost, turnClock } = openAccount();
  await sync([payment('1', 20, 'Tea')]);
  const retryAt = new Date(Date.UTC(2026, 4, 22));
  const failures: [Error, string][] = [
    [new BankReadError('unavailable', 'Down.'), 'failed'],
    [new BankReadError('limited', 'Four a day.', retryAt), 'quota_blocked'],
  ];
  for (const [failure, expected] of failures) {
    bank.fails = failure;
    await sync();
    expect(status().latestSync).toEqual({ status: expected, trouble: `${failure.message} Lumeto asks again by itself.` });
  }
  expect(status().nextSyncAt).toBe(retryAt.toISOString());
  bank.hasItsKeys = false;
  turnClock(2);
  await sync();
  expect([status().latestSync?.trouble, lost]).toEqual([expect.stringContaining('put them back'), []]);
  bank.hasItsKeys = true;
  bank.fails = new BankReadError('ended', 'No consent');
  for (let round = 0; round < 5; round += 1) await sync();
  expect([...new Set(lost)]).toEqual(['connection-1']);
  expect(records()).toHaveLength(1);
});

test('a bank that shuts one account right after linking is left alone with it; one that shuts all has to be renewed', async () => {
  const start = Date.UTC(2026, 4, 20, 18);
  let time = start;
  const { context, addUser } = openTestApp({ now: () => new Date(time) });
  const { id: userId } = addUser();
  linkAccount(context, userId, { id: 'c', bank: 'Mediobanca', sourceId: 'deposit' });
  context.store.prepare('UPDATE bank_connections SET created_at = ?').run(new Date(start - HOUR).toISOString());
  const connection = { id: 'c', userId, institutionId: 'c', name: 'Mediobanca' } as BankConnection;
  attachAccounts(context, connection, [{ id: 'current', number: '2', name: 'Current', currency: 'GBP' }]);
  const lost: string[] = [];
  /** After hours; tells what the accounts say then. */
  const sync = async (hours: number, ...shut: string[]) => {
    time = start + hours * HOUR;
    const readAccount: BankAggregator['readAccount'] = async (id) => {
      if (shut.includes(id)) throw new BankReadError('ended', 'Expired');
      return { balance: 100, transactions: [] };
    };
    await syncDueAccounts(context, { readAccount, knows: (_consentId) => true } as BankAggregator, (id) => void lost.push(id));
    return readBankAccounts(context.store, userId).map(({ latestSync }) => latestSync?.status);
  };
  expect(await sync(0)).toEqual(['success', 'success']);
  for (let hours = 7; hours < 24 * 7; hours += 7) expect(await sync(hours, 'deposit')).toEqual(['failed', 'success']);
  expect(lost).toEqual([]);
  await sync(24 * 7, 'deposit', 'current');
  expect(lost).toEqual(['c']);
});

test('a bank’s answer that a newer one has overtaken changes nothing', async () => {
  const { sync, records, context, turnClock } = openAccount();
  const [tea, tube] = [payment('1', 20, 'Tea'), payment('2', 21, 'Tube')];
  await sync([tea]);
  turnClock(1);
  let answer: (reading: AccountReading) => void;
  const readAccount = () => new Promise<AccountReading>((resolve) => (answer = resolve));
  const slow = syncDueAccounts(
    context,
    { readAccount, knows: (_consentId) => true } as Partial<BankAggregator> as BankAggregator,
    () => undefined,
  );
  await sync([tea, tube]);
  answer!({ balance: 0, transactions: [tea] });
  await slow;
  expect(records().map(({ goneAt }) => goneAt)).toEqual([null, null]);
});

test('an account is read again soon after the clock was put right', async () => {
  const { sync, turnClock, records } = openAccount();
  turnClock(400);
  await sync();
  turnClock(-400);
  await sync([payment('1', 20, 'Tea')]);
  expect(records()).toHaveLength(1);
});

test('an account that was linked while the clock was ahead takes payments for new once the clock is right', async () => {
  const { sync, link, turnClock, records } = openAccount();
  turnClock(400);
  link('connection-2');
  await sync([payment('1', 20, 'Before')]);
  turnClock(-400);
  await sync();
  await sync([payment('1', 20, 'Before'), payment('2', 21, 'After')]);
  expect(records().map(({ counterparty, state }) => [counterparty, state])).toEqual([
    ['Before', 'baseline'],
    ['After', 'needs_review'],
  ]);
});

test('a mail tells once of what a round has brought, to whoever wants it', async () => {
  const { sync, context, userId, mails } = openAccount();
  const want = (newTransactions: boolean) => changeConfig(context.store, userId, { notifications: { newTransactions } });
  const says = [payment('1', 20, 'Before')];
  await sync(says);
  says.push(payment('2', 21, 'Unasked'));
  await sync(says);
  want(true);
  await sync(says);
  expect(mails).toEqual([]);

  says.push(
    payment('3', 21, 'Tea', { status: 'pending' }),
    payment('4', 21, 'Rent', { amount: -9150 }),
    payment('5', 21, 'Acme', { amount: 200_000 }),
  );
  const { send } = context.mail;
  context.mail.send = () => Promise.reject(new Error('no connection'));
  await sync(says);
  context.mail.send = send;
  await sync(says);
  says[2] = { ...says[2], status: 'booked' };
  await sync(says);
  expect(mails).toMatchObject([{ to: 'ada@example.org', text: expect.stringContaining('\n3 new payments: £100.00 out, £2,000.00 in.\n') }]);
  expect(mails[0].text).not.toMatch(/Tea|Acme|Rent/);
});

test.each(['America/Los_Angeles', 'Asia/Kolkata', 'Asia/Tokyo', 'Pacific/Apia'])(
  'whenever a bank is linked in %s, each payment counts once: in the opening balance or by itself',
  async (timeZone) => {
    vi.stubEnv('TZ', timeZone);
    onTestFinished(() => void vi.unstubAllEnvs());
    const paidAt = ['19T20:00', '20T00:10', '20T12:00', '20T20:00', '20T23:50', '21T08:00'].map((text) => Date.parse(`2026-05-${text}`));
    const payments = paidAt.map((time) => payment(String(time), new Date(time).getDate(), String(time)));
    for (const clock of ['00:30', '18:00', '23:30']) {
      const linkedAt = Date.parse(`2026-05-20T${clock}`);
      const { sync, records, turnClock } = openAccount(linkedAt);
      // The first one the bank shows late.
      const shown = (time: number) => payments.filter((_, index) => paidAt[index] + (index ? 0 : 8 * HOUR) <= time);
      turnClock(-7 / 24);
      await sync(shown(linkedAt));
      for (let hours = 7; hours < 40; hours += 7) await sync(shown(linkedAt + hours * HOUR));
      const counted = records().map(({ counterparty, state }) => [Number(counterparty), state === 'baseline']);
      expect(counted.sort(), clock).toEqual(paidAt.map((time) => [time, time <= linkedAt]));
    }
  },
);

test('a linked account tells its times where the computer is, unless somebody has chosen another place', () => {
  const { context, userId, accountId, status } = openAccount();
  onTestFinished(() => void vi.unstubAllEnvs());
  const travel = (timeZone: string) => void vi.stubEnv('TZ', timeZone);
  const choose = (timezone: string) => changeBankAccount(context, userId, accountId, { timezone }, () => undefined);
  for (const place of ['Europe/London', 'Asia/Tokyo']) {
    travel(place);
    expect(status().timezone).toBe(place);
  }
  choose('Europe/London');
  travel('America/New_York');
  expect(status().timezone).toBe('Europe/London');
  choose('America/New_York');
  travel('Asia/Tokyo');
  expect(status().timezone).toBe('Asia/Tokyo');
});
