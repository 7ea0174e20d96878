/**
 * Whether what was just typed may be written out in full: only behind the last character. Anywhere else the next
 * character belongs beside the last one, and what was deleted would come back.
 */
export function isTypedAtEnd(field: HTMLInputElement, event: Event): boolean {
  return field.selectionStart === field.value.length && !(event as InputEvent).inputType?.startsWith('delete');
}
