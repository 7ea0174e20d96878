/** Whoever has the focus in a budget that goes, or gets another name, has it again in the one that stands there then. */
export function keepPlace(list: HTMLElement, control: string): () => void {
  const place = [...list.children].findIndex((row) => row.contains(document.activeElement));
  return () => {
    if (place < 0 || document.activeElement !== document.body) return;
    const row = list.children[place] ?? list.lastElementChild;
    row?.querySelector<HTMLElement>(control)?.focus({ preventScroll: true });
  };
}
