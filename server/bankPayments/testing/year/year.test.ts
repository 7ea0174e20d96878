import { expect, test } from 'vitest';
import { addMonths, dayOf, daysBetween, firstDayOfMonth, type Day } from '#domain/dates';
import { dropAccounts } from '#server/banks/accounts';
import { readRecovery } from '#server/banks/recovery';
import type { BankConnection } from '#server/banks/storedConnections';
import { addAccount } from '#server/brokerage/portfolio';
import { DAY_MS } from '#server/core/time';
import { writeCards } from '#server/ledger/cards';
import { addLoan } from '#server/planning/loans/storedLoans';
import { linkAccount, syncAccounts } from '#server/testing/linkedAccount';
import { openTestApp } from '#server/testing/testApp';
import { selectRecords } from '../../bankRecord';
import { findBrokenRecords } from '../brokenRecords';
import { liveAYear, randomFrom, type AccountName, type Happening } from './life';
import { looksLike, Person } from './person';
import { RandomBank } from './randomBank';

const DAYS = 365;
/** Long enough for the last payment to be booked, and asked about. */
const LAST_DAYS = 25;
/** The current account's bank is away for two weeks. */
const [REMOVED_ON, LINKED_AGAIN_ON] = [150, 164];
const TOLD = `WHERE user_id = ? AND role IS NULL AND import_state NOT IN ('superseded', 'ignored') AND (gone_at IS NULL OR entry_id IS NOT NULL)`;

interface Row {
  ledger: string;
  card: string;
  pence: number;
  day: Day;
}

/** A bank that had a bad day tells of the booking alone. */
const isSameRow = (one: Row, other: Row) =>
  one.ledger === other.ledger && one.card === other.card && one.pence === other.pence && Math.abs(daysBetween(one.day, other.day)) <= 5;

const seeds = process.env.SEEDS?.split(',').map(Number) ?? [24, 119, 211];

