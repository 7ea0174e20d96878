import type { CardLists } from '#domain/config';
import { debtOf } from '#domain/ledger/kinds';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { type LedgerBook, type LedgerMonth } from '../book';

const debtsOfMonth = remembered((rows: LedgerMonth) => {
  const debts = new Map<string, Pence>();
  for (const row of rows) if (row.card) debts.set(row.card, (debts.get(row.card) ?? 0) + debtOf(row));
  return debts;
});

/** Every credit card's balance over all time, in the order of the user's list. */
export function cardBalances(book: LedgerBook, cards: CardLists): CardBalance[] {
  const months = [...book.values()].map(debtsOfMonth);
  return cards.CREDIT.map((name) => {
    const pence = months.reduce((owed, debts) => owed + (debts.get(name) ?? 0), 0);
    return { name, amount: fromPence(Math.max(0, pence)), rawAmount: fromPence(pence) };
  });
}
