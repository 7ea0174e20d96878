import type { Chart, ChartType, Plugin } from 'chart.js';
import { reducedMotion } from '../motion/motion';

interface LineRevealOptions {
  /** Asks for a reveal, once per key. */
  animate?: boolean;
  revealKey?: number;
  duration?: number;
  /** On the clock of animation frames; the data stays hidden until then. */
  revealStartsAtPerformance?: number;
  /** The same moment on the wall clock, for other plugins. */
  revealStartsAt?: number;
}

/** Kept on the chart, since other plugins and the features follow and reset it. */
interface LineRevealState {
  /** 0 to 1; 1 is fully shown. */
  $cashFlowLineRevealProgress: number;
  $cashFlowLineRevealActive: boolean;
  $cashFlowLineRevealFrame: number | null;
  /** A frame of an older reveal stops itself. */
  $cashFlowLineRevealToken: number;
  $cashFlowLineRevealLastKey: number;
}

declare module 'chart.js' {
  // oxlint-disable-next-line no-unused-vars
  interface PluginOptionsByType<TType extends ChartType> {
    cashFlowLineReveal?: LineRevealOptions;
  }
}

export type RevealingChart = Chart & LineRevealState;

/** A page that stalls slows the reveal down, so that nothing of it is skipped. */
const longestFrameMs = 34;

function startReveal(chart: RevealingChart, { duration, revealStartsAtPerformance }: LineRevealOptions): void {
  const token = ++chart.$cashFlowLineRevealToken;
  const length = Number(duration) || 1200;
  const startsAt = Number(revealStartsAtPerformance) || 0;
  let elapsed = 0;
  let last: number | null = null;

  const request = () => (chart.$cashFlowLineRevealFrame = requestAnimationFrame(step));
  const step = (time: number) => {
    if (chart.$cashFlowLineRevealToken !== token) return;
    if (time < startsAt) {
      request();
      return;
    }
    elapsed += last === null ? 0 : Math.min(longestFrameMs, Math.max(0, time - last));
    last = time;
    const share = Math.min(1, elapsed / length);
    chart.$cashFlowLineRevealProgress = 0.5 - Math.cos(share * Math.PI) / 2;
    chart.draw();
    if (share < 1) request();
    else chart.$cashFlowLineRevealFrame = null;
  };

  chart.$cashFlowLineRevealProgress = 0;
  chart.stop();
  request();
}

function cancelReveal(chart: RevealingChart): void {
  if (chart.$cashFlowLineRevealFrame !== null) cancelAnimationFrame(chart.$cashFlowLineRevealFrame);
  chart.$cashFlowLineRevealFrame = null;
}

/** Draws the data from left to right; axes, grid and legend stand still. */
export function cashFlowLineReveal(startHidden = false): Plugin<ChartType, LineRevealOptions> {
  return {
    id: 'cashFlowLineReveal',
    beforeInit(chart) {
      Object.assign(chart, {
        $cashFlowLineRevealProgress: startHidden ? 0 : 1,
        $cashFlowLineRevealActive: false,
        $cashFlowLineRevealFrame: null,
        $cashFlowLineRevealToken: 0,
        $cashFlowLineRevealLastKey: 0,
      } satisfies LineRevealState);
    },
    afterUpdate(updated, _event, options) {
      const chart = updated as RevealingChart;
      const { animate, revealKey = 0 } = options;
      const isRequested = animate === true && revealKey !== chart.$cashFlowLineRevealLastKey;
      if (chart.$cashFlowLineRevealFrame !== null && !isRequested) return;
      cancelReveal(chart);
      if (isRequested) chart.$cashFlowLineRevealLastKey = revealKey;
      if (isRequested && !reducedMotion.matches) startReveal(chart, options);
      else chart.$cashFlowLineRevealProgress = 1;
    },
    beforeDatasetsDraw(drawn) {
      const chart = drawn as RevealingChart;
      const { $cashFlowLineRevealProgress: progress, chartArea, ctx } = chart;
      if (progress === 0) return false;
      if (!chartArea || !(progress < 1)) return;
      ctx.save();
      ctx.beginPath();
      ctx.rect(chartArea.left, chartArea.top, Math.max(0, chartArea.width * progress), chartArea.height);
      ctx.clip();
      chart.$cashFlowLineRevealActive = true;
    },
    afterDatasetsDraw(drawn) {
      const chart = drawn as RevealingChart;
      if (chart.$cashFlowLineRevealActive) chart.ctx.restore();
      chart.$cashFlowLineRevealActive = false;
    },
    beforeDestroy(chart) {
      cancelReveal(chart as RevealingChart);
    },
  };
}
