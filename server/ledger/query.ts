import { isRecord } from '#domain/json';
import { ALL_MONTHS, ALL_YEARS, FILTER_GROUPS, type FilterGroups } from '#domain/ledger/query';
import { currencySignOf, textOf } from '#server/core/input';
import type { ProcessQuery } from './engines/process';

/** Reads the body of a ledger query; what is missing or unreadable asks for everything. */
export function readProcessQuery(body: Record<string, unknown>): ProcessQuery {
  return {
    months: chosenOf(body.months ?? body.month, ALL_MONTHS, (month) => month >= 1 && month <= 12),
    years: chosenOf(body.viewYears ?? body.viewYear, ALL_YEARS, (year) => year >= 1000 && year <= 9999),
    search: textOf(body.search),
    searchFields: textsOf(body.searchFields),
    filter: typeof body.filter === 'string' ? body.filter : textsOf(body.filter),
    filterMode: body.filterMode === 'all' ? 'all' : 'any',
    filterGroups: isRecord(body.filterGroups) ? groupsOf(body.filterGroups) : null,
    includeDpaAllocations: body.includeDpaAllocations === true,
    currency: currencySignOf(body.currency),
  };
}

function groupsOf(groups: Record<string, unknown>): FilterGroups {
  return Object.fromEntries(FILTER_GROUPS.map((group) => [group, textsOf(groups[group])]).filter(([, tokens]) => tokens.length > 0));
}

function chosenOf(value: unknown, all: number, exists: (choice: number) => boolean): number[] {
  const choices = (Array.isArray(value) ? value : [value]).map(Number);
  const known = choices.filter((choice) => choice === all || (Number.isInteger(choice) && exists(choice)));
  return known.length > 0 ? known : [all];
}

function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}
