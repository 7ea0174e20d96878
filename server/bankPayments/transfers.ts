import { addDays, daysBetween, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { sumOf, type Pence } from '#domain/money';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { Store } from '#server/core/database';
import type { BankMoney } from './bankMoney';
import type { Household } from './household';

/** Money that names the brokerage reaches it, and is told of there, within so many days. */
export const SLOWEST_DAYS = 14;
/** The same sum is hardly the same money when it is further apart. */
const TRAVELS_DAYS = 7;
/** Pence of a pound. As much is taken for a transfer, if anything, but never more than a part of it. */
const LARGEST_FEE = 10_00;
/** Where money is changed, the rate may explain as much. */
export const LARGEST_PART = 0.1;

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

const travelsFor = ({ named }: BankMoney) => (named.length > 0 ? SLOWEST_DAYS : TRAVELS_DAYS);

/** Deposits or withdrawals that may be a payment, by sum and day. */
export function findNear(household: Household, payment: BankMoney): Transfer[] {
  return household.transfers.filter(
    (other) => isSameMoney(household, payment, other) && Math.abs(daysBetween(other.day, payment.day)) <= travelsFor(payment),
  );
}

function isSameMoney(household: Household, { amount, currency, named }: BankMoney, transfer: Transfer): boolean {
  // What has left the one side, and not reached the other.
  const lost = -(amount + transfer.amount);
  if (named.length === 0) return lost === 0;
  if (!named.includes(transfer.accountId) || Math.abs(lost) > Math.abs(amount) * LARGEST_PART) return false;
  return currency !== transfer.currency || (lost >= 0 && lost <= LARGEST_FEE * exchangeRate(household.store, 'GBP', household.currency));
}

/** Money hardly arrives before it has left: what was paid earlier is nearer than what is paid later. */
export function daysApart(payment: BankMoney, transfer: Transfer): number {
  const days = daysBetween(payment.day, transfer.day);
  return Math.abs(days) + (days * payment.amount <= 0 ? 0 : TRAVELS_DAYS);
}

/** Whether a brokerage would have told of a payment by now. */
export function isTimeUp({ transfers }: Household, payment: BankMoney): boolean {
  const { day, named } = payment;
  const latest = addDays(day, travelsFor(payment));
  const isMeant = ({ accountId }: Transfer) => named.length === 0 || named.includes(accountId);
  return transfers.some((transfer) => transfer.until >= latest && transfer.since <= day && isMeant(transfer));
}
