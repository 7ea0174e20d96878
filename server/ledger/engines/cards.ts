import type { CardLists } from '#domain/config';
import { groupBy } from '#domain/groupBy';
import { isOldBill, owedBeforeRows } from '#domain/ledger/cardDebt';
import { isAmountOwed, type LedgerEntry } from '#domain/ledger/entry';
import { kindRules, newDebtOf } from '#domain/ledger/kinds';
import type { CardBalance } from '#domain/ledger/replies';
import { fromPence, sumOf, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { monthsOf, type LedgerBook, type LedgerMonth } from '../book';

/** What a card owes is the sum of these: each of its rows counts in one of them. */
interface CardMoney {
  /** What was bought since the opening balance was counted, less what came back. */
  bought: Pence;
  /** Cash advances since then, less bills. */
  borrowed: Pence;
  /** What came before: on a credit card that was owed by then. */
  atOpening: Pence;
}

const NO_MONEY: CardMoney = { bought: 0, borrowed: 0, atOpening: 0 };

/** Of each card as it stands at the end of a month. Rows without a card are together, as if of a debit card. */
export function moneyOnCards(book: LedgerBook, lastMonth = Number.POSITIVE_INFINITY): ReadonlyMap<string, CardMoney> {
  const cards = new Map<string, CardMoney>();
  for (const [card, pence] of owedBefore(book)) moneyOf(cards, card).atOpening = pence;
  for (const [, rows] of [...book].filter(([month]) => month <= lastMonth)) addMonth(cards, rows);
  return cards;
}

function addMonth(cards: Map<string, CardMoney>, rows: LedgerMonth): void {
  for (const [card, { bought, borrowed, atOpening }] of sumsOfMonth(rows)) {
    const money = moneyOf(cards, card);
    money.bought += bought;
    money.borrowed += borrowed;
    money.atOpening += atOpening;
  }
}

const sumsOfMonth = remembered((rows: LedgerMonth): ReadonlyMap<string, CardMoney> => {
  const cards = new Map<string, CardMoney>();
  for (const row of rows.filter(isOnCard)) moneyOf(cards, row.card ?? '')[partOf(row)] += newDebtOf(row);
  return cards;
});

function moneyOf(cards: Map<string, CardMoney>, card: string): CardMoney {
  const money = cards.get(card) ?? { ...NO_MONEY };
  cards.set(card, money);
  return money;
}

function partOf({ inOpening, ledger }: LedgerEntry): keyof CardMoney {
  if (inOpening === 'holds') return 'atOpening';
  return kindRules[ledger].account === 'borrowed' ? 'borrowed' : 'bought';
}

/** Below zero in the user's favour. */
function owedOf(cards: ReadonlyMap<string, CardMoney>, card: string): Pence {
  const { bought, borrowed, atOpening } = cards.get(card) ?? NO_MONEY;
  return bought + borrowed + atOpening;
}

const isOnCard = ({ ledger }: LedgerEntry): boolean => !['cash', 'reserve'].includes(kindRules[ledger].account);

/** Of the cards that have a row "Owed on this day" in the month: what they owed at its beginning. */
const toldInMonth = remembered((rows: LedgerMonth): ReadonlyMap<string, Pence> => {
  const cards = new Set(rows.filter(isAmountOwed).map(({ card = '' }) => card));
  return new Map([...cards].map((card) => [card, owedBeforeRows(rows.filter((row) => isOnCard(row) && row.card === card))]));
});

const hasOldBill = remembered((rows: LedgerMonth) => rows.some(isOldBill));

/** What each card owed before the first of its rows, where these tell. */
const owedBefore = remembered((book: LedgerBook): ReadonlyMap<string, Pence> => {
  const lastWithBill = Math.max(...[...book].filter(([, rows]) => hasOldBill(rows)).map(([month]) => month));
  // What a bill paid may be booked in the next month.
  const old = [...book].filter(([month]) => month <= lastWithBill + 1).flatMap(([, rows]) => rows.filter(isOnCard));
  const before = new Map([...groupBy(old, ({ card = '' }) => card)].map(([card, rows]) => [card, owedBeforeRows(rows)]));
  const sums = new Map<string, CardMoney>();
  for (const month of monthsOf(book).reverse()) {
    const rows = book.get(month)!;
    for (const [card, pence] of toldInMonth(rows)) before.set(card, pence - owedOf(sums, card));
    addMonth(sums, rows);
  }
  return before;
});

/** What is owed on all credit cards together; one in the user's favour owes nothing. */
export function debtOnCards(book: LedgerBook, cards: CardLists, lastMonth?: number): Pence {
  const money = moneyOnCards(book, lastMonth);
  return sumOf(cards.CREDIT.map((card) => Math.max(0, owedOf(money, card))));
}

/** Every credit card's balance over all time, in the order of the user's list. */
export function cardBalances(book: LedgerBook, cards: CardLists): CardBalance[] {
  const money = moneyOnCards(book);
  return cards.CREDIT.map((name) => {
    const pence = owedOf(money, name);
    return { name, amount: fromPence(Math.max(0, pence)), rawAmount: fromPence(pence) };
  });
}
