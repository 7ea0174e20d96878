const stops = '.rowDropDownMenuIcon, .transactionGroupSummary, .transactionEmptyStateAction';
const badge = '.subscriptionIndicator';

const rowOf = (stop: Element) => stop.closest<HTMLElement>('.rowContainer')?.dataset.index;
const topOf = (stop: Element) => stop.getBoundingClientRect().top;

/** Whoever works by keyboard goes on from the same row, or from the one that took its place. */
export function keepRowFocus(content: HTMLElement, redraw: () => void): void {
  const { activeElement: before } = document;
  if (!before?.matches(`${stops}, ${badge}`) || !content.contains(before)) return redraw();
  const [row, top] = [rowOf(before), topOf(before)];
  redraw();
  if (document.activeElement !== document.body) return;
  const distance = (stop: Element) => (row && rowOf(stop) === row ? -1 : Math.abs(topOf(stop) - top));
  const places = [...content.querySelectorAll<HTMLElement>(stops)].filter((stop) => stop.checkVisibility());
  const nearest = places.map((stop) => ({ stop, distance: distance(stop) })).sort((first, second) => first.distance - second.distance)[0];
  (nearest?.stop ?? content).focus({ preventScroll: true });
}
