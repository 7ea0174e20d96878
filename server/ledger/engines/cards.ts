import type { CardLists } from '#domain/config';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence } from '#domain/money';
import type { LedgerBook } from '../book';
import { ledgerStanding } from './summary';

/** Every credit card's balance over all time, in the order of the user's list. */
export function cardBalances(book: LedgerBook, cards: CardLists): CardBalance[] {
  const { debts } = ledgerStanding({ book, cards }, Number.POSITIVE_INFINITY);
  return cards.CREDIT.map((name) => {
    const pence = debts.get(name) ?? 0;
    return { name, amount: fromPence(Math.max(0, pence)), rawAmount: fromPence(pence) };
  });
}
