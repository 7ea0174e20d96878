import { dateOf, parseDay, yearOfMonth } from '#domain/dates';
import { filterMatcher, NO_SINKING_FUND } from '#domain/ledger/filters';
import { sumOf, toPence, type Pence } from '#domain/money';
import { remembered } from '#domain/remembered';
import { type LedgerBook, type LedgerMonth } from '#server/ledger/book';
import type { Allowance } from './scope';

interface CategorySpend {
  /** By date; the first place stays empty. */
  days: Pence[];
  count: number;
}

/** The rows that "View Transactions" shows of a budget's categories: what a fund paid was set aside before. */
export const counts = filterMatcher(
  { filterMode: 'all', filterGroups: { spending: ['allSpending'], sinkingFunds: [NO_SINKING_FUND] } },
  { CREDIT: [], DEBIT: [] },
);

const spendByCategory = remembered((rows: LedgerMonth): ReadonlyMap<string, CategorySpend> => {
  const spend = new Map<string, CategorySpend>();
  for (const row of rows) {
    if (!counts(row)) continue;
    let category = spend.get(row.category);
    if (!category) spend.set(row.category, (category = { days: Array.from({ length: 32 }, () => 0), count: 0 }));
    category.days[dateOf(parseDay(row.date)!)] += toPence(row.amount);
    category.count++;
  }
  return spend;
});

/** What the categories cost on each date of a month; the first place stays empty. */
export function dailySpend(book: LedgerBook, month: number, categories: readonly string[]): Pence[] {
  const days = Array.from({ length: 32 }, () => 0);
  for (const spend of spendOf(book, month, categories)) for (let date = 1; date < days.length; date++) days[date] += spend.days[date];
  return days;
}

/** All up to each place. */
export function cumulate(amounts: readonly number[]): number[] {
  let total = 0;
  return amounts.map((amount) => (total += amount));
}

export function countSpending(book: LedgerBook, month: number, categories: readonly string[]): number {
  return spendOf(book, month, categories).reduce((count, spend) => count + spend.count, 0);
}

function spendOf(book: LedgerBook, month: number, categories: readonly string[]): CategorySpend[] {
  const rows = book.get(month);
  if (!rows) return [];
  const spend = spendByCategory(rows);
  return categories.map((category) => spend.get(category)).filter((known) => known !== undefined);
}

/** What an allowance allows in these months, and what was spent of it. */
export function figuresOfMonths(book: LedgerBook, allowance: Allowance, months: readonly number[]): { limit: Pence; spent: Pence } {
  const allowed = months.flatMap((month) => {
    const terms = allowance.get(yearOfMonth(month));
    return terms ? [{ limit: terms.monthly, spent: sumOf(dailySpend(book, month, terms.categories)) }] : [];
  });
  return { limit: sumOf(allowed.map(({ limit }) => limit)), spent: sumOf(allowed.map(({ spent }) => spent)) };
}
