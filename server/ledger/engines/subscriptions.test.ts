import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { monthIndexOfDay, parseDay } from '#domain/dates';
import type { LedgerBook } from '../book';
import { subscriptions, type SubscriptionChoice } from './subscriptions';

const today = 20261230;

/** Payments to one merchant, newest first. */
function bookOf(...payments: [date: string, amount: number][]): LedgerBook {
  const months = new Map<number, LedgerEntry[]>();
  for (const [index, [date, amount]] of payments.entries()) {
    const month = monthIndexOfDay(parseDay(date)!);
    const entry = { id: index + 1, ledger: 'Spending', name: 'Orchard', category: 'Subscription', region: '', date, amount } as LedgerEntry;
    months.set(month, [...(months.get(month) ?? []), entry]);
  }
  return months as unknown as LedgerBook;
}

const cancelledOn = (day: number): SubscriptionChoice[] => [{ merchant: 'orchard', region: '', choice: 'cancel', day }];

test('two contracts paid on one day cost what both cost', () => {
  const book = bookOf(
    ['10/12/2026', 10.99],
    ['10/12/2026', 2.99],
    ['10/11/2026', 10.99],
    ['10/11/2026', 2.99],
    ['10/10/2026', 10.99],
    ['10/10/2026', 2.99],
  );
  expect(subscriptions(book, [], today)).toMatchObject([{ state: 'tracked', monthlyAmount: 13.98, occurrenceCount: 6 }]);
});

test.each([
  ['is no charge before its day', '10/01/2027', 'cancelled'],
  ['raises the alarm once it was charged', '29/12/2026', 'alert'],
])('a payment after the cancellation %s', (_when, date, state) => {
  const book = bookOf([date, 9.99], ['10/11/2026', 9.99], ['10/10/2026', 9.99]);
  expect(subscriptions(book, cancelledOn(20261201), today)).toMatchObject([{ state, matchedTransactionIds: [1, 2, 3] }]);
});
