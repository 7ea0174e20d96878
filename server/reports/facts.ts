import type { CardLists, SpendingBuckets } from '#domain/config';
import { dayOf, monthIndexOfDay } from '#domain/dates';
import { isBaselineIncome, isInterest, type LedgerEntry } from '#domain/ledger/entry';
import { debtOf, kindRules } from '#domain/ledger/kinds';
import { sumOf, toPence, type Pence } from '#domain/money';
import type { BudgetStat } from '#domain/budgets';
import type { LedgerBook } from '#server/ledger/book';
import type { ReserveMovement } from '#server/ledger/engines/reserve';
import { budgetInsights } from '#server/planning/budgetEngine/insights';
import type { BudgetData } from '#server/planning/budgetEngine/scope';

/** Everything that a report is made from, as it stands now. */
export interface ReportData {
  budgets: BudgetData;
  cards: CardLists;
  buckets: SpendingBuckets;
  /** Newest first. */
  reserve: readonly ReserveMovement[];
  currency: string;
}

type Sums = ReadonlyMap<string, Pence>;

export interface MonthFacts {
  rows: readonly LedgerEntry[];
  /** By category, the greatest first. Neither opening balance nor credit movements are income or spending. */
  income: Sums;
  spending: Sums;
  moneyIn: Pence;
  moneyOut: Pence;
  /** Parts of the spending. */
  onCreditCards: Pence;
  loanPayments: Pence;
  buckets: Record<keyof SpendingBuckets, Pence>;
  repaid: Pence;
  /** What the credit cards are owed more than before. */
  cardDebt: Pence;
  /** What went into the reserve; less than nothing when it came out. */
  reserved: Pence;
  budgets: { stats: readonly BudgetStat[]; set: Pence; spent: Pence };
}

/** Year × 12 + month − 1, newest first: those that are over and have more than an opening balance. */
export function completedMonths({ budgets: { book, today } }: Pick<ReportData, 'budgets'>): number[] {
  const running = monthIndexOfDay(today);
  return [...book.keys()].filter((month) => month < running && hasPayments(book, month)).sort((one, other) => other - one);
}

/** What somebody new enters of such months is history: they ask for its report when they want it. */
export function isBeforeSignUp(month: number, createdAt: string): boolean {
  return month < monthIndexOfDay(dayOf(new Date(createdAt)));
}

function hasPayments(book: LedgerBook, month: number): boolean {
  return book.get(month)!.some((row) => !isBaselineIncome(row));
}

/** What the ledger's own headings say of a month, and what lies behind that. */
export function monthFacts(data: ReportData, month: number): MonthFacts {
  const rows = (data.budgets.book.get(month) ?? []).filter((row) => !isBaselineIncome(row));
  const creditCards = new Set(data.cards.CREDIT);
  const isOwed = ({ card }: LedgerEntry) => creditCards.has(card ?? '');
  const ofSide = (side: 'income' | 'spending') => rows.filter(({ ledger }) => kindRules[ledger].side === side);
  const [incoming, outgoing] = [ofSide('income'), ofSide('spending')];
  const purchases = outgoing.filter(({ ledger }) => kindRules[ledger].account === 'purchase');
  const movements = rows.filter(({ ledger }) => kindRules[ledger].account === 'borrowed');
  const fixedCategories = new Set(data.buckets.fixed);
  const flexibleCategories = new Set(data.buckets.flexible);
  const loanPayments = total(outgoing) - total(purchases);
  const fixed = total(purchases.filter(({ category }) => fixedCategories.has(category))) + loanPayments;
  const flexible = total(purchases.filter(({ category }) => flexibleCategories.has(category)));
  return {
    rows,
    income: sumsOf(incoming, ({ category }) => category),
    spending: sumsOf(outgoing, categoryOf),
    moneyIn: total(incoming),
    moneyOut: total(outgoing),
    onCreditCards: total(purchases.filter(isOwed)),
    loanPayments,
    buckets: { fixed, flexible, irregular: total(outgoing) - fixed - flexible },
    repaid: total(movements.filter((row) => isOwed(row) && kindRules[row.ledger].sign(row) < 0)),
    cardDebt: sumOf(rows.filter(isOwed).map(newDebtOf)),
    reserved: sumOf(
      data.reserve.filter((movement) => monthIndexOfDay(movement.day) === month && !isInterest(movement)).map(({ pence }) => pence),
    ),
    budgets: budgetFacts(data, month),
  };
}

/** A card is owed a purchase whole from its first day, however many months it is spread over. */
function newDebtOf(row: LedgerEntry): Pence {
  if (!row.dpa) return debtOf(row);
  return row.dpa.specific === 1 ? toPence(row.dpa.total) : 0;
}

/** A loan payment has no category of its own. */
function categoryOf({ ledger, category }: LedgerEntry): string {
  return ledger === 'LoanRepay' ? 'Loan payments' : category || 'Uncategorised';
}

function budgetFacts({ budgets, currency }: ReportData, month: number): MonthFacts['budgets'] {
  const query = { months: [(month % 12) + 1], years: [Math.floor(month / 12)], currency };
  const { budgetStats, totalBudget, budgetSpentTotal } = budgetInsights(budgets, query);
  const onPreview = budgetStats.filter((budget) => budget.onPreview);
  return { stats: onPreview.length > 0 ? onPreview : budgetStats, set: toPence(totalBudget), spent: toPence(budgetSpentTotal) };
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
