/*
 * Picks displays by geometry. Rectangles are compared by shared area, points by distance, and both
 * go through one search for the highest score.
 */
import type { Display, Point, Rectangle } from '../platform/types.ts';

export function overlaps(one: Rectangle, other: Rectangle): boolean {
  // Strict comparisons, so rectangles that merely touch don't overlap: one ending at x = 1920 is
  // clear of one starting there.
  return one.x < other.x + other.width && one.x + one.width > other.x && one.y < other.y + other.height && one.y + one.height > other.y;
}

function overlapArea(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  // A gap gives a negative side. Clamping each side first keeps two negatives from multiplying
  // into a positive area.
  return Math.max(0, width) * Math.max(0, height);
}

export function primaryDisplay(displays: Display[]): Display {
  return displays.find((display) => display.primary) ?? displays[0];
}

export function displayNearest(displays: Display[], point: Point): Display {
  return best(displays, ({ bounds }) => -distance(bounds, point));
}

/** The display that shows most of the rectangle, or the nearest when none shows any. */
export function displayMatching(displays: Display[], rectangle: Rectangle): Display {
  const matching = best(displays, ({ bounds }) => overlapArea(bounds, rectangle));
  const centre = { x: rectangle.x + rectangle.width / 2, y: rectangle.y + rectangle.height / 2 };
  return overlapArea(matching.bounds, rectangle) > 0 ? matching : displayNearest(displays, centre);
}

function distance({ x, y, width, height }: Rectangle, point: Point): number {
  // Zero inside the rectangle. For 1920 by 1080 at the origin, the point (1923, 1084) is 3 and 4
  // away, which makes 5.
  return Math.hypot(Math.max(x - point.x, 0, point.x - x - width), Math.max(y - point.y, 0, point.y - y - height));
}

function best(displays: Display[], score: (display: Display) => number): Display {
  // A tie keeps the earlier display. An empty list throws, as `reduce` has no starting value.
  return displays.reduce((winner, display) => (score(display) > score(winner) ? display : winner));
}
