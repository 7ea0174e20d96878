/** Whoever works by keyboard goes on where they were, though the boxes are new. */
export function rememberFocus(area: HTMLElement): () => void {
  const focused = document.activeElement;
  const mark = area.contains(focused) ? [...focused!.attributes].find(({ name }) => name.startsWith('data-bulk-import-')) : undefined;
  const selector = mark && `[${mark.name}="${CSS.escape(mark.value)}"]`;
  return () => selector && area.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
}
