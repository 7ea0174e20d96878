import { LEDGER_KINDS, type LedgerEntry } from './entry';
import type { TransactionFilterOptions } from './query';

const byName = new Intl.Collator();

/** What the rows offer to choose from, by their kind. */
export function filterOptionsOf(rows: Iterable<LedgerEntry>): TransactionFilterOptions {
  const found = new Map(
    LEDGER_KINDS.map((kind) => [kind as string, { categories: new Set<string>(), cards: new Set<string>(), regions: new Set<string>() }]),
  );
  for (const { ledger, category, card, region } of rows) {
    const names = found.get(ledger);
    if (category) names?.categories.add(category);
    if (card) names?.cards.add(card);
    if (region) names?.regions.add(region);
  }
  const sorted = (names: Set<string>): string[] => [...names].sort(byName.compare);
  return Object.fromEntries(
    [...found].map(([kind, { categories, cards, regions }]) => [
      kind,
      { categories: sorted(categories), cards: sorted(cards), regions: sorted(regions) },
    ]),
  ) as TransactionFilterOptions;
}
