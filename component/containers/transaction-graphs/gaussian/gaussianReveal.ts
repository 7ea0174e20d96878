import type { Chart, Plugin } from 'chart.js';
import { themeColour } from '#core/appearance/appearance';
import { chartReveal } from '../chartReveal';

const HOLD = 0.06;

/** Stands still for a moment, then leaves and arrives softly. */
function ease(share: number): number {
  const rest = Math.max(0, (share - HOLD) / (1 - HOLD));
  return rest ** 3 * (rest * (6 * rest - 15) + 10);
}

/** The part of the plot that shows: a band that opens from the middle line. */
function bandOf(chart: Chart, progress: number): [left: number, right: number] {
  const { left, right } = chart.chartArea;
  const zero = chart.scales.x.getPixelForValue(0);
  const middle = Number.isFinite(zero) ? zero : (left + right) / 2;
  const reach = Math.max(middle - left, right - middle) * progress;
  return [Math.max(left, middle - reach), Math.min(right, middle + reach)];
}

function drawEdges(chart: Chart, progress: number): void {
  const opacity = Math.min(0.22, 0.28 * (1 - progress));
  if (progress <= 0.01 || progress >= 0.98 || opacity <= 0.02) return;
  const { ctx, chartArea } = chart;
  ctx.save();
  ctx.globalAlpha = opacity;
  ctx.strokeStyle = themeColour('text');
  ctx.lineWidth = 1;
  ctx.setLineDash([2, 5]);
  for (const x of bandOf(chart, progress)) {
    if (x <= chartArea.left + 1 || x >= chartArea.right - 1) continue;
    ctx.beginPath();
    ctx.moveTo(x, chartArea.top);
    ctx.lineTo(x, chartArea.bottom);
    ctx.stroke();
  }
  ctx.restore();
}

function drawUsualDay({ ctx, chartArea, scales }: Chart): void {
  ctx.save();
  ctx.fillStyle = themeColour('row', 0.1);
  ctx.fillRect(Math.round(scales.x.getPixelForValue(0)) - 1, chartArea.top, 2, chartArea.height);
  ctx.restore();
}

/** The curves open outwards from the usual day while they fade in. */
export const gaussianReveal = (): Plugin =>
  chartReveal({ id: 'gaussianReveal', duration: 1050, ease }, (progressOf) => ({
    beforeDatasetsDraw: drawUsualDay,
    beforeDatasetDraw(chart) {
      const progress = progressOf();
      if (progress === 0) return false;
      if (progress === 1) return;
      const { ctx, chartArea } = chart;
      const [left, right] = bandOf(chart, progress);
      ctx.save();
      ctx.beginPath();
      ctx.rect(left, chartArea.top, right - left, chartArea.height);
      ctx.clip();
      ctx.globalAlpha = 0.28 + 0.72 * progress;
    },
    afterDatasetDraw(chart) {
      if (progressOf() < 1) chart.ctx.restore();
    },
    afterDatasetsDraw: (chart) => drawEdges(chart, progressOf()),
  }));
