import { ListenerRegistry } from './listeners';
import { endRing, ringInRed } from './warningRing';

/** Rings a field that is missing or wrong for a while. Whoever listens hears it of the field until that changes. */
export function markField(field: HTMLElement, duration?: number): void {
  ringInRed(field, duration);
  field.ariaInvalid = 'true';
  field.dataset.marked = 'true';
  for (const type of ['input', 'change']) ListenerRegistry.upsertListener(field, type, 'markedField', () => unmarkField(field));
}

export function unmarkField(field: HTMLElement): void {
  if (!field.dataset.marked) return;
  endRing(field);
  field.ariaInvalid = null;
  delete field.dataset.marked;
}

/** Marks all of them and puts the focus on the first; answers whether there was any. */
export function markInvalid(fields: readonly (HTMLElement | string | false | null)[]): boolean {
  const marked = fields.flatMap((field) => (typeof field === 'string' ? document.getElementById(field) : field) || []);
  for (const field of marked) markField(field);
  marked[0]?.focus();
  return marked.length > 0;
}
