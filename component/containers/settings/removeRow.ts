/** Removes the row of a button. Whoever works by keyboard goes on with the next row, or where a new one is added. */
export async function removeRow(button: HTMLElement, composerId: string, remove: () => void | Promise<void>): Promise<void> {
  const row = button.closest('.userCategory')!;
  const list = row.parentElement!;
  const index = [...list.children].indexOf(row);
  await remove();
  if (document.activeElement !== document.body) return;
  const next = list.children[Math.min(index, list.children.length - 1)]?.querySelector<HTMLElement>('button:enabled');
  (next ?? document.getElementById(composerId))?.focus({ preventScroll: true });
}
