import type { Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { mentions } from '#domain/ledger/bankPayments';
import type { Pence } from '#domain/money';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import { statementOf } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { fateOf } from './fate';
import type { Household } from './household';
import { payeeKey } from './payees';
import { LARGEST_PART } from './transfers';

/** A payment as a bank, its file or the ledger has it. */
export interface OwnPayment {
  payee: string;
  day: Day;
  /** In the user's currency; below zero where money went out. */
  amount: Pence;
  /** In which it was paid. */
  currency: string;
  /** Accounts at the linked brokerage that it names. */
  named: readonly string[];
  /** The user has called its payee the brokerage. */
  isSure?: boolean;
  /** The linked bank's, if one has told of it. */
  record?: BankRecord;
  /** Accounts at linked brokerages that tell of another one, by the user's word. */
  apart?: readonly string[];
}

/** Many banks write no more of a long name: "HARGREAVES LANSDOW". */
export const cutName = (name: string): string => name.slice(0, 18);

/** Accounts at the linked brokerages that a payment names, or that the user has called its payee. */
export function findNamedAccounts(household: Household, payee: string, reference = ''): string[] {
  const { brokerages } = household;
  if (brokerages.length === 0) return [];
  const text = `${payee} ${reference}`;
  const called = findCalled(household, payee);
  const isNamed = ({ accountId, brokerageName: name }: (typeof brokerages)[number]) =>
    called.includes(accountId) || mentions(text, name) || mentions(text, cutName(name));
  const names = new Set(brokerages.filter(isNamed).map(({ brokerageName }) => brokerageName));
  return brokerages.filter(({ brokerageName }) => names.has(brokerageName)).map(({ accountId }) => accountId);
}

/** What the user has called a payee. */
function findCalled({ store, userId, brokerages }: Household, payee: string): string[] {
  const called = statementOf(store, CALLED).pluck().all(userId, payeeKey(payee));
  return brokerages.flatMap(({ accountId }) => (called.includes(accountId) ? accountId : []));
}

const CALLED = `SELECT choices ->> '$.brokerageAccountId' FROM bank_mappings WHERE user_id = ? AND payee_key = ? AND is_paused = 0`;

/**
 * All payments of some days that may be what brokerages tell of, or have the sum of one in question: those of linked banks, and
 * what was typed or uploaded.
 */
export function readPayments(household: Household, from: Day, until: Day, inQuestion: readonly OwnPayment[] = []): OwnPayment[] {
  const { store, userId, currency, transfers } = household;
  const sums = new Set(inQuestion.map(({ amount }) => amount));
  const isMeant = ({ amount }: { amount: Pence }) =>
    sums.has(amount) || transfers.some((transfer) => Math.abs(amount + transfer.amount) <= Math.abs(amount) * LARGEST_PART);
  const rows = statementOf(store, OWN_ROWS).all(userId, from, until) as Pick<OwnPayment, 'payee' | 'day' | 'amount'>[];
  const typed = [...groupBy(rows.filter(isMeant), ({ payee }) => payee)].flatMap(([payee, same]) => {
    const named = findNamedAccounts(household, payee);
    return same.map((row) => ({ ...row, currency, named }));
  });
  const records = selectRecords(store, OF_DAYS, { userId, from, until });
  return [
    ...typed,
    ...records.filter((record) => record.currency !== currency || isMeant(record)).map((each) => readRecord(household, each)),
  ];
}

/** What linked banks have told of in some days, beside a payment of theirs, that may be the same deposit. */
export function readSimilar(household: Household, record: BankRecord, from: Day, until: Day): OwnPayment[] {
  const similar = selectRecords(household.store, OF_LIKE_SUM, { ...record, userId: household.userId, from, until });
  return similar.map((each) => readRecord(household, each));
}

export function readRecord(household: Household, record: BankRecord): OwnPayment {
  const { store, currency } = household;
  const { counterparty: payee, reference, bookedOn: day, keptApart } = record;
  const amount = Math.round(record.amount * exchangeRate(store, record.currency, currency));
  const apart = fateOf(record) === 'row' ? keptApart : [];
  const isSure = findCalled(household, payee).length > 0;
  return { payee, day, amount, currency: record.currency, named: findNamedAccounts(household, payee, reference), isSure, record, apart };
}

const USABLE = `import_state <> 'held' AND (gone_at IS NULL OR entry_id IS NOT NULL) AND mate_id IS NULL AND superseded_by IS NULL AND role IS NULL
  AND NOT EXISTS (SELECT 1 FROM ledger_entries WHERE id = entry_id AND ledger = 'CreditRepay')`;
const OF_LIKE_SUM = `WHERE user_id = @userId AND booked_on BETWEEN @from AND @until AND import_id != @importId
  AND (currency <> @currency OR abs(amount - @amount) <= abs(@amount) * 2 * ${LARGEST_PART}) AND ${USABLE}`;
const OF_DAYS = `WHERE user_id = @userId AND booked_on BETWEEN @from AND @until AND ${USABLE}`;
const OWN_ROWS = `
  SELECT name AS payee, day, iif(ledger = 'Income', pence, -pence) AS amount FROM ledger_entries
  WHERE user_id = ? AND day BETWEEN ? AND ? AND ledger IN ('Income', 'Spending') AND brokerage IS NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records WHERE entry_id = ledger_entries.id)`;
