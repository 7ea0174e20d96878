import { nameOfPayment, type FilePayment, type FoundPayment, type ReviewedPayment } from '#domain/bulkImport';
import { addDays, parseDay } from '#domain/dates';
import { toPence } from '#domain/money';
import { findCapital, REPEATS_WITHIN_DAYS } from '#server/bankPayments/brokerages';
import { isSameSum } from '#server/bankPayments/compareTransfers';
import { findInLedger, paysLoan } from '#server/bankPayments/findInLedger';
import { Household } from '#server/bankPayments/household';
import { findNamedAccounts, readPayments, type OwnPayment } from '#server/bankPayments/ownPayments';
import type { Transfer } from '#server/bankPayments/transfers';
import type { Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';
import { findOutcome, findPaymentsOf, keyOfPayment, readFilePayment, readInFile } from './filePayments';

interface AskedPayment extends ReviewedPayment {
  account: string;
  /** All that the file says of it. */
  inFile: FilePayment;
  key: string;
}

/** What the ledger, or a linked brokerage, has of each payment of a file; null where that is nothing. */
export function findKnownPayments(store: Store, userId: number, sent: unknown): (FoundPayment | null)[] {
  const payments = readAsked(Array.isArray(sent) ? sent.map(recordOf) : []);
  const household = new Household(store, userId);
  const capital = findCapitalIn(household, payments);
  const counted = findCounted(household, payments, capital);
  const names = new Set(payments.map(({ key }) => key));
  const paymentsOf = findPaymentsOf(store);
  const toldOf = (row: number) => paymentsOf(row).map((payment) => ({ ...payment, isOfThisFile: names.has(payment.key) }));
  // The user may have typed for it what a bank's file can't say, and that row is no other payment's.
  const others = payments.filter((payment) => [undefined, 'leftOut'].includes(counted.get(payment)?.why));
  const inLedger = findInLedger(household, others, toldOf);
  return payments.map((payment) => {
    const found = inLedger.get(payment);
    const known = counted.get(payment);
    // What was left out may have its row by now, as a loan's payment has.
    if (found) return { ...found, ...known, why: 'ledger' };
    if (known || capital.has(payment)) return known ?? { why: 'brokerage', isSure: false };
    return paysLoan(household, payment) ? { why: 'loan', isSure: false } : null;
  });
}

function readAsked(sent: readonly Record<string, unknown>[]): AskedPayment[] {
  const inFile = readInFile(sent);
  return sent.map((payment, index) => ({
    ...readFilePayment(payment),
    merchant: textOf(payment.merchant),
    key: keyOfPayment(inFile[index]),
    inFile: inFile[index],
    account: textOf(payment.account ?? payment.card),
  }));
}

/** What went to the user's brokerages, or came from there, and whether that is sure. A card's bill has nothing to do with them. */
function findCapitalIn(household: Household, payments: readonly AskedPayment[]): Map<AskedPayment, boolean> {
  if (household.brokerages.length === 0) return new Map();
  const { currency } = household;
  const paid = payments.flatMap((payment) => {
    const { ledger, originalMerchant: payee, amount } = payment;
    const day = parseDay(payment.date);
    if (ledger === 'CreditRepay' || day === null) return [];
    const pence = toPence(Number(amount)) * (ledger === 'Income' ? 1 : -1);
    return { payment, payee, day, amount: pence, currency, named: findNamedAccounts(household, payee) };
  });
  if (paid.length === 0) return new Map();
  const days = paid.map(({ day }) => day);
  const [first, last] = [Math.min(...days), Math.max(...days)];
  const accounts = new Set(payments.map(({ account }) => household.accountOf(account).id));
  // In the days of the file its own account has told of the same payments.
  const others = readPayments(household, addDays(first, -REPEATS_WITHIN_DAYS), last, paid).filter(
    ({ day, record }) => day < first || (record && !accounts.has(record.accountId)),
  );
  const capital = findCapital(household, [...paid, ...others]);
  // The person sees what stays out. About as much may as well be a mortgage, unless money was changed.
  const isCounted = (payment: OwnPayment, transfer?: Transfer) =>
    transfer !== undefined && payment.named.length > 0 && isSameSum(payment, transfer);
  return new Map(paid.flatMap((each) => (capital.has(each) ? [[each.payment, isCounted(each, capital.get(each)!.transfer)]] : [])));
}

/** Those that earlier files have told of, by their own names, and those that a linked brokerage counts. */
function findCounted(
  { store, userId }: Household,
  payments: readonly AskedPayment[],
  capital: ReadonlyMap<AskedPayment, boolean>,
): Map<ReviewedPayment, FoundPayment> {
  const outcomeOf = findOutcome(store, userId);
  // They come in the order of the file: the last of several equal ones says how many there are.
  const counts = new Map(payments.map(({ inFile }) => [nameOfPayment(inFile, 0), (inFile.number ?? 0) + 1]));
  const found = new Map<ReviewedPayment, FoundPayment>();
  for (const payment of payments) {
    const { key, inFile } = payment;
    const outcome = outcomeOf(key);
    // What the brokerage turned out to count has left the ledger without the user.
    const why = outcome !== 'file' && capital.get(payment) === true ? 'brokerage' : outcome;
    if (!why) continue;
    // In steps of as many as there are, so that no two get the same.
    const count = counts.get(nameOfPayment(inFile, 0))!;
    let numberAsAnother = inFile.number ?? 0;
    while (outcomeOf(keyOfPayment(inFile, numberAsAnother)) === 'file') numberAsAnother += count;
    found.set(payment, { why, isSure: true, numberAsAnother });
  }
  return found;
}
