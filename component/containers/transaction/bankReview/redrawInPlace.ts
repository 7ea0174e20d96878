/** Gives the focus to the same control of what is written anew, with the caret where it was. */
export function redrawInPlace(root: HTMLElement, write: () => void): void {
  const focused = root.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const [start, end] = focused instanceof HTMLInputElement && focused.type === 'text' ? [focused.selectionStart, focused.selectionEnd] : [];
  write();
  if (!focused || focused.isConnected) return;
  const name = focused.getAttributeNames().find((each) => /^data-(bank_(review|import)_|brokerage-)/.test(each));
  const owner = name ? `[${name}="${CSS.escape(focused.getAttribute(name)!)}"]` : '';
  // A record has several buttons, told apart by their last class.
  const kind = focused.localName === 'button' ? `.${[...focused.classList].at(-1)}` : '';
  if (!owner && !kind) return;
  const next = root.querySelector<HTMLElement>(kind + owner);
  next?.focus({ preventScroll: true });
  if (next instanceof HTMLInputElement && typeof start === 'number') next.setSelectionRange(start, end ?? start);
}
