import type { TourStep } from '../steps/tourStep';
import type { Box } from './placement';

/** The open list of a select stands in a shadow tree of its own. */
function findTarget(selector: string): HTMLElement | null {
  const lists = document.querySelector('[data-shared-select-root="true"]')?.shadowRoot;
  return lists?.querySelector<HTMLElement>(selector) ?? document.querySelector<HTMLElement>(selector);
}

export function isUsableTarget(element: HTMLElement): boolean {
  const { width, height } = element.getBoundingClientRect();
  const { display, visibility, opacity } = getComputedStyle(element);
  return width > 0 && height > 0 && display !== 'none' && visibility !== 'hidden' && Number(opacity || 1) > 0;
}

/** What the step talks about, scrolled into view; the page itself when there is nothing of it. */
export function getTarget({ selector, fallback }: TourStep): HTMLElement {
  for (const each of [selector, fallback]) {
    const element = each ? findTarget(each) : null;
    if (!element || !isUsableTarget(element)) continue;
    if (!element.closest('.settingsBlock')) element.scrollIntoView({ behavior: 'instant', block: 'center', inline: 'nearest' });
    return element;
  }
  return document.body;
}

/** A tab of the settings lights up with the column around it, which scrolls. */
export function getTargetBox(target: HTMLElement): Box {
  const block = target.closest<HTMLElement>('.settingsBlock');
  const column = block?.closest<HTMLElement>('.settings');
  if (!block || !column) return target.getBoundingClientRect();
  const { left, top, width, height } = column.getBoundingClientRect();
  const { marginLeft, paddingLeft } = getComputedStyle(block);
  const indent = parseFloat(marginLeft) + parseFloat(paddingLeft);
  return { left: left + indent, top, width: Math.max(1, width - indent), height };
}
