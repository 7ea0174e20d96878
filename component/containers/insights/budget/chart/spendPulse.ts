import type { Chart, ChartType, Plugin } from 'chart.js';
import type { RevealingChart } from '#core/charts/lineReveal';

declare module 'chart.js' {
  interface LineControllerDatasetOptions {
    /** Where spending stands now; none without a value. */
    actualSpendPulseIndex?: number;
    actualSpendPulseColour?: (alpha: number) => string;
  }
}

const rings = new WeakMap<Chart, HTMLElement[]>();

function removeRings(chart: Chart): void {
  for (const ring of rings.get(chart) ?? []) ring.remove();
  rings.delete(chart);
}

function addRings(chart: Chart): HTMLElement[] {
  removeRings(chart);
  const added = chart.data.datasets.map(() => {
    const ring = document.createElement('span');
    ring.className = 'actualSpendPulse';
    return ring;
  });
  chart.canvas.after(...added);
  rings.set(chart, added);
  return added;
}

/**
 * A ring that goes out again and again from the point that spending has reached. It is an element over the chart, for a
 * canvas would have to be drawn anew with every frame for as long as the panel is on show.
 */
export const previewActualSpendPulse: Plugin<ChartType> = {
  id: 'previewActualSpendPulse',
  afterDraw(chart) {
    const { datasets } = chart.data;
    const known = rings.get(chart);
    const shown = known?.length === datasets.length ? known : addRings(chart);
    const isRevealed = (chart as RevealingChart).$cashFlowLineRevealProgress === 1;
    datasets.forEach((dataset, index) => {
      const { actualSpendPulseIndex: place = -1, actualSpendPulseColour: colour } = dataset as {
        actualSpendPulseIndex?: number;
        actualSpendPulseColour?: (alpha: number) => string;
      };
      const point = place >= 0 && isRevealed && chart.isDatasetVisible(index) ? chart.getDatasetMeta(index).data[place] : undefined;
      const ring = shown[index];
      ring.hidden = !point || !chart.chartArea;
      if (!point || !colour) return;
      ring.style.translate = `${point.x}px ${point.y}px`;
      ring.style.color = colour(1);
    });
  },
  beforeDestroy: removeRings,
};
