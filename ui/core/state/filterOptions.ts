/*
 * Turns whatever a reply holds into filter lists for each of `LEDGER_KINDS`, so that readers find
 * an array even where a kind or list was absent.
 */
import { LEDGER_KINDS } from '#domain/ledger/entry';
import type { TransactionFilterOptions } from '#domain/ledger/query';

/** What the ledger offers in its filters, by ledger kind. */
type FilterOptions = TransactionFilterOptions;

function readList(value: unknown): string[] {
  // [' Food ', null, 7] becomes ['Food', '7']; repeated names stay.
  return Array.isArray(value) ? value.map((item) => String(item ?? '').trim()).filter(Boolean) : [];
}

export function normaliseFilterOptions(value: unknown = {}): FilterOptions {
  // The default parameter covers undefined only; null is caught here.
  const given = (value ?? {}) as Partial<Record<string, Record<string, unknown>>>;
  const entries = LEDGER_KINDS.map((kind) => {
    const { categories, cards, regions } = given[kind] ?? {};
    return [kind, { categories: readList(categories), cards: readList(cards), regions: readList(regions) }];
  });
  return Object.fromEntries(entries);
}

export function emptyFilterOptions(): FilterOptions {
  return normaliseFilterOptions();
}
