import type { ShownRow } from './virtualRows';

interface View {
  scroller: HTMLElement;
  content: HTMLElement;
}

/** A row in view, and how far below the top of the view it stands. */
interface Place {
  row: ShownRow;
  distance: number;
}

const topOf = (el: HTMLElement, { scroller, content }: View) => el.offsetTop - content.offsetTop - scroller.scrollTop;

/** Where the reader is. Nowhere at the very top: there, new rows should come into view. */
export function placesInView(shown: readonly ShownRow[], view: View): Place[] {
  const { scrollTop, clientHeight } = view.scroller;
  if (scrollTop <= 0) return [];
  const places = shown.map((row) => ({ row, distance: topOf(row.el, view) }));
  return places.filter(({ row, distance }) => distance + row.el.offsetHeight > 0 && distance < clientHeight);
}

/** How far the first row that is still there has moved; without any, the row in the first one's place. */
export function movedSince(places: readonly Place[], shown: readonly ShownRow[], addedInFront: number, view: View): number {
  const elements = new Set(shown.map(({ el }) => el));
  const { row, distance } = places.find((place) => elements.has(place.row.el)) ?? places[0];
  const el = elements.has(row.el) ? row.el : shown.find(({ index }) => index === row.index + addedInFront)?.el;
  return el ? topOf(el, view) - distance : 0;
}
