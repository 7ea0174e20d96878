import type { ReviewedPayment } from '#domain/bulkImport';
import { addDays, daysBetween, parseDay, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { DATED_WITHIN_DAYS } from '#domain/ledger/bankPayments';
import { toPence } from '#domain/money';
import { statementOf } from '#server/core/database';
import { selectRecords, type BankRecord } from './bankRecord';
import { SETTLES_WITHIN_DAYS } from './compareRecords';
import { fateOf, isOpen } from './fate';
import type { Household } from './household';
import { payeeKey } from './payees';

/** A payment of a file, as the feed of its account would tell of it. */
export interface FileRecord extends BankRecord {
  payment: ReviewedPayment;
}

/** The days of a file. */
export interface Days {
  first: Day;
  last: Day;
}

/** Nobody has decided about it yet, and the bank says nothing else of it. */
const undecided = {
  importId: '',
  bankId: null,
  status: 'booked',
  reference: '',
  cardScheme: null,
  pendingAmount: null,
  pendingOn: null,
  goneAt: null,
  state: 'new',
  entryId: null,
  role: null,
  mateId: null,
  supersededBy: null,
  agreedAmount: null,
  question: null,
  asksUser: 0,
  confirmedOn: null,
  keptApart: [],
  decidedWhileGone: null,
  opening: null,
} satisfies Partial<BankRecord>;

export function readAs(household: Household, payment: ReviewedPayment): FileRecord | [] {
  const { card, ledger, date, amount, originalMerchant: counterparty } = payment;
  const day = parseDay(date);
  if (day === null) return [];
  const account = household.accountOf(payment.account ?? card);
  const isOut = ledger === 'Spending' || (ledger === 'CreditRepay' && !account.isCredit);
  return {
    ...undecided,
    accountId: account.id,
    bookedOn: day,
    valuedOn: day,
    amount: toPence(Number(amount)) * (isOut ? -1 : 1),
    currency: household.currency,
    counterparty,
    payeeKey: payeeKey(counterparty),
    payment,
  };
}

/** Records of the feed that say the same as a payment, of about its day: a file may date by the booking, or by the day for which it counts. */
export function findTold(payments: readonly FileRecord[], told: readonly BankRecord[], wordsOf: (record: BankRecord) => unknown[]) {
  const byWords = groupBy(told, (record) => wordsOf(record).join('\n'));
  return payments.flatMap((one) =>
    (byWords.get(wordsOf(one).join('\n')) ?? [])
      .filter((other) => daysFrom(one, other) <= DATED_WITHIN_DAYS)
      .map((other) => ({ one, other, distance: daysFrom(one, other), comesIn: comesIn(other), isSure: one.payeeKey === other.payeeKey })),
  );
}

export function daysFrom({ bookedOn: day }: FileRecord, { bookedOn, valuedOn }: BankRecord): number {
  return Math.min(Math.abs(daysBetween(day, bookedOn)), Math.abs(daysBetween(day, valuedOn)));
}

/** What still waits is asked about once the file has brought it. What was left out may be just what the file is to bring. */
function comesIn(record: BankRecord): boolean {
  return fateOf(record) === 'leftOut' || (isOpen(record) && record.question === null);
}

/** What the feeds have told of these days. An account that is linked no more goes by the card of its purchases. */
export function readTold(household: Household, { first, last }: Days): BankRecord[] {
  const { store, userId } = household;
  const cards = new Map(statementOf(store, FORMER_CARDS).raw().all(userId) as [accountId: string, card: string][]);
  return selectRecords(store, TOLD, { userId, first, last, until: addDays(last, SETTLES_WITHIN_DAYS) }).map((record) => {
    const card = cards.get(record.accountId);
    return card === undefined ? record : { ...record, accountId: household.accountOf(card).id };
  });
}

const FORMER_CARDS = `
  SELECT account_id, max(card) FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
  WHERE bank_records.user_id = ? AND entry_id IS NOT NULL AND ledger = 'Spending' AND amount < 0
    AND account_id NOT IN (SELECT id FROM bank_accounts WHERE user_id = bank_records.user_id)
  GROUP BY account_id`;

/** A file may date by the purchase, and end before its last ones are booked. */
const TOLD = `WHERE user_id = @userId AND booked_on BETWEEN @first AND @until AND min(booked_on, valued_on) <= @last AND (status = 'booked' OR entry_id IS NOT NULL)
                AND import_state NOT IN ('baseline', 'held') AND (gone_at IS NULL OR entry_id IS NOT NULL)
              ORDER BY booked_on`;
