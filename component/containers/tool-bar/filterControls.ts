import '#containers/shared-ui/select/customSelect';
import {
  chosenFilters,
  getToolbarDateFilters,
  getToolbarFilterGroups,
  groupControls,
  readToolbarFilters,
  type LedgerFilterState,
} from '#core/ledger/toolbarFilters';
import { Calendar } from '#core/constants';
import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';
import { FinancialState } from '#core/state/financialState';
import { sameList } from '#core/state/selections';
import { NO_FILTER, type FilterGroup, type FilterMode, type FilterToken } from '#domain/ledger/query';
import { groupChoices, monthChoices, yearChoices, yearlyChoices, type Choice } from './filterChoices';

type Select = HTMLElementTagNameMap['custom-select'];

export const groupIds = Object.entries(groupControls).map(([group, { id }]) => [group as FilterGroup, id] as const);
const selectOf = (id: string): Select | null => document.querySelector<Select>(`custom-select#${id}`);

/** What is chosen stays chosen as long as it is on offer. */
function offer(id: string, choices: readonly Choice[]): void {
  const select = selectOf(id);
  const isShown =
    select?.options.length === choices.length &&
    choices.every(({ text, value, shortcut = '' }, index) => {
      const option = select.options[index];
      return option.value === value && option.text === text && option.shortcut === shortcut;
    });
  if (!select || isShown) return;
  const toOption = ({ text, value, isExclusive = false, shortcut = '' }: Choice) => {
    return { text, value, dataAttributes: { exclusive: isExclusive, shortcut } };
  };
  new UiElement(select).empty().addOptions(choices.map(toOption));
}

/**
 * Brings the choices in line with the stores. `loans` are offered beside those that are known, and spending of single
 * years only to those who choose it.
 */
export function refreshChoices(loans: readonly Choice[] = [], spending = getToolbarFilterGroups()?.spending ?? []): void {
  const choices = groupChoices();
  choices.spending.push(...yearlyChoices(spending));
  const unknownLoans = loans.filter(({ value }) => !choices.loanMovements.some((known) => known.value === value));
  choices.loanMovements.push(...unknownLoans);
  for (const [group, id] of groupIds) {
    offer(id, [{ text: 'Unrestricted', value: groupControls[group].emptyValue, isExclusive: true }, ...choices[group]]);
  }
  offer('selectCategory', [{ text: 'Transactions', value: NO_FILTER, isExclusive: true }, ...Object.values(choices).flat()]);
  offer('monthSelectSpending', monthChoices);
  offer('selectYear', yearChoices(getToolbarDateFilters().selectedYears));
  mirrorGroups();
}

export function openingScope(): { months: number[]; years: number[] } {
  const { month, year } = FinancialState.OPENS_IN ?? { month: Calendar.MONTH, year: Calendar.THIS_YEAR };
  return { months: [month], years: [year] };
}

/** Writing announces nothing: whoever changes several controls announces the outcome once. */
export function writeScope({ months, years }: { months: readonly number[]; years: readonly number[] }): void {
  selectOf('monthSelectSpending')?.setValue(months);
  selectOf('selectYear')?.setValue(years);
}

/** Days of the heat map are looked for among the dates alone; what is typed over them, everywhere. */
let isForDays = false;

export function writeSearch(search: string, fields: readonly string[] = ['all']): void {
  const input = document.querySelector<HTMLInputElement>('#searchSpending');
  if (input) input.value = search;
  selectOf('searchFields')?.setValue(fields);
  isForDays = sameList(fields, ['date']);
}

export function followTypedSearch(): void {
  if (isForDays && sameList(readToolbarFilters().searchFields, ['date'])) selectOf('searchFields')?.setValue(['all']);
  isForDays = false;
}

/** Each group takes the filters that it knows. */
export function writeFilters(filtersOf: (group: FilterGroup) => readonly FilterToken[]): void {
  for (const [group, id] of groupIds) selectOf(id)?.setValue(filtersOf(group));
  mirrorGroups();
}

/** The unseen select holds what all groups hold together, for everyone who asks for the filter as a whole. */
export function mirrorGroups(): void {
  selectOf('selectCategory')?.setValue(Object.values(getToolbarFilterGroups() ?? {}).flat());
}

export function setFilterMatchMode(mode: FilterMode): void {
  const button = document.getElementById('toolbarFilterMatchMode');
  if (!button) return;
  const isAll = mode === 'all';
  button.dataset.filterMatchMode = mode;
  button.setAttribute('aria-pressed', String(isAll));
  button.classList.toggle('is-active', isAll);
  button.querySelector('[data-filter-match-mode-label]')!.textContent = isAll ? 'All' : 'Any';
}

function isToolbarFilterDefault(state: LedgerFilterState): boolean {
  const { months, years } = openingScope();
  return (
    !state.search &&
    sameList(state.searchFields, ['all']) &&
    chosenFilters(state).length === 0 &&
    state.filterMode === 'any' &&
    sameList(state.selectedMonths, months) &&
    sameList(state.selectedYears, years)
  );
}

/** Shows on the tool bar itself what its closed panels hold. */
export function showFilterState(): void {
  const state = readToolbarFilters();
  const count = chosenFilters(state).length;
  const isActive = count > 0 || state.filterMode === 'all';

  const counter = document.getElementById('toolbarFilterCount');
  if (!counter) return;
  write('toolbarFilterCount', count > 0 ? count : 'All');
  counter.dataset.state = isActive ? 'active' : 'empty';
  counter.hidden = count === 0;
  write('toolbarFilterLabel', count === 0 ? 'Filters' : count === 1 ? 'filter' : 'filters');
  const toggle = document.getElementById('toolbarFilterToggle');
  toggle?.classList.toggle('is-active', count > 0 || toggle.getAttribute('aria-expanded') === 'true');

  const clear = document.querySelector<HTMLButtonElement>('#clearToolbarFilters');
  if (clear) clear.disabled = !isActive;
  write('toolbarSearchLabel', state.search || 'Search');
  const search = document.getElementById('toolbarSearchToggle');
  if (search) search.dataset.searching = String(state.search !== '');
  if (search) search.ariaLabel = state.search ? `Search: ${state.search}` : 'Search';
  UiElement.getId('toolbarRestFiltersControl').dataset('shown', !isToolbarFilterDefault(state));
}
