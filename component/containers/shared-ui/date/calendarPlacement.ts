import { placePanel, usableWidth, type Size } from '../floating/placement';

const gap = 10;
const minWidth = 284;
const maxWidth = 354;
const minHeight = 120;
const maxHeight = 354;

/** As wide as its field, within limits. */
export function placeCalendar(panel: HTMLElement, anchor: DOMRect, viewport: Size): void {
  const width = Math.min(Math.max(minWidth, Math.min(anchor.width, maxWidth)), usableWidth(viewport));
  const { left, top, height } = placePanel({
    anchor,
    viewport,
    size: { width, height: Math.min(maxHeight, Math.round(width)) },
    gap,
    minHeight,
    maxHeight,
    alignment: anchor.width > width ? 'right' : 'center',
  });
  Object.assign(panel.style, {
    position: 'fixed',
    inset: `${top}px auto auto ${left}px`,
    width: `${Math.round(width)}px`,
    height: `${height}px`,
    zIndex: '10000',
  });
}
