import { createHash } from 'node:crypto';
import type { KnownPayment, RefundOfPurchase } from '#domain/bulkImport';
import { formatDay } from '#domain/dates';
import { mentions } from '#domain/ledger/bankPayments';
import { fromPence } from '#domain/money';
import { dayOfIso } from '#server/bankReview/days';
import { Household } from '#server/bankReview/household';
import { selectRecords } from '#server/banks/records';
import type { Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';

const PREFIX = 'csv:';
/** More equal payments than one day can have. */
const MOST_EQUALS = 1000;

/**
 * Names a payment by what the bank said of it, for everything else may have changed since, and by how many equal ones
 * come before it. Its place in the file says nothing: the next file often begins with the end of the last one.
 */
export function keyOfPayment({ originalMerchant, date, amount, card, ledger }: Record<string, unknown>, before: number): string {
  const payment = JSON.stringify([originalMerchant, date, amount, card, ledger].map(textOf));
  return PREFIX + createHash('sha256').update(`${before}${payment}`).digest('hex').slice(0, 40);
}

/** What was paid into a linked brokerage has left the main account by the brokerage's own word. */
export function findDeposits(store: Store, userId: number): (payment: Record<string, unknown>) => boolean {
  const names = new Household(store, userId).brokerages.flatMap(({ label, brokerageName }) => [label, brokerageName]);
  return ({ ledger, originalMerchant }) => ledger === 'Spending' && names.some((name) => mentions(textOf(originalMerchant), name));
}

interface CountedAlready {
  known: KnownPayment[];
  entries: number[];
  refunds: RefundOfPurchase[];
}

export function findKnownPayments(store: Store, userId: number, asked: unknown): CountedAlready {
  const isStored = store.prepare('SELECT 1 FROM ledger_entries WHERE user_id = ? AND entry_key = ?').pluck();
  const isDeposit = findDeposits(store, userId);
  const known = (Array.isArray(asked) ? asked.map(recordOf) : []).flatMap((payment, index): KnownPayment[] => {
    const isKnown = (before: number) => isStored.get(userId, keyOfPayment(payment, before)) !== undefined;
    const count = Math.min(Number(payment.count) || 1, MOST_EQUALS);
    const all = Array.from({ length: count }, (_, number) => number);
    const isPaidIn = isDeposit(payment);
    const numbers = isPaidIn ? all : all.filter(isKnown);
    if (!numbers.length) return [];
    let next = count;
    while (isKnown(next)) next += 1;
    return [{ index, numbers, next, ...(isPaidIn && { isPaidIn }) }];
  });
  const entries = store
    .prepare(`SELECT id FROM ledger_entries WHERE user_id = ? AND entry_key >= '${PREFIX}' AND entry_key < '${PREFIX}g'`)
    .pluck()
    .all(userId) as number[];
  const refunds = selectRecords(store, "WHERE user_id = ? AND role = 'refund' AND entry_id IS NOT NULL", userId);
  return {
    known,
    entries,
    refunds: refunds.map(({ entryId, bookedOn, amount }) => ({
      entryId: entryId!,
      date: formatDay(dayOfIso(bookedOn)),
      amount: fromPence(amount),
    })),
  };
}
