import { GUTTER, type AnchorBox, type Size } from '#containers/shared-ui/floating/placement';

const GAP = 6;

/** Beside its menu, on the left where there is room. `top` is counted from the item that it belongs to. */
export function placeSubmenu(
  menu: Pick<AnchorBox, 'left' | 'right'>,
  item: Pick<AnchorBox, 'top'>,
  submenu: Size,
  viewport: Size,
): { isLeft: boolean; top: number } {
  const fitsLeft = menu.left - GAP - submenu.width >= GUTTER;
  const fitsRight = menu.right + GAP + submenu.width <= viewport.width - GUTTER;
  const [highest, lowest] = [GUTTER - item.top, viewport.height - GUTTER - submenu.height - item.top];
  return { isLeft: fitsLeft || !fitsRight, top: Math.max(highest, Math.min(0, lowest)) };
}
