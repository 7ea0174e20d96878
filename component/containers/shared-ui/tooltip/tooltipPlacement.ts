import { GUTTER, keepInside, type Size } from '../floating/placement';

const GAP = 12;
/** Keeps the arrow clear of the rounded corners. */
const ARROW_INSET = 14;

export type TooltipSide = 'top' | 'bottom' | 'left';

interface TooltipPlacement {
  side: TooltipSide;
  left: number;
  top: number;
  /** To the middle of the target, from the tooltip's left edge, or from its top when it stands at the left. */
  arrowAt: number;
}

/** Beside its target on the side it prefers, or where there is room. */
export function positionTooltip(target: DOMRect, tooltip: Size, viewport: Size, preferred: TooltipSide): TooltipPlacement {
  const centre = { x: target.left + target.width / 2, y: target.top + target.height / 2 };
  const arrowFrom = (edge: number, middle: number, length: number) =>
    Math.round(Math.min(Math.max(middle - edge, ARROW_INSET), length - ARROW_INSET));

  const besideLeft = target.left - GAP - tooltip.width;
  if (preferred === 'left' && besideLeft >= GUTTER) {
    const top = keepInside(centre.y - tooltip.height / 2, viewport.height - tooltip.height);
    return { side: 'left', left: Math.round(besideLeft), top: Math.round(top), arrowAt: arrowFrom(top, centre.y, tooltip.height) };
  }
  const tops = { bottom: target.bottom + GAP, top: target.top - GAP - tooltip.height };
  const fits = { bottom: tops.bottom + tooltip.height + GUTTER <= viewport.height, top: tops.top >= GUTTER };
  const [wanted, other] = preferred === 'top' ? (['top', 'bottom'] as const) : (['bottom', 'top'] as const);
  const side = !fits[wanted] && fits[other] ? other : wanted;
  const left = keepInside(centre.x - tooltip.width / 2, viewport.width - tooltip.width);
  return {
    side,
    left: Math.round(left),
    top: Math.round(keepInside(tops[side], viewport.height - tooltip.height)),
    arrowAt: arrowFrom(left, centre.x, tooltip.width),
  };
}
