/** What stays free between a panel and the window's edges. */
export const GUTTER = 12;

export type AnchorBox = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width'>;

export interface Size {
  width: number;
  height: number;
}

export function keepInside(start: number, room: number): number {
  return Math.min(Math.max(start, GUTTER), Math.max(GUTTER, room - GUTTER));
}

export function roomAround(anchor: Pick<AnchorBox, 'top' | 'bottom'>, viewport: Size): { above: number; below: number } {
  return { above: anchor.top - GUTTER, below: viewport.height - anchor.bottom - GUTTER };
}

/** Of a panel in a window that may be narrower than the panel likes. */
export function usableWidth(viewport: Size): number {
  return Math.max(80, viewport.width - 2 * GUTTER);
}

interface PanelInput {
  anchor: AnchorBox;
  viewport: Size;
  /** As the panel would like to be. */
  size: Size;
  gap: number;
  /** Taken even where the window has less. */
  minHeight: number;
  maxHeight: number;
  alignment: 'center' | 'right';
}

interface PanelPlacement {
  left: number;
  top: number;
  height: number;
  opensUpward: boolean;
}

/** Below its anchor, or above when only there is more room, always inside the window. */
export function placePanel({ anchor, viewport, size, gap, minHeight, maxHeight, alignment }: PanelInput): PanelPlacement {
  const { above, below } = roomAround(anchor, viewport);
  const opensUpward = below < size.height + gap && above > below;
  const available = Math.max(minHeight, Math.floor((opensUpward ? above : below) - gap));
  const height = Math.min(size.height, maxHeight, available);
  const left = alignment === 'right' ? anchor.right - size.width : anchor.left + (anchor.width - size.width) / 2;
  const top = opensUpward ? anchor.top - height - gap : anchor.bottom + gap;
  return {
    left: Math.round(keepInside(left, viewport.width - size.width)),
    top: Math.round(keepInside(top, viewport.height - height)),
    height: Math.round(height),
    opensUpward,
  };
}
