import type { Chart, ChartType, Plugin } from 'chart.js';
import { currentAppearance, themeColour } from '#core/appearance/appearance';
import { Palette, parseColour } from '#core/appearance/palette';
import { standOut } from '#core/charts/standOut';
import type { LoanGraphMarker } from '../analytics/graphMarkers';

declare module 'chart.js' {
  // oxlint-disable-next-line no-unused-vars
  interface PluginOptionsByType<TType extends ChartType> {
    loanMarkers?: { markers?: readonly LoanGraphMarker[] };
  }
}

const CHIP = 18;
const GAP = 6;
const LIGHT = 190;

interface ChipColours {
  fill: string;
  text: string;
  border: string;
}

export function isLightColour(colour: string): boolean {
  const parsed = parseColour(colour);
  return parsed !== null && (299 * parsed.r + 587 * parsed.g + 114 * parsed.b) / 1000 >= LIGHT;
}

/** Chips stand on the chart, so those without a colour take the theme's raised one. */
export function markerChipColours(colour?: string): ChipColours {
  const isLightTheme = currentAppearance().theme === 'light';
  const fill = colour ?? (isLightTheme ? Palette.CONSTANT.PRIMARY : themeColour('raised'));
  return isLightColour(fill)
    ? { fill, text: Palette.CONSTANT.PRIMARY, border: Palette.VARIANT.OXFORD_BLUE(0.28) }
    : { fill, text: Palette.CONSTANT.WHITE, border: 'transparent' };
}

function drawLine({ ctx, chartArea: { top, bottom } }: Chart, x: number, colour: string): void {
  ctx.save();
  ctx.beginPath();
  ctx.setLineDash([4, 4]);
  ctx.lineWidth = 1.2;
  ctx.strokeStyle = standOut(colour);
  ctx.moveTo(x, bottom);
  ctx.lineTo(x, top);
  ctx.stroke();
  ctx.restore();
}

interface Chip {
  left: number;
  bottom: number;
}

/** Below those that are there already, also where months stand closer than chips are wide. */
function drawChip({ ctx, chartArea }: Chart, x: number, { label, color }: LoanGraphMarker, placed: Chip[]): void {
  const { fill, text, border } = markerChipColours(color);
  ctx.save();
  ctx.font = '600 11px primary';
  const height = Math.max(ctx.measureText(label).width + 16, 30);
  const left = Math.min(Math.max(x - CHIP / 2, chartArea.left + 4), chartArea.right - CHIP - 4);
  const above = placed.filter((chip) => Math.abs(chip.left - left) < CHIP).map(({ bottom }) => bottom);
  const top = Math.max(chartArea.top, ...above) + GAP;
  placed.push({ left, bottom: top + height });
  ctx.beginPath();
  ctx.roundRect(left, top, CHIP, height, 6);
  ctx.fillStyle = fill;
  ctx.fill();
  if (border !== 'transparent') {
    ctx.strokeStyle = border;
    ctx.lineWidth = 1;
    ctx.stroke();
  }
  ctx.translate(left + CHIP / 2, top + height / 2);
  ctx.rotate(Math.PI / 2);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillStyle = text;
  ctx.fillText(label, 0, 0.5);
  ctx.restore();
}

/** Dashed lines at months that matter, with what they stand for on chips one below the other. */
export const loanMarkers: Plugin<ChartType, { markers?: readonly LoanGraphMarker[] }> = {
  id: 'loanMarkers',
  afterDatasetsDraw(chart, _event, { markers }) {
    const { chartArea, scales } = chart;
    if (!markers || !scales.x || !chartArea) return;
    // The library wraps options, and with them each marker.
    const months = new Map<number, LoanGraphMarker[]>();
    for (const { month, label, color } of markers) months.set(month, [...(months.get(month) ?? []), { month, label, color }]);
    const placed: Chip[] = [];
    for (const [month, group] of months) {
      const x = scales.x.getPixelForValue(month);
      if (!(x >= chartArea.left - 0.5 && x <= chartArea.right + 0.5)) continue;
      drawLine(chart, x, group[0].color ?? themeColour('muted'));
      for (const marker of group) if (marker.label.trim()) drawChip(chart, x, marker, placed);
    }
  },
};
