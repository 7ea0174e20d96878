import type { BankTransaction, IsoDate } from './aggregator';
import { payeeKey } from './payees';
import type { StoredRecord } from './records';

/** A bank that shows nothing at all of an account with more payments than these can't mean it. */
const MOST_TAKEN_BACK = 5;

interface Comparison {
  /** Payments that are kept already, with what the bank says of them now. */
  again: [StoredRecord, BankTransaction][];
  added: BankTransaction[];
  /** Kept payments that the bank should show, and shows no more. */
  gone: StoredRecord[];
}

/**
 * Finds out which payments are known already. Banks change ids, leave them out and give them to other payments:
 * so what a payment says comes first, and its id alone counts only for one that says something else than before.
 * Of payments that say the same each counts once.
 */
export function compareRecords(kept: readonly StoredRecord[], shown: readonly BankTransaction[], since: IsoDate): Comparison {
  const left = new Set(kept);
  const again: Comparison['again'] = [];
  let unknown = withoutDoubles(shown);
  const settle = (
    nameOfRecord: (record: StoredRecord) => string | null,
    nameOf: (transaction: BankTransaction) => string | null,
    fits: (record: StoredRecord, transaction: BankTransaction) => boolean = () => true,
  ) => {
    const byName = new Map<string | null, StoredRecord[]>();
    for (const record of left) {
      const name = nameOfRecord(record);
      byName.set(name, [...(byName.get(name) ?? []), record]);
    }
    unknown = unknown.filter((transaction) => {
      const name = nameOf(transaction);
      const record = name === null ? undefined : byName.get(name)?.[0];
      if (!record || !fits(record, transaction)) return true;
      byName.get(name)!.shift();
      left.delete(record);
      again.push([record, transaction]);
      return false;
    });
  };
  settle(
    (record) => `${record.bankId} ${wordsOf(record)}`,
    (transaction) => `${transaction.id ?? null} ${wordsOf(transaction)}`,
  );
  // Of two equal payments the bank may show the later one alone, when the other is too old by a day.
  settle(
    (record) => (canReturn(record) ? `${record.bookedOn} ${wordsOf(record)}` : null),
    (transaction) => `${transaction.bookedOn} ${wordsOf(transaction)}`,
  );
  settle((record) => (canReturn(record) ? wordsOf(record) : null), wordsOf);
  settle(
    (record) => record.bankId,
    (transaction) => transaction.id ?? null,
    mayHaveBecome,
  );
  const gone = [...left].filter((record) => record.goneAt === null && record.bookedOn > since);
  const isBadDay = shown.length === 0 && gone.length > MOST_TAKEN_BACK;
  return { again, added: unknown, gone: isBadDay ? [] : gone };
}

/** Until it is booked all of a payment may change. Of a booked one something stays, or its id has gone to another. */
function mayHaveBecome(record: StoredRecord, { amount, valuedOn, counterparty }: BankTransaction): boolean {
  const isTheSame = record.amount === amount || record.valuedOn === valuedOn || record.payeeKey === payeeKey(counterparty);
  return record.status === 'pending' || isTheSame;
}

/** A payment that was withdrawn and is settled for the user; an equal one is another. */
function canReturn({ state, goneAt }: StoredRecord): boolean {
  return goneAt === null || (state !== 'superseded' && state !== 'ignored');
}

/** Some banks list a payment among the pending ones and among the booked ones, some give one id to two payments. */
function withoutDoubles(shown: readonly BankTransaction[]): BankTransaction[] {
  const byId = new Map<string, BankTransaction>();
  const others: BankTransaction[] = [];
  for (const transaction of shown) {
    const { id, ...said } = transaction;
    const double = id === undefined ? undefined : byId.get(id);
    if (id === undefined) others.push(transaction);
    else if (!double || (double.status === 'pending' && said.status === 'booked')) byId.set(id, transaction);
    else if (double.status === said.status && wordsOf(double) !== wordsOf(transaction)) others.push(said);
  }
  return [...byId.values(), ...others];
}

function wordsOf({ valuedOn, amount, counterparty, reference }: BankTransaction | StoredRecord): string {
  return JSON.stringify([valuedOn, amount, counterparty, reference]);
}
