/** Gives the focus to the same control of what is written anew, with the caret where it was. */
export function redrawInPlace(root: HTMLElement, write: () => void): void {
  const focused = root.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const [start, end] = focused instanceof HTMLInputElement && focused.type === 'text' ? [focused.selectionStart, focused.selectionEnd] : [];
  write();
  if (!focused || focused.isConnected) return;
  // Of a record's buttons each decides something else: all that is said of them counts, but for how they look now.
  const names = focused.getAttributeNames().filter((name) => /^data-(bank_|brokerage-)(?!review_(emphasis|feedback))/.test(name));
  const owner = names.map((name) => `[${name}="${CSS.escape(focused.getAttribute(name)!)}"]`).join('');
  const kind = focused.localName === 'button' ? `.${[...focused.classList].at(-1)}` : '';
  if (!owner && !kind) return;
  const next = root.querySelector<HTMLElement>(kind + owner);
  next?.focus({ preventScroll: true });
  if (next instanceof HTMLInputElement && typeof start === 'number') next.setSelectionRange(start, end ?? start);
}
