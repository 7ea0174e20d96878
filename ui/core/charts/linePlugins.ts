import type { Chart, ChartType, Plugin } from 'chart.js';
import { themeColour } from '../appearance/appearance';
import { chartLineColour } from './chartStyle';

interface LineOptions {
  dash?: number[];
  lineWidth?: number;
}

interface ZeroLineOptions extends LineOptions {
  scaleId?: string;
}

declare module 'chart.js' {
  // oxlint-disable-next-line no-unused-vars
  interface PluginOptionsByType<TType extends ChartType> {
    zeroLine?: ZeroLineOptions;
    hoverLine?: LineOptions;
  }
}

type Point = [x: number, y: number];

function drawLine({ ctx }: Chart, from: Point, to: Point, colour: string, { dash = [], lineWidth }: LineOptions): void {
  ctx.save();
  ctx.beginPath();
  ctx.setLineDash(dash);
  if (lineWidth) ctx.lineWidth = lineWidth;
  ctx.strokeStyle = colour;
  ctx.moveTo(...from);
  ctx.lineTo(...to);
  ctx.stroke();
  ctx.restore();
}

/** A line at value 0 of a value axis, where that lies in view. */
export function zeroLine(scaleId = 'y'): Plugin<ChartType, ZeroLineOptions> {
  return {
    id: 'zeroLine',
    afterDraw(chart, _event, { scaleId: wanted, dash, lineWidth = 2 }) {
      const scale = chart.scales[wanted ?? scaleId];
      const { left, right, top, bottom } = chart.chartArea ?? {};
      const y = scale?.getPixelForValue(0);
      if (!(y >= top && y <= bottom)) return;
      drawLine(chart, [left, y], [right, y], chartLineColour('purple', 0.2), { dash, lineWidth });
    },
  };
}

/** A dashed line at the index under the pointer. */
export function hoverLine(): Plugin<ChartType, LineOptions> {
  return {
    id: 'hoverLine',
    afterDatasetsDraw(chart, _event, { dash = [4, 4] }) {
      const [active] = chart.getActiveElements();
      const scale = chart.scales.x;
      if (!active || !scale) return;
      const x = scale.getPixelForValue(active.index);
      drawLine(chart, [x, chart.chartArea.top], [x, chart.chartArea.bottom], themeColour('blue', 1), { dash });
    },
  };
}
