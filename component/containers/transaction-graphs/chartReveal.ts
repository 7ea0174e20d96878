import type { Chart, ChartType, Plugin } from 'chart.js';
import { reducedMotion } from '#core/motion/motion';
import type { Reveal } from './graphOptions';

interface RevealKind {
  id: 'gaussianReveal' | 'heatMapReveal';
  duration: number;
  /** From the share of the time to the share of the way. */
  ease: (share: number) => number;
}

declare module 'chart.js' {
  // oxlint-disable-next-line no-unused-vars
  interface PluginOptionsByType<TType extends ChartType> {
    gaussianReveal?: Reveal;
    heatMapReveal?: Reveal;
  }
}

/** A page that stalls slows the reveal down, so that nothing of it is skipped. */
const LONGEST_FRAME_MS = 34;

/** Redraws a chart while it enters; the progress tells its drawing hooks how far it is. */
export function chartReveal({ id, duration, ease }: RevealKind, hooks: (progress: () => number) => Omit<Plugin, 'id'>): Plugin {
  let progress = 1;
  let frame = 0;
  let lastKey = 0;

  const start = (chart: Chart) => {
    let elapsed = 0;
    let last: number | null = null;
    const step = (time: number) => {
      elapsed += last === null ? 0 : Math.min(LONGEST_FRAME_MS, time - last);
      last = time;
      const share = Math.min(1, elapsed / duration);
      progress = ease(share);
      frame = share < 1 ? requestAnimationFrame(step) : 0;
      chart.draw();
    };
    progress = 0;
    frame = requestAnimationFrame(step);
  };

  return {
    ...hooks(() => progress),
    id,
    afterUpdate(chart, _event, { animateReveal, revealKey = 0 }: Reveal) {
      if (!animateReveal || revealKey === lastKey) return;
      lastKey = revealKey;
      cancelAnimationFrame(frame);
      if (!reducedMotion.matches) start(chart);
    },
    beforeDestroy: () => cancelAnimationFrame(frame),
  };
}
