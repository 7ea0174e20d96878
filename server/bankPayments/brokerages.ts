import type { BrokerageCandidate } from '#domain/bankRecords';
import { addDays, daysBetween, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { mentions } from '#domain/ledger/bankPayments';
import { sumOf } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { Store } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import type { Brokerage, Household } from './household';
import { findMerchant } from './merchants';
import { payeeKey } from './payees';
import type { Suggestion } from './suggestedRow';

/*
 * A linked brokerage tells of deposits and withdrawals itself, and the main account goes by that: what a bank tells of the
 * same money must stay out of the ledger. A payment that names the brokerage is looked up among what it tells of. One that
 * only has the same sum in the same days may be anybody's, and the user is asked.
 */

/** Money reaches a brokerage, and is told of there, within so many days. */
export const TRAVELS_DAYS = 7;
/** As much may go on fees, or lie in the rate at which it was changed. */
const LARGEST_DIFFERENCE = 0.1;

/** A payment as its bank tells of it; below zero where money went out. */
export interface BankMoney {
  text: string;
  day: Day;
  /** In pence of the user's currency. */
  amount: number;
}

/** A deposit or, below zero, a withdrawal, as the account at the brokerage has it. */
export interface Transfer {
  accountId: string;
  day: Day;
  /** In pence of the user's currency. */
  amount: number;
  /** Of these days the account has told all. */
  since: Day;
  until: Day;
}

export function readTransfers(store: Store, userId: number, currency: string): Transfer[] {
  const told = store
    .prepare(
      `SELECT account_id AS accountId, day, pence, told.currency, iif(is_verified, 0, day) AS since, read_on AS until
       FROM brokerage_activities AS told JOIN brokerage_accounts ON brokerage_accounts.id = account_id
       WHERE told.user_id = ? AND type IN ('deposit', 'withdrawal')`,
    )
    .all(userId) as (Omit<Transfer, 'amount'> & { pence: number; currency: string })[];
  return told.map(({ pence, ...each }) => ({ ...each, amount: pence * exchangeRate(store, each.currency, currency) }));
}

const daysApart = (transfer: Transfer, payment: BankMoney) => Math.abs(daysBetween(transfer.day, payment.day));
const isNear = (transfer: Transfer, payment: BankMoney) => daysApart(transfer, payment) <= TRAVELS_DAYS;

/** Whether a payment names a brokerage that tells of about as much, or may yet do so. */
export function isLeftToBrokerage(household: Household, payment: BankMoney): boolean {
  const named = findNamed(household, payment).map(({ accountId }) => accountId);
  if (named.length === 0) return false;
  const transfers = household.transfers.filter(({ accountId }) => named.includes(accountId));
  // What a brokerage pays out it tells of before that arrives.
  const toldBy = payment.amount < 0 ? addDays(payment.day, TRAVELS_DAYS) : payment.day;
  const isTold = transfers.some(({ since, until }) => since <= payment.day && until >= toldBy);
  const amounts = transfers.filter((each) => isNear(each, payment)).map(({ amount }) => amount);
  // One payment may be shared out among several accounts.
  const isAmong = [...amounts, sumOf(amounts)].some((each) => Math.abs(each / payment.amount + 1) <= LARGEST_DIFFERENCE);
  return isAmong || !isTold;
}

/** Transfers of just that sum in these days. */
function findEqual({ transfers }: Household, payment: BankMoney): Transfer[] {
  return transfers.filter((each) => each.amount === -payment.amount && isNear(each, payment));
}

/**
 * Those payments that may have gone to a brokerage, though they don't name it: it tells of the same sum, and no payment that is
 * known to have gone there explains that.
 */
export function findUnnamed<Payment extends BankMoney>(
  household: Household,
  payments: readonly Payment[],
  known: readonly BankMoney[],
): Payment[] {
  const pairs = [...known, ...payments].flatMap((one) =>
    findEqual(household, one).map((other) => ({ one, other, distance: known.includes(one) ? 0 : 1 + daysApart(other, one) })),
  );
  const told = new Set(pairUp(pairs).map(({ one }) => one));
  // Whoever mostly gets other money is somebody else. The newest payment may be told of tomorrow.
  const isMostlyTold = (ofPayee: readonly Payment[]) => ofPayee.filter((each) => told.has(each)).length * 2 >= ofPayee.length;
  return [...groupBy(payments, ({ text }) => payeeKey(text)).values()].filter(isMostlyTold).flat();
}

/** What the feeds of other accounts have told of, and the user has left out: mostly because a brokerage counts it. */
export function readLeftOut(household: Household, accounts: readonly string[]): BankMoney[] {
  return selectRecords(household.store, LEFT_OUT, household.userId, JSON.stringify(accounts)).map((each) => moneyOf(household, each));
}

/** Many banks write no more of a long name: "HARGREAVES LANSDOW". */
export const cutName = (name: string): string => name.slice(0, 18);

export function isNamedIn(text: string, brokerageName: string): boolean {
  return mentions(text, brokerageName) || mentions(text, cutName(brokerageName));
}

function findNamed({ brokerages }: Household, { text }: BankMoney): Brokerage[] {
  return brokerages.filter(({ brokerageName }) => isNamedIn(text, brokerageName));
}

/** Linked brokerage accounts that may count a payment of a linked bank. While there are any, it gets no row by itself. */
export function findBrokerages(household: Household, record: BankRecord, { isSure, rule }: Suggestion): BrokerageCandidate[] {
  const { store, userId, brokerages, region } = household;
  if (brokerages.length === 0) return [];
  const earlier = selectRecords(store, OF_PAYEE, { ...record, userId });
  const last = earlier.slice(0, 1).map((each) => moneyOf(household, each));
  const payment = moneyOf(household, record);
  const named = findNamed(household, payment);
  // Some brokerages are banks, and the user has remembered what else is paid there.
  const isElse = rule?.choices !== undefined && last.some((each) => !isLeftToBrokerage(household, each));
  if (named.length > 0) return isElse ? [] : named;
  if (isSure && findMerchant(record.counterparty, region) !== null) return [];
  // This payment may be told of tomorrow, but the last one says where the money goes.
  const told = [payment, ...last].flatMap((each) => findEqual(household, each)).map(({ accountId }) => accountId);
  // The user was offered the brokerage before, and has added the payment.
  const refused = earlier.flatMap(({ entryId, keptApart }) => (entryId === null ? [] : keptApart));
  return brokerages.filter(({ accountId }) => told.includes(accountId) && !refused.includes(accountId));
}

function moneyOf({ store, currency }: Household, { counterparty, reference, bookedOn, ...record }: BankRecord): BankMoney {
  const amount = record.amount * exchangeRate(store, record.currency, currency);
  return { text: `${counterparty} ${reference}`, day: bookedOn, amount };
}

const OF_PAYEE = `WHERE user_id = @userId AND account_id = @accountId AND payee_key = @payeeKey AND payee_key != ''
  AND sign(amount) = sign(@amount) AND booked_on < @bookedOn ORDER BY booked_on DESC LIMIT 50`;
const LEFT_OUT = `WHERE user_id = ? AND import_state = 'ignored' AND mate_id IS NULL AND account_id NOT IN (SELECT value FROM json_each(?))`;
