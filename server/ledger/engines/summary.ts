import type { CardLists } from '#domain/config';
import { lastDayOfPreviousMonth, monthIndexOfDay, type Day } from '#domain/dates';
import { isBaselineIncome, isInterest } from '#domain/ledger/entry';
import { cashOf, debtOf, kindRules } from '#domain/ledger/kinds';
import { monthIndexOf } from '#domain/ledger/scope';
import { fromPence, type Pence } from '#domain/money';
import type { FinancialSummary } from '#domain/summary';
import { remembered } from '#domain/remembered';
import type { PortfolioWorth } from '#server/brokerage/portfolio';
import type { Loan } from '#server/planning/loans/agreement';
import { loanSchedule, outstandingOn, type LoanPaymentRecord } from '#server/planning/loans/schedule';
import { type LedgerBook, type LedgerMonth } from '../book';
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

/**
 * Cash that moved and card debt that is left by the end of a month. A card that is no credit card any more
 * owes nothing: what it bought was paid for, and it does not matter in how many repayments.
 * Before the month of the opening balance nobody knows what there was, whatever older payments are entered.
 */
export function ledgerStanding(
  { book, cards }: Pick<Wealth, 'book' | 'cards'>,
  lastMonth: number,
): { cash: Pence; cardDebt: Pence; isKnown: boolean } {
  const debts = new Map(cards.CREDIT.map((card) => [card, 0]));
  let cash = 0;
  let isEmpty = true;
  let opensLater = false;
  for (const rows of book.values()) {
    for (const moved of movedByPurchaseMonth(rows)) {
      if (moved.month > lastMonth) {
        opensLater ||= moved.hasOpening;
        continue;
      }
      isEmpty = false;
      cash += moved.cash;
      for (const [card, { purchase, borrowed }] of moved.cards) {
        const debt = debts.get(card);
        if (debt === undefined) cash -= purchase;
        else {
          cash += borrowed;
          debts.set(card, debt + purchase + borrowed);
        }
      }
    }
  }
  return { cash, cardDebt: [...debts.values()].reduce((sum, debt) => sum + Math.max(0, debt), 0), isKnown: !isEmpty && !opensLater };
}

interface Moved {
  month: number;
  /** Loan payments: what moves cash whatever the user's cards are. */
  cash: Pence;
  hasOpening: boolean;
  /** What was bought with each card less what came back onto it, and its cash advances less repayments. */
  cards: Map<string, { purchase: Pence; borrowed: Pence }>;
}

/** A purchase counts whole when it is made, so an instalment belongs to an earlier month than its own. */
const movedByPurchaseMonth = remembered((rows: LedgerMonth): Moved[] => {
  const months = new Map<number, Moved>();
  for (const row of rows) {
    const month = monthIndexOf(row.dpa?.start ?? row.date);
    let moved = months.get(month);
    if (!moved) months.set(month, (moved = { month, cash: 0, hasOpening: false, cards: new Map() }));
    moved.hasOpening ||= isBaselineIncome(row);
    const { account } = kindRules[row.ledger];
    if (account === 'cash') moved.cash += cashOf(row);
    else if (account !== 'reserve') {
      const card = moved.cards.get(row.card ?? '') ?? { purchase: 0, borrowed: 0 };
      card[account === 'borrowed' ? 'borrowed' : 'purchase'] += debtOf(row);
      moved.cards.set(row.card ?? '', card);
    }
  }
  return [...months.values()];
});

function loansOwed({ loans, today }: Wealth, day: Day): Pence {
  return total(loans.map(({ loan, payments }) => ({ pence: outstandingOn(loan, payments, loanSchedule(loan, payments, today), day) })));
}

function changeInPercent(before: Pence | null, now: Pence): number | null {
  return before ? Math.round(((now - before) / Math.abs(before)) * 10_000) / 100 : null;
}

function total(amounts: readonly { pence: Pence }[]): Pence {
  return amounts.reduce((sum, { pence }) => sum + pence, 0);
}
