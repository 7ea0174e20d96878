import type { CardLists } from '#domain/config';
import { lastDayOfPreviousMonth, monthIndexOfDay, type Day } from '#domain/dates';
import { addCardMoney, moneyOnCards, owedOn, type CardMoney } from '#domain/ledger/cardMoney';
import { isBaselineIncome, isInterest } from '#domain/ledger/entry';
import { cashOf, kindRules } from '#domain/ledger/kinds';
import { fromPence, sumOf, type Pence } from '#domain/money';
import type { FinancialSummary } from '#domain/summary';
import { remembered } from '#domain/remembered';
import type { PortfolioWorth } from '#server/brokerage/portfolio';
import type { Loan } from '#server/planning/loans/agreement';
import { loanSchedule, outstandingOn, type LoanPaymentRecord } from '#server/planning/loans/schedule';
import type { LedgerBook, LedgerMonth } from '../book';
import type { ReserveMovement } from './reserve';

/** Everything the user owns and owes. */
export interface Wealth {
  book: LedgerBook;
  cards: CardLists;
  reserve: readonly ReserveMovement[];
  /** Held in all sinking funds together. */
  fundsHeld: Pence;
  loans: readonly { loan: Loan; payments: readonly LoanPaymentRecord[] }[];
  portfolio: PortfolioWorth;
  /** What the portfolio had gained by the end of last month; null when nobody noted it. */
  lastMonthsGain: Pence | null;
  today: Day;
}

/** Disposable money, assets, liabilities and net worth: each row of the ledger moves them by exactly its amount. */
export function financialSummary(wealth: Wealth): FinancialSummary {
  const { reserve, fundsHeld, portfolio, today } = wealth;
  const { cash, cardDebt } = ledgerStanding(wealth, Number.POSITIVE_INFINITY);
  const main = cash - total(reserve.filter((movement) => !isInterest(movement))) - portfolio.applied;
  const assets = main + total(reserve) + portfolio.value;
  const liabilities = cardDebt + loansOwed(wealth, today);
  const hidesAssets = portfolio.confirmationRequired;
  return {
    disposable: fromPence(main - fundsHeld),
    mainConfirmationRequired: hidesAssets,
    netWorth: hidesAssets ? null : fromPence(assets - liabilities),
    netWorthDelta: hidesAssets ? null : changeInPercent(lastMonthsNetWorth(wealth), assets - liabilities),
    breakdown: { assets: hidesAssets ? null : fromPence(assets), liabilities: fromPence(liabilities) },
  };
}

/**
 * Worked out from the ledger as it is known today, not remembered: a payment
 * entered late belongs to its own month. Money moved into the reserve or to a
 * brokerage stays the user's, so only interest and gains count there.
 */
function lastMonthsNetWorth(wealth: Wealth): Pence | null {
  const lastDay = lastDayOfPreviousMonth(wealth.today);
  const { cash, cardDebt, isKnown } = ledgerStanding(wealth, monthIndexOfDay(lastDay));
  if (!isKnown) return null;
  const interest = total(wealth.reserve.filter((movement) => isInterest(movement) && movement.day <= lastDay));
  const gain = wealth.lastMonthsGain ?? wealth.portfolio.value - wealth.portfolio.applied;
  return cash + interest + gain - cardDebt - loansOwed(wealth, lastDay);
}

interface Standing {
  cash: Pence;
  /** Of each credit card; below zero in the user's favour. */
  debts: ReadonlyMap<string, Pence>;
  cardDebt: Pence;
  isKnown: boolean;
}

/**
 * Cash that moved and card debt that is left by the end of a month. A card that is no credit card any more
 * owes nothing: what it bought was paid for, and it does not matter in how many repayments.
 * Before the month of the opening balance nobody knows what there was, whatever older payments are entered.
 */
export function ledgerStanding({ book, cards }: Pick<Wealth, 'book' | 'cards'>, lastMonth: number): Standing {
  const months = [...book.keys()].sort((one, other) => one - other);
  const known = months.filter((month) => month <= lastMonth).map((month) => movedIn(book.get(month)!));
  let cash = sumOf(known.map((moved) => moved.cash));
  const onCards = new Map<string, CardMoney>();
  for (const moved of known) for (const [card, money] of moved.cards) addCardMoney(onCards, card, money);

  const debts = new Map<string, Pence>();
  for (const [card, money] of onCards) {
    const owed = owedOn(money);
    if (cards.CREDIT.includes(card)) {
      cash += money.borrowed;
      debts.set(card, owed);
    } else cash -= money.wasRepaid ? owed - money.borrowed : money.purchase;
  }
  const cardDebt = sumOf([...debts.values()].map((debt) => Math.max(0, debt)));
  const opensLater = months.some((month) => month > lastMonth && movedIn(book.get(month)!).hasOpening);
  return { cash, debts, cardDebt, isKnown: known.length > 0 && !opensLater };
}

interface Moved {
  /** Loan payments: what moves cash whatever the user's cards are. */
  cash: Pence;
  hasOpening: boolean;
  cards: Map<string, CardMoney>;
}

const movedIn = remembered((rows: LedgerMonth): Moved => ({
  cash: sumOf(rows.filter(({ ledger, isInOpening }) => kindRules[ledger].account === 'cash' && !isInOpening).map(cashOf)),
  hasOpening: rows.some(isBaselineIncome),
  cards: moneyOnCards(rows),
}));

function loansOwed({ loans, today }: Wealth, day: Day): Pence {
  return total(loans.map(({ loan, payments }) => ({ pence: outstandingOn(loan, payments, loanSchedule(loan, payments, today), day) })));
}

function changeInPercent(before: Pence | null, now: Pence): number | null {
  return before ? Math.round(((now - before) / Math.abs(before)) * 10_000) / 100 : null;
}

function total(amounts: readonly { pence: Pence }[]): Pence {
  return amounts.reduce((sum, { pence }) => sum + pence, 0);
}
