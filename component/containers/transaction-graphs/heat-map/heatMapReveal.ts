import type { Chart, Plugin, Scale } from 'chart.js';
import type { HeatMapReply } from '#domain/ledger/graphs';
import { chartReveal } from '../chartReveal';
import { sharp, type Box } from './cellBox';

type Cell = HeatMapReply['matrixData'][number];

const DAYS = 31;
const SMALLEST = 0.64;
const FAINTEST = 0.08;
/** The share of the whole reveal that a single cell takes. */
const CELL_SHARE = 0.38;
const LATEST_START = 1 - CELL_SHARE;

const clamp = (value: number) => Math.min(1, Math.max(0, value));
const ease = (share: number) => 0.5 - Math.cos(Math.PI * clamp(share)) / 2;

/** When each cell begins: a wave from the largest day, and larger ones before smaller. */
function cellDelays(cells: readonly Pick<Cell, 'x' | 'y' | 'v'>[], rowCount: number): number[] {
  const origin = cells.reduce((most, cell) => (cell.v > most.v ? cell : most), cells[0] ?? { x: 16, y: rowCount / 2, v: 0 });
  const largest = Math.max(1, origin.v);
  return cells.map(({ x = origin.x, y = origin.y, v }) => {
    const distance = clamp(Math.hypot((x - origin.x) / DAYS, (y - origin.y) / rowCount) / Math.SQRT2);
    const jitter = ((Math.abs(x) % 4) / 4 + (Math.abs(y) % 3) / 3) / 2;
    return Math.min(LATEST_START, 0.38 * distance + 0.18 * (1 - clamp(v / largest)) + 0.05 * jitter);
  });
}

function drawCells(chart: Chart, delays: readonly number[], progress: number): void {
  const { ctx } = chart;
  const cells = chart.data.datasets[0].data as unknown as Cell[];
  ctx.save();
  const boxes = chart.getDatasetMeta(0).data as unknown as Box[];
  for (let index = 0; index < boxes.length; index++) {
    const box = boxes[index];
    const share = progress < 1 ? ease((progress - delays[index]) / CELL_SHARE) : 1;
    if (share <= 0) continue;
    ctx.globalAlpha = FAINTEST + (1 - FAINTEST) * share;
    ctx.fillStyle = cells[index].bg || 'transparent';
    const inset = ((1 - SMALLEST) * (1 - share)) / 2;
    const { x, y, width, height } = sharp(box, box.width * inset, box.height * inset);
    ctx.fillRect(x, y, width, height);
  }
  ctx.restore();
}

const unitOf = (scale: Scale) => Math.abs(scale.getPixelForValue(1.5) - scale.getPixelForValue(0.5));

/**
 * Draws the cells itself, on whole pixels, or seams would show between them. While they enter, it would also take too
 * long to have all of them laid out for every frame.
 */
export const heatMapReveal = (rowCount: number): Plugin =>
  chartReveal({ id: 'heatMapReveal', duration: 900, ease }, (progressOf) => {
    let delays: number[] = [];
    return {
      beforeUpdate({ data }) {
        delays = cellDelays(data.datasets[0].data as unknown as Cell[], rowCount);
      },
      // One size for all: worked out for each cell, it would take most of the drawing's time.
      afterLayout({ data, scales }) {
        Object.assign(data.datasets[0], { width: unitOf(scales.x), height: unitOf(scales.y) });
      },
      beforeDatasetDraw(chart) {
        drawCells(chart, delays, progressOf());
        return false;
      },
    };
  });
