import type { CardLists, SpendingBuckets } from '#domain/config';
import { addDays, dayOf, monthIndexOfDay, parseDay, yearOfMonth, type Day } from '#domain/dates';
import { isInterest, isPayment, type LedgerEntry } from '#domain/ledger/entry';
import { kindRules, newDebtOf } from '#domain/ledger/kinds';
import { sumOf, toPence, type Pence } from '#domain/money';
import { budgetsOf, isPlanYear, type BudgetStat } from '#domain/budgets';
import { firstDay, firstWholeMonth, wasKept, type LedgerBook } from '#server/ledger/book';
import type { ReserveMovement } from '#server/ledger/engines/reserve';
import { debtOnCards } from '#server/ledger/engines/cards';
import { budgetInsights } from '#server/planning/budgetEngine/insights';
import type { BudgetData } from '#server/planning/budgetEngine/scope';
import type { FundMovement } from '#server/planning/sinkingFunds';

/** Everything that a report is made from, as it stands now. */
export interface ReportData {
  budgets: BudgetData;
  cards: CardLists;
  buckets: SpendingBuckets;
  /** Newest first. */
  reserve: readonly ReserveMovement[];
  funds: readonly FundMovement[];
  /** How many payments of a month the user has yet to decide on, in the bank review or as missed days. */
  waiting: ReadonlyMap<number, number>;
  currency: string;
}

interface BudgetFacts {
  stats: readonly BudgetStat[];
  set: Pence;
  spent: Pence;
  /** There are none in any year. */
  areNew: boolean;
}

type Sums = ReadonlyMap<string, Pence>;

export interface MonthFacts {
  /** The ledger's first day, if it lies in this month: of what came before that it knows a part at most. */
  beginsOn: Day | null;
  /** Its last day, if the month may have gone on after that: the next file may bring the salary. */
  endsOn: Day | null;
  /** How many payments aren't in the ledger yet, as they wait for the user's word. */
  waiting: number;
  rows: readonly LedgerEntry[];
  /** By category, the greatest first. Neither opening balance nor credit movements are income or spending. */
  income: Sums;
  spending: Sums;
  moneyIn: Pence;
  moneyOut: Pence;
  /** The part of the spending that sinking funds paid: put aside before, it is no burden of this month. */
  funded: Pence;
  /** The rest of it, and what is left of the money in after that. */
  ownSpending: Pence;
  left: Pence;
  /** What nobody planned of that rest: flexible and irregular. */
  open: Pence;
  /** Parts of the spending. */
  onCreditCards: Pence;
  loanPayments: Pence;
  buckets: Record<keyof SpendingBuckets, Pence>;
  /** What changed the balances of the credit cards. A purchase counts whole when it was made, however many months it is spread over. */
  cards: { bought: Pence; advanced: Pence; returned: Pence; repaid: Pence };
  /** Whether one of the cards has bills, and no purchases: a bank's file has them so, and then nobody knows what is owed. */
  hasBillsAlone: boolean;
  /** What the credit cards are owed more than before. */
  cardDebt: Pence;
  /** And all that is owed on them at the end of the month. */
  cardsOwed: Pence;
  /** What has been repaid since needs no advice. */
  cardsOwedNow: Pence;
  /** Whether it grew, and by more than bills that are still to come: what is paid whole is gone within two months. */
  leansOnCards: boolean;
  /** What went into the reserve and the sinking funds; less than nothing when it came out. */
  reserved: Pence;
  budgets: BudgetFacts;
}

/** Year × 12 + month − 1, newest first: those that are over and have more than an opening balance. */
export function completedMonths({ budgets: { book, today } }: Pick<ReportData, 'budgets'>): number[] {
  const running = monthIndexOfDay(today);
  const first = monthIndexOfDay(firstDay(book));
  return [...book.keys()]
    .filter((month) => month >= first && month < running && wasKept(book, month) && hasPayments(book, month))
    .sort((one, other) => other - one);
}

/** What somebody new enters of such months is history: they ask for its report when they want it. */
export function isBeforeSignUp(month: number, createdAt: string): boolean {
  return month < monthIndexOfDay(dayOf(new Date(createdAt)));
}

/** Whether the ledger knows the month whole: one of which it knows the last few days, or nothing, would look like a cheap one. */
export function isComparable({ budgets: { book } }: Pick<ReportData, 'budgets'>, month: number): boolean {
  return month >= firstWholeMonth(book) && wasKept(book, month);
}

function endOf(book: LedgerBook, month: number): Day | null {
  const last = Math.max(...(book.get(month) ?? []).map(({ date, dpa }) => ((dpa?.specific ?? 1) > 1 ? 0 : parseDay(date)!)));
  return wasKept(book, month + 1) || monthIndexOfDay(addDays(last, 1)) > month ? null : last;
}

function hasPayments(book: LedgerBook, month: number): boolean {
  return book.get(month)!.some(isPayment);
}

