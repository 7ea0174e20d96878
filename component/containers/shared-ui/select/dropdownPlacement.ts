import { keepInside, roomAround, usableWidth, type AnchorBox, type Size } from '../floating/placement';

const GAP = 2;
const MIN_SIZE = 80;
const MAX_HEIGHT = 250;

interface PlacementInput {
  anchor: Omit<AnchorBox, 'right'>;
  viewport: Size;
  /** Of the list as its container wants it; 0 for as wide as the anchor. */
  width: number;
  /** Of all its rows. */
  height: number;
  alignment: 'center' | 'left';
}

export interface Placement {
  left: number;
  top: number;
  width: number;
  maxHeight: number;
}

/** Where the open list stands: below its trigger, or above when there is clearly more room, always inside the window. */
export function placeDropdown({ anchor, viewport, width: wanted, height: rowsHeight, alignment }: PlacementInput): Placement {
  const width = Math.max(MIN_SIZE, Math.min(wanted || anchor.width, usableWidth(viewport)));
  const { above, below } = roomAround(anchor, viewport);
  const opensUpward = below < 180 && above > below && above > 120;
  const maxHeight = Math.max(MIN_SIZE, Math.min(MAX_HEIGHT, Math.floor((opensUpward ? above : below) - GAP)));
  const height = Math.min(rowsHeight || maxHeight, maxHeight);
  const top = opensUpward ? anchor.top - height - GAP : anchor.bottom + GAP;
  return {
    left: Math.round(keepInside(resolveLeft(anchor, width, alignment), viewport.width - width)),
    top: Math.round(keepInside(top, viewport.height - height)),
    width: Math.round(width),
    maxHeight,
  };
}

function resolveLeft(anchor: PlacementInput['anchor'], width: number, alignment: PlacementInput['alignment']): number {
  const isLeft = alignment === 'left' && width < anchor.width;
  return isLeft ? anchor.left : anchor.left + (anchor.width - width) / 2;
}
