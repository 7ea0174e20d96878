import { nameOfPayment, type FilePayment, type FoundPayment, type ReviewedPayment } from '#domain/bulkImport';
import { parseDay } from '#domain/dates';
import { toPence } from '#domain/money';
import { findUnnamed, isLeftToBrokerage, readLeftOut, type BankMoney } from '#server/bankPayments/brokerages';
import { findInLedger } from '#server/bankPayments/findInLedger';
import { Household } from '#server/bankPayments/household';
import { findMerchant } from '#server/bankPayments/merchants';
import type { Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';
import { findNamed, findPaymentsOf, keyOfPayment, readFilePayment, readInFile } from './filePayments';

/** As a payment of a file stands to the user's brokerages. A card's bill has nothing to do with them. */
export function readBankMoney({ ledger, originalMerchant: text, date, amount }: FilePayment): BankMoney | null {
  const day = parseDay(date);
  if (ledger === 'CreditRepay' || day === null) return null;
  return { text, day, amount: toPence(Number(amount)) * (ledger === 'Income' ? 1 : -1) };
}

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
  const found = findCounted(household, payments);
  const others = payments.filter((payment) => !found.has(payment));
  const names = new Set(payments.map(({ key }) => key));
  const paymentsOf = findPaymentsOf(store);
  const toldOf = (row: number) => paymentsOf(row).map((payment) => ({ ...payment, isOfThisFile: names.has(payment.key) }));
  for (const [payment, entryId] of findInLedger(household, others, toldOf)) found.set(payment, { why: 'ledger', entryId });
  for (const payment of findUnnamedTransfers(household, payments, found)) found.set(payment, { why: 'maybeBrokerage' });
  return payments.map((payment) => found.get(payment) ?? null);
}

function readAsked(sent: readonly Record<string, unknown>[]): AskedPayment[] {
  const inFile = readInFile(sent);
  return sent.map((payment, index) => ({
    ...readFilePayment(payment),
    key: keyOfPayment(inFile[index]),
    inFile: inFile[index],
    account: textOf(payment.account ?? payment.card),
  }));
}

/** Those that earlier files have brought, by their own names, and those that a linked brokerage counts. */
function findCounted(household: Household, payments: readonly AskedPayment[]): Map<ReviewedPayment, FoundPayment> {
  const isNamed = findNamed(household.store, household.userId);
  // They come in the order of the file: the last of several equal ones says how many there are.
  const counts = new Map(payments.map(({ inFile }) => [nameOfPayment(inFile, 0), (inFile.number ?? 0) + 1]));
  const found = new Map<ReviewedPayment, FoundPayment>();
  for (const payment of payments) {
    const { key, inFile } = payment;
    const money = readBankMoney(inFile);
    const isCapital = money !== null && isLeftToBrokerage(household, money);
    if (!isCapital && !isNamed(key)) continue;
    // In steps of as many as there are, so that no two get the same.
    const count = counts.get(nameOfPayment(inFile, 0))!;
    let numberAsAnother = (inFile.number ?? 0) + count;
    while (isNamed(keyOfPayment(inFile, numberAsAnother))) numberAsAnother += count;
    found.set(payment, { why: isCapital ? 'brokerage' : 'file', numberAsAnother });
  }
  return found;
}

/** Banks call some brokerages by another name: these have the sum and the days of what one tells of. Shops are none. */
function findUnnamedTransfers(
  household: Household,
  payments: readonly AskedPayment[],
  found: ReadonlyMap<ReviewedPayment, FoundPayment>,
): ReviewedPayment[] {
  if (household.brokerages.length === 0) return [];
  const unnamed = payments.flatMap((payment) => {
    const isElse = found.has(payment) || findMerchant(payment.originalMerchant, household.region) !== null;
    const money = isElse ? null : readBankMoney(payment);
    return money ? { ...money, payment } : [];
  });
  const capital = payments.filter((payment) => found.get(payment)?.why === 'brokerage');
  const named = capital.flatMap(({ inFile }) => readBankMoney(inFile) ?? []);
  const accounts = new Set(payments.map(({ account }) => household.accountOf(account).id));
  return findUnnamed(household, unnamed, [...named, ...readLeftOut(household, [...accounts])]).map(({ payment }) => payment);
}
