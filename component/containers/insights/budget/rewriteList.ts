import { UiElement } from '#core/elements/element';
import type { Markup } from '#core/markup';

const nameOf = ({ dataset }: HTMLElement): string | undefined => dataset.budget_card ?? dataset.preview_budget_key;

/**
 * Writes a list of budgets anew. What had the focus in one of them has it again: in the same budget, which may have got
 * another name, or in the one that took its place.
 */
export function rewriteList(list: HTMLElement, markup: Markup, newName?: string): void {
  const { activeElement: focused } = document;
  const before = [...list.children] as HTMLElement[];
  const place = before.findIndex((row) => row.contains(focused));
  new UiElement(list).html(markup);
  if (place < 0) return;
  const rows = [...list.children] as HTMLElement[];
  const row = [nameOf(before[place]), newName].map((name) => rows.find((each) => nameOf(each) === name)).find(Boolean);
  const control = (row ?? rows[place] ?? rows.at(-1))?.querySelector<HTMLElement>(`.${focused!.classList[0]}`);
  (control ?? list.closest<HTMLElement>('[tabindex]'))?.focus({ preventScroll: true });
}
