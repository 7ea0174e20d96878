import type { BarElement, Chart, ChartType, Plugin } from 'chart.js';
import type { RevealingChart } from '#core/charts/lineReveal';

interface BarRiseOptions {
  animate?: boolean;
  /** The part of the reveal after which the last bar begins. */
  staggerPortion?: number;
}

declare module 'chart.js' {
  // oxlint-disable-next-line no-unused-vars
  interface PluginOptionsByType<TType extends ChartType> {
    loanBarRise?: BarRiseOptions;
  }
}

const clamp = (value: number, most = 1): number => Math.min(Math.max(value, 0), most);

/** Lets bars grow out of the zero line from left to right while the lines are revealed. */
export function loanBarRise(): Plugin<ChartType, BarRiseOptions> {
  let raised: { bar: BarElement; y: number; base: number }[] = [];
  return {
    id: 'loanBarRise',
    beforeDatasetsDraw(chart: Chart, _event, { animate, staggerPortion }) {
      const progress = (chart as RevealingChart).$cashFlowLineRevealProgress;
      if (animate !== true || !(progress < 1)) return;
      const stagger = clamp(staggerPortion || 0.68, 0.9);
      const sets = chart.getSortedVisibleDatasetMetas().filter(({ type }) => type === 'bar');
      const count = Math.max(1, ...sets.map(({ data }) => data.length));
      for (const { data, yAxisID = 'y' } of sets) {
        const zero = chart.scales[yAxisID].getPixelForValue(0);
        for (const [index, element] of data.entries()) {
          const bar = element as unknown as BarElement & { base: number };
          if (![zero, bar.y, bar.base].every(Number.isFinite)) continue;
          const start = count > 1 ? (index / (count - 1)) * stagger : 0;
          const eased = 1 - (1 - clamp((progress - start) / Math.max(0.1, 1 - stagger))) ** 3;
          raised.push({ bar, y: bar.y, base: bar.base });
          Object.assign(bar, { y: zero + (bar.y - zero) * eased, base: zero + (bar.base - zero) * eased });
        }
      }
    },
    afterDatasetsDraw() {
      for (const { bar, y, base } of raised) Object.assign(bar, { y, base });
      raised = [];
    },
  };
}
