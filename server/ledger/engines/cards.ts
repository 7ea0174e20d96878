import type { CardLists } from '#domain/config';
import { groupBy } from '#domain/groupBy';
import { isOldBill, owedBeforeRows } from '#domain/ledger/cardMoney';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules, newDebtOf } from '#domain/ledger/kinds';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import type { LedgerBook, LedgerMonth } from '../book';

/** What the rows of a card come to. */
interface CardMoney {
  /** What it bought less what came back. */
  bought: Pence;
  /** Cash advances less bills. */
  borrowed: Pence;
  /** Both of these, and also what the opening balance holds already; below zero in the user's favour. */
  owed: Pence;
}

/** Of each card as it stands at the end of a month. Rows without a card are together, as if of a debit card. */
export function moneyOnCards(book: LedgerBook, lastMonth = Number.POSITIVE_INFINITY): ReadonlyMap<string, CardMoney> {
  const cards = new Map([...owedBefore(book)].map(([card, owed]) => [card, { bought: 0, borrowed: 0, owed }]));
  for (const [month, rows] of book)
    if (month <= lastMonth) for (const [card, { bought, borrowed, owed }] of sumsOfMonth(rows)) add(cards, card, bought, borrowed, owed);
  return cards;
}

const sumsOfMonth = remembered((rows: LedgerMonth): ReadonlyMap<string, CardMoney> => {
  const cards = new Map<string, CardMoney>();
  for (const row of rows.filter(isOnCard)) {
    const debt = newDebtOf(row);
    const counted = row.isInOpening ? 0 : debt;
    const isBorrowed = kindRules[row.ledger].account === 'borrowed';
    add(cards, row.card ?? '', isBorrowed ? 0 : counted, isBorrowed ? counted : 0, debt);
  }
  return cards;
});

function add(cards: Map<string, CardMoney>, card: string, bought: Pence, borrowed: Pence, owed: Pence): void {
  const sum = cards.get(card);
  if (!sum) return void cards.set(card, { bought, borrowed, owed });
  sum.bought += bought;
  sum.borrowed += borrowed;
  sum.owed += owed;
}

const isOnCard = ({ ledger }: LedgerEntry): boolean => !['cash', 'reserve'].includes(kindRules[ledger].account);

const hasOldBill = remembered((rows: LedgerMonth) => rows.some(isOldBill));

const owedBefore = remembered((book: LedgerBook): ReadonlyMap<string, Pence> => {
  const lastWithBill = Math.max(...[...book].filter(([, rows]) => hasOldBill(rows)).map(([month]) => month));
  // What a bill paid may be booked in the next month.
  const old = [...book].filter(([month]) => month <= lastWithBill + 1).flatMap(([, rows]) => rows.filter(isOnCard));
  return new Map([...groupBy(old, ({ card = '' }) => card)].map(([card, rows]) => [card, owedBeforeRows(rows)]));
});

/** What is owed on all credit cards together; one in the user's favour owes nothing. */
export function debtOnCards(book: LedgerBook, cards: CardLists, lastMonth?: number): Pence {
  const money = moneyOnCards(book, lastMonth);
  return cards.CREDIT.reduce((sum, card) => sum + Math.max(0, money.get(card)?.owed ?? 0), 0);
}

/** Every credit card's balance over all time, in the order of the user's list. */
export function cardBalances(book: LedgerBook, cards: CardLists): CardBalance[] {
  const money = moneyOnCards(book);
  return cards.CREDIT.map((name) => {
    const pence = money.get(name)?.owed ?? 0;
    return { name, amount: fromPence(Math.max(0, pence)), rawAmount: fromPence(pence) };
  });
}
