export type Easing = 'easeOutCubic' | 'easeInOutCubic' | 'linear' | ((progress: number) => number);

const easings = {
  linear: (p: number) => p,
  easeOutCubic: (p: number) => 1 - (1 - p) ** 3,
  easeInOutCubic: (p: number) => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2),
};

/** A function of the caller's own may go astray. */
export function easingOf(easing: Easing = 'easeOutCubic'): (progress: number) => number {
  if (typeof easing !== 'function') return easings[easing] ?? easings.easeOutCubic;
  return (progress) => {
    const eased = Number(easing(progress));
    return Number.isFinite(eased) ? Math.min(1, Math.max(0, eased)) : progress;
  };
}

/** Calls `step` with the share of the time that has passed, frame after frame, then `finish`; gives a function that ends it. */
export function overTime(duration: number, step: (progress: number) => void, finish: () => void): () => void {
  const start = performance.now();
  const run = (time: number) => {
    const progress = Math.min(1, Math.max(0, time - start) / duration);
    if (progress === 1) return finish();
    step(progress);
    frame = requestAnimationFrame(run);
  };
  let frame = requestAnimationFrame(run);
  return () => cancelAnimationFrame(frame);
}
