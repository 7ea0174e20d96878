import type { CardLists } from '../config';
import type { LedgerEntry } from './entry';
import { filterMatcher, filterTokens } from './filters';
import type { LedgerQuery } from './query';
import { scopeMatcher } from './scope';
import { searchMatcher } from './search';

/**
 * The one answer to "does this row belong to what the tool bar shows?". The
 * server and the page both ask here, so that a row never jumps between a local
 * redraw and the next reload.
 */
export function ledgerMatcher(
  query: LedgerQuery,
  cards: CardLists,
  textOf?: (entry: LedgerEntry) => string,
): (entry: LedgerEntry) => boolean {
  const inScope = scopeMatcher(query.months, query.years);
  const passesFilter = filterMatcher(query, cards);
  const isFound = searchMatcher(query.search, query.searchFields, textOf);
  return (entry) => inScope(entry.date) && passesFilter(entry) && isFound(entry);
}

/** Whether search or filter leave anything out of the chosen months and years. */
export function isNarrowed(query: Pick<LedgerQuery, 'search' | 'filter' | 'filterGroups'>): boolean {
  return (
    Boolean(query.search?.trim()) ||
    filterTokens(query.filter).length > 0 ||
    Object.values(query.filterGroups ?? {}).some((tokens) => tokens.length > 0)
  );
}
