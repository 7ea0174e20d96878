/** A click that ends a selection, or marks a word, opens and closes nothing. */
export function isSelectingText(within: Element | null): boolean {
  const selection = getSelection();
  return Boolean(within && selection && !selection.isCollapsed && selection.containsNode(within, true));
}
