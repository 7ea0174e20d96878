export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Size {
  width: number;
  height: number;
}

/** Air around what a step lights up. */
export const spotlightPadding = 12;
/** Nothing of the tour comes nearer to the window's edges, nor to its own controls. */
export const viewportPadding = 16;
const tooltipGap = 16;

const clamp = (value: number, lowest: number, highest: number) => Math.min(Math.max(value, lowest), Math.max(lowest, highest));

/** Where the light lies: its middle and its size. */
export function placeSpotlight({ left, top, width, height }: Box): Box {
  return {
    left: Math.round(left + width / 2),
    top: Math.round(top + height / 2),
    width: Math.round(Math.max(1, width + 2 * spotlightPadding)),
    height: Math.round(Math.max(1, height + 2 * spotlightPadding)),
  };
}

/**
 * Beside the target where there is room, else below it, else above. On a target that fills the window it stands at the
 * foot, since headings are at the top. Never over the controls, which begin at `room.height`.
 */
export function placeTooltip({ left, top, width, height }: Box, tooltip: Size, room: Size): { left: number; top: number } {
  const [right, bottom] = [left + width, top + height];
  const roomRight = room.width - right;
  const isLeft = roomRight < tooltip.width + tooltipGap && left > roomRight;
  let x = isLeft ? left - tooltip.width - tooltipGap : right + tooltipGap;
  let y = top + (height - tooltip.height) / 2;
  if (x < viewportPadding || x + tooltip.width > room.width - viewportPadding) {
    x = left + (width - tooltip.width) / 2;
    const above = top - tooltip.height - tooltipGap;
    const fitsBelow = room.height - bottom >= tooltip.height + tooltipGap;
    const fitsAbove = above >= viewportPadding - spotlightPadding;
    y = fitsBelow || !fitsAbove ? bottom + tooltipGap : above;
  }
  return {
    left: Math.round(clamp(x, viewportPadding, room.width - tooltip.width - viewportPadding)),
    top: Math.round(clamp(y, viewportPadding, room.height - tooltip.height - viewportPadding)),
  };
}
