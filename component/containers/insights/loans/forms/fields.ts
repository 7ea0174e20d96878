import type { CustomDate } from '#containers/shared-ui/date/customDate';
import { MoneyField } from '#core/elements/moneyField';
import { ringInRed } from '#core/elements/warningRing';
import { dayOf, formatDay } from '#domain/dates';

/** A number as it was typed: missing, wrong or there. */
interface TypedNumber {
  isEmpty: boolean;
  value: number;
}

export function readNumber(field: string | HTMLElement | null): TypedNumber {
  const { amount, problem } = MoneyField.read(field);
  return { isEmpty: amount === null && problem === undefined, value: amount ?? NaN };
}

export const isValidMonthCount = (months: number): boolean => Number.isInteger(months) && months > 0;

/** "DD/MM/YYYY", or empty for a text that is no date. */
export function readDate(id: string): string {
  const field = document.getElementById(id) as CustomDate | null;
  return field?.isValidDateInput() ? field.value : '';
}

const setDays = new Map<string, string>();

export function setToday(id: string): void {
  const field = document.getElementById(id) as CustomDate | null;
  if (!field) return;
  field.value = formatDay(dayOf(new Date()));
  setDays.set(id, field.value);
}

/** On another day a date that nobody has changed is today's again. */
export function followToday(id: string): void {
  const field = document.getElementById(id) as CustomDate | null;
  if (field && field.value === setDays.get(id) && field.value !== formatDay(dayOf(new Date()))) setToday(id);
}

/** Rings what is wrong and puts the focus on the first of it; answers whether anything is. */
export function markInvalid(fields: readonly (HTMLElement | string | false | null)[]): boolean {
  const marked = fields.flatMap((field) => (typeof field === 'string' ? document.getElementById(field) : field) || []);
  for (const field of marked) ringInRed(field);
  marked[0]?.focus();
  return marked.length > 0;
}
