import { daysBetween, type Day } from '#domain/dates';
import { pairUp } from '#domain/pairing';
import { ledgerDay, type BankRecord, type BankTransaction } from './bankRecord';
import { fateOf, isIgnored } from './fate';
import { payeeKey } from './payees';

/** A bank that shows nothing at all of an account with more payments than these can't mean it. */
const MOST_TAKEN_BACK = 5;
/** A payment that waits longer to be booked is another for the bank. */
export const LONGEST_PENDING_DAYS = 30;
/** A payment that waits longer to be booked is settled by the user alone. */
export const SETTLES_WITHIN_DAYS = 12;
/** By so much the final amount may differ from the pending one, for a tip or a night more. */
export const USUAL_CHANGE = 0.25;

interface Comparison {
  /** Payments that are kept already, with what the bank says of them now. */
  again: [BankRecord, BankTransaction][];
  added: BankTransaction[];
  /** Kept payments that the bank should show, and shows no more. */
  gone: BankRecord[];
}

type Told = BankRecord | BankTransaction;

/** One way to know a payment again: by what is said of it then and now, and by how near they are; null if it can't be. */
type Criterion = [
  says: (told: Told) => unknown[],
  compare: (record: BankRecord, shown: BankTransaction, isRepeated: boolean) => number | null,
];

const wordsOf = ({ valuedOn, amount, counterparty, reference }: Told) => [valuedOn, amount, counterparty, reference];
const idOf = (told: Told) => ('importId' in told ? told.bankId : told.id) ?? null;
const payeeOf = ({ amount, counterparty }: Told) => [payeeKey(counterparty), amount > 0];

/**
 * The strongest first. Banks change ids, leave them out and give them to other payments, so that an id alone says little. A
 * record that was set aside says less: its words may be those of a new payment.
 */
const criteria: Criterion[] = [
  [wordsOf, compareEquals],
  [(told) => [idOf(told)], compareChanged],
  [wordsOf, compareSetAside],
  [payeeOf, compareBooking],
];

/**
 * Finds out which payments are known already: each that the bank shows is one kept payment, or a new one. So there are never
 * fewer payments than the bank shows, however it changes what it says of them.
 */
export function compareRecords(kept: readonly BankRecord[], shown: readonly BankTransaction[], since: Day): Comparison {
  const left = new Set(kept);
  const unknown = new Set(withoutDoubles(shown));
  const repeated = findRepeated([...unknown]);
  const again: Comparison['again'] = [];
  for (const [says, compare] of criteria) {
    const alike = new Map([...unknown].map((one) => [JSON.stringify(says(one)), [] as BankRecord[]]));
    for (const record of unknown.size > 0 ? left : []) alike.get(JSON.stringify(says(record)))?.push(record);
    const pairs = [...unknown].flatMap((one) =>
      alike.get(JSON.stringify(says(one)))!.flatMap((other) => {
        const distance = compare(other, one, repeated.has(one));
        return distance === null ? [] : [{ one, other, distance }];
      }),
    );
    for (const { one, other } of pairUp(pairs)) {
      unknown.delete(one);
      left.delete(other);
      again.push([other, one]);
    }
  }
  const gone = [...left].filter((record) => record.goneAt === null && record.bookedOn > since);
  const isBadDay = shown.length === 0 && gone.length > MOST_TAKEN_BACK;
  return { again, added: [...unknown], gone: isBadDay ? [] : gone };
}

/** Of payments that say the same any may be the one still shown: rather one in the ledger. Copies come last, with what else was set aside. */
function compareEquals(record: BankRecord, shown: BankTransaction): number | null {
  const fate = fateOf(record);
  const hasItsId = idOf(record) === idOf(shown);
  if (fate === 'shownTwice' || (!hasItsId && isIgnored(record))) return null;
  const rank = record.entryId !== null ? 0 : fate === 'earlier' ? 2 : 1;
  return rank * 10_000 + (hasItsId ? 0 : 1000) + Math.abs(daysBetween(record.bookedOn, shown.bookedOn));
}

