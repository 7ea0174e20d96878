import type { LedgerFilterState } from '#core/ledger/toolbarFilters';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { ledgerMatcher } from '#domain/ledger/matching';
import type { LedgerQuery, ProcessTransactionsQuery } from '#domain/ledger/query';
import { searchableText } from '#domain/ledger/search';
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

/** The rows that the server would answer with, from what the page holds. */
export function findStoredEntries(state: LedgerFilterState): LedgerEntry[] {
  if (!shownKinds(state).ledger) return [];
  return FinancialState.TRANSACTION.LIST.filter(ledgerRowsOf(state));
}

const ledgerRowsOf = (state: LedgerFilterState) => ledgerMatcher(toLedgerQuery(state), UserState.CARDS, textOf);

/** Whether the list shows a row, of whatever kind. */
export function listedBy(state: LedgerFilterState): (row: LedgerEntry) => boolean {
  const isShown = shownKinds(state).ledger ? ledgerRowsOf(state) : () => false;
  return (row) => (row.ledger === 'RestEasy' ? getRestEasyTransactionEntries([row], state).length > 0 : isShown(row));
}

const texts = new WeakMap<LedgerEntry, string>();

/** What a search looks at. The ledger is searched again with every letter typed. */
export function textOf(entry: LedgerEntry): string {
  let text = texts.get(entry);
  if (text === undefined) texts.set(entry, (text = searchableText(entry)));
  return text;
}
