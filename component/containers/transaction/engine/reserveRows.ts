import { formatAmount } from '#core/amounts';
import { toSelection, type FilterSelection, type LedgerFilterState } from '#core/ledger/toolbarFilters';
import { restEasyMovementLabel, type LedgerEntry, type RestEasyMovement } from '#domain/ledger/entry';
import { filterTokens, REST_EASY } from '#domain/ledger/filters';
import type { FilterGroups, FilterToken } from '#domain/ledger/query';
import { scopeMatcher } from '#domain/ledger/scope';
import { searchMatcher } from '#domain/ledger/search';
import { numberOf } from '../rows/rowData';

/**
 * Movements of the reserve are kept apart from the ledger, so the server never
 * hears of their filters: the page lists them beside the ledger's own rows.
 */
interface RestEasyFilterState {
  active: boolean;
  values: FilterToken[];
}

function isRestEasyFilter(token: FilterToken): boolean {
  return token.startsWith(REST_EASY);
}

export function stripRestEasyFiltersFromSelection(selection: FilterSelection): FilterSelection {
  return toSelection(filterTokens(selection).filter((token) => !isRestEasyFilter(token)));
}

export function stripRestEasyFiltersFromGroups(groups: FilterGroups | null): FilterGroups | null {
  const kept = Object.entries(groups ?? {})
    .filter(([group]) => group !== 'restEasy')
    .map(([group, tokens]) => [group, tokens.filter((token) => !isRestEasyFilter(token))] as const)
    .filter(([, tokens]) => tokens.length > 0);
  return kept.length > 0 ? Object.fromEntries(kept) : null;
}

function getRestEasyFilterState(selection: FilterSelection, groups: FilterGroups | null): RestEasyFilterState {
  const tokens = [...filterTokens(selection), ...Object.values(groups ?? {}).flat()];
  const values = [...new Set(tokens.filter(isRestEasyFilter))];
  return { active: values.length > 0, values };
}

/** What a load lists: the ledger's rows, the reserve's movements, or both. */
export function shownKinds(state: LedgerFilterState): { ledger: boolean; reserve: boolean } {
  const reserve = getRestEasyFilterState(state.filter, state.filterGroups).active;
  const ledger =
    filterTokens(stripRestEasyFiltersFromSelection(state.filter)).length > 0 || stripRestEasyFiltersFromGroups(state.filterGroups) !== null;
  if (!reserve) return { ledger: true, reserve: !ledger };
  if (!ledger) return { ledger: false, reserve: true };
  // No row is a payment and a movement of the reserve at once.
  return { ledger: state.filterMode === 'any', reserve: state.filterMode === 'any' };
}

export function getRestEasyTransactionEntries(movements: readonly RestEasyMovement[], state: LedgerFilterState): LedgerEntry[] {
  if (!shownKinds(state).reserve) return [];
  const inScope = scopeMatcher(state.selectedMonths, state.selectedYears);
  const { values } = getRestEasyFilterState(state.filter, state.filterGroups);
  const isFound = restEasySearch(state.search, state.searchFields);
  return movements.map(toLedgerRow).filter((row) => inScope(row.date) && isFound(row) && matchesRestEasyFilters(row, values));
}

/** The same row for the same movement, so that it keeps its place among the others of its day. */
const ledgerRows = new WeakMap<RestEasyMovement, LedgerEntry>();

function toLedgerRow(movement: RestEasyMovement): LedgerEntry {
  const known = ledgerRows.get(movement);
  const id = movement.id ?? movement.rowId;
  if (known && known.id === id) return known;
  const type = movement.name || movement.reserveType || movement.category || 'Emergency Fund';
  const row: LedgerEntry = {
    id,
    ledger: 'RestEasy',
    date: movement.date,
    amount: numberOf(movement.amount),
    name: type,
    category: type,
    optimistic: movement.optimistic === true,
  };
  ledgerRows.set(movement, row);
  return row;
}

function matchesRestEasyFilters({ name, amount }: LedgerEntry, tokens: readonly FilterToken[]): boolean {
  if (tokens.length === 0) return true;
  const type = name.trim().toLowerCase();
  const isEmergency = type.includes('emergency');
  const wanted: Record<string, boolean> = {
    all: true,
    interest: type === 'interest' && amount > 0,
    emergency_added: isEmergency && amount > 0,
    emergency_withdrawn: isEmergency && amount < 0,
  };
  return tokens.some((token) => wanted[token.slice(REST_EASY.length)] === true);
}

const searchedFields = new Set(['amount', 'card', 'category', 'date', 'description', 'name']);

/** Searches what the list shows of a movement, with the ledger's own rules. */
function restEasySearch(search: string, searchFields: readonly string[]): (row: LedgerEntry) => boolean {
  const isEveryField = searchFields.length === 0 || searchFields.includes('all');
  const fields = searchFields.filter((field) => searchedFields.has(field));
  if (search && !isEveryField && fields.length === 0) return () => false;
  const isFound = searchMatcher(search, isEveryField ? ['all'] : fields, shownText);
  return (row) => isFound({ ...row, name: shownName(row), description: restEasyMovementLabel(row.category, row.amount) });
}

const shownName = ({ category }: LedgerEntry): string => `Rava Devi ${category}`;

function shownText({ name, description, date, amount }: LedgerEntry): string {
  const size = Math.abs(amount);
  return [name, description, date, size, formatAmount(size)].join('\n').toLowerCase();
}
