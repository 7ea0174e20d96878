import type { TourStep } from '../steps/tourStep';
import { spotlightPadding, type Box } from './placement';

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
    // Its tabs begin at their head.
    if (!element.closest('#settingsPage')) showWhole(element);
    return element;
  }
  return document.body;
}

/** What is too tall for that is shown from its head. */
function showWhole(element: HTMLElement): void {
  const isTall = element.offsetHeight > 0.6 * window.innerHeight;
  element.scrollIntoView({ behavior: 'instant', block: isTall ? 'start' : 'center', inline: 'nearest' });
}

/** A tab of the settings lights up as it is seen: with its heading, down to the foot of the window. */
export function getTargetBox(target: HTMLElement): Box {
  const block = target.closest<HTMLElement>('.settingsBlock');
  const page = block?.closest<HTMLElement>('#settingsPage');
  if (!block || !page) return visiblePart(target);
  const { left, width } = block.getBoundingClientRect();
  const { top, height } = page.getBoundingClientRect();
  return { left, top: top + spotlightPadding, width, height };
}

/** Without what is scrolled out of sight. */
function visiblePart(element: HTMLElement): Box {
  let { left, top, right, bottom } = element.getBoundingClientRect();
  for (let each: HTMLElement | null = element; each && getComputedStyle(each).position !== 'fixed'; each = each.parentElement) {
    if (each === element || getComputedStyle(each).overflowY === 'visible') continue;
    const frame = each.getBoundingClientRect();
    [left, top] = [Math.max(left, frame.left), Math.max(top, frame.top)];
    [right, bottom] = [Math.min(right, frame.right), Math.min(bottom, frame.bottom)];
  }
  return { left, top, width: Math.max(1, right - left), height: Math.max(1, bottom - top) };
}
