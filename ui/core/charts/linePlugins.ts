import type { Chart, ChartType, Plugin } from 'chart.js';
import { themeColour } from '../appearance/appearance';
import { chartTextColour } from './chartStyle';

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
    zeroLine?: ZeroLineOptions | false;
    hoverLine?: LineOptions;
  }
}

type Point = [x: number, y: number];

/** The place nearest to a position where a line of this width has sharp edges, as the library's own lines have. */
function sharp({ currentDevicePixelRatio: density }: Chart, position: number, width: number): number {
  return Math.round((position - width / 2) * density) / density + width / 2;
}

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
      const zero = scale?.getPixelForValue(0);
      if (!(zero >= top && zero <= bottom)) return;
      const y = sharp(chart, zero, lineWidth);
      drawLine(chart, [left, y], [right, y], chartTextColour(themeColour('purple', 0.2)), { dash, lineWidth });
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
      // Only on an axis of categories is the index a place of its own.
      const x = sharp(chart, scale.type === 'category' ? scale.getPixelForValue(active.index) : active.element.x, chart.ctx.lineWidth);
      drawLine(chart, [x, chart.chartArea.top], [x, chart.chartArea.bottom], themeColour('blue', 1), { dash });
    },
  };
}
