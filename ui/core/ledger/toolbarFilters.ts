import { filterTokens } from '#domain/ledger/filters';
import {
  ALL_MONTHS,
  ALL_YEARS,
  NO_FILTER,
  type FilterGroup,
  type FilterGroups,
  type FilterMode,
  type FilterToken,
} from '#domain/ledger/query';
import { scopeMatcher } from '#domain/ledger/scope';
import { Calendar } from '../constants';
import { normaliseNumericSelection, toTextList } from '../state/selections';

/** One token, several, or "none". */
export type FilterSelection = FilterToken | FilterToken[];

/** What the tool bar asks the ledger for: its controls are the only place where that is kept. */
export interface LedgerFilterState {
  /** [0] for all months. */
  selectedMonths: number[];
  /** [1] for all years. */
  selectedYears: number[];
  dateMonth: number;
  viewYear: number;
  search: string;
  searchFields: string[];
  filter: FilterSelection;
  filterMode: FilterMode;
  filterGroups: FilterGroups | null;
}

/** In the order in which the groups are sent. A control that holds only its empty value restricts nothing. */
export const groupControls: Record<FilterGroup, { id: string; emptyValue: string }> = {
  spending: { id: 'filterSpendingCategories', emptyValue: 'toolbarFilterNone::spending' },
  income: { id: 'filterIncomeCategories', emptyValue: 'toolbarFilterNone::income' },
  creditMovements: { id: 'filterCreditMovements', emptyValue: 'toolbarFilterNone::creditMovement' },
  loanMovements: { id: 'filterLoanMovements', emptyValue: 'toolbarFilterNone::loanMovement' },
  restEasy: { id: 'filterRestEasyMovements', emptyValue: 'toolbarFilterNone::restEasy' },
  cardTypes: { id: 'filterCardTypes', emptyValue: 'toolbarFilterNone::cardType' },
  cards: { id: 'filterCards', emptyValue: 'toolbarFilterNone::card' },
  sinkingFunds: { id: 'filterSinkingFunds', emptyValue: 'toolbarFilterNone::sinkingFund' },
  regions: { id: 'filterRegions', emptyValue: 'toolbarFilterNone::region' },
};

/** Text, or a list where several can be chosen; undefined while the tool bar lacks the control. */
function valueOf(id: string): unknown {
  return (document.getElementById(id) as { value?: unknown } | null)?.value;
}

export function readToolbarFilters(): LedgerFilterState {
  const fields = toTextList(valueOf('searchFields'));
  return {
    ...getToolbarDateFilters(),
    search: String(valueOf('searchSpending') ?? '').trim(),
    searchFields: fields.length > 0 ? fields : ['all'],
    filter: normaliseCategoryFilter(valueOf('selectCategory')),
    filterMode: getToolbarFilterMatchMode(),
    filterGroups: getToolbarFilterGroups(),
  };
}

export function getToolbarDateFilters(): Pick<LedgerFilterState, 'selectedMonths' | 'selectedYears' | 'dateMonth' | 'viewYear'> {
  const selectedMonths = normaliseMonthSelection(valueOf('monthSelectSpending') ?? Calendar.MONTH);
  const selectedYears = normaliseYearSelection(valueOf('selectYear') ?? Calendar.THIS_YEAR);
  return { selectedMonths, selectedYears, dateMonth: selectedMonths[0], viewYear: selectedYears[0] };
}

function normaliseMonthSelection(value: unknown): number[] {
  return normaliseNumericSelection(value, ALL_MONTHS, Calendar.MONTH);
}

function normaliseYearSelection(value: unknown): number[] {
  const { VIEW_YEAR, THIS_YEAR } = Calendar;
  return normaliseNumericSelection(value, ALL_YEARS, VIEW_YEAR === ALL_YEARS ? THIS_YEAR : VIEW_YEAR);
}

function normaliseCategoryFilter(value: unknown): FilterSelection {
  return toSelection(filterTokens(toTextList(value)));
}

export function toSelection(tokens: FilterToken[]): FilterSelection {
  if (tokens.length === 0) return NO_FILTER;
  return tokens.length === 1 ? tokens[0] : tokens;
}

/** Every choice once. Some names are known to their group only. */
export function chosenFilters({ filter, filterGroups }: Pick<LedgerFilterState, 'filter' | 'filterGroups'>): FilterToken[] {
  return [...new Set([...filterTokens(filter), ...Object.values(filterGroups ?? {}).flat()])];
}

function getToolbarFilterMatchMode(): FilterMode {
  const mode = document.getElementById('toolbarFilterMatchMode')?.dataset.filterMatchMode;
  return mode?.trim() === 'all' ? 'all' : 'any';
}

export function getToolbarFilterGroups(): FilterGroups | null {
  const groups: FilterGroups = {};
  for (const [group, { id, emptyValue }] of Object.entries(groupControls)) {
    const tokens = toTextList(valueOf(id)).filter((token) => token !== emptyValue);
    if (tokens.length > 0) groups[group as FilterGroup] = tokens;
  }
  return Object.keys(groups).length > 0 ? groups : null;
}

export function matchesScope(
  entry: { date?: string },
  months: readonly number[] = [ALL_MONTHS],
  years: readonly number[] = [Calendar.THIS_YEAR],
): boolean {
  return scopeMatcher(months, years)(entry.date);
}
