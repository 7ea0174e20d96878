import type { BrokerageCandidate } from '#domain/bankRecords';
import { findMerchant } from '#domain/catalogue/findMerchant';
import { addDays } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { pairUp } from '#domain/pairing';
import type { BankRecord } from './bankRecord';
import { daysApart, findNear, isSameSum, isTimeUp, SLOWEST_DAYS } from './compareTransfers';
import { fateOf } from './fate';
import type { Household } from './household';
import { readRecord, readSimilar, type OwnPayment } from './ownPayments';
import { payeeKey } from './payees';
import type { Transfer } from './transfers';

/*
 * A linked brokerage tells of deposits and withdrawals itself, and the main account goes by that. Each of them is one payment,
 * which stays out of the ledger: whichever of the two is told of later finds the other. Until then the payment is one like any
 * other, unless the user has called its payee the brokerage and nothing else: then it waits outside, and `askAboutUntold` brings it
 * back if its exact sum never arrives. A name says little, as a mortgage may have the same, and a sum says less. So the user is asked
 * about all others. Of a file, what names the brokerage and has its exact sum stays out as well, where the person sees it.
 */

/** What is paid again and again is mostly paid within a year. */
export const REPEATS_WITHIN_DAYS = 366;

/** What linked brokerages have to do with a payment. */
interface Capital {
  /** One of them counts it; or may, and the user is asked; or it names one that may yet tell of it. */
  is: 'counted' | 'asked' | 'awaited';
  /** The deposit or withdrawal, once it is told of. */
  transfer?: Transfer;
}

export function findCapital<Payment extends OwnPayment>(household: Household, payments: readonly Payment[]): Map<Payment, Capital> {
  const payees = new Map([...groupBy(payments, kindOf)].map(([kind, alike]) => [kind, describePayee(household, alike)]));
  const pairs = payments.flatMap((one) =>
    findPossible(household, one, payees.get(kindOf(one))!).map((other) => ({ one, other, distance: distanceOf(one, other) })),
  );
  const told = new Map(pairUp(pairs).map(({ one, other }) => [one, other]));
  return new Map(
    payments.flatMap((payment): [Payment, Capital][] => {
      const transfer = told.get(payment);
      const isSure = payment.isSure || isLeftOut(payment);
      if (transfer && isSure && isSameSum(payment, transfer)) return [[payment, { is: 'counted', transfer }]];
      const isAwaited = payment.named.length > 0 && !payees.get(kindOf(payment))!.isSomebodyElse && !isTimeUp(household, payment);
      // About as much may be anything, and its own deposit may be yet to come.
      if (transfer && !(isSure && isAwaited)) return [[payment, { is: 'asked', transfer }]];
      return isAwaited ? [[payment, { is: 'awaited' }]] : [];
    }),
  );
}

/** Whoever gets a sum from the user again and again. */
interface Payee {
  /** They mostly get it when no brokerage tells of anything. */
  isSomebodyElse: boolean;
  /** Accounts at brokerages that tell of another payment, by the user's word. */
  apart: readonly string[];
}

const kindOf = ({ payee, amount }: OwnPayment) => `${amount} ${payeeKey(payee)}`;

function describePayee(household: Household, alike: readonly OwnPayment[]): Payee {
  const isUntold = (each: OwnPayment) => !isLeftOut(each) && isTimeUp(household, each) && findNear(household, each).length === 0;
  return {
    isSomebodyElse: alike.filter(isUntold).length * 2 >= alike.length,
    apart: alike.flatMap(({ apart = [] }) => apart),
  };
}

const isLeftOut = ({ record }: OwnPayment) => record !== undefined && fateOf(record) === 'leftOut';

/** Deposits or withdrawals that a payment may be. Of one that names no brokerage its payee tells. */
function findPossible(household: Household, payment: OwnPayment, payee: Payee): Transfer[] {
  const isNamed = payment.named.length > 0;
  const isSomebodyElse = !isNamed && (payee.isSomebodyElse || findMerchant(payment.payee, household.region) !== null);
  if (isSomebodyElse && !isLeftOut(payment)) return [];
  const { apart = [] } = isNamed ? payment : payee;
  const near = findNear(household, payment).filter(({ accountId }) => !apart.includes(accountId));
  const same = near.filter((transfer) => isSameSum(payment, transfer));
  return same.length > 0 ? same : near;
}

/** The surest comes first: by the user's word, its name and its exact sum, and only then by its day. */
function distanceOf(payment: OwnPayment, transfer: Transfer): number {
  const doubts = [payment.named.length === 0, !payment.isSure, !isLeftOut(payment), payment.amount !== -transfer.amount];
  return daysApart(payment, transfer) + doubts.filter(Boolean).length * 2 * SLOWEST_DAYS;
}

/** What linked brokerages have to do with one payment of a linked bank. */
export function findCapitalOf(household: Household, record: BankRecord): Capital['is'] | undefined {
  const payment = readRecord(household, record);
  if (payment.named.length === 0 && findNear(household, payment).length === 0) return undefined;
  const similar = readSimilar(
    household,
    record,
    addDays(record.bookedOn, -REPEATS_WITHIN_DAYS),
    addDays(record.bookedOn, 2 * SLOWEST_DAYS),
  );
  // Of equal ones it is the last to get anything.
  return findCapital(household, [...similar, payment]).get(payment)?.is;
}

/** Linked brokerage accounts that may count a payment of a linked bank, for the user to choose from. */
export function findBrokerages(household: Household, record: BankRecord): BrokerageCandidate[] {
  const payment = readRecord(household, record);
  const told = findToldAccounts(household, payment);
  const accounts = told.length > 0 ? told : payment.named;
  const isFound = ['counted', 'asked'].includes(findCapitalOf(household, record) ?? '');
  const counts = isFound ? 'likely' : payment.named.length > 0 && isTimeUp(household, payment) ? 'overdue' : 'maybe';
  return household.brokerages.filter(({ accountId }) => accounts.includes(accountId)).map((each) => ({ ...each, counts }));
}

const findToldAccounts = (household: Household, payment: OwnPayment) => findNear(household, payment).map(({ accountId }) => accountId);

/** Whether a brokerage has told of a payment's sum in these days. */
export const isTold = (household: Household, record: BankRecord) => findToldAccounts(household, readRecord(household, record)).length > 0;

/** Whoever has a payment in the ledger though a brokerage has told of that sum says that it is another one. */
export function keepFromBrokerages(household: Household, record: BankRecord): string[] {
  return [...new Set([...record.keptApart, ...findToldAccounts(household, readRecord(household, record))])];
}
