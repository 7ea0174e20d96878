const fields = 'input, textarea, select, custom-select, custom-date';

/** Whether somebody can type or choose something in it. */
export function isField(element: Element | null): boolean {
  return element instanceof HTMLElement && (element.isContentEditable || element.matches(fields));
}

export const isEditingField = (): boolean => isField(document.activeElement);
