import { groupBy } from '../groupBy';
import type { Pence } from '../money';
import type { LedgerEntry } from './entry';
import { debtOf, kindRules, newDebtOf } from './kinds';
import { monthIndexOf } from './scope';

/** What the rows of a card come to. Where the opening balance holds a row's cash already, only the debt counts it. */
export interface CardMoney {
  /** What was bought less what came back. */
  purchase: Pence;
  /** Cash advances less repayments. */
  borrowed: Pence;
  debt: Pence;
  /** Owed whatever was owed before: an old bill paid no more than that, though the ledger may not have its purchases. */
  least: Pence;
  /** As no debit card ever is. */
  wasRepaid: boolean;
}

/** Below zero in the user's favour. */
export const owedOn = ({ debt, least }: CardMoney): Pence => Math.max(least, debt);

/** `next` is of later days. */
export function addCardMoney(cards: Map<string, CardMoney>, card: string, next: CardMoney): void {
  const sum = cards.get(card);
  if (!sum) return void cards.set(card, { ...next });
  sum.purchase += next.purchase;
  sum.borrowed += next.borrowed;
  sum.debt += next.debt;
  sum.least = Math.max(next.least, sum.least + next.debt);
  sum.wasRepaid ||= next.wasRepaid;
}

/** The rows of one month, by card. */
export function moneyOnCards(rows: readonly LedgerEntry[]): Map<string, CardMoney> {
  const cards = new Map<string, CardMoney>();
  for (const row of rows.toSorted(inTime)) {
    const { account } = kindRules[row.ledger];
    if (account === 'cash' || account === 'reserve') continue;
    const debt = newDebtOf(row);
    const counted = row.isInOpening ? 0 : debt;
    const isBorrowed = account === 'borrowed';
    addCardMoney(cards, row.card ?? '', {
      purchase: isBorrowed ? 0 : counted,
      borrowed: isBorrowed ? counted : 0,
      debt,
      least: row.isInOpening && debt < 0 ? 0 : -Infinity,
      wasRepaid: isBorrowed,
    });
  }
  return cards;
}

/** Of a day first what the opening balance holds, and there what was bought before what was paid. */
function inTime(one: LedgerEntry, other: LedgerEntry): number {
  if (one.date !== other.date) return one.date < other.date ? -1 : 1;
  return Number(other.isInOpening ?? 0) - Number(one.isInOpening ?? 0) || debtOf(other) - debtOf(one);
}

/** What is owed on each card after these rows, in whatever order they stand. */
export function countDebts(rows: readonly LedgerEntry[]): Map<string, Pence> {
  const cards = new Map<string, CardMoney>();
  const months = [...groupBy(rows, ({ date }) => monthIndexOf(date))].sort(([one], [other]) => one - other);
  for (const [, month] of months) for (const [card, money] of moneyOnCards(month)) addCardMoney(cards, card, money);
  return new Map([...cards].map(([card, money]) => [card, owedOn(money)]));
}
