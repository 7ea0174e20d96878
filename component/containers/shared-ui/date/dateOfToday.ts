import { UiElement } from '#core/elements/element';
import { clearProblem } from '#core/elements/fieldProblem';
import { dayOf, formatDay } from '#domain/dates';
import type { CustomDate } from './customDate';

const control = (id: string) => document.getElementById(id) as CustomDate | null;
const today = () => formatDay(dayOf(new Date()));

const setDays = new Map<string, string>();

export function setToday(id: string): void {
  const field = control(id);
  if (!field) return;
  field.value = today();
  clearProblem(field);
  setDays.set(id, field.value);
}

/** On another day a date that nobody has changed is today's again, unless something was typed beside it: that goes with what the form shows. */
export function followToday(id: string, besides: readonly string[]): void {
  const isUntouched = control(id)?.value === setDays.get(id) && besides.every((field) => !UiElement.getValue(field));
  if (isUntouched && setDays.get(id) !== today()) setToday(id);
}

/** "DD/MM/YYYY", or empty for a text that is no date. */
export function readDate(id: string): string {
  const field = control(id);
  return field?.isValidDateInput() ? field.value : '';
}
