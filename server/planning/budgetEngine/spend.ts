import { dateOf, parseDay } from '#domain/dates';
import { filterMatcher, NO_SINKING_FUND } from '#domain/ledger/filters';
import { toPence, type Pence } from '#domain/money';
import { remembered, type LedgerBook, type LedgerMonth } from '#server/ledger/book';

interface CategorySpend {
  /** By date; the first place stays empty. */
  days: Pence[];
  count: number;
}

/** The rows that "View Transactions" shows of a budget's categories: what a fund paid was set aside before. */
const counts = filterMatcher(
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

export function countSpending(book: LedgerBook, month: number, categories: readonly string[]): number {
  return spendOf(book, month, categories).reduce((count, spend) => count + spend.count, 0);
}

function spendOf(book: LedgerBook, month: number, categories: readonly string[]): CategorySpend[] {
  const rows = book.get(month);
  if (!rows) return [];
  const spend = spendByCategory(rows);
  return categories.map((category) => spend.get(category)).filter((known) => known !== undefined);
}
