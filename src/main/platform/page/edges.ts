import type { Edge, FromPage } from '../wire.ts';
import type { PointerHold } from './pointerHold.ts';

const EDGE = 4;
const CORNER = 12;
const CURSORS: Record<Edge, string> = {
  n: 'ns-resize',
  s: 'ns-resize',
  e: 'ew-resize',
  w: 'ew-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  nw: 'nwse-resize',
  se: 'nwse-resize',
};

/** Something lies over the rim meanwhile, or a scroll bar there would keep the pointer for itself. What is within stays open to touch. */
const [near, far] = [`${EDGE}px`, `calc(100% - ${EDGE}px)`];
const rim = `polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${near} ${near}, ${far} ${near}, ${far} ${far}, ${near} ${far}, ${near} ${near})`;

/** A window without the system's frame has no edges to take hold of, so the page's own rim serves. */
export class Edges {
  isResizable = false;
  private held: Edge | null = null;
  private shownCursor = '';
  private readonly sheet = new CSSStyleSheet();

  constructor(
    private readonly post: (message: FromPage) => void,
    private readonly hold: PointerHold,
  ) {
    const capture = { capture: true };
    addEventListener('pointermove', (event) => this.moved(event), capture);
    addEventListener('pointerdown', (event) => this.pressed(event), capture);
    for (const name of ['pointerup', 'pointercancel'] as const) addEventListener(name, () => this.released(), capture);
  }

  private moved(event: PointerEvent): void {
    if (this.held) this.stretch(this.held);
    else if (event.buttons === 0) this.showCursor(this.edgeAt(event));
  }

  private pressed(event: PointerEvent): void {
    this.held = event.button === 0 ? this.edgeAt(event) : null;
    if (!this.held) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    document.documentElement.setPointerCapture(event.pointerId);
    this.stretch(this.held);
  }

  private released(): void {
    if (this.held) this.stretch(this.held, true);
    this.held = null;
  }

  private stretch(edge: Edge, isLast = false): void {
    // Before it is let go, the pointer has told of its last move.
    this.post({ kind: 'stretch', edge, pointer: isLast ? undefined : this.hold.tell(), isLast });
  }

  private edgeAt({ clientX: x, clientY: y }: PointerEvent): Edge | null {
    if (!this.isResizable) return null;
    const [right, bottom] = [innerWidth - 1 - x, innerHeight - 1 - y];
    if (Math.min(x, y, right, bottom) >= EDGE) return null;
    const upright = y < CORNER ? 'n' : bottom < CORNER ? 's' : '';
    const level = x < CORNER ? 'w' : right < CORNER ? 'e' : '';
    return `${upright}${level}` as Edge;
  }

  private showCursor(edge: Edge | null): void {
    const cursor = edge ? CURSORS[edge] : '';
    if (cursor === this.shownCursor) return;
    this.shownCursor = cursor;
    const shield = `html::after { content: ''; position: fixed; inset: 0; z-index: 2147483647; clip-path: ${rim} }`;
    this.sheet.replaceSync(cursor && `* { cursor: ${cursor} !important } ${shield}`);
    if (!document.adoptedStyleSheets.includes(this.sheet)) document.adoptedStyleSheets.push(this.sheet);
  }
}