/** Until it is booked all of a payment may change. Of a booked one something stays, or its id has gone to another. */
function compareChanged(record: BankRecord, { id, amount, valuedOn, counterparty }: BankTransaction): number | null {
  const isTheSame = record.amount === amount || record.valuedOn === valuedOn || record.payeeKey === payeeKey(counterparty);
  return id !== undefined && (record.status === 'pending' || isTheSame) ? 0 : null;
}

function compareSetAside(record: BankRecord, shown: BankTransaction): number | null {
  return isSetAside(record) && !isOver(record) ? Math.abs(daysBetween(record.bookedOn, shown.bookedOn)) : null;
}

/** A payment that is out of sight comes back under another id, with its final amount or another date, once it is booked. */
function compareBooking(record: BankRecord, shown: BankTransaction, isRepeated: boolean): number | null {
  const days = Math.abs(daysBetween(ledgerDay(record), shown.bookedOn));
  if (record.payeeKey === '' || days > SETTLES_WITHIN_DAYS || isOver(record) || isOfAnotherDay(record, shown)) return null;
  const change = Math.abs(shown.amount / record.amount - 1);
  // What says just the same as another payment is rather that one shown twice.
  return change === 0 || (!isRepeated && mayHaveChanged(record, shown, change)) ? change * 100 + days : null;
}

/**
 * A booking may name a later day than the purchase, or that before where the pending one bore the day of its reading. What is
 * pending too, or was booked before, is another one then.
 */
function isOfAnotherDay({ status, valuedOn }: BankRecord, shown: BankTransaction): boolean {
  const mayDiffer = status === 'pending' && shown.status === 'booked' && daysBetween(shown.valuedOn, valuedOn) <= 1;
  return valuedOn !== shown.valuedOn && !mayDiffer;
}

/** Only a booking has another sum, and only in the reading that shows the pending one no more. */
function mayHaveChanged(record: BankRecord, shown: BankTransaction, change: number): boolean {
  if (shown.status === 'pending' || record.goneAt !== null) return false;
  // What is decided isn't given to just the next payment.
  if (isIgnored(record) && record.valuedOn !== shown.valuedOn) return false;
  return change <= USUAL_CHANGE || (record.entryId === null && !isSetAside(record));
}

/** It is decided, and has no row of the ledger. */
function isSetAside(record: BankRecord): boolean {
  return isIgnored(record) || ['earlier', 'shownTwice'].includes(fateOf(record));
}

/** It was set aside, and its bank has withdrawn it: an equal one is another. */
function isOver(record: BankRecord): boolean {
  return record.goneAt !== null && isSetAside(record);
}

function findRepeated(shown: readonly BankTransaction[]): ReadonlySet<BankTransaction> {
  const first = new Map<string, BankTransaction>();
  const repeated = new Set<BankTransaction>();
  for (const one of shown) {
    const words = JSON.stringify(wordsOf(one));
    const known = first.get(words);
    if (known) repeated.add(known).add(one);
    else first.set(words, one);
  }
  return repeated;
}

/** Some banks list a payment among the pending ones and among the booked ones, some give one id to two payments. */
function withoutDoubles(shown: readonly BankTransaction[]): BankTransaction[] {
  const byId = new Map<string, BankTransaction>();
  const others: BankTransaction[] = [];
  for (const transaction of shown) {
    const { id, ...said } = transaction;
    const double = id === undefined ? undefined : byId.get(id);
    if (id === undefined) others.push({ ...transaction });
    else if (!double || (double.status === 'pending' && said.status === 'booked')) byId.set(id, transaction);
    else if (double.status === said.status && JSON.stringify(wordsOf(double)) !== JSON.stringify(wordsOf(transaction))) others.push(said);
  }
  return [...byId.values(), ...others];
}
