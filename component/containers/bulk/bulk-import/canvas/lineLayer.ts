import { html, type Markup } from '#core/markup';
import { getConnectionPairs, type ConnectionPair } from '../session/connections';
import type { ImportSession, Position } from '../session/importSession';

const barHeight = 36;
const gradientId = 'bulkImportConnectionDeleteGradient';
const round = (value: number) => Math.round(value * 100) / 100;

interface ChangingLines {
  /** Would be removed by a click. */
  doomed: ConnectionPair | null;
  /** Follows the pointer. */
  draft: { source: string; point: Position } | null;
}

/** Draws the lines between the nodes that stand in the page. */
export class LineLayer {
  readonly changing: ChangingLines = { doomed: null, draft: null };
  #frame = 0;

  constructor(private readonly getSession: () => ImportSession) {}

  /** At most once a frame. */
  schedule(): void {
    this.#frame ||= requestAnimationFrame(() => this.render());
  }

  render(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    const mapper = document.getElementById('bulkImportMapper');
    const layer = document.getElementById('bulkImportConnections');
    if (!mapper || !layer || mapper.hidden) return;
    const nodes = new NodePoints(mapper);
    const { doomed, draft } = this.changing;
    const lines = getConnectionPairs(this.getSession()).map((pair) => {
      const [from, to] = [nodes.source(pair.source), nodes.target(pair.target)];
      const isDoomed = doomed?.source === pair.source && doomed.target === pair.target;
      return from && to ? connection(from, to, isDoomed) : '';
    });
    const start = draft && nodes.source(draft.source);
    const drawn = start ? html`<path class="bulkImportConnection isDraft" d="${linePath(start, nodes.toMapper(draft.point))}"></path>` : '';
    // Written with every frame while something is dragged, and all of it comes from `html`.
    layer.innerHTML = html`${lines}${drawn}`.text;
    layer.style.height = `${nodes.height}px`;
  }
}

function connection(from: Position, to: Position, isDoomed: boolean): Markup {
  const d = linePath(from, to);
  if (!isDoomed) return html`<path class="bulkImportConnection" d="${d}"></path>`;
  // Spread along the line itself: a level one has no height for a gradient of its own.
  return html`<linearGradient id="${gradientId}" gradientUnits="userSpaceOnUse" x1="${from.x}" x2="${to.x}" y1="0" y2="0">
      <stop offset="0%" class="isKept"></stop>
      <stop offset="58%" class="isGone"></stop>
    </linearGradient>
    <path class="bulkImportConnection isDeletePreview" d="${d}"></path>`;
}

function linePath(from: Position, to: Position): string {
  const bend = Math.max(60, Math.abs(to.x - from.x) * 0.4);
  const points = [from.x, from.y, from.x + bend, from.y, to.x - bend, to.y, to.x, to.y].map(round);
  return `M ${points.slice(0, 2).join(' ')} C ${points.slice(2).join(' ')}`;
}

/** Where the nodes are, from the top left corner of everything that scrolls with them. */
class NodePoints {
  readonly #origin: DOMRect;

  constructor(private readonly mapper: HTMLElement) {
    this.#origin = mapper.getBoundingClientRect();
  }

  get height(): number {
    const panes = [...this.mapper.querySelectorAll<HTMLElement>(':scope > section')];
    return Math.max(0, ...panes.map((pane) => pane.offsetTop + pane.offsetHeight));
  }

  source(id: string): Position | null {
    return this.#centreOf(`[data-bulk-import-source-node="${CSS.escape(id)}"]`);
  }

  target(id: string): Position | null {
    return this.#centreOf(`[data-bulk-import-target-node="${CSS.escape(id)}"]`);
  }

  toMapper({ x, y }: Position): Position {
    return { x: x - this.#origin.left + this.mapper.scrollLeft, y: y - this.#origin.top + this.mapper.scrollTop };
  }

  #centreOf(selector: string): Position | null {
    const node = this.mapper.querySelector(selector);
    if (!node) return null;
    const { left, top, width, height } = node.getBoundingClientRect();
    // The lines of a folded block gather at its bar.
    const block = node.closest('.bulkImportConditionBlock')?.getBoundingClientRect();
    const lowest = block ? block.bottom - barHeight / 2 : Infinity;
    return this.toMapper({ x: left + width / 2, y: Math.min(top + height / 2, lowest) });
  }
}
