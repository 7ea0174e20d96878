import { addDays, daysBetween } from '#domain/dates';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { Household } from './household';
import type { OwnPayment } from './ownPayments';
import { LARGEST_PART, type Transfer } from './transfers';

/** Money that names the brokerage reaches it, and is told of there, within so many days. */
export const SLOWEST_DAYS = 14;
/** The same sum is hardly the same money when it is further apart. */
const TRAVELS_DAYS = 7;
/** Pence of a pound. As much is taken for a transfer, if anything, but never more than a part of it. */
const LARGEST_FEE = 10_00;

const travelsFor = ({ named }: OwnPayment) => (named.length > 0 ? SLOWEST_DAYS : TRAVELS_DAYS);

/** Deposits or withdrawals that may be a payment, by sum and day. */
export function findNear(household: Household, payment: OwnPayment): Transfer[] {
  return household.transfers.filter(
    (other) => isSameMoney(household, payment, other) && Math.abs(daysBetween(other.day, payment.day)) <= travelsFor(payment),
  );
}

function isSameMoney(household: Household, { amount, currency, named }: OwnPayment, transfer: Transfer): boolean {
  // What has left the one side, and not reached the other.
  const lost = -(amount + transfer.amount);
  if (named.length === 0) return lost === 0;
  if (!named.includes(transfer.accountId) || Math.abs(lost) > Math.abs(amount) * LARGEST_PART) return false;
  return currency !== transfer.currency || (lost >= 0 && lost <= LARGEST_FEE * exchangeRate(household.store, 'GBP', household.currency));
}

/** To the penny, where no money was changed. */
export function isSameSum({ amount, currency }: OwnPayment, transfer: Transfer): boolean {
  return amount === -transfer.amount || currency !== transfer.currency;
}

/** Money hardly arrives before it has left: what was paid earlier is nearer than what is paid later. */
export function daysApart(payment: OwnPayment, transfer: Transfer): number {
  const days = daysBetween(payment.day, transfer.day);
  return Math.abs(days) + (days * payment.amount <= 0 ? 0 : TRAVELS_DAYS);
}

/** Whether a brokerage would have told of a payment by now. */
export function isTimeUp({ transfers }: Household, payment: OwnPayment): boolean {
  const { day, named } = payment;
  const latest = addDays(day, travelsFor(payment));
  const isMeant = ({ accountId }: Transfer) => named.length === 0 || named.includes(accountId);
  return transfers.some((transfer) => transfer.until >= latest && transfer.since <= day && isMeant(transfer));
}
