import { budgetsOf, isPlanYear, type BudgetPlan } from '#domain/budgets';
import { yearOf, yearOfMonth, type Day } from '#domain/dates';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';
import { sumOf, toPence, type Pence } from '#domain/money';
import { firstMonth, monthsOf, type LedgerBook } from '#server/ledger/book';
import type { SubscriptionChoice } from '#server/ledger/engines/subscriptions';

/** Everything that the figures of budgets are worked out from. */
export interface BudgetData {
  book: LedgerBook;
  plan: BudgetPlan;
  today: Day;
  /** Categories that are paid on their own dates, whatever the user does on a day. */
  fixed?: readonly string[];
  /** Categories in which many a month has nothing. */
  irregular?: readonly string[];
  /** What the user decided about subscriptions: nobody expects a cancelled one. */
  subscriptionChoices?: readonly SubscriptionChoice[];
}

/** [0] is all months, [1] all years. */
export interface BudgetQuery {
  months: readonly number[];
  years: readonly number[];
  currency: string;
}

export interface BudgetScope {
  /** Ascending, as are the years. */
  months: number[];
  years: number[];
  isAllYears: boolean;
  /** Months before this one don't count: the ledger doesn't know them. */
  firstMonth: number;
}

/** What may be spent, and on what, in each year in which there is a budget for it. */
export type Allowance = ReadonlyMap<number, Allowed>;

interface Allowed {
  monthly: Pence;
  categories: readonly string[];
}

export interface ScopedBudget {
  name: string;
  onPreview: boolean;
  categories: string[];
  allowance: Allowance;
}

/** All years are those that the ledger knows, up to this one. */
export function scopeOf({ book, plan, today }: BudgetData, query: BudgetQuery): BudgetScope {
  const [thisYear, first] = [yearOf(today), firstMonth(book)];
  const isAllYears = query.years.includes(ALL_YEARS);
  const planned = Object.keys(plan).filter(isPlanYear).map(Number);
  const known = [...monthsOf(book).map(yearOfMonth), ...planned, thisYear].filter((year) => year <= thisYear && year >= yearOfMonth(first));
  const months = query.months.includes(ALL_MONTHS) ? Array.from({ length: 12 }, (_, index) => index + 1) : ascending(query.months);
  const years = ascending(isAllYears ? [...known, thisYear] : query.years);
  // A choice that lies wholly before the ledger is shown as it was planned.
  const isKnown = years.some((year) => months.some((month) => year * 12 + month - 1 >= first));
  return { months, years, isAllYears, firstMonth: isKnown ? first : -Infinity };
}

/** The scope's months in these years, counted from year 0. */
export function monthsOfScope({ months, firstMonth: first }: BudgetScope, years: readonly number[]): number[] {
  return years.flatMap((year) => months.map((month) => year * 12 + month - 1)).filter((month) => month >= first);
}

/** In the order of the latest year, which also says what is on preview. */
export function budgetsIn(plan: BudgetPlan, years: readonly number[]): ScopedBudget[] {
  const byYear = years.map((year) => ({ year, budgets: budgetsOf(plan, year) }));
  const names = [...new Set(byYear.toReversed().flatMap(({ budgets }) => Object.keys(budgets)))];
  return names.map((name) => {
    const standing = byYear.filter(({ budgets }) => Object.hasOwn(budgets, name)).map(({ year, budgets }) => ({ year, ...budgets[name] }));
    // The ledger shows the same categories for all years at once, so they count alike in each.
    const categories = [...new Set(standing.toReversed().flatMap((budget) => budget.categories))];
    const allowance = new Map(standing.map(({ year, amount }) => [year, { monthly: toPence(amount), categories }]));
    return { name, onPreview: standing.at(-1)!.onPreview, categories, allowance };
  });
}

/** Several budgets as one. What two of them cover is spent once, and one for part of another's categories adds no money to it. */
export function together(budgets: readonly ScopedBudget[], years: readonly number[]): Allowance {
  const standing = years.map((year) => [year, budgets.flatMap(({ allowance }) => allowance.get(year) ?? [])] as const);
  const limits = (allowed: readonly Allowed[]) => allowed.filter((each) => !allowed.some((other) => isPartOf(each, other)));
  return new Map(
    standing
      .filter(([, allowed]) => allowed.length > 0)
      .map(([year, allowed]) => [
        year,
        {
          monthly: sumOf(limits(allowed).map(({ monthly }) => monthly)),
          categories: [...new Set(allowed.flatMap(({ categories }) => categories))],
        },
      ]),
  );
}

/** Both its categories and its money lie in the other one. */
function isPartOf({ monthly, categories }: Allowed, whole: Allowed): boolean {
  const isNarrower = categories.length < whole.categories.length && categories.every((each) => whole.categories.includes(each));
  return isNarrower && monthly <= whole.monthly;
}

function ascending(numbers: readonly number[]): number[] {
  return [...new Set(numbers)].sort((first, second) => first - second);
}