test.each(seeds)('after a year of a bank that does everything, the ledger tells the truth (%i)', async (seed) => {
  // Midnight also where the clocks change: what is typed in the evening, the bank has told of already.
  const midnightOf = (day: number) => new Date(2026, 0, 5 + day).getTime();
  let time = midnightOf(0);
  const { context, addUser } = openTestApp({ now: () => new Date(time) });
  const { store } = context;
  const user = addUser();
  const random = randomFrom(seed);

  writeCards(store, user.id, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
  const loanId = addLoan(store, user.id, {
    name: 'Car loan',
    pence: 1_000_000,
    startDay: 20251201,
    months: 60,
    periods: [{ rate: 0.05 }],
  });
  const brokerageAccountId = 'brokerage-1';
  addAccount(store, user.id, {
    id: brokerageAccountId,
    label: 'Vantage Invest ISA',
    currency: 'GBP',
    cashPence: 0,
    appliedPence: 0,
    holdings: [],
  });
  const accounts: [AccountName, string, string, string | null][] = [
    ['current', 'MONZO', 'Monzo', 'Monzo'],
    ['savings', 'MARCUS', 'Marcus', null],
    ['credit', 'AMEX', 'American Express', 'Amex'],
  ];
  const linkBank = ([sourceId, institutionId, bank, card]: (typeof accounts)[number], id: string = sourceId) => {
    const name = sourceId === 'savings' ? 'Easy Saver' : sourceId;
    const accountId = linkAccount(context, user.id, { id, institutionId, bank, sourceId, name, card });
    // The server's own clock stays out of it.
    store.prepare('UPDATE bank_accounts SET auto_sync = 0, next_sync_at = NULL').run();
    return accountId;
  };
  const names = new Map(accounts.map((account) => [linkBank(account), account[0]]));

  const life = liveAYear(random, dayOf(new Date(midnightOf(1))), DAYS);
  const bank = new RandomBank(life, random);
  const recordOf = (importId: string) => selectRecords(store, 'WHERE import_id = ?', importId)[0];
  const meaningOf = (importId: string) => {
    const record = recordOf(importId);
    return bank.meaningOf(names.get(record.accountId)!, record.bankId, record);
  };
  const behind = (entryId: number): Happening | undefined => {
    const [record] = selectRecords(store, 'WHERE entry_id = ? AND role IS NULL', entryId);
    return record && meaningOf(record.importId);
  };
  const standsTwice = (importId: string) =>
    selectRecords(store, 'WHERE user_id = ? AND entry_id IS NOT NULL AND gone_at IS NULL AND import_id != ?', user.id, importId).some(
      (other) => other.accountId === recordOf(importId).accountId && meaningOf(other.importId) === meaningOf(importId),
    );
  const alike = (happening: Happening) => {
    const payments = life.filter((other) => !other.isCancelled && looksLike(other, happening)).length;
    const told =
      payments > 1 ? selectRecords(store, TOLD, user.id).filter(({ importId }) => looksLike(meaningOf(importId), happening)) : [];
    const shown = told.filter(({ goneAt }) => goneAt === null).length;
    return { payments, shown, kept: told.length - shown };
  };
  const newestRow = () => store.prepare('SELECT max(id) FROM ledger_entries').pluck().get() as number;
  const told = { recordOf, meaningOf, behind, standsTwice, alike, newestRow };
  const person = new Person(user, random, { ...told, brokerageAccountId, loanId });
  let recovered = '';

  for (let day = 0; day < DAYS + LAST_DAYS; day += 1) {
    time = midnightOf(day);
    const today = dayOf(new Date(time));
    for (const happening of life) if (happening.day === today && !happening.isCancelled && random() < 0.05) await person.type(happening);
    time += DAY_MS * 0.6;
    if (day === REMOVED_ON) {
      dropAccounts(store, { id: 'current', userId: user.id, institutionId: 'MONZO' } as BankConnection);
      store.prepare("DELETE FROM bank_connections WHERE id = 'current'").run();
    }
    if (day === LINKED_AGAIN_ON) recovered = linkBank(accounts[0], 'again');
    await syncAccounts(context, async (id, since) => bank.read(id as AccountName, since, time));
    expect(findBrokenRecords(store, user.id)).toEqual([]);
    if (recovered && readRecovery(store, 'again')) {
      const recoveryChoice = random() < 0.5 ? 'import' : 'review';
      await user.post(`/api/bank-sync/accounts/${recovered}`, { connectionId: 'again', recoveryChoice });
    }
    if (random() < 0.1) await person.hurry();
    const lastMonth = addMonths(firstDayOfMonth(today), -1);
    for (const [name, , , card] of accounts) if (random() < 0.05) await person.upload(bank.readFile(name, lastMonth, time), card ?? '');
    if (day % 4 === 3 || day >= DAYS) await person.review();
  }

  const rows = store
    .prepare('SELECT id, ledger, card, pence, day FROM ledger_entries WHERE user_id = ? ORDER BY day')
    .all(user.id) as (Row & { id: number })[];
  // Money back onto a card takes something off its purchase, or stands for itself, as a file brings it.
  const refunds = life.flatMap(({ refundOf, day, seenBy: [{ amount }] }) => {
    const income: Row = { ledger: 'Income', card: 'Amex', pence: amount, day };
    return refundOf ? [{ refundOf, income, standsAlone: rows.some((row) => isSameRow(row, income)) }] : [];
  });
  const truth = life.flatMap(({ row, day, id }): Row[] => {
    if (!row) return [];
    const lowering = refunds.filter(({ refundOf, standsAlone }) => refundOf.id === id && !standsAlone);
    const pence = lowering.reduce((left, { income }) => left - income.pence, row.pence);
    return [{ ledger: row.ledger, card: row.card, pence, day }];
  });
  truth.push(...refunds.flatMap(({ income, standsAlone }) => (standsAlone ? income : [])));
  const missing = truth.filter((wanted) => {
    const index = rows.findIndex((row) => isSameRow(row, wanted));
    if (index >= 0) rows.splice(index, 1);
    return index < 0;
  });
  expect({ missing, tooMany: rows }).toEqual({ missing: [], tooMany: [] });

  // Nothing is counted anew when somebody asks.
  const listed = "import_state NOT IN ('superseded', 'held') AND (gone_at IS NULL OR entry_id IS NOT NULL)";
  const counts = `SELECT account_id, import_state, count(*) FROM bank_records WHERE ${listed} GROUP BY 1, 2 ORDER BY 1, 2`;
  const known = 'SELECT account_id, import_state, sum(count) AS sum FROM bank_standings GROUP BY 1, 2 HAVING sum != 0 ORDER BY 1, 2';
  expect(store.prepare(known).raw().all()).toEqual(store.prepare(counts).raw().all());
  store.prepare('DELETE FROM ledger_entries').run();
  expect(store.prepare(known).raw().all()).toEqual(store.prepare(counts).raw().all());
});
