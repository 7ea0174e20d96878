import type { Size } from '../../nativeWindow.ts';
import type { Point, Rectangle } from '../../types.ts';
import type { Edge } from '../../wire.ts';

const SMALLEST: Size = { width: 200, height: 150 };

/** Where a window ends up when one of its edges follows the pointer; the opposite edge stays. */
export function stretch(start: Rectangle, edge: Edge, moved: Point, smallest: Size): Rectangle {
  const width = Math.max(smallest.width || SMALLEST.width, start.width + moved.x * direction(edge, 'e', 'w'));
  const height = Math.max(smallest.height || SMALLEST.height, start.height + moved.y * direction(edge, 's', 'n'));
  return {
    x: edge.includes('w') ? start.x + start.width - width : start.x,
    y: edge.includes('n') ? start.y + start.height - height : start.y,
    width,
    height,
  };
}

function direction(edge: Edge, forwards: string, backwards: string): number {
  if (edge.includes(forwards)) return 1;
  return edge.includes(backwards) ? -1 : 0;
}
