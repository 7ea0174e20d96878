import type { BrokerageCandidate } from '#domain/bankRecords';
import { addDays, daysBetween, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { mentions } from '#domain/ledger/bankPayments';
import { sumOf, type Pence } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { Store } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { fateOf } from './fate';
import type { Household } from './household';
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
/** Pence of a pound. As much is taken for a transfer, if anything, but never more than a part of it. */
const LARGEST_FEE = 10_00;
/** Where money is changed, the rate may explain as much. */
const LARGEST_PART = 0.1;

/** A payment as a bank, its file or the ledger has it. */
interface BankMoney {
  payee: string;
  day: Day;
  /** In the user's currency; below zero where money went out. */
  amount: Pence;
  /** In which it was paid. */
  currency: string;
  /** Accounts at the linked brokerage that it names. */
  named: readonly string[];
  /** The user's word: a brokerage counts it, or it was added to the ledger, though one may. */
  word?: 'left out' | 'added';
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

/** Accounts at the linked brokerages that a text names. */
export function findNamedAccounts({ brokerages }: Household, text: string): string[] {
  const named = brokerages.filter(({ brokerageName: name }) => mentions(text, name) || mentions(text, cutName(name)));
  return named.map(({ accountId }) => accountId);
}

/** What linked brokerages count, or may count. */
interface Capital {
  accounts: readonly string[];
  /** Nobody need be asked. */
  isSure: boolean;
}

/**
 * Finds what went to linked brokerages, or came from there. Of the newest payments they may tell only tomorrow, so those of one
 * payee and sum are judged together: most must have gone there. A brokerage's name in a payment counts as one more that did.
 */
export function findCapital<Payment extends BankMoney>(household: Household, payments: readonly Payment[]): Map<Payment, Capital> {
  const capital = new Map<Payment, Capital>();
  const told = pairWithTransfers(household, payments);
  for (const alike of groupBy(payments, ({ payee, amount }) => `${amount} ${payeeKey(payee)}`).values()) {
    const there = alike.filter((payment) => told.has(payment));
    const elsewhere = alike.filter((payment) => !told.has(payment) && isAllTold(household, payment));
    for (const payment of alike) {
      const isNamed = payment.named.length > 0;
      if (elsewhere.includes(payment) || there.length + Number(isNamed) <= elsewhere.length) continue;
      const accounts = isNamed ? payment.named : there.map((each) => told.get(each)!.accountId);
      // What a brokerage pays out it mostly tells of before that arrives.
      capital.set(payment, { accounts, isSure: isNamed && (told.has(payment) || payment.amount < 0) });
    }
  }
  return capital;
}

/** Each deposit or withdrawal is one payment: rather one that names the brokerage than one that only has its sum. */
export function pairWithTransfers<Payment extends BankMoney>(
  { transfers, store, currency, region }: Household,
  payments: readonly Payment[],
): Map<Payment, Transfer> {
  const largestFee = LARGEST_FEE * exchangeRate(store, 'GBP', currency);
  const pairs = payments.flatMap((one) => {
    if (one.word === 'added') return [];
    const found = transfers.filter((other) => isSameMoney(one, other, largestFee) && daysApart(one, other) <= TRAVELS_DAYS);
    const isKnown = one.named.length > 0 || one.word === 'left out';
    if (found.length === 0 || (!isKnown && findMerchant(one.payee, region) !== null)) return [];
    return found.map((other) => ({ one, other, distance: daysApart(one, other) + (isKnown ? 0 : TRAVELS_DAYS + 1) }));
  });
  return new Map(pairUp(pairs).map(({ one, other }) => [one, other]));
}

const daysApart = (payment: BankMoney, transfer: Transfer) => Math.abs(daysBetween(transfer.day, payment.day));

function isSameMoney({ amount, currency, named }: BankMoney, transfer: Transfer, largestFee: Pence): boolean {
  // What has left the one side, and not reached the other.
  const lost = -(amount + transfer.amount);
  if (named.length === 0) return lost === 0;
  const part = Math.abs(amount) * LARGEST_PART;
  const isPossible = currency === transfer.currency ? lost >= 0 && lost <= Math.min(part, largestFee) : Math.abs(lost) <= part;
  return isPossible && named.includes(transfer.accountId);
}

/** Whether a brokerage would have told of a payment by now. */
function isAllTold({ transfers }: Household, { day, named }: BankMoney): boolean {
  const asked = named.length > 0 ? transfers.filter(({ accountId }) => named.includes(accountId)) : transfers;
  return asked.some(({ since, until }) => since <= day && until >= addDays(day, TRAVELS_DAYS));
}

/** What stands in the ledger from one day to another, but for what brokerages have brought themselves. */
export function readLedgerPayments(household: Household, from: Day, until: Day): BankMoney[] {
  const { store, userId, currency } = household;
  const rows = store
    .prepare(
      `SELECT name AS payee, day, iif(ledger = 'Income', pence, -pence) AS amount FROM ledger_entries
       WHERE user_id = ? AND day BETWEEN ? AND ? AND ledger IN ('Income', 'Spending') AND brokerage IS NULL`,
    )
    .all(userId, from, until) as Pick<BankMoney, 'payee' | 'day' | 'amount'>[];
  return [...groupBy(rows, ({ payee }) => payee)].flatMap(([payee, same]) => {
    const named = findNamedAccounts(household, payee);
    return same.map((row) => ({ ...row, currency, named }));
  });
}

/** What the feeds of other accounts have told of, and the user has left out. */
export function readLeftOut(household: Household, accounts: readonly string[]): BankMoney[] {
  return selectRecords(household.store, LEFT_OUT, household.userId, JSON.stringify(accounts)).map((each) => readRecord(household, each));
}

/**
 * Linked brokerage accounts that may count a payment of a linked bank. While there are any, it gets no row by itself. What the
 * user has made of the payee's last payment of that sum holds, then what is remembered, then what the brokerages tell.
 */
export function findBrokerages(household: Household, record: BankRecord, { isSure, rule }: Suggestion): BrokerageCandidate[] {
  const { store, userId, brokerages, transfers } = household;
  const remembered = brokerages.filter(({ accountId }) => accountId === rule?.brokerageAccountId);
  const payment = readRecord(household, record);
  const mayBeTold = payment.named.length > 0 || transfers.some(({ amount }) => amount === -payment.amount);
  if (remembered.length === 0 && !mayBeTold) return [];
  const until = addDays(record.bookedOn, TRAVELS_DAYS);
  const others = selectRecords(store, OF_SUM, { ...record, userId, until }).map((each) => readRecord(household, each));
  const ofPayee = others.filter(({ payee }) => payeeKey(payee) === record.payeeKey);
  if (ofPayee.find(({ word }) => word)?.word === 'added') return [];
  if (remembered.length > 0) return remembered;
  // Whoever is asked anyway reads which brokerage is named or has that sum, though another payee may explain it better.
  const capital = findCapital(household, [payment, ...(isSure ? others : ofPayee)]).get(payment);
  const accounts = capital?.accounts ?? (isSure ? [] : payment.named);
  return brokerages.filter(({ accountId }) => accounts.includes(accountId));
}

function readRecord(household: Household, record: BankRecord): BankMoney {
  const { store, brokerages, currency } = household;
  const { counterparty: payee, reference, bookedOn: day, entryId, keptApart } = record;
  const isAdded = entryId !== null && brokerages.some(({ accountId }) => keptApart.includes(accountId));
  const word = isAdded ? 'added' : fateOf(record) === 'leftOut' ? 'left out' : undefined;
  const amount = Math.round(record.amount * exchangeRate(store, record.currency, currency));
  return { payee, day, amount, currency: record.currency, named: findNamedAccounts(household, `${payee} ${reference}`), word };
}

/** The latest first. */
const OF_SUM = `WHERE user_id = @userId AND amount = @amount AND currency = @currency AND booked_on <= @until AND import_id != @importId
  AND gone_at IS NULL AND mate_id IS NULL AND superseded_by IS NULL ORDER BY booked_on DESC LIMIT 100`;
const LEFT_OUT = `WHERE user_id = ? AND import_state = 'ignored' AND mate_id IS NULL AND account_id NOT IN (SELECT value FROM json_each(?))`;
