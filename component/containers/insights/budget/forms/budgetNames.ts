import { UiElement } from '#core/elements/element';
import { rewriteTyped } from '#core/elements/typedText';

/** Names and categories are the same when they differ in capitals alone. */
export const keyOf = (name: string): string => name.trim().toLowerCase();

const normaliseBudgetName = (text: string): string =>
  text
    .replace(/\s+/g, ' ')
    .replace(/[^\p{L}\p{M} ]/gu, '')
    .replace(/ {2,}/g, ' ');

/** Lets nothing but letters and single spaces stand in the field. */
export function takeBudgetName(fieldId: string): void {
  UiElement.onEvent(fieldId, 'input', 'Budget:name', (event) => {
    const field = event.currentTarget as HTMLInputElement;
    const before = normaliseBudgetName(field.value.slice(0, field.selectionStart ?? undefined)).length;
    rewriteTyped(field, event, normaliseBudgetName(field.value), before);
  });
}