/** What the ledger's own headings say of a month, and what lies behind that. */
export function monthFacts(data: ReportData, month: number): MonthFacts {
  const book = data.budgets.book;
  const rowsOf = (each: number) => (book.get(each) ?? []).filter(isPayment);
  const rows = rowsOf(month);
  const creditCards = new Set(data.cards.CREDIT);
  const isOwed = ({ card }: LedgerEntry) => creditCards.has(card ?? '');
  const ofSide = (side: 'income' | 'spending') => rows.filter(({ ledger }) => kindRules[ledger].side === side);
  const [incoming, outgoing] = [ofSide('income'), ofSide('spending')];
  const purchases = outgoing.filter(({ ledger }) => kindRules[ledger].account === 'purchase');
  const fixedCategories = new Set(data.buckets.fixed);
  const flexibleCategories = new Set(data.buckets.flexible);
  const loanPayments = total(outgoing) - total(purchases);
  const fixed = total(purchases.filter(({ category }) => fixedCategories.has(category))) + loanPayments;
  const flexible = total(purchases.filter(({ category }) => flexibleCategories.has(category)));
  const funded = total(outgoing.filter(({ sinkingFund }) => sinkingFund));
  const isOpen = ({ category, sinkingFund }: LedgerEntry) => !sinkingFund && !fixedCategories.has(category);
  const [moneyIn, moneyOut] = [total(incoming), total(outgoing)];
  const [cards, cardsBefore] = [rows, rowsOf(month - 1)].map((each) => cardMovements(each.filter(isOwed)));
  // A bill is for what was bought up to two months before.
  const lately = [month - 2, month - 1, month].flatMap(rowsOf).filter((row) => newDebtOf(row) > 0);
  const hasBillsAlone = rows.some((row) => row.ledger === 'CreditRepay' && isOwed(row) && !lately.some(({ card }) => card === row.card));
  const cardDebt = cards.bought + cards.advanced - cards.returned - cards.repaid;
  const cardsOwed = debtOnCards(book, data.cards, month);
  const latelyOwed = cards.bought + cards.advanced + cardsBefore.bought + cardsBefore.advanced;
  return {
    beginsOn: month < firstWholeMonth(book) ? firstDay(book) : null,
    endsOn: endOf(book, month),
    waiting: data.waiting.get(month) ?? 0,
    rows,
    income: sumsOf(incoming, categoryOf),
    spending: sumsOf(outgoing, categoryOf),
    moneyIn,
    moneyOut,
    funded,
    ownSpending: moneyOut - funded,
    left: moneyIn - (moneyOut - funded),
    open: total(purchases.filter(isOpen)),
    onCreditCards: total(purchases.filter(isOwed)),
    loanPayments,
    buckets: { fixed, flexible, irregular: moneyOut - fixed - flexible },
    cards,
    hasBillsAlone,
    cardDebt,
    cardsOwed,
    cardsOwedNow: debtOnCards(book, data.cards),
    leansOnCards: cardDebt > 0 && cardsOwed > latelyOwed,
    reserved: sumOf(
      [...data.reserve.filter((movement) => !movement.isOpening && !isInterest(movement)), ...data.funds]
        .filter(({ day }) => monthIndexOfDay(day) === month)
        .map(({ pence }) => pence),
    ),
    budgets: budgetFacts(data, month),
  };
}

export function hasCardMovements({ cards, onCreditCards }: MonthFacts): boolean {
  return onCreditCards > 0 || Object.values(cards).some((pence) => pence > 0);
}

function cardMovements(rows: readonly LedgerEntry[]): MonthFacts['cards'] {
  const cards = { bought: 0, advanced: 0, returned: 0, repaid: 0 };
  for (const row of rows) {
    const debt = newDebtOf(row);
    const { side } = kindRules[row.ledger];
    if (side === 'spending') cards.bought += debt;
    else if (side === 'income') cards.returned -= debt;
    else if (debt > 0) cards.advanced += debt;
    else cards.repaid -= debt;
  }
  return cards;
}

/** A loan payment has no category of its own. */
function categoryOf({ ledger, category }: LedgerEntry): string {
  return ledger === 'LoanRepay' ? 'Loan payments' : category || 'Uncategorised';
}

/** All budgets of the year: what stands on the preview is a matter of the main screen. */
function budgetFacts({ budgets, currency }: ReportData, month: number): BudgetFacts {
  const year = yearOfMonth(month);
  const all = Object.entries(budgetsOf(budgets.plan, year)).map(([name, budget]) => [name, { ...budget, onPreview: true }]);
  const query = { months: [(month % 12) + 1], years: [year], currency };
  const { budgetStats, totalBudget, budgetSpentTotal } = budgetInsights({ ...budgets, plan: { [year]: Object.fromEntries(all) } }, query);
  const areNew = !Object.keys(budgets.plan).some((key) => isPlanYear(key) && Object.keys(budgetsOf(budgets.plan, Number(key))).length > 0);
  return { stats: budgetStats, set: toPence(totalBudget), spent: toPence(budgetSpentTotal), areNew };
}

/** The budgets that went over plan, the worst first. */
export function overspent({ budgets: { stats } }: MonthFacts): { name: string; total: Pence; excess: Pence }[] {
  return stats
    .map(({ name, total, spent }) => ({ name, total: toPence(total), excess: toPence(spent) - toPence(total) }))
    .filter(({ excess }) => excess > 0)
    .sort((one, other) => other.excess - one.excess);
}

function total(rows: readonly LedgerEntry[]): Pence {
  return sumOf(rows.map(({ amount }) => toPence(amount)));
}

function sumsOf(rows: readonly LedgerEntry[], nameOf: (row: LedgerEntry) => string): Sums {
  const sums = new Map<string, Pence>();
  for (const row of rows) sums.set(nameOf(row), (sums.get(nameOf(row)) ?? 0) + toPence(row.amount));
  return new Map([...sums].sort(([, one], [, other]) => other - one));
}
