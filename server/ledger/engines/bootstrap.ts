import { yearOf, type Day } from '#domain/dates';
import { LEDGER_KINDS } from '#domain/ledger/entry';
import type { TransactionFilterOptions } from '#domain/ledger/query';
import type { TransactionsReply } from '#domain/ledger/replies';
import { monthsOf, rowsOf, type LedgerBook } from '../book';

/** The whole ledger, and what its rows offer to choose from. */
export function ledgerBootstrap(
  book: LedgerBook,
  today: Day,
): Pick<TransactionsReply, 'transaction' | 'transactionFilterOptions' | 'years'> {
  const years = new Set([yearOf(today), ...monthsOf(book).map((month) => Math.floor(month / 12))]);
  return {
    transaction: rowsOf(book),
    transactionFilterOptions: filterOptions(book),
    years: [...years].sort((first, second) => second - first).map(String),
  };
}

function filterOptions(book: LedgerBook): TransactionFilterOptions {
  const found = Object.fromEntries(
    LEDGER_KINDS.map((kind) => [kind, { categories: new Set<string>(), cards: new Set<string>(), regions: new Set<string>() }]),
  );
  for (const rows of book.values()) {
    for (const row of rows) {
      const { categories, cards, regions } = found[row.ledger];
      if (row.category) categories.add(row.category);
      if (row.card) cards.add(row.card);
      if (row.region) regions.add(row.region);
    }
  }
  const sorted = (names: Set<string>): string[] => [...names].sort((first, second) => first.localeCompare(second));
  return Object.fromEntries(
    Object.entries(found).map(([kind, { categories, cards, regions }]) => [
      kind,
      { categories: sorted(categories), cards: sorted(cards), regions: sorted(regions) },
    ]),
  ) as TransactionFilterOptions;
}
