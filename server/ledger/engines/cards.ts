import type { CardLists } from '#domain/config';
import { groupBy } from '#domain/groupBy';
import { isOldBill, owedOnCard } from '#domain/ledger/cardDebt';
import { isAmountOwed, type LedgerEntry } from '#domain/ledger/entry';
import { kindRules, newDebtOf } from '#domain/ledger/kinds';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, sumOf, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

const isOnCard = ({ ledger }: LedgerEntry): boolean => !['cash', 'reserve'].includes(kindRules[ledger].account);

interface CardMonth {
  rows: readonly LedgerEntry[];
  newDebt: Pence;
  /** One of them says what was owed on its day. */
  isTold: boolean;
  hasOldBill: boolean;
}

const NOTHING: CardMonth = { rows: [], newDebt: 0, isTold: false, hasOldBill: false };

const byCard = remembered(
  (month: LedgerMonth): ReadonlyMap<string, CardMonth> =>
    new Map([...groupBy(month.filter(isOnCard), ({ card = '' }) => card)].map(([card, rows]) => [card, describeMonth(rows)])),
);

function describeMonth(rows: readonly LedgerEntry[]): CardMonth {
  return { rows, newDebt: sumOf(rows.map(newDebtOf)), isTold: rows.some(isAmountOwed), hasOldBill: rows.some(isOldBill) };
}

const monthsOfCard = (book: LedgerBook, card: string) =>
  monthsOf(book).map((month) => ({ month, ...(byCard(book.get(month)!).get(card) ?? NOTHING) }));

const debtOf = (months: readonly CardMonth[]): Pence => sumOf(months.map(({ newDebt }) => newDebt));

/** What is owed by now, filled as cards are asked for. */
const known = remembered((_book: LedgerBook) => new Map<string, Pence>());

/** The same as `owedOnCard` of all rows, but month by month: after a change only its own month is added up anew. */
function owedNow(book: LedgerBook, card: string): Pence {
  const months = monthsOfCard(book, card);
  // What is older than the last amount told is part of that.
  const told = months.findIndex(({ isTold }) => isTold);
  if (told >= 0) return owedOnCard(months[told].rows) + debtOf(months.slice(0, told));
  return months.some(({ hasOldBill }) => hasOldBill) ? owedOnCard(months.flatMap(({ rows }) => rows)) : debtOf(months);
}

/** What is owed on a card at the end of a month: as much as today, but for what came since. Below zero in the user's favour. */
export function owedOn(book: LedgerBook, card: string, lastMonth = Number.POSITIVE_INFINITY): Pence {
  const cards = known(book);
  if (!cards.has(card)) cards.set(card, owedNow(book, card));
  return cards.get(card)! - debtOf(monthsOfCard(book, card).filter(({ month }) => month > lastMonth));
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
