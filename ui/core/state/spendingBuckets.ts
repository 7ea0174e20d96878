/*
 * Merges the income categories of three sources into one list without repeats, and passes on the
 * bucket helpers of the config domain.
 */
import { FinancialState } from './financialState';
import { UserState } from './userState';

export { bucketCategories, normaliseSpendingBuckets, orderSpendingCategories } from '#domain/config';

const protectedCategory = 'baseline';
const byBaseLetters = new Intl.Collator(undefined, { sensitivity: 'base' });

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The user's income categories: those of the settings, of the ledger's filters and of the ledger itself. */
export function incomeCategories({ includeProtected = false } = {}): string[] {
  const rows = FinancialState.TRANSACTION.LIST.filter((row) => row.ledger === 'Income');
  // Only names from ledger rows are sorted; the other two sources keep their own order.
  const used = [...new Set(rows.map((row) => String(row.category ?? '').trim()))].filter(Boolean).sort(byBaseLetters.compare);
  const names = [...listOf(UserState.CATEGORIES.INCOME), ...listOf(FinancialState.TRANSACTION.FILTER_OPTIONS.Income?.categories), ...used];

  const firstForms = new Map<string, string>();
  for (const name of names.map((name) => String(name ?? '').trim())) {
    const key = name.toLowerCase();
    // The lower-case key decides what is a repeat, and the Map keeps insertion order: Bonus
    // followed by bonus leaves Bonus in its first place.
    if (name && !firstForms.has(key) && (includeProtected || key !== protectedCategory)) firstForms.set(key, name);
  }
  return [...firstForms.values()];
}
