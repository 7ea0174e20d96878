import { monthNames } from '#core/constants';
import { getToolbarDateFilters } from '#core/ledger/toolbarFilters';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';

/** The months and years that the tool bar has chosen. */
export interface BudgetViewDetails {
  /** [0] for all months. */
  viewMonths: number[];
  /** [1] for all years. */
  viewYears: number[];
  /** The first of them. */
  viewYear: number;
  isAllMonths: boolean;
  isAllYears: boolean;
}

export function getViewDetails(): BudgetViewDetails {
  const { selectedMonths: viewMonths, selectedYears: viewYears, viewYear } = getToolbarDateFilters();
  return { viewMonths, viewYears, viewYear, isAllMonths: viewMonths.includes(ALL_MONTHS), isAllYears: viewYears.includes(ALL_YEARS) };
}

/** Two views with the same signature show the same figures. */
export function getBudgetViewSignature({ viewMonths, viewYears }: BudgetViewDetails): string {
  return JSON.stringify([resolveScopeMonths(viewMonths), ascending(viewYears)]);
}

function resolveScopeMonths(months: readonly number[]): number[] {
  return months.includes(ALL_MONTHS) ? monthNames.map((_, index) => index + 1) : ascending(months);
}

export function ascending(numbers: readonly number[]): number[] {
  return [...numbers].sort((first, second) => first - second);
}

const shortName = (month: number): string => monthNames[month - 1].slice(0, 3);
const isWithoutGaps = (numbers: readonly number[]): boolean =>
  numbers.every((number, index) => index === 0 || number === numbers[index - 1] + 1);

export function describeMonthSelection(selection: readonly number[]): string {
  const months = resolveScopeMonths(selection);
  if (months.length === monthNames.length) return 'All Months';
  if (months.length === 0) return '';
  if (months.length === 1) return monthNames[months[0] - 1];
  if (months.length === 2) return months.map(shortName).join(' + ');
  if (isWithoutGaps(months)) return `${shortName(months[0])}-${shortName(months.at(-1)!)}`;
  return months.length <= 4 ? months.map(shortName).join(', ') : `${months.length} Months`;
}

/** `years` are those that the figures cover. */
export function describeBudgetScope({ viewMonths, isAllMonths, isAllYears }: BudgetViewDetails, years: readonly number[]): string {
  const months = describeMonthSelection(viewMonths);
  if (isAllMonths && isAllYears) return 'All Time';
  if (isAllMonths) return years.length <= 2 ? years.join(' + ') : `${years[0]} - ${years.at(-1)}`;
  if (years.length === 1) return `${months} ${years[0]}`;
  return viewMonths.length === 1 ? `All Years ${months}` : `${months} Across ${years.length} Years`;
}

/** The years in which a budget stands, as short as they can be said. */
export function describeYears(years: readonly number[]): string {
  if (years.length <= 2) return years.join(' + ');
  return isWithoutGaps(years) ? `${years[0]}–${years.at(-1)}` : `${years.length} years`;
}
