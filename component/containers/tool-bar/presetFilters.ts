import { EventBus } from '#core/eventBus';
import { getToolbarDateFilters, getToolbarFilterGroups, readToolbarFilters } from '#core/ledger/toolbarFilters';
import { normaliseNumericSelection, toTextList } from '#core/state/selections';
import { isRecord } from '#domain/json';
import { ALL_MONTHS, ALL_YEARS, FILTER_GROUPS, type FilterGroup, type FilterMode } from '#domain/ledger/query';
import { refreshChoices, setFilterMatchMode, writeFilters, writeScope, writeSearch } from './filterControls';
import { announceYears } from './filterRequests';

/** Everything that the tool bar asks of the ledger, as it is saved. */
export interface PresetFilters {
  date: { months: number[]; years: number[] };
  filters: { groups: Record<FilterGroup, string[]>; matchMode: FilterMode };
  search: { fields: string[]; query: string };
}

const byGroup = (tokensOf: (group: FilterGroup) => string[]): Record<FilterGroup, string[]> =>
  Object.fromEntries(FILTER_GROUPS.map((group) => [group, tokensOf(group)])) as Record<FilterGroup, string[]>;

export function captureFilters(): PresetFilters {
  const { selectedMonths: months, selectedYears: years, filterMode, search, searchFields } = readToolbarFilters();
  const chosen = getToolbarFilterGroups();
  return {
    date: { months, years },
    filters: { groups: byGroup((group) => chosen?.[group] ?? []), matchMode: filterMode },
    search: { fields: searchFields, query: search },
  };
}

/** What can't be read leaves the months and years in view, and nothing filtered. */
function normaliseFilters(stored: unknown): PresetFilters {
  const recordIn = (value: unknown, name: string) => (isRecord(value) && isRecord(value[name]) ? value[name] : {});
  const [date, filters, search] = ['date', 'filters', 'search'].map((name) => recordIn(stored, name));
  const groups = recordIn(filters, 'groups');
  const { selectedMonths, selectedYears } = getToolbarDateFilters();
  const numbers = (value: unknown, all: number, present: number[]): number[] => {
    const whole = toTextList(value).filter((text) => Number.isInteger(Number(text)));
    return whole.length > 0 ? normaliseNumericSelection(whole, all, present[0]) : present;
  };
  const fields = toTextList(search.fields);
  return {
    date: { months: numbers(date.months, ALL_MONTHS, selectedMonths), years: numbers(date.years, ALL_YEARS, selectedYears) },
    filters: { groups: byGroup((group) => toTextList(groups[group])), matchMode: filters.matchMode === 'all' ? 'all' : 'any' },
    search: { fields: fields.length === 0 || fields.includes('all') ? ['all'] : fields, query: toTextList(search.query).join('') },
  };
}

/** Puts a saved view back. What the user has no more, such as a card, is left out of it. */
export function applyFilters(stored: unknown): void {
  const { date, filters, search } = normaliseFilters(stored);
  refreshChoices([], filters.groups.spending);
  writeSearch(search.query, search.fields);
  writeScope(date);
  setFilterMatchMode(filters.matchMode);
  writeFilters((group) => filters.groups[group]);
  EventBus.emit('Budget:PreviewAmountsReveal');
  // The ledger reloads once, with the years.
  EventBus.emit('FinancialMonth:Change', { skipTransactionRefresh: true });
  announceYears();
}
