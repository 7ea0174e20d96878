import type { BrokerageCandidate } from '#domain/bankRecords';
import { addDays, daysBetween, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { mentions } from '#domain/ledger/bankPayments';
import { sumOf, type Pence } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import { statementOf, type Store } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { fateOf } from './fate';
import type { Household } from './household';
import { findMerchant } from './merchants';
import { payeeKey } from './payees';

/*
 * A linked brokerage tells of deposits and withdrawals itself, and the main account goes by that. Each of them is one payment,
 * which stays out of the ledger: whichever of the two is told of later finds the other. Until then the payment is one like any
 * other. A name says little, as a mortgage may have the same, and a sum says less. So the user is asked, and only what they have
 * called the brokerage stays out, or leaves the ledger, without a question.
 */

/** Money that names the brokerage reaches it, and is told of there, within so many days. */
const SLOWEST_DAYS = 14;
/** The same sum is hardly the same money when it is further apart. */
const TRAVELS_DAYS = 7;
/** Pence of a pound. As much is taken for a transfer, if anything, but never more than a part of it. */
const LARGEST_FEE = 10_00;
/** Where money is changed, the rate may explain as much. */
const LARGEST_PART = 0.1;
/** What is paid again and again is mostly paid within a year. */
export const REPEATS_WITHIN_DAYS = 366;

/** A payment as a bank, its file or the ledger has it. */
export interface BankMoney {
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

/** A deposit or, below zero, a withdrawal, as the account at the brokerage has it. */
export interface Transfer {
  /** Grows with all that brokerages tell. */
  number: number;
  accountId: string;
  day: Day;
  /** In the user's currency. */
  amount: Pence;
  /** That of the account. */
  currency: string;
  /** Of these days the account has told all. */
  since: Day;
  until: Day;
}

export function readTransfers(store: Store, userId: number, currency: string): Transfer[] {
  const told = store
    .prepare(
      `SELECT told.rowid AS number, account_id AS accountId, day, pence AS amount, told.currency, iif(is_verified, 0, day) AS since,
              read_on AS until, ifnull(link_id, account_id) AS link
       FROM brokerage_activities AS told JOIN brokerage_accounts ON brokerage_accounts.id = account_id
       WHERE told.user_id = ? AND type IN ('deposit', 'withdrawal') AND pence <> 0`,
    )
    .all(userId) as (Transfer & { link: string })[];
  // One payment may be shared out among several accounts.
  const together = groupBy(told, ({ link, day, currency: own, amount }) => `${link} ${day} ${own} ${amount > 0}`);
  const shared = [...together.values()].filter(({ length }) => length > 1);
  const sums = shared.map((all) => ({ ...all[0], amount: sumOf(all.map(({ amount }) => amount)) }));
  return [...told, ...sums].map((each) => ({ ...each, amount: Math.round(each.amount * exchangeRate(store, each.currency, currency)) }));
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

/** What linked brokerages have to do with a payment. */
interface Capital {
  /** They count it; they may, as it has the sum; or it names one that may yet tell of it. */
  is: 'counted' | 'asked' | 'awaited';
  /** The deposit or withdrawal, once it is told of. */
  transfer?: Transfer;
}

/** Each deposit or withdrawal is one payment: rather one that names the brokerage, or is left out already, than any of its sum. */
export function findCapital<Payment extends BankMoney>(household: Household, payments: readonly Payment[]): Map<Payment, Capital> {
  const alike = groupBy(payments, kindOf);
  const others = new Set([...alike].filter(([, all]) => isSomebodyElse(household, all)).map(([kind]) => kind));
  const pairs = payments.flatMap((one) => {
    const isNamed = one.named.length > 0;
    const isOther = !isNamed && (others.has(kindOf(one)) || findMerchant(one.payee, household.region) !== null);
    if (isOther && !isLeftOut(one)) return [];
    // What the user says of one payment holds for its payee, but for one that names the brokerage.
    const apart = (isNamed ? [one] : alike.get(kindOf(one))!).flatMap((each) => each.apart ?? []);
    const near = findNear(household, one).filter(({ accountId }) => !apart.includes(accountId));
    return near.map((other) => {
      const doubts = [!isNamed, !one.isSure, !isLeftOut(one), one.amount !== -other.amount].filter(Boolean).length;
      return { one, other, distance: distanceOf(one, other) + doubts * 2 * SLOWEST_DAYS };
    });
  });
  const capital = new Map<Payment, Capital>();
  for (const { one, other } of pairUp(pairs)) capital.set(one, { is: one.isSure ? 'counted' : 'asked', transfer: other });
  for (const payment of payments) {
    const isAwaited = payment.named.length > 0 && !others.has(kindOf(payment)) && !isTimeUp(household, payment);
    if (isAwaited && !capital.has(payment)) capital.set(payment, { is: 'awaited' });
  }
  return capital;
}

/** Whether a payee mostly gets that sum when no brokerage tells of it. */
function isSomebodyElse(household: Household, alike: readonly BankMoney[]): boolean {
  const isUntold = (each: BankMoney) => !isLeftOut(each) && isTimeUp(household, each) && findNear(household, each).length === 0;
  return alike.filter(isUntold).length * 2 >= alike.length;
}

const isLeftOut = ({ record }: BankMoney) => record !== undefined && fateOf(record) === 'leftOut';

const kindOf = ({ payee, amount }: BankMoney) => `${amount} ${payeeKey(payee)}`;

const daysApart = (payment: BankMoney, transfer: Transfer) => Math.abs(daysBetween(transfer.day, payment.day));

/** Money hardly arrives before it has left: what was paid earlier is nearer than what is paid later. */
function distanceOf(payment: BankMoney, transfer: Transfer): number {
  const isInOrder = daysBetween(payment.day, transfer.day) * payment.amount <= 0;
  return daysApart(payment, transfer) + (isInOrder ? 0 : TRAVELS_DAYS);
}

const travelsFor = ({ named }: BankMoney) => (named.length > 0 ? SLOWEST_DAYS : TRAVELS_DAYS);

/** Deposits or withdrawals that may be a payment, by sum and day. */
function findNear(household: Household, payment: BankMoney): Transfer[] {
  return household.transfers.filter((other) => isSameMoney(household, payment, other) && daysApart(payment, other) <= travelsFor(payment));
}

function isSameMoney(household: Household, { amount, currency, named }: BankMoney, transfer: Transfer): boolean {
  // What has left the one side, and not reached the other.
  const lost = -(amount + transfer.amount);
  if (named.length === 0) return lost === 0;
  if (!named.includes(transfer.accountId) || Math.abs(lost) > Math.abs(amount) * LARGEST_PART) return false;
  return currency !== transfer.currency || (lost >= 0 && lost <= LARGEST_FEE * exchangeRate(household.store, 'GBP', household.currency));
}

/** Whether a brokerage would have told of a payment by now. */
function isTimeUp({ transfers }: Household, payment: BankMoney): boolean {
  const { day, named } = payment;
  const latest = addDays(day, travelsFor(payment));
  const isMeant = ({ accountId }: Transfer) => named.length === 0 || named.includes(accountId);
  return transfers.some((transfer) => transfer.until >= latest && transfer.since <= day && isMeant(transfer));
}

/** The same for a payment of a linked bank. */
export function findCapitalOf(household: Household, record: BankRecord): Capital['is'] | undefined {
  const payment = readRecord(household, record);
  if (payment.named.length === 0 && findNear(household, payment).length === 0) return undefined;
  const [from, until] = [addDays(record.bookedOn, -REPEATS_WITHIN_DAYS), addDays(record.bookedOn, 2 * SLOWEST_DAYS)];
  const others = selectRecords(household.store, OF_LIKE_SUM, { ...record, userId: household.userId, from, until });
  // Of equal ones it is the last to get anything.
  return findCapital(household, [...others.map((each) => readRecord(household, each)), payment]).get(payment)?.is;
}

/** Linked brokerage accounts that may count a payment of a linked bank, for the user to choose from. */
export function findBrokerages(household: Household, record: BankRecord): BrokerageCandidate[] {
  const payment = readRecord(household, record);
  const accounts = new Set([...payment.named, ...findToldAccounts(household, payment)]);
  return household.brokerages.filter(({ accountId }) => accounts.has(accountId));
}

const findToldAccounts = (household: Household, payment: BankMoney) => findNear(household, payment).map(({ accountId }) => accountId);

/** Whoever has a payment in the ledger though a brokerage has told of that sum says that it is another one. */
export function keepFromBrokerages(household: Household, record: BankRecord): string[] {
  return [...new Set([...record.keptApart, ...findToldAccounts(household, readRecord(household, record))])];
}

/**
 * All payments of some days that may be what brokerages tell of, or have the sum of one in question: those of linked banks, and
 * what was typed or uploaded.
 */
export function readPayments(household: Household, from: Day, until: Day, inQuestion: readonly BankMoney[] = []): BankMoney[] {
  const { store, userId, currency, transfers } = household;
  const sums = new Set(inQuestion.map(({ amount }) => amount));
  const isMeant = ({ amount }: { amount: Pence }) =>
    sums.has(amount) || transfers.some((transfer) => Math.abs(amount + transfer.amount) <= Math.abs(amount) * LARGEST_PART);
  const rows = statementOf(store, OWN_ROWS).all(userId, from, until) as Pick<BankMoney, 'payee' | 'day' | 'amount'>[];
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

function readRecord(household: Household, record: BankRecord): BankMoney {
  const { store, currency } = household;
  const { counterparty: payee, reference, bookedOn: day, keptApart } = record;
  const amount = Math.round(record.amount * exchangeRate(store, record.currency, currency));
  const apart = fateOf(record) === 'row' ? keptApart : [];
  const isSure = findCalled(household, payee).length > 0;
  return { payee, day, amount, currency: record.currency, named: findNamedAccounts(household, payee, reference), isSure, record, apart };
}

const USABLE = `import_state <> 'held' AND (gone_at IS NULL OR entry_id IS NOT NULL) AND mate_id IS NULL AND superseded_by IS NULL AND role IS NULL
  AND NOT EXISTS (SELECT 1 FROM ledger_entries WHERE id = entry_id AND ledger = 'CreditRepay')`;
/** Those that may be the same deposit as a payment. */
const OF_LIKE_SUM = `WHERE user_id = @userId AND booked_on BETWEEN @from AND @until AND import_id != @importId
  AND (currency <> @currency OR abs(amount - @amount) <= abs(@amount) * 2 * ${LARGEST_PART}) AND ${USABLE}`;
const OF_DAYS = `WHERE user_id = @userId AND booked_on BETWEEN @from AND @until AND ${USABLE}`;
const OWN_ROWS = `
  SELECT name AS payee, day, iif(ledger = 'Income', pence, -pence) AS amount FROM ledger_entries
  WHERE user_id = ? AND day BETWEEN ? AND ? AND ledger IN ('Income', 'Spending') AND brokerage IS NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records WHERE entry_id = ledger_entries.id)`;
