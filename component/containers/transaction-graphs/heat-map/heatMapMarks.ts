import type { Chart, Plugin } from 'chart.js';
import { themeColour } from '#core/appearance/appearance';
import type { HeatMapReply } from '#domain/ledger/graphs';
import { sharp, type Box } from './cellBox';
import type { HeatMapRows } from './heatMapRows';
import { selectedDays } from './heatMapSelection';

function outline(ctx: CanvasRenderingContext2D, { x, y, width, height }: Box, colour: string): void {
  ctx.strokeStyle = colour;
  ctx.lineWidth = 1;
  ctx.strokeRect(x + 0.5, y + 0.5, width - 1, height - 1);
}

function markSelected({ ctx }: Chart, cell: Box): void {
  const box = sharp(cell, 2);
  ctx.fillStyle = themeColour('blue', 0.12);
  ctx.fillRect(box.x, box.y, box.width, box.height);
  // On the strongest days, blue alone would not be seen.
  outline(ctx, sharp(cell, 1), themeColour('background'));
  outline(ctx, box, themeColour('blue'));
  if (box.width > 5 && box.height > 5) outline(ctx, sharp(box, 1), themeColour('blue', 0.22));
}

/** Outlines the days that the ledger is searched for, and the one under the pointer. */
export const heatMapSelectionOverlay = (): Plugin => ({
  id: 'heatMapSelectionOverlay',
  afterDatasetsDraw(chart) {
    const days = new Set(selectedDays());
    const { ctx, chartArea } = chart;
    const cells = chart.data.datasets[0].data as unknown as HeatMapReply['matrixData'];
    const boxes = chart.getDatasetMeta(0).data as unknown as Box[];
    ctx.save();
    ctx.beginPath();
    ctx.rect(chartArea.left, chartArea.top, chartArea.width, chartArea.height);
    ctx.clip();
    if (days.size > 0) for (const [index, { search }] of cells.entries()) if (days.has(search?.trim())) markSelected(chart, boxes[index]);
    for (const { index } of chart.getActiveElements()) if (boxes[index]) outline(ctx, sharp(boxes[index], 0), themeColour('text'));
    ctx.restore();
  },
});

const LABEL_HEIGHT = 16;

/** Where one year ends and the next begins. Its name tells the groups, so that others get a chart of their own. */
export function yearSeparators({ groups, groupSize, count }: HeatMapRows): Plugin {
  return {
    id: `yearSeparators_${count}_${groupSize}_${groups.join('_') || 'none'}`,
    afterDraw({ ctx, chartArea, scales }) {
      const shown = Math.min(groups.length, Math.floor(count / groupSize));
      if (shown <= 1) return;
      ctx.save();
      ctx.font = '600 10px primary';
      ctx.textAlign = 'center';
      ctx.textBaseline = 'middle';
      for (const [group, year] of groups.slice(0, shown).entries()) {
        const edge = scales.y.getPixelForValue(group * groupSize + 0.5);
        const y = Math.min(chartArea.bottom - 1, Math.max(chartArea.top + 1, edge));
        ctx.setLineDash([4, 4]);
        ctx.lineWidth = 1;
        ctx.strokeStyle = themeColour('row', 0.28);
        ctx.beginPath();
        ctx.moveTo(chartArea.left, y);
        ctx.lineTo(chartArea.right, y);
        ctx.stroke();
        drawLabel(ctx, `Jan ${year}`, (chartArea.left + chartArea.right) / 2, Math.max(2, Math.min(y - 8, chartArea.bottom - 18)));
      }
      ctx.restore();
    },
  };
}

function drawLabel(ctx: CanvasRenderingContext2D, text: string, middle: number, top: number): void {
  const width = Math.max(34, ctx.measureText(text).width + 14);
  ctx.setLineDash([]);
  ctx.fillStyle = themeColour('raised', 0.96);
  ctx.beginPath();
  ctx.roundRect(middle - width / 2, top, width, LABEL_HEIGHT, 4);
  ctx.fill();
  ctx.fillStyle = themeColour('text');
  ctx.fillText(text, middle, top + LABEL_HEIGHT / 2);
}
