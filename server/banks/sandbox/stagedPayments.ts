import { randomUUID } from 'node:crypto';
import { addDays, dayOf } from '#domain/dates';
import { toPence } from '#domain/money';
import type { StagedPayment } from './whims';

/** What can happen to a payment, with the words for it. */
export const turns = {
  book: 'Book it',
  bookMore: 'Book it for 6 % more',
  bookLater: 'Book it two days later',
  rename: 'Change its id',
  double: 'Report it twice',
  withdraw: 'Withdraw it',
} as const;
export type Turn = keyof typeof turns;

export function stagePayment(now: Date, said: { counterparty: string; amount: number; isPending: boolean }): StagedPayment {
  const day = dayOf(now);
  return {
    id: randomUUID(),
    status: said.isPending ? 'pending' : 'booked',
    bookedOn: day,
    valuedOn: day,
    amount: toPence(said.amount),
    counterparty: said.counterparty,
    reference: 'CARD PAYMENT',
  };
}

/** The payment after one more turn; a withdrawn one is none, a doubled one two. */
export function turn(payment: StagedPayment, how: Turn): StagedPayment[] {
  // Most banks give a payment another id when they book it.
  const booked = { ...payment, id: `${payment.id}-booked`, status: 'booked' as const };
  const later = addDays(payment.bookedOn, 2);
  const outcomes: Record<Turn, () => StagedPayment[]> = {
    book: () => [booked],
    bookMore: () => [{ ...booked, amount: Math.round(payment.amount * 1.06) }],
    bookLater: () => [{ ...booked, bookedOn: later, valuedOn: later }],
    rename: () => [{ ...payment, id: randomUUID() }],
    double: () => [payment, { ...payment, id: randomUUID() }],
    withdraw: () => [],
  };
  return outcomes[how]();
}
