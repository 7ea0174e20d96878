import type { CardLists } from '#domain/config';
import { lastDayOfPreviousMonth, monthIndexOfDay, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { isBaselineIncome, isInterest, type LedgerEntry } from '#domain/ledger/entry';
import { movesCash, newCashOf } from '#domain/ledger/kinds';
import { fromPence, sumOf, type Pence } from '#domain/money';
import type { FinancialSummary } from '#domain/summary';
import { remembered } from '#domain/remembered';
import type { PortfolioWorth } from '#server/brokerage/portfolio';
import type { Loan } from '#server/planning/loans/agreement';
import { loanSchedule, outstandingOn, type LoanPaymentRecord } from '#server/planning/loans/schedule';
import type { LedgerBook, LedgerMonth } from '../book';
import { debtOnCards, owedOn } from './cards';
import type { ReserveMovement } from './reserve';

/** Everything the user owns and owes. */
export interface Wealth {
  book: LedgerBook;
  cards: CardLists;
  /** Credit cards that have left the settings. */
  formerCredit: readonly string[];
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
  const { cash } = ledgerStanding(wealth, Number.POSITIVE_INFINITY);
  const main = cash - total(reserve.filter((movement) => !isInterest(movement))) - portfolio.applied;
  const assets = main + total(reserve) + portfolio.value;
  const liabilities = debtOnCards(wealth.book, wealth.cards) + loansOwed(wealth, today);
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
  const lastMonth = monthIndexOfDay(lastDay);
  const { cash, isKnown } = ledgerStanding(wealth, lastMonth);
  if (!isKnown) return null;
  const interest = total(wealth.reserve.filter((movement) => isInterest(movement) && movement.day <= lastDay));
  const gain = wealth.lastMonthsGain ?? wealth.portfolio.value - wealth.portfolio.applied;
  return cash + interest + gain - debtOnCards(wealth.book, wealth.cards, lastMonth) - loansOwed(wealth, lastDay);
}

/**
 * Cash that moved by the end of a month. A card that is no credit card any more owes nothing: what was owed there was paid for,
 * and it does not matter in how many repayments.
 * Before the month of the opening balance nobody knows what there was, whatever older payments are entered.
 */
function ledgerStanding(
  { book, cards, formerCredit }: Pick<Wealth, 'book' | 'cards' | 'formerCredit'>,
  lastMonth: number,
): { cash: Pence; isKnown: boolean } {
  const known = [...book].filter(([month]) => month <= lastMonth).map(([, rows]) => rows);
  const credit = new Set([...cards.CREDIT, ...formerCredit]);
  const moved = known.flatMap((rows) => [...cashByCard(rows)].map(([card, cash]) => (credit.has(card) ? cash.ifCredit : cash.ifDebit)));
  const cash = sumOf(moved) - sumOf(formerCredit.map((card) => owedOn(book, card, lastMonth)));
  const opensLater = [...book].some(([month, rows]) => month > lastMonth && hasOpening(rows));
  return { cash, isKnown: known.length > 0 && !opensLater };
}

/** What a month's payments moved, by their card: on a credit card purchases are owed instead. */
const cashByCard = remembered((rows: LedgerMonth): ReadonlyMap<string, { ifCredit: Pence; ifDebit: Pence }> => {
  const sumIf = (some: readonly LedgerEntry[], isOnCredit: boolean) =>
    sumOf(some.filter((row) => movesCash(row, isOnCredit)).map(newCashOf));
  const ofCard = groupBy(rows, ({ card = '' }) => card);
  return new Map([...ofCard].map(([card, some]) => [card, { ifCredit: sumIf(some, true), ifDebit: sumIf(some, false) }]));
});

const hasOpening = remembered((rows: LedgerMonth): boolean => rows.some(isBaselineIncome));

function loansOwed({ loans, today }: Wealth, day: Day): Pence {
  return total(loans.map(({ loan, payments }) => ({ pence: outstandingOn(loan, payments, loanSchedule(loan, payments, today), day) })));
}

function changeInPercent(before: Pence | null, now: Pence): number | null {
  return before ? Math.round(((now - before) / Math.abs(before)) * 10_000) / 100 : null;
}

function total(amounts: readonly { pence: Pence }[]): Pence {
  return amounts.reduce((sum, { pence }) => sum + pence, 0);
}
