import type { CardLists } from '#domain/config';
import { groupBy } from '#domain/groupBy';
import { owedOnCard } from '#domain/ledger/cardDebt';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules, newDebtOf } from '#domain/ledger/kinds';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, sumOf, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import type { LedgerBook, LedgerMonth } from '../book';

const isOnCard = ({ ledger }: LedgerEntry): boolean => !['cash', 'reserve'].includes(kindRules[ledger].account);

const owedNow = remembered((book: LedgerBook): ReadonlyMap<string, Pence> => {
  const rows = [...book.values()].flatMap((month) => month.filter(isOnCard));
  return new Map([...groupBy(rows, ({ card = '' }) => card)].map(([card, rowsOfCard]) => [card, owedOnCard(rowsOfCard)]));
});

const newDebtIn = remembered((rows: LedgerMonth): ReadonlyMap<string, Pence> => {
  const ofCard = groupBy(rows.filter(isOnCard), ({ card = '' }) => card);
  return new Map([...ofCard].map(([card, rowsOfCard]) => [card, sumOf(rowsOfCard.map(newDebtOf))]));
});

/** What is owed on a card at the end of a month: as much as today, but for what came since. Below zero in the user's favour. */
export function owedOn(book: LedgerBook, card: string, lastMonth = Number.POSITIVE_INFINITY): Pence {
  const since = [...book].filter(([month]) => month > lastMonth).map(([, rows]) => newDebtIn(rows).get(card) ?? 0);
  return (owedNow(book).get(card) ?? 0) - sumOf(since);
}

/** What is owed on all credit cards together; one in the user's favour owes nothing. */
export function debtOnCards(book: LedgerBook, cards: CardLists, lastMonth?: number): Pence {
  return sumOf(cards.CREDIT.map((card) => Math.max(0, owedOn(book, card, lastMonth))));
}

/** Every credit card's balance over all time, in the order of the user's list. */
export function cardBalances(book: LedgerBook, cards: CardLists): CardBalance[] {
  return cards.CREDIT.map((name) => {
    const pence = owedOn(book, name);
    return { name, amount: fromPence(Math.max(0, pence)), rawAmount: fromPence(pence) };
  });
}
