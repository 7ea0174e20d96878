const editableSelectors = [
  'input:not([type="button"], [type="checkbox"], [type="color"], [type="file"], [type="hidden"], [type="image"], [type="radio"], [type="range"], [type="reset"], [type="submit"])',
  'textarea',
  '[contenteditable]:not([contenteditable="false"])',
].join();

/** Controls keep their fields in trees of their own, where the document doesn't look. */
export function deepElementFromPoint(x: number, y: number): Element | null {
  let found = document.elementFromPoint(x, y);
  for (let inner = found; inner; inner = found === inner ? null : found) found = inner.shadowRoot?.elementFromPoint(x, y) ?? inner;
  return found;
}

export function deepActiveElement(): Element | null {
  let active = document.activeElement;
  while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement;
  return active;
}

export function editableAround(element: Element | null): HTMLElement | null {
  const field = element?.closest<HTMLElement>(editableSelectors);
  return field && !field.matches(':disabled, [readonly]') ? field : null;
}

/** Of the page's text, or inside a field, which the page's own selection may not show. */
export function hasSelection(target: Element | null): boolean {
  if (String(getSelection())) return true;
  const { selectionStart = null, selectionEnd = null } = target instanceof HTMLElement ? (target as HTMLInputElement) : {};
  return selectionStart !== selectionEnd;
}
