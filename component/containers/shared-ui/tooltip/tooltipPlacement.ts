import { GUTTER, keepInside, type Size } from '../floating/placement';

const GAP = 12;
/** Keeps the arrow clear of the rounded corners. */
const ARROW_INSET = 14;

type TooltipSide = 'top' | 'bottom';

interface TooltipPlacement {
  side: TooltipSide;
  left: number;
  top: number;
  /** From the tooltip's left edge to the middle of its target. */
  arrowLeft: number;
}

/** Beside its target on the side it prefers, or on the other one when only that has room. */
export function positionTooltip(target: DOMRect, tooltip: Size, viewport: Size, preferred: TooltipSide): TooltipPlacement {
  const tops = { bottom: target.bottom + GAP, top: target.top - GAP - tooltip.height };
  const fits = { bottom: tops.bottom + tooltip.height + GUTTER <= viewport.height, top: tops.top >= 0 };
  const other = preferred === 'top' ? 'bottom' : 'top';
  const side = !fits[preferred] && fits[other] ? other : preferred;

  const centre = target.left + target.width / 2;
  const left = keepInside(centre - tooltip.width / 2, viewport.width - tooltip.width);
  return {
    side,
    left: Math.round(left),
    top: Math.round(keepInside(tops[side], viewport.height - tooltip.height)),
    arrowLeft: Math.round(Math.min(Math.max(centre - left, ARROW_INSET), tooltip.width - ARROW_INSET)),
  };
}
