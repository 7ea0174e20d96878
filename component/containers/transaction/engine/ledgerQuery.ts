import type { LedgerFilterState } from '#core/ledger/toolbarFilters';
import { FinancialState } from '#core/state/financialState';
import { sameList } from '#core/state/selections';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { ledgerMatcher } from '#domain/ledger/matching';
import type { LedgerQuery, ProcessTransactionsQuery } from '#domain/ledger/query';
import { searchableText, searchedTexts } from '#domain/ledger/search';
import {
  getRestEasyTransactionEntries,
  shownKinds,
  stripRestEasyFiltersFromGroups,
  stripRestEasyFiltersFromSelection,
} from './reserveRows';

/** What the tool bar asks of the ledger proper, without the reserve's filters. */
function toLedgerQuery(state: LedgerFilterState) {
  return {
    months: state.selectedMonths,
    years: state.selectedYears,
    search: state.search,
    searchFields: state.searchFields,
    filter: stripRestEasyFiltersFromSelection(state.filter),
    filterMode: state.filterMode,
    filterGroups: stripRestEasyFiltersFromGroups(state.filterGroups),
  } satisfies LedgerQuery;
}

export function toProcessQuery(state: LedgerFilterState): ProcessTransactionsQuery {
  const { months, years, search, searchFields, filter, filterMode, filterGroups } = toLedgerQuery(state);
  return {
    month: months,
    months,
    viewYear: years,
    viewYears: years,
    search,
    searchFields,
    filter,
    filterMode,
    filterGroups,
    includeDpaAllocations: document.querySelector<HTMLInputElement>('#includeCashFlowDpaAllocations')?.checked === true,
    currency: UserState.CURRENCY,
  };
}

/** What a search found, and all that it was found in. */
let last = { from: [] as unknown[], texts: [] as string[], found: [] as LedgerEntry[] };

/** With each letter typed there is less to look through. */
function lookInto(state: LedgerFilterState) {
  const { LIST } = FinancialState.TRANSACTION;
  const { search, ...view } = toLedgerQuery(state);
  const texts = searchedTexts(search);
  const from = [LIST, UserState.CARDS.CREDIT, UserState.CARDS.DEBIT, JSON.stringify(view)];
  const isNarrower = texts.length > 0 && texts.every((text) => last.texts.some((part) => text.includes(part)));
  return { from, texts, rows: isNarrower && sameList(from, last.from) ? last.found : LIST };
}

/** The rows that the server would answer with, from what the page holds. */
export function findStoredEntries(state: LedgerFilterState): LedgerEntry[] {
  if (!shownKinds(state).ledger) return [];
  const { rows, ...search } = lookInto(state);
  last = { ...search, found: rows.filter(ledgerRowsOf(state)) };
  return last.found;
}

/** Each has at least two rows in the list, so that no window shows more. */
const daysInView = 50;

/**
 * What `findStoredEntries` would begin with, and its last row, which tells how far the list goes: found at once, however
 * many there are.
 */
export function findNewestEntries(state: LedgerFilterState): { newest: LedgerEntry[]; moreFollow: boolean } {
  if (!shownKinds(state).ledger) return { newest: [], moreFollow: false };
  const { rows } = lookInto(state);
  const isFound = ledgerRowsOf(state);
  const newest: LedgerEntry[] = [];
  let days = 0;
  for (const row of rows) {
    if (!isFound(row)) continue;
    if (row.date !== newest.at(-1)?.date) days += 1;
    if (days > daysInView) return { newest: [...newest, rows.findLast(isFound)!], moreFollow: true };
    newest.push(row);
  }
  return { newest, moreFollow: false };
}

const ledgerRowsOf = (state: LedgerFilterState) => ledgerMatcher(toLedgerQuery(state), UserState.CARDS, textOf);

/** Whether the list shows a row, of whatever kind. */
export function listedBy(state: LedgerFilterState): (row: LedgerEntry) => boolean {
  const isShown = shownKinds(state).ledger ? ledgerRowsOf(state) : () => false;
  return (row) => (row.ledger === 'RestEasy' ? getRestEasyTransactionEntries([row], state).length > 0 : isShown(row));
}

let texts = new Map<LedgerEntry, string>();

/** What a search looks at. The ledger is searched again with every letter typed. */
export function textOf(row: LedgerEntry): string {
  let text = texts.get(row);
  if (text === undefined) texts.set(row, (text = searchableText(row)));
  return text;
}

/**
 * Lets go of rows that are no longer listed, once the ledger has been read anew. A weak map would do it by itself, but
 * the window stands still while the browser looks through one of this size.
 */
export function forgetOldTexts(list: readonly LedgerEntry[]): void {
  if (!texts.has(list.at(-1)!)) texts = new Map();
}
