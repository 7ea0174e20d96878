import type { Scale, ScriptableContext } from 'chart.js';
import { currentAppearance, themeColour } from '../appearance/appearance';

/** Black in the light theme, whatever the colour in the dark one. */
export function chartTextColour(colour = themeColour('row', 0.74)): string {
  return currentAppearance().theme === 'light' ? '#000000' : colour;
}

export const chartLayoutPadding = Object.freeze({ padding: Object.freeze({ top: 6, right: 0, bottom: 0, left: 0 }) });

/** The library takes a function here as everywhere; its types forget that. */
const borderColour = (() => chartTextColour(themeColour('row', 0.08))) as unknown as string;

export const chartAxisBorder = Object.freeze({ color: borderColour, width: 1 });

/** With both fits, all charts have the same plot area, whatever their labels measure. */
export function chartAxisFitX(axis: Scale): void {
  Object.assign(axis, { height: 28, paddingLeft: 40, paddingRight: 40 });
}

export function chartAxisFitY(axis: Scale): void {
  Object.assign(axis, { width: 64, paddingTop: 16, paddingBottom: 16 });
}

/** A soft fill, for a dataset's `backgroundColor`; nothing before the first layout. */
export function verticalGradient(
  { chart }: Pick<ScriptableContext<'line'>, 'chart'>,
  colour: (alpha: number) => string,
): CanvasGradient | undefined {
  if (!chart.chartArea) return undefined;
  const gradient = chart.ctx.createLinearGradient(0, chart.chartArea.top, 0, chart.chartArea.bottom);
  gradient.addColorStop(0, colour(0.3));
  gradient.addColorStop(1, colour(0.04));
  return gradient;
}
