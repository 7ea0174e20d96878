import { formatYearsMonths } from '#core/dates';
import { monthNames } from '#domain/dates';

/** "YYYY-MM", as the server names a month; a longer date is read by its beginning. */
export function parseMonthKey(text: unknown): Date | null {
  const [year, month] = String(text ?? '')
    .split('-')
    .map(Number);
  const isMonth = Number.isInteger(year) && Number.isInteger(month) && month >= 1 && month <= 12;
  return isMonth ? new Date(year, month - 1, 1) : null;
}

export function toMonthKey(date: Date): string {
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}

export function buildMonthRange(first: string, last: string): string[] {
  const [month, end] = [parseMonthKey(first), parseMonthKey(last)];
  const keys: string[] = [];
  if (!month || !end) return keys;
  for (; month <= end; month.setMonth(month.getMonth() + 1)) keys.push(toMonthKey(month));
  return keys;
}

/** "Mar 25". */
export function formatLoanGraphMonth(key: unknown, year: '2-digit' | 'numeric' = '2-digit'): string {
  const month = parseMonthKey(key);
  if (!month) return '';
  const [name, fullYear] = [monthNames[month.getMonth()].slice(0, 3), String(month.getFullYear())];
  return `${name} ${year === 'numeric' ? fullYear : fullYear.slice(-2)}`;
}

/** "Mar 2025". */
export function formatMetricDate(value: unknown): string {
  return formatLoanGraphMonth(String(value ?? '').trim(), 'numeric') || 'Unavailable';
}

/** In place of what only the end of a loan could tell, when its payments never clear it. */
export const UNRESOLVED = 'Unresolved';

export function formatPayoffDelta(months: number | null): string {
  if (months === null || !Number.isFinite(months)) return UNRESOLVED;
  if (months === 0) return 'On schedule';
  return `${formatYearsMonths(Math.abs(months) / 12, true)} ${months > 0 ? 'earlier' : 'later'}`;
}
