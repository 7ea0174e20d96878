/**
 * Whether what was just typed may be written out in full: only behind the last character. Anywhere else the next
 * character belongs beside the last one, and what was deleted or undone would come back.
 */
export function isTypedAtEnd(field: HTMLInputElement, event: Event): boolean {
  return field.selectionStart === field.value.length && !/^(delete|history)/.test((event as InputEvent).inputType ?? '');
}
