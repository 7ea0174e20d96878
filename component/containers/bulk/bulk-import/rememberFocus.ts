const deletes = (button: HTMLButtonElement) => button.getAttributeNames().some((name) => name.includes('-delete'));

/**
 * Whoever works by keyboard goes on where they were, though the boxes are new, or else at what has taken the place. Another
 * device may have taken theirs away just before they press Enter: that deletes nothing else.
 */
export function rememberFocus(area: HTMLElement): () => void {
  const focused = document.activeElement;
  if (!area.contains(focused)) return () => {};
  const marks = [...focused!.attributes].filter(({ name }) => name.startsWith('data-bulk-import-'));
  const selector = marks.map(({ name, value }) => `[${name}="${CSS.escape(value)}"]`).join('');
  const buttons = () => [...area.querySelectorAll('button')];
  const place = buttons().indexOf(focused as HTMLButtonElement);
  return () => {
    const same = selector && area.querySelector<HTMLElement>(`${selector}:not([tabindex="-1"])`);
    const next = place < 0 ? [] : buttons().slice(place);
    (same || next.find((button) => !deletes(button) && button.checkVisibility({ visibilityProperty: true })))?.focus({
      preventScroll: true,
    });
  };
}
