/** Where a day stands on the canvas. */
export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The box without its edges, on whole pixels: neighbours then meet without a seam. */
export function sharp({ x, y, width, height }: Box, insetX = 0, insetY = insetX): Box {
  const [left, top] = [Math.round(x + insetX), Math.round(y + insetY)];
  return { x: left, y: top, width: Math.round(x + width - insetX) - left, height: Math.round(y + height - insetY) - top };
}
